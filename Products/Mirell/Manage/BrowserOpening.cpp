// How pictures leave the Manage window: into the View mode, into the clipboard, from anywhere through the Open dialog.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CViewerOptions.h"
#include "Common/ThemeLib/FileDialogs.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/FileOperations/AskForVolume.h"
#include "Products/Mirell/FileOperations/CopyPicture.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Manage/Commands.h"
#include "Products/Mirell/PictureView/COpenPicturesDlg.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/SubModes/CViewerListing.h"
#include "Products/Mirell/SubModes/IViewerHost.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QClipboard>

#include <future>

using orv::Str;

namespace {

bool IsLinkToFile(const DirEntryRefCountPtr& entry)
{
    return entry && entry->IsLink() && !entry->IsFolder();
}

// A disk that is slow to answer gets the benefit of the doubt: the View window then says what it finds.
enum class Presence { There, Gone, GoneWithItsFolder };
Presence LookFor(const DirEntryRefCountPtr& entry, orv::CThreadStore& workers)
{
    const auto promise = std::make_shared<std::promise<Presence>>();
    std::future<Presence> answer = promise->get_future();
    workers.Start(QStringLiteral("Look for a file"), [entry, promise](auto&) {
        const DirEntryRefCountPtr folder = entry->GetParent();
        promise->set_value(entry->Exists(true)   ? Presence::There
                : folder && folder->Exists(true) ? Presence::Gone
                                                 : Presence::GoneWithItsFolder);
    });
    return answer.wait_for(std::chrono::milliseconds(30)) == std::future_status::ready ? answer.get() : Presence::There;
}

// With its whole folder gone, only the drive may be missing, and its catalog data is still wanted.
bool AskToForget(QWidget* owner, const DirEntryRefCountPtr& gone, Presence presence)
{
    const QString title = Str(10544, "File not found");
    if (presence == Presence::GoneWithItsFolder || gone->GetAssetID() == 0) {
        MirellMessageBox(
            owner, Str(1433, "The file can't be opened."), MessageButtons::Ok, MessageIcon::Error, {.title = title});
        return false;
    }
    return MirellMessageBox(owner,
               Str(146, "“%1” can't be found. Remove it from the catalog?").arg(gone->GetDisplayName()),
               MessageButtons::YesNo, MessageIcon::Question,
               {.action = Str(227734, "Remove"), .title = title, .defaultAnswer = MessageAnswer::No})
        == MessageAnswer::Yes;
}

// The one that was looked at, or else the first that the mode knows. -1: there is none.
int FindFirstFor(AppMode mode, const CDirRefTable& entries, const DirEntryRefCountPtr& wanted)
{
    const int index = std::max(0, entries.Find(wanted));
    if (entries.IsEmpty() || CanOpenIn(mode, entries[index]))
        return index;
    const auto found
        = std::ranges::find_if(entries, [mode](const DirEntryRefCountPtr& entry) { return CanOpenIn(mode, entry); });
    return found == entries.end() ? -1 : int(found - entries.begin());
}

} // namespace

void CBrowser::TakeOpenCommands()
{
    for (const AppMode mode : AllModes)
        if (mode != AppMode::Manage)
            On(
                ModeCommand(mode), [this, mode] { SwitchTo(mode); },
                [this, mode](CmdUI& ui) {
                    ui.isShown = HasMode(mode);
                    ui.enabled = FrameModeOf(mode) != AppMode::View || (m_fileList && m_fileList->HasFiles());
                });
    On(Cmd::Open, [this] { OpenFiles(); });
    On(
        Cmd::CopyPicture,
        [this] { CopyPicture(*this, Workers(), {GetEntries(EntrySource::Selection, Which::Selected).GetAt(0)}); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = GetSelectionProperties();
            ui.enabled = selection.count == 1 && selection.allImages;
        });
    On(
        Cmd::GoToItsFolder, [this] { GoToFolderOfSelection(); },
        [this](CmdUI& ui) {
            ui.enabled = GetSelectedCount(EntrySource::Selection) == 1
                && (!GetSingleFolder() || m_basket || IsLinkToFile(GetFocusedEntry(EntrySource::ItemSelection)));
        });
}

