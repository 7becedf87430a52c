// The menus of the Manage window that list what the catalog has: to give it to pictures, or to show only those.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Records/TreeRecords.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CatalogMenus.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CCollectionTreeBar.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"

#include <QMenu>

using namespace Qt::StringLiterals;
using orv::Str;

void CBrowser::TakeCatalogMenuCommands()
{
    // The panes ask for the names, also while they aren't seen.
    const auto forward = [this](int command, auto pane) {
        On(command, [this, command, pane] {
            (this->*pane)->EnsureContent();
            (this->*pane)->GetTreeCtrl()->OnCmdMsg(command, nullptr);
        });
    };
    forward(9502, &CBrowser::m_catalog);
    forward(124034, &CBrowser::m_catalog);
    forward(23406, &CBrowser::m_collections);
    On(
        9501, [this] { RemoveAllCategories(); },
        [this](CmdUI& ui) {
            const CSelectionProperties selection = GetSelectionProperties(EntrySource::ItemSelection);
            ui.enabled = selection.hasFiles && selection.TakesCatalogValues();
        });

    // A moment before they can be opened, so that the catalog has answered by then.
    connect(&Actions(), &CommandActions::MenuAboutToShow, this, [this](const QMenu* opening) {
        for (const QAction* action : opening->actions())
            if (QMenu* menu = action->menu())
                FillFromCatalog(*menu);
    });
}

// The menus of the resources say by their names what they are to list.
void CBrowser::FillFromCatalog(QMenu& menu)
{
    constexpr std::pair<QLatin1StringView, CatalogKind> giving[] = {{"GiveCategory"_L1, CatalogKind::Category},
        {"GiveKeyword"_L1, CatalogKind::Keyword}, {"AddToCollection"_L1, CatalogKind::Collection}};
    for (const auto& [name, kind] : giving)
        if (menu.objectName() == name)
            FillCatalogMenu(
                menu, *this, kind,
                [this](const CatalogTreeItem& item) {
                    ChangeAssignment(*this, item, m_fileList->GetSelection(), Assignment::Give);
                },
                [this](QAction& action, const CatalogTreeItem& item) {
                    action.setEnabled(item.TakesPictures() && m_fileList->GetSelectionFacts().TakesCatalogValues());
                });

    const bool byCategory = menu.objectName() == "ViewByCategory"_L1;
    if (!byCategory && menu.objectName() != "ViewByCollection"_L1)
        return;
    FillCatalogMenu(
        menu, *this, byCategory ? CatalogKind::Category : CatalogKind::Collection,
        [this, byCategory](const CatalogTreeItem& item) {
            m_fileList->ViewBy(byCategory ? ViewBy::Category : ViewBy::Collection, {item.id, item.name});
        },
        [this, byCategory](QAction& action, const CatalogTreeItem& item) {
            const auto options = GetOptions()->Get<orv::CFileListOptions>().Lock();
            action.setCheckable(true);
            action.setChecked(
                item.id == (byCategory ? options->viewByCategoryID.Get() : options->viewByCollectionID.Get()));
            action.setEnabled(byCategory || !(item.attributes & CollectionAttribute::Set));
        });
}

void CBrowser::RemoveAllCategories()
{
    const CDirRefTable files = m_fileList->GetSelection().Filter(&IDirEntry::IsFile);
    if (MirellMessageBox(this, Str(121109), MessageButtons::OkCancel, MessageIcon::Question, {.action = Str(121110)})
        != MessageAnswer::Ok)
        return;
    Workers().Start(u"Remove categories"_s, [this, port = Port(), &data = *GetDataManager(), files](auto&) {
        CCategoryHelper* const categories = data.GetCategoryHelper();
        port.Post([this, files, done = categories && categories->UncategorizeEntries(files)] {
            OnDirEntriesChanged(files);
            if (!done)
                MirellMessageBox(this, Str(124005));
        });
    });
}
