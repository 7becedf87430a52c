#include "Products/Mirell/Sound/CSoundCommands.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Shell/IFileList.h"
#include "Products/Mirell/Shell/IManageHost.h"
#include "Products/Mirell/Sound/Commands.h"

using orv::Str;

CSoundCommands::CSoundCommands(IBrowser& browser, GetEntry getEntry, const MayChange& mayChange)
    : m_browser(browser)
    , m_frame(*browser.GetFrameWnd())
{
    connect(&m_sound, &SoundPlayer::Changed, &m_frame.Actions(), &CommandActions::ScheduleUpdate);
    auto* const heard = new CMirellStatusBarAnimation(m_frame.StatusBar(), [this] { m_sound.Stop(); });
    connect(&m_sound, &SoundPlayer::Changed, heard, [this, heard] {
        const DirEntryRefCountPtr& entry = m_sound.GetPlaying();
        entry ? heard->SetProgress(Str(121120, "Playing “%1”").arg(entry->GetDisplayName())) : heard->Stop();
    });
    connect(&m_sound, &SoundPlayer::Failed, this, [this](const auto& entry) {
        m_frame.StatusBar()->ShowNotice(Str(121111, "The sound of “%1” can't be played.").arg(entry->GetDisplayName()));
    });

    connect(&m_frame.Actions(), &CommandActions::MenuAboutToShow, this,
        [this, getEntry] { m_sound.LookForNote(getEntry()); });
    On(
        Cmd::PlaySound, [this, getEntry] { m_sound.Play(getEntry()); },
        [this, getEntry](CmdUI& ui) { ui.enabled = m_sound.HasSound(getEntry()); });
    On(
        Cmd::StopSound, [this] { m_sound.Stop(); }, [this](CmdUI& ui) { ui.enabled = m_sound.IsPlaying(); });
    On(
        Cmd::ToggleSound, [this, getEntry] { m_sound.Toggle(getEntry()); },
        [this, getEntry](CmdUI& ui) { ui.enabled = m_sound.IsPlaying() || m_sound.HasSound(getEntry()); });
    On(
        Cmd::RemoveAudioNote, [this, getEntry] { RemoveAudioNote(getEntry()); },
        [=, this](CmdUI& ui) { ui.enabled = mayChange() && m_sound.HasNote(getEntry()); });
}

void CSoundCommands::RemoveAudioNote(const DirEntryRefCountPtr& picture)
{
    if (MirellMessageBox(&m_frame, Str(596, "Remove the audio note from the picture?"), MessageButtons::OkCancel,
            MessageIcon::Question,
            {.action = Str(121110, "Remove"), .title = Str(1299, "Audio note"), .defaultAnswer = MessageAnswer::Cancel})
        != MessageAnswer::Ok)
        return;
    m_sound.Stop();
    m_browser.GetFileListController()->ChangeEntries(
        CDirRefTable({picture}), [this, port = m_frame.Port(), &data = *m_browser.GetDataManager()](IDirEntry& entry) {
            const QString path = entry.FindAudioNote();
            const DirEntryRefCountPtr note = path.isEmpty() ? DirEntryRefCountPtr() : data.GetEntryForPath(path);
            const bool isRemoved = entry.RemoveAudioAnnotation();
            if (!isRemoved && note && note->Exists(true)) { // no trash has taken it: for good only after a question
                port.Post([this, note] { CFileOperation::Delete(m_browser, CDirRefTable({note}), true); });
                return true;
            }
            if (const auto& tellAllWindows = BrowseHost().OnDirEntriesDeleted;
                tellAllWindows && note && !note->Exists(true))
                tellAllWindows(CDirRefTable({note}));
            return isRemoved;
        });
}

// The focus may have stayed on what Ctrl+click has taken out of the selection, and the mouse doesn't show it.
DirEntryRefCountPtr GetHeardEntry(IManageHost& host)
{
    const CDirRefTable selected = host.GetEntries(EntrySource::Selection);
    return selected.GetCount() == 1 ? selected[0] : host.GetFocusedEntry(EntrySource::Selection);
}

bool CanChangeNote(IManageHost& host)
{
    const DirEntryRefCountPtr entry = GetHeardEntry(host);
    return host.GetActivePane() == FocusPaneId::FileList && host.GetSelectionProperties().count == 1 && entry
        && entry->IsImage();
}
