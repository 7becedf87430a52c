#include "Products/Mirell/Baskets/CImageBasket.h"

#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CThumbnailOptions.h"
#include "Common/ThemeLib/CMirellDialog.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Baskets/CImageBasketGroup.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/FileList/CAdvancedFileListCtrl.h"
#include "Products/Mirell/FileList/Commands.h"
#include "Products/Mirell/FileOperations/CFileOperation.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QMenu>
#include <QRadioButton>
#include <QScopeGuard>
#include <QVBoxLayout>

using namespace Qt::StringLiterals;
using orv::Str;

CImageBasket::CImageBasket(IBrowser& browser, CImageBasketGroup& baskets, QWidget* parent)
    : CCollectedFileList(browser, parent, u"Image Basket"_s)
    , m_baskets(baskets)
{
    GetListCtrl()->setObjectName(u"Basket"_s);
    GetListCtrl()->setAccessibleName(Str(1011, "Picture basket"));
    GetListCtrl()->SetEmptyMessage(Str(1067, "Drag files here to collect them."));
    GetListCtrl()->ApplyViewMode();
    TakeCommands();
    connect(this, &CCollectedFileList::EntriesChanged, this,
        [this] { m_baskets.SetItems(m_baskets.GetActive(), GetGroups()->GetAllEntries()); });
    connect(&baskets, &CImageBasketGroup::BasketsChanged, this, &CImageBasket::ShowItems);
    connect(&baskets, &CImageBasketGroup::ItemsChanged, this, &CImageBasket::ShowItems);
    connect(&baskets, &CImageBasketGroup::PicturesChanged, this, [this](const auto& entries, bool havePixelsChanged) {
        RedrawEntries(entries, havePixelsChanged ? Picture::Changed : Picture::Same);
    });
    ShowItems();
}

void CImageBasket::ShowItems()
{
    const int basket = m_baskets.GetActive();
    if (basket < 0)
        return;
    const bool isSame = std::exchange(m_shown, basket) == basket;
    const CDirRefTable items = m_baskets.GetItems(basket), shown = GetGroups()->GetAllEntries();
    if (std::equal(items.begin(), items.end(), shown.begin(), shown.end()))
        return;
    auto groups = std::make_shared<CGroupTable>();
    if (!items.IsEmpty())
        groups->AddEntries(items);
    SetListing(std::move(groups), isSame ? Keep::Selection : Keep::Nothing);
}

void CImageBasket::TakeCommands()
{
    Include(m_selectionCommands);
    const auto allCan = [this](bool EntryCapabilities::*can) {
        return [this, can](CmdUI& ui) { ui.enabled = GetSelectionFacts().can.*can; };
    };
    for (const auto& [command, transfer, can] : {std::tuple(Cmd::Copy, FileTransfer::Copy, &EntryCapabilities::canCopy),
             {Cmd::Cut, FileTransfer::Move, &EntryCapabilities::canMove}})
        On(
            command,
            [this, transfer = transfer] { CCutWatch::Get().PutSelectionOnClipboard(GetSelection(), transfer); },
            allCan(can));
    for (const auto& [command, transfer, can] :
        {std::tuple(Cmd::CopyToFolder, FileTransfer::Copy, &EntryCapabilities::canCopy),
            {Cmd::MoveToFolder, FileTransfer::Move, &EntryCapabilities::canMove}})
        On(
            command,
            [this, transfer = transfer] {
                CFileOperation::TransferTo(GetBrowser(), CDirRefTable(GetSelection()), transfer);
            },
            allCan(can));
    On(
        Cmd::Delete, [this] { AskAndDelete(); }, [this](CmdUI& ui) { ui.enabled = GetSelectedCount() > 0; });
    On(
        Cmd::Rename,
        [this] {
            const CommandInfo* const several = GetSelectedCount() > 1 ? FindCommand(u"BatchRename"_s) : nullptr;
            if (several)
                GetBrowser().GetFrameWnd()->OnCmdMsg(several->id, nullptr);
            else
                GetListCtrl()->BeginLabelEdit(GetMeantRow());
        },
        allCan(&EntryCapabilities::canRename));
    for (const auto& [command, style] :
        {std::pair(Cmd::ShowThumbnails, FileListStyle::Thumbnails), {Cmd::ShowIcons, FileListStyle::Icons},
            {Cmd::ShowList, FileListStyle::List}, {Cmd::ShowDetails, FileListStyle::Details},
            {Cmd::ShowTiles, FileListStyle::Tiles}, {Cmd::ShowThumbnailDetails, FileListStyle::ThumbnailDetails}})
        On(
            command, [this, style = style] { SetStyle(style); },
            [this, style = style](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = GetStyle() == style;
            });
}

