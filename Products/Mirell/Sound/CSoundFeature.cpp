// CSoundFeature: the Manage window plays sound files, and what was spoken about a picture.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Sound/Commands.h"
#include "Products/Mirell/Sound/SoundPlayer.h"

using orv::Str;

namespace {

class CSoundFeature : public IManageFeature {
public:
    explicit CSoundFeature(IManageHost& host);
    bool OnOverlayIconClicked(const DirEntryRefCountPtr& entry, OverlayKind kind, bool isSelected) override;

private:
    void RemoveAudioNote(const DirEntryRefCountPtr& picture);

    IManageHost& m_host;
    CModeFrameWnd& m_frame = *m_host.GetFrameWnd();
    SoundPlayer m_sound;
};

CSoundFeature::CSoundFeature(IManageHost& host)
    : m_host(host)
{
    connect(host.GetFileListController(), &IFileList::FocusedEntryChanged, &m_sound, &SoundPlayer::LookForNote);
    connect(&m_sound, &SoundPlayer::Changed, &m_frame.Actions(), &CommandActions::ScheduleUpdate);
    auto* const heard = new CMirellStatusBarAnimation(m_frame.StatusBar(), [this] { m_sound.Stop(); });
    connect(&m_sound, &SoundPlayer::Changed, heard, [this, heard] {
        const DirEntryRefCountPtr& entry = m_sound.GetPlaying();
        entry ? heard->SetProgress(Str(121120, "Playing “%1”").arg(entry->GetDisplayName())) : heard->Stop();
    });
    connect(&m_sound, &SoundPlayer::NoteCameOrWent, this,
        [this](const auto& entry) { m_host.ScanEntries(CDirRefTable({entry})); });
    connect(&m_sound, &SoundPlayer::Failed, this, [this](const auto& entry) {
        m_frame.StatusBar()->ShowNotice(Str(121111, "The sound of “%1” can't be played.").arg(entry->GetDisplayName()));
    });

    const auto focused = [this] { return m_host.GetFocusedEntry(EntrySource::Selection); };
    connect(&m_frame.Actions(), &CommandActions::MenuAboutToShow, this,
        [this, focused] { m_sound.LookForNote(focused()); });
    On(
        Cmd::PlaySound, [this, focused] { m_sound.Play(focused()); },
        [this, focused](CmdUI& ui) { ui.enabled = m_sound.HasSound(focused()); });
    On(
        Cmd::StopSound, [this] { m_sound.Stop(); }, [this](CmdUI& ui) { ui.enabled = m_sound.IsPlaying(); });
    On(
        Cmd::ToggleSound, [this, focused] { m_sound.Toggle(focused()); },
        [this, focused](CmdUI& ui) { ui.enabled = m_sound.IsPlaying() || m_sound.HasSound(focused()); });
    On(
        Cmd::RemoveAudioNote, [this, focused] { RemoveAudioNote(focused()); },
        [this, focused](CmdUI& ui) {
            ui.enabled = m_host.GetActivePane() == FocusPaneId::FileList && m_host.GetSelectionProperties().count == 1
                && m_sound.HasNote(focused());
        });
}

bool CSoundFeature::OnOverlayIconClicked(const DirEntryRefCountPtr& entry, OverlayKind kind, bool /*isSelected*/)
{
    if (kind == OverlayKind::Audio)
        m_sound.Toggle(entry);
    return kind == OverlayKind::Audio;
}

void CSoundFeature::RemoveAudioNote(const DirEntryRefCountPtr& picture)
{
    if (MirellMessageBox(&m_frame, Str(596, "Remove the audio note from the picture?"), MessageButtons::OkCancel,
            MessageIcon::Question,
            {.action = Str(121110, "Remove"), .title = Str(1299, "Audio note"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    m_sound.Stop();
    m_host.GetFileListController()->ChangeEntries(
        CDirRefTable({picture}), [this, port = m_frame.Port(), &data = *m_host.GetDataManager()](IDirEntry& entry) {
            const QString path = entry.FindAudioNote();
            const DirEntryRefCountPtr note = path.isEmpty() ? DirEntryRefCountPtr() : data.GetEntryForPath(path);
            const bool isRemoved = entry.RemoveAudioAnnotation();
            if (!isRemoved && note && note->Exists(true)) { // no trash has taken it: for good only after a question
                port.Post([this, note] { CFileOperation::Delete(m_host, CDirRefTable({note}), true); });
                return true;
            }
            if (const auto& tellAllWindows = BrowseHost().OnDirEntriesDeleted;
                tellAllWindows && note && !note->Exists(true))
                tellAllWindows(CDirRefTable({note}));
            return isRemoved;
        });
}

} // namespace

void JoinSound()
{
    AddManageFeature<CSoundFeature>();
}
