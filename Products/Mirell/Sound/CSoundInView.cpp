#include "Products/Mirell/Sound/CSoundInView.h"

CSoundInView::CSoundInView(IViewerHost& host)
    : CViewerFeature(host)
    , m_commands(
          host, [this] { return GetPicture(); }, [] { return true; })
{
    Include(m_commands);
    connect(&Listing(), &CViewerListing::CurrentChanged, this, [this] {
        m_commands.Player().Stop(); // it was about the other one
        m_commands.Player().LookForNote(GetPicture());
    });
    m_commands.Player().LookForNote(GetPicture());
}

void CSoundInView::PlayIfAny()
{
    if (const DirEntryRefCountPtr picture = GetPicture())
        m_commands.Player().Play(picture, SoundPlayer::Missing::IsFine);
}

void CSoundInView::OnActive(bool isActive)
{
    if (!isActive)
        m_commands.Player().Stop();
}

DirEntryRefCountPtr CSoundInView::GetPicture() const
{
    const DirEntryRefCountPtr file = Listing().GetCurrentFile();
    return file && file->IsImage() ? file : DirEntryRefCountPtr();
}
