// CSoundFeature: the Manage window plays sound files, and what was spoken about a picture.
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Sound/CSoundInView.h"

namespace {

class CSoundFeature : public IManageFeature {
public:
    explicit CSoundFeature(IManageHost& host)
        : m_commands(
            host, [&host] { return GetHeardEntry(host); }, [&host] { return CanChangeNote(host); })
    {
        Include(m_commands);
        SoundPlayer& player = m_commands.Player();
        connect(host.GetFileListController(), &IFileList::FocusedEntryChanged, &player, &SoundPlayer::LookForNote);
        connect(&player, &SoundPlayer::NoteCameOrWent, this,
            [&host](const auto& entry) { host.ScanEntries(CDirRefTable({entry})); });
    }

    bool OnOverlayIconClicked(const DirEntryRefCountPtr& entry, OverlayKind kind, bool /*isSelected*/) override
    {
        if (kind == OverlayKind::Audio)
            m_commands.Player().Toggle(entry);
        return kind == OverlayKind::Audio;
    }

private:
    CSoundCommands m_commands;
};

} // namespace

void JoinSound()
{
    AddManageFeature<CSoundFeature>();
    AddViewerFeature<CSoundInView>();
}
