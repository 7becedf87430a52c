#include "Products/Mirell/FileList/CFileListController.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/ListedFolders.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/DesktopParts/KeysAhead.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CGenericOptions.h"
#include "Common/Settings/CMsShellOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Theme.h"
#include "Common/UIControls/CWindowFader.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/CWrapperWnd.h"
#include "Products/Mirell/FileOperations/ShellOpenFile.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Shell/OptionsChange.h"
#include "Products/Mirell/Shell/TellRefusal.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QDeadlineTimer>
#include <QMenu>
#include <QUrl>

using orv::Str;

constexpr int s_reportMs = 100;
constexpr int s_lastWritesMs = 4000; // after the window has closed; less than a thread store waits

CFileListController::CFileListController(IBrowser& browser)
    : CFileListControllerBase(browser)
{
    TakeViewCommands();
    TakeListCommands();
    Include(m_selectionCommands);
    TakeArrangeCommands();
    TakeAssignCommands();
    TakeFileCommands();
    browser.Attach(this);
}

CFileListController::~CFileListController()
{
    GetBrowser().Detach(this);
    m_threads.QuitAll(true); // what was rated last is still written
}

void CFileListController::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    // The lists of a group's windows share their settings, and another one may have changed them meanwhile.
    if (!notification || !GetListCtrl()
        || (notification->code != orv::Notification::OptionsUpdated
            && notification->code != orv::Notification::FrameActivated))
        return;
    if (notification->code == orv::Notification::OptionsUpdated
        && LastOptionsChange().mask
            & (OptionsChanged::ColourPage | OptionsChanged::ExifRotate | OptionsChanged::EmbeddedThumbnails))
        ForgetThumbnails();
    GetListCtrl()->ApplyViewMode();
    Q_EMIT ViewChanged();
}

QWidget* CFileListController::CreateWindows(QWidget* parent)
{
    m_wrapper = new CWrapperWnd(*this, parent);
    connect(GetListCtrl(), &CAdvancedFileListCtrl::SortRequested, this, [this](int field) {
        const ListingSort sort = GetSort();
        const bool isAgain = sort.manual == ListingSort::Manual::None && sort.field == field;
        GetBrowser().GetViewFilter()->SortBy(field, isAgain && !sort.descending);
    });
    return m_wrapper;
}

void CFileListController::FocusList()
{
    GetListCtrl()->setFocus();
}

void CFileListController::Refresh()
{
    m_isRefreshing = true;
    GetBrowser().GetViewFilter()->Refresh();
    Q_EMIT Refreshed();
}

// The listing

void CFileListController::ApplyGroupedListing(std::shared_ptr<CGroupTable> groups, Keep keep)
{
    if (std::exchange(m_hasNewFilter, false) && keep == Keep::Selection)
        keep = Keep::OnlySelection;
    const bool isRefreshed = std::exchange(m_isRefreshing, false) && keep != Keep::Nothing;
    if (isRefreshed)
        ForgetThumbnails(); // what couldn't be read is tried again, and folders show what they hold now
    if (GetListCtrl()->GetSelectionRevision() != m_selectionAtWish) // the person has gone on to other files
        SelectWhenListed({});
    const size_t listed = FindRows(m_selectWhenListed).size(); // and selected already
    const bool hadSelection = GetSelectedCount() > 0;
    SetListing(std::move(groups), keep);
    if (keep == Keep::Nothing || (keep == Keep::OnlySelection && hadSelection && GetSelectedCount() == 0))
        GetListCtrl()->OfferFocus();
    if (const DirEntryRefCountPtr focused = GetFocusedItem(); isRefreshed && focused)
        Q_EMIT PicturesChanged(CDirRefTable({focused}));
    if (isRefreshed && FileListOptions()->useAnimations)
        new CWindowFader(GetListCtrl()->viewport(), ThemeColor("FileListController/Background"));
    GetListCtrl()->RebuildColumns();
    FindExcludedFolders();
    if (listed == 0 || FindRows(m_selectWhenListed).size() > listed)
        SelectWhenListed(m_selectWhenListed);
    if (listed > 0) // the list leaves the others out
        m_selectWhenListed = {};
    OnFocusChanged(GetFocusedItem());
    GetBrowser().UpdateStatusBar();
}

