// The editor of audio notes joins Manage, for the selected picture, and View, for the current one.
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Products/Mirell/AudioNotes/CDlgAudioEditor.h"
#include "Products/Mirell/AudioNotes/Commands.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Sound/CSoundCommands.h"
#include "Products/Mirell/SubModes/CViewerFeature.h"

namespace {

void EditNote(IBrowser& browser, const DirEntryRefCountPtr& picture)
{
    browser.GetFrameWnd()->Actions().Get(Cmd::StopSound)->trigger(); // else it would be recorded
    CDlgAudioEditor::Edit(browser, picture, [&browser, entries = CDirRefTable({picture})] {
        browser.GetFileListController()->RedrawEntries(entries);
        if (const auto& tellAllWindows = BrowseHost().OnDirEntriesChanged)
            tellAllWindows(entries);
    });
}

class CNotesInManage final : public IManageFeature {
public:
    explicit CNotesInManage(IManageHost& host)
    {
        On(
            Cmd::EditAudioNote, [&host] { EditNote(host, GetHeardEntry(host)); },
            [&host](CmdUI& ui) { ui.enabled = CanChangeNote(host); });
    }
};

class CNotesInView final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::View};

    explicit CNotesInView(IViewerHost& host)
        : CViewerFeature(host)
    {
        On(
            Cmd::EditAudioNote, [this] { EditNote(m_host, Listing().GetCurrentFile()); },
            [this](CmdUI& ui) {
                const DirEntryRefCountPtr picture = Listing().GetCurrentFile();
                ui.enabled = picture && picture->IsImage();
            });
    }
};

} // namespace

void JoinAudioNotes()
{
    AddManageFeature<CNotesInManage>();
    AddViewerFeature<CNotesInView>();
}