void CImageBasket::FocusList()
{
    GetListCtrl()->setFocus();
}

QSize CImageBasket::GetThumbnailSize() const
{
    return ThumbnailOptions()->GetThumbCellSize(orv::CThumbnailOptions::Cell::Small);
}

bool CImageBasket::Takes(const IDirEntry& entry) const
{
    return CImageBasketGroup::Takes(entry);
}

void CImageBasket::ActivateSelection()
{
    const CDirRefTable all = GetEntries();
    if (const int index = all.Find(GetEntry(GetMeantRow())); index >= 0)
        GetBrowser().OpenSelectionInViewer(all, index);
}

void CImageBasket::OnContextMenu(QPoint globalPosition, MenuPlace place)
{
    CommandActions& actions = GetBrowser().GetFrameWnd()->Actions();
    const bool isOnItems = place == MenuPlace::Items && GetSelectedCount() > 0;
    QMenu* const menu = actions.MakeMenu(isOnItems ? u"OnBasketItems"_s : u"OnBasket"_s, GetListCtrl());
    menu->setAttribute(Qt::WA_DeleteOnClose);
    menu->popup(globalPosition);
}

bool CImageBasket::CanRename(const IDirEntry& entry) const
{
    return entry.GetCapabilities().canRename;
}

bool CImageBasket::RenameEntry(const DirEntryRefCountPtr& entry, const QString& name)
{
    return CFileOperation::Rename(
        GetBrowser(), entry, name, [this, entry] { GetListCtrl()->BeginLabelEdit(FindRow(entry)); });
}

// "Delete" may mean the place in the basket, or the file.
void CImageBasket::AskAndDelete()
{
    const auto options = GetBrowser().GetOptions()->Get<orv::CBrowserOptions>();
    CMirellDialog dialog(GetListCtrl()->window(), Str(221020, "Delete from the basket"), 400);
    auto* const fromBasket = new QRadioButton(Str(221021, "&Take them out of the basket"));
    auto* const files = new QRadioButton(Str(221022, "Delete the &files"));
    (options->imageBasketDeleteFromFileSystem ? files : fromBasket)->setChecked(true);
    dialog.Body()->addWidget(fromBasket);
    dialog.Body()->addWidget(files);
    dialog.SetAction(Str(221023, "Delete"));
    (files->isChecked() ? files : fromBasket)->setFocus();
    const CDirRefTable chosen = GetSelection();
    if (dialog.exec() != QDialog::Accepted)
        return;
    options->imageBasketDeleteFromFileSystem = files->isChecked();
    if (files->isChecked())
        CFileOperation::Delete(GetBrowser(), chosen);
    else
        m_baskets.Remove(chosen);
}

// Dragging and dropping

void CImageBasket::BeginDrag()
{
    m_draggedFrom = m_shown;
    const auto ended = qScopeGuard([this] { m_draggedFrom.reset(); });
    CCollectedFileList::BeginDrag();
}

bool CImageBasket::CanReorder() const
{
    return !m_draggedFrom || m_draggedFrom == m_shown;
}

Qt::DropAction CImageBasket::ChooseDropAction(
    const QMimeData& data, int row, Qt::DropActions possible, Qt::KeyboardModifiers modifiers) const
{
    if (GetCatalogItem(data))
        return TakesCatalogItem(data, row) ? Qt::CopyAction : Qt::IgnoreAction;
    return CCollectedFileList::ChooseDropAction(data, row, possible, modifiers);
}

bool CImageBasket::TakesDrop(const QMimeData& data, int row) const
{
    return TakesCatalogItem(data, row);
}

void CImageBasket::Drop(const QMimeData& data, int row, Qt::DropAction action)
{
    if (GetCatalogItem(data))
        GiveCatalogItem(data, row);
    else
        CCollectedFileList::Drop(data, row, action);
}