// Those that are listed, and those that hold listed files.
void CFileListController::FindExcludedFolders()
{
    m_threads.QuitThread(m_exclusionSearch, false);
    m_exclusionSearch
        = m_threads.Start(QStringLiteral("Excluded folders"), [this, port = m_port, groups = GetGroups()](auto& quit) {
              const CReadWhileWanted reading(quit.GetStopToken());
              IdSet asked, excluded;
              for (const auto& entry : groups->GetAllEntries()) {
                  if (quit.IsQuitRequested())
                      return;
                  const DirEntryRefCountPtr folder = entry->IsFolder() ? entry : entry->GetParent();
                  if (folder && asked.insert(folder->GetUniqueID()).second && folder->IsExcluded()
                      && folder->GetFolderKind() != FolderKind::Online) // nobody has excluded that
                      excluded.insert(folder->GetUniqueID());
              }
              port.Post([this, excluded, stop = quit.GetStopToken()] {
                  if (!stop.stop_requested())
                      SetExcludedFolders(excluded);
              });
          });
}

void CFileListController::SetTitle(const QString& title)
{
    GetListCtrl()->SetTitle(title);
}

void CFileListController::SetEmptyMessage(const QString& text)
{
    GetListCtrl()->SetEmptyMessage(text);
}

void CFileListController::ShowBusyIndicator(bool busy)
{
    GetListCtrl()->ShowBusyIndicator(busy);
}

// New files find their place only when they have been read, and the list would stop gliding halfway to the old one.
static void ShowFocusAtOnce(CAdvancedFileListCtrl& list)
{
    const QRect row = list.GetRowRect(list.GetFocusRow());
    const QSize room = list.viewport()->size() - row.size();
    list.PlaceRowAt(list.GetFocusRow(),
        {std::clamp(row.x(), 0, std::max(0, room.width())), std::clamp(row.y(), 0, std::max(0, room.height()))});
}

void CFileListController::SelectWhenListed(const CDirRefTable& entries, Then then)
{
    m_selectWhenListed = entries;
    m_thenRename |= then == Then::Rename;
    if (entries.IsEmpty())
        m_thenRename = false;
    const auto listed = std::ssize(FindRows(entries));
    if (listed > 0 && GetListCtrl()->IsEditingLabel()) { // one has gone on to the next name already
        m_selectWhenListed = {};
        return;
    }
    if (listed > 0) {
        SelectEntries(listed < entries.GetCount() ? entries : std::exchange(m_selectWhenListed, {}));
        ShowFocusAtOnce(*GetListCtrl());
    }
    m_selectionAtWish = GetListCtrl() ? GetListCtrl()->GetSelectionRevision() : 0;
    if (listed > 0 && std::exchange(m_thenRename, false)) {
        RenameFocused();
        orv::LetKeysGo();
    }
}

// Selection

void CFileListController::OnSelectionChanged()
{
    Q_EMIT SelectionChanged();
}

void CFileListController::OnFocusChanged(const DirEntryRefCountPtr& entry)
{
    Q_EMIT FocusedEntryChanged(entry);
}

void CFileListController::ActivateSelection()
{
    const CDirRefTable selection = GetSelection();
    if (selection.IsEmpty())
        return;
    const auto isFolder = [](const DirEntryRefCountPtr& entry) { return entry->IsFolder() || entry->IsArchive(); };
    if (std::ranges::all_of(selection, isFolder)) { // several are shown together
        CDirRefTable folders;
        for (const DirEntryRefCountPtr& entry : selection) {
            const DirEntryRefCountPtr folder = entry->IsLink() ? entry->GetLinkTarget() : entry;
            if (!folder)
                return void(MirellMessageBox(GetListCtrl(), Str(51, "This item can't be opened.")));
            folders.Add(folder);
        }
        return GetBrowser().OnFoldersSelected(folders);
    }
    const DirEntryRefCountPtr first = selection[0];
    const auto options = GetBrowser().GetOptions();
    const bool isForOthers = first->IsMedia()
        ? static_cast<bool>(options->Get<orv::CMediaOptions>()->openMediaWithDefaultPlayer)
        : !first->IsImage()
            || !options->Get<orv::CMsShellOptions>()->IsFileTypeEnabled(orv::GetExtension(first->GetName()));
    if (selection.GetCount() == 1 && isForOthers) {
        ShellOpen(first);
        return;
    }

    // The viewer pages through the whole list, unless several pictures were chosen for it.
    const bool isChoice = selection.GetCount() > 1 && selection.GetCount() < GetEntries().GetCount();
    const CDirRefTable pictures = isChoice ? selection.Filter(IsViewable) : GetGroups()->GetViewableEntries();
    if (!pictures.IsEmpty())
        GetBrowser().OpenSelectionInViewer(pictures, std::max(0, pictures.Find(GetEntry(GetMeantRow()))));
}