CDirRefTable CBrowser::GetListedPictures() const
{
    return m_fileList->GetGroups()->GetViewableEntries();
}

void CBrowser::SwitchTo(AppMode mode)
{
    if (!MayOpenMode(mode, *this))
        return;
    const ManagePane* const basket = GetBasket();
    const CDirRefTable all = basket ? basket->entries(Which::All) : m_fileList->GetEntries();
    const CDirRefTable selected = basket ? basket->entries(Which::Selected) : m_fileList->GetSelection();
    const CDirRefTable chosen = selected.GetCount() == all.GetCount() ? CDirRefTable() : selected.Filter(IsViewable);
    const CDirRefTable shown = chosen.GetCount() > 1 ? chosen : basket ? all : GetListedPictures();
    const DirEntryRefCountPtr focused = basket ? selected.GetAt(0) : m_fileList->GetEntry(m_fileList->GetMeantRow());
    if (FrameModeOf(mode) != AppMode::View)
        SwitchMode(GetGroup(), mode, {shown, focused, GetSingleFolder()});
    else if (const bool isAlone = selected.GetCount() == 1 && !selected[0]->IsFolder();
             isAlone && !CanOpenIn(mode, selected[0]))
        Refuse(mode, selected[0]);
    else if (const int first = FindFirstFor(mode, shown, focused); first >= 0)
        OpenIn(mode, shown, first);
    else
        MirellMessageBox(this, Str(284, "None of the selected files can be opened in this mode."));
}

void CBrowser::Refuse(AppMode mode, const DirEntryRefCountPtr& entry)
{
    if (entry->IsDocumentFormat() && !m_isPart)
        m_fileList->ShellOpen(entry);
    else
        TellThatItCantOpen(mode, entry, *this);
}

void CBrowser::OpenSelectionInViewer(const CDirRefTable& entries, int index)
{
    OpenIn(AppMode::View, entries, index);
}

void CBrowser::OpenIn(AppMode mode, const CDirRefTable& entries, int index)
{
    if (entries.IsEmpty()) {
        MirellMessageBox(this, Str(1060, "There is nothing to view."));
        return;
    }
    const DirEntryRefCountPtr first = entries[std::clamp(index, 0, entries.GetCount() - 1)];
    const DirEntryRefCountPtr there = AskForVolume(this, first);
    if (!there)
        return;
    if (there != first) // its drive is back; the others are found when this list is read again
        return OpenIn(mode, CDirRefTable({there}), 0);
    if (const Presence presence = LookFor(first, Workers()); presence != Presence::There) {
        if (AskToForget(this, first, presence))
            Workers().Start(
                QStringLiteral("Forget a file"), [this, first, data = GetDataManager(), port = Port()](auto&) {
                    if (first->Exists(true)) // it has come back meanwhile
                        return;
                    if (!KeepWorkOnLost(first)) { // others may only have moved it
                        port.Post(
                            [this] { MirellMessageBox(this, Str(124005, "The catalog didn't take the change.")); });
                        return;
                    }
                    data->RemoveEntry(first, true);
                    port.Post([this, first] {
                        BroadcastFileChanges({.deleted = CDirRefTable({first})}, m_fileList->GetChoice());
                    });
                });
        return;
    }

    // One picture of the list brings the others along, unless the person wants to see it alone.
    const CDirRefTable listed = GetListedPictures();
    const int selected = m_fileList->GetSelectedCount();
    const bool isOne = !GetBasket()
        && (entries.GetCount() == 1 || (selected <= 1 && entries.GetCount() == listed.GetCount()))
        && listed.Find(first) >= 0;
    const bool viewsList = isOne && (selected == 0 || GetOptions()->Get<orv::CViewerOptions>()->viewAll);
    const CDirRefTable pictures = viewsList ? listed : isOne ? CDirRefTable({first}) : entries;
    const bool opensBeside = mode == AppMode::View && QApplication::keyboardModifiers() & Qt::ShiftModifier;
    if (!opensBeside)
        m_isListViewed = viewsList;
    SwitchMode(opensBeside ? Application()->CreateViewGroup() : GetGroup(), mode, {pictures, first});
}

