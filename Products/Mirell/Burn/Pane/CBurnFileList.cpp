#include "Products/Mirell/Burn/Pane/CBurnFileList.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Burn/Model/CBurnBasket.h"
#include "Products/Mirell/Burn/Pane/CBurnFolderTreeCtrl.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/FileMimeData.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

CBurnFileList::CBurnFileList(IBrowser& browser, CBurnBasket& basket, CBurnFolderTreeCtrl& folders, QWidget* parent)
    : CCollectedFileList(browser, parent, u"BurnBasket"_s)
    , m_basket(basket)
    , m_folders(folders)
{
    GetListCtrl()->setObjectName(u"BurnList"_s);
    GetListCtrl()->setAccessibleName(Str(103, "Burn basket"));
    GetListCtrl()->SetEmptyMessage(Str(227876, "Drag files and folders here to burn them."));
    GetListCtrl()->ApplyViewMode();
    TakeCommands();
    connect(this, &CCollectedFileList::EntriesChanged, this,
        [this] { m_basket.SetFiles(m_folders.GetFolder(), GetGroups()->GetAllEntries()); });
    connect(&basket, &CBurnBasket::Changed, this, &CBurnFileList::ShowFiles);
    connect(&folders, &CBurnFolderTreeCtrl::FolderChosen, this, &CBurnFileList::ShowFiles);
    ShowFiles();
}

void CBurnFileList::ShowFiles()
{
    const BurnFolder& folder = m_basket.GetFolder(m_folders.GetFolder());
    const bool isSame = std::exchange(m_shown, folder.id) == folder.id;
    CDirRefTable files;
    for (const BurnFile& file : folder.files)
        files.Add(file.entry);
    const CDirRefTable shown = GetGroups()->GetAllEntries();
    if (std::equal(files.begin(), files.end(), shown.begin(), shown.end()))
        return GetListCtrl()->viewport()->update(); // one may have another name
    auto groups = std::make_shared<CGroupTable>();
    if (!files.IsEmpty())
        groups->AddEntries(files);
    SetListing(std::move(groups), isSame ? Keep::Selection : Keep::Nothing);
}

void CBurnFileList::TakeCommands()
{
    Include(m_selectionCommands);
    // Of the folders, when the keyboard is there. Only the basket changes.
    const auto isFolderMeant = [this] { return m_folders.hasFocus(); };
    On(
        Cmd::Delete, [=, this] { isFolderMeant() ? m_basket.RemoveFolder(m_folders.GetFolder()) : RemoveSelected(); },
        [=, this](CmdUI& ui) { ui.enabled = isFolderMeant() ? m_folders.GetFolder() != 0 : GetSelectedCount() > 0; });
    On(
        Cmd::Rename,
        [=, this] {
            isFolderMeant() ? m_folders.EditFolder(m_folders.GetFolder())
                            : GetListCtrl()->BeginLabelEdit(GetListCtrl()->GetFocusRow());
        },
        [=, this](CmdUI& ui) { ui.enabled = isFolderMeant() ? m_folders.GetFolder() != 0 : GetSelectedCount() == 1; });
    for (const auto& [command, style] : {std::pair(Cmd::ShowThumbnails, FileListStyle::Thumbnails),
             {Cmd::ShowIcons, FileListStyle::Icons}, {Cmd::ShowList, FileListStyle::List}})
        On(
            command, [this, style = style] { SetStyle(style); },
            [this, style = style](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = GetStyle() == style;
            });
}

void CBurnFileList::FocusList()
{
    GetListCtrl()->setFocus();
}

void CBurnFileList::ActivateSelection()
{
    const CDirRefTable all = GetEntries();
    if (const int index = all.Find(GetEntry(GetMeantRow())); index >= 0)
        GetBrowser().OpenSelectionInViewer(all, index);
}

void CBurnFileList::OnContextMenu(QPoint globalPosition, MenuPlace place)
{
    CommandActions& actions = GetBrowser().GetFrameWnd()->Actions();
    const bool isOnItems = place == MenuPlace::Items && GetSelectedCount() > 0;
    QMenu* const menu = actions.MakeMenu(isOnItems ? u"OnBurnItems"_s : u"OnBurnBasket"_s, GetListCtrl());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

QSize CBurnFileList::GetThumbnailSize() const
{
    return ThumbnailOptions()->GetThumbCellSize(orv::CThumbnailOptions::Cell::Small);
}

ThumbnailFacts CBurnFileList::GetThumbnailFacts(ListLayout::Position item) const
{
    ThumbnailFacts facts = CCollectedFileList::GetThumbnailFacts(item);
    const auto entry = GetEntry(item);
    const std::vector<BurnFile>& files = m_basket.GetFolder(m_folders.GetFolder()).files;
    if (const auto file = std::ranges::find(files, entry, &BurnFile::entry); entry && file != files.end())
        facts.name = file->name; // on the disc
    return facts;
}

bool CBurnFileList::RenameEntry(const DirEntryRefCountPtr& entry, const QString& name)
{
    if (m_basket.RenameFile(m_folders.GetFolder(), entry, name))
        return true;
    MirellMessageBox(GetListCtrl(), Str(227874, "There is something called “%1” already.").arg(name));
    return false;
}

bool CBurnFileList::Takes(const IDirEntry& entry) const
{
    return CBurnBasket::Takes(entry);
}

// Folders become folders of the disc.
void CBurnFileList::Drop(const QMimeData& data, int row, Qt::DropAction action)
{
    CDirRefTable folders;
    for (const QString& path : GetFilePaths(data))
        if (const auto entry = GetBrowser().GetDataManager()->GetEntryForPath(path); entry && entry->IsFolder())
            folders.Add(entry);
    if (folders.IsEmpty())
        return CCollectedFileList::Drop(data, row, action);
    CDirRefTable entries;
    for (const QString& path : GetFilePaths(data))
        entries.Add(GetBrowser().GetDataManager()->GetEntryForPath(path));
    m_basket.Add(m_folders.GetFolder(), entries);
}