void CFileListController::ShellOpen(const DirEntryRefCountPtr& entry)
{
    m_threads.Start(QStringLiteral("Open with the desktop"), [this, port = m_port, entry](auto&) {
        const bool isThere = entry->IsLink() ? !entry->GetLinkTarget(true).IsEmpty() : entry->Exists(true);
        port.Post([this, entry, isThere, opened = isThere && ShellOpenFile(entry->GetPath())] {
            if (!isThere)
                MirellMessageBox(GetListCtrl(), Str(51, "This item can't be opened."));
            else if (!opened)
                MirellMessageBox(GetListCtrl(), Str(122132, "“%1” can't be opened.").arg(entry->GetDisplayName()));
        });
    });
}

void CFileListController::ShowDesktopMenu(QPoint globalPosition)
{
    const CDirRefTable selection = GetSelection();
    // The focus may be on a group's title.
    const DirEntryRefCountPtr first = selection[std::max(0, selection.Find(GetEntry(GetMeantRow())))];
    QStringList paths;
    for (const DirEntryRefCountPtr& entry : selection)
        paths << entry->GetPath();
    auto* menu = new QMenu(GetListCtrl());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    const auto add = [&](const QString& text, std::function<bool()> run) {
        return menu->addAction(text, this, [this, first, run = std::move(run)] {
            m_threads.Start(QStringLiteral("Ask the desktop"), [this, port = m_port, first, run](auto&) {
                if (!run())
                    port.Post([this, first] {
                        MirellMessageBox(
                            GetListCtrl(), Str(122132, "“%1” can't be opened.").arg(first->GetDisplayName()));
                    });
            });
        });
    };
    if (!first->IsFolder()) {
        menu->setDefaultAction(
            add(Str(222230, "&Open with its program"), [path = first->GetPath()] { return ShellOpenFile(path); }));
        add(Str(222231, "Open &with…"), [path = first->GetPath()] { return ShellOpenFileWith(path); });
        menu->addSeparator();
    }
    add(Str(222232, "Show in the &file manager"), [paths] { return ShowInFileManager(paths); });
    menu->popup(globalPosition);
}