// New files come to the window that is seen, in the order and through the filters of this one.
void CBrowser::TellViewer()
{
    auto* viewer = m_isListViewed && GetGroup() ? GetGroup()->Get<IViewerHost>() : nullptr;
    if (viewer && viewer->GetFrameWnd()->isVisible())
        viewer->Listing().Complete(GetListedPictures());
}

void CBrowser::TakeOver(const ModeHandOver& handOver)
{
    const DirEntryRefCountPtr& current = handOver.current;
    if (handOver.isNew) // the program was started with a picture
        OpenStartFolder(handOver.folder);
    const CDirRefTable chosen = handOver.chosen.IsEmpty() ? CDirRefTable({current}) : handOver.chosen;
    if (current && !m_fileList->GetGroups()->Contains(current))
        BrowseAndSelect(current, chosen);
    else if (current && (!handOver.chosen.IsEmpty() || m_fileList->GetSelectedCount() <= 1)) // several: made with care
        m_fileList->SelectEntries(chosen);

    if (!m_active)
        m_fileList->FocusList(); // a window that was left from a dialog has forgotten it
    if (!m_isPart)
        show();
    m_sinceInput.start(); // whoever comes back is about to work with what is selected
    Notify(orv::Notification::AfterModeHandOver);
    Notify(orv::Notification::FrameActivated);
}

void CBrowser::BrowseAndSelectEntry(const DirEntryRefCountPtr& entry)
{
    BrowseAndSelect(entry, CDirRefTable({entry}));
}

// The folder of the entry, and in it all that are chosen.
void CBrowser::BrowseAndSelect(const DirEntryRefCountPtr& entry, const CDirRefTable& chosen)
{
    const DirEntryRefCountPtr folder = entry->GetParent();
    if (!folder)
        return;
    const auto select = [this, chosen] { m_fileList->SelectWhenListed(chosen); };
    if (GetSingleFolder() == folder)
        return select();
    // What is still shown may hold it, too.
    const bool isListed = m_fileList->FindRow(entry) >= 0;
    OnFoldersSelected(CDirRefTable({folder}), false);
    if (isListed)
        connect(m_filter.get(), &CViewFilter::ListingChanged, this, select, Qt::SingleShotConnection);
    else
        select();
}

void CBrowser::OpenFiles()
{
    const orv::FileDialogPtr<COpenPicturesDlg> dialog(new COpenPicturesDlg(this, *GetOptions(), GetDefaultFolder()));
    if (dialog->exec() != QDialog::Accepted)
        return;
    CDirRefTable pictures;
    for (const QString& file : dialog->GetPaths())
        if (const DirEntryRefCountPtr entry = GetDataManager()->GetEntryForPath(file); entry && entry->IsImage())
            pictures.Add(entry);
    if (!pictures.IsEmpty()) {
        OpenSelectionInViewer(pictures, 0);
        m_isListViewed = false;
    } else {
        MirellMessageBox(this, Str(1036, "The chosen files can't be opened as pictures."));
    }
}

// Of a link: to the folder that holds what it leads to.
void CBrowser::GoToFolderOfSelection()
{
    DirEntryRefCountPtr entry = GetEntries(EntrySource::ItemSelection, Which::Selected).GetAt(0);
    if (const DirEntryRefCountPtr target = entry && entry->IsLink() ? entry->GetLinkTarget() : DirEntryRefCountPtr())
        entry = target;
    if (entry)
        BrowseAndSelectEntry(entry);
}