void CFileListController::OnContextMenu(QPoint globalPosition, MenuPlace place)
{
    const CDirRefTable selection = GetSelection();
    // Ctrl brings the other one of the two menus.
    const bool hasControl = QApplication::keyboardModifiers() & Qt::ControlModifier;
    if (place == MenuPlace::Items && !selection.IsEmpty()
        && hasControl != GetBrowser().GetOptions()->Get<orv::CGenericOptions>()->showShellContextAsDefault)
        return ShowDesktopMenu(globalPosition);
    const bool hasFolder = GetSelectionFacts().hasFolders;
    const bool hasOther = !GetSelectionFacts().allImages
        && std::any_of(selection.begin(), selection.end(), [](const auto& e) { return !e->IsImage(); });
    const char* list = selection.IsEmpty() ? "OnNothing"
        : hasFolder                        ? "OnFolders"
        : hasOther                         ? "OnOtherFiles"
                                           : "OnPictures";
    if (place != MenuPlace::Items)
        list = place == MenuPlace::ColumnHeader ? "OnColumn" : "OnGroup";
    QMenu* menu = GetBrowser().GetFrameWnd()->Actions().MakeMenu(QString::fromLatin1(list), GetListCtrl());
    // What can't be done with this selection isn't offered.
    GetBrowser().GetFrameWnd()->Actions().UpdateUI();
    for (QAction* action : menu->actions())
        if (!action->isEnabled())
            menu->removeAction(action);
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

// Ratings, labels, tags

void CFileListController::ChangeEntries(const CDirRefTable& entries, const std::function<bool(IDirEntry&)>& change)
{
    if (entries.IsEmpty())
        return;
    const auto cancelled = std::make_shared<std::atomic<bool>>(false);
    auto* const progress
        = new CMirellStatusBarAnimation(GetBrowser().GetFrameWnd()->StatusBar(), [cancelled] { *cancelled = true; });
    progress->AskBeforeClosing(Str(122134, "Changing files"));
    progress->HoldEnd();
    progress->SetProgress(Str(122134, "Changing files"), 0, entries.GetCount());
    // One change after the other: of two ratings in a row the second must stay.
    const auto finished = std::make_shared<std::promise<void>>();
    const std::shared_future<void> earlier = std::exchange(m_lastChange, finished->get_future().share());
    m_threads.Start(QStringLiteral("Write to catalog"), [=, this, port = m_port](auto& quit) {
        QDeadlineTimer lastWrite(QDeadlineTimer::Forever);
        const auto hasTime = [&] {
            if (quit.IsQuitRequested() && lastWrite.isForever())
                lastWrite.setRemainingTime(s_lastWritesMs);
            return !lastWrite.hasExpired();
        };
        // Waiting counts too: else changes in a queue would together outlive the window and the catalog.
        while (earlier.valid() && hasTime()
            && earlier.wait_for(std::chrono::milliseconds(s_reportMs)) != std::future_status::ready) { }
        CRefusals refusals;
        QDeadlineTimer nextReport(s_reportMs);
        for (int i = 0; i < entries.GetCount() && !*cancelled && hasTime(); ++i) {
            if (constexpr int AtOnce = 200; i % AtOnce == 0 && entries.GetCount() > 1) // each would list its folder
                SetApartBeforeScan(
                    CDirRefTable({entries.begin() + i, entries.begin() + std::min(i + AtOnce, entries.GetCount())}));
            if (!change(*entries[i]))
                refusals.Add(*entries[i]);
            if (!nextReport.hasExpired())
                continue;
            nextReport.setRemainingTime(s_reportMs);
            port.Post([=, this, total = entries.GetCount()] {
                progress->SetProgress(Str(122134, "Changing files"), i, total);
                GetListCtrl()->viewport()->update();
            });
        }
        finished->set_value();
        port.Post([=, this] {
            progress->End();
            RedrawEntries(entries);
            if (const auto& tellAllWindows = BrowseHost().OnDirEntriesChanged)
                tellAllWindows(entries);
            if (!refusals.IsEmpty())
                TellRefusal(*GetListCtrl(), refusals.GetText(), Str(122134, "Changing files"));
        });
    });
}

namespace {

CDirRefTable SelectedFiles(const CFileListController& list)
{
    CDirRefTable files = list.GetSelection();
    if (list.GetSelectionFacts().hasFolders)
        files.RemoveEntries(FindFolders(*list.GetGroups()));
    return files;
}

} // namespace

bool CFileListController::IsBasketMeant() const
{
    const EntrySource source = GetBrowser().ResolveEntrySource(EntrySource::ItemSelection);
    return source == EntrySource::ImageBasket || source == EntrySource::BurnBasket;
}

CDirRefTable CFileListController::GetMeantFiles() const
{
    return IsBasketMeant() ? GetBrowser().GetEntries(EntrySource::ItemSelection) : SelectedFiles(*this);
}

CSelectionProperties CFileListController::GetMeantFacts() const
{
    return IsBasketMeant() ? GetBrowser().GetSelectionProperties(EntrySource::ItemSelection) : GetSelectionFacts();
}

void CFileListController::SetRating(int rating)
{
    ChangeEntries(GetMeantFiles(), [rating](IDirEntry& entry) { return entry.SetRating(rating); });
}

void CFileListController::SetLabel(const QString& label)
{
    ChangeEntries(GetMeantFiles(), [label](IDirEntry& entry) { return entry.SetLabel(label); });
}

void CFileListController::ToggleTag()
{
    const CDirRefTable files = GetMeantFiles();
    ChangeEntries(files, [files, tag = std::optional<bool>()](IDirEntry& entry) mutable {
        if (!tag) // by the worker: there may be a million, and an earlier change may still be under way
            tag = !std::all_of(
                files.begin(), files.end(), [](const auto& file) { return file->IsTagged() || file->IsExcluded(); });
        return entry.SetTagged(*tag);
    });
}

// The marks of a thumbnail

// On a selected picture all selected ones are meant. Stars and the tag are given here; the rest is the window's.
bool CFileListController::OnOverlayClick(int row, OverlayKind kind, int star, QPoint globalPosition)
{
    using enum OverlayKind;
    const DirEntryRefCountPtr entry = GetEntry(row);
    if (!entry || entry->IsFolder())
        return false;
    const bool isSelected = GetListCtrl()->IsSelected(row);
    const auto meant = [&] { return isSelected ? SelectedFiles(*this) : CDirRefTable({entry}); };
    if (kind == Rating) // the shown star again takes the rating away
        ChangeEntries(meant(),
            [rating = entry->GetRating() == star ? 0 : star](IDirEntry& each) { return each.SetRating(rating); });
    else if (kind == Tagged)
        ChangeEntries(meant(), [tag = !entry->IsTagged()](IDirEntry& each) { return each.SetTagged(tag); });
    else
        return (isSelected || kind == Label || kind == AutoRotate || kind == Audio || kind == Geotagged)
            && GetBrowser().OnOverlayIconClicked(entry, globalPosition, kind, isSelected);
    return true;
}

bool CFileListController::OnOverlayContextMenu(int row, OverlayKind kind, QPoint globalPosition)
{
    using enum OverlayKind;
    return (kind == Rating || kind == Label || kind == Tagged)
        && GetBrowser().ShowEntryContextMenu(GetEntry(row), globalPosition);
}

void CFileListController::OnHotItemChanged(const DirEntryRefCountPtr& entry)
{
    if (GetBrowser().GetOptions()->Get<orv::CBrowserOptions>()->hotTracking)
        Q_EMIT HotEntryChanged(entry);
}
