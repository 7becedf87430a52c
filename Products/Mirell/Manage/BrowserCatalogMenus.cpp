// The menus of the Manage window that list what the catalog has: to give it to pictures, or to show only those.
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Trees/Assignment.h"
#include "Products/Mirell/Trees/CatalogMenus.h"
#include "Products/Mirell/Trees/CCategoryTreeBar.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/CCollectionTreeBar.h"
#include "Products/Mirell/Trees/CCollectionTreeCtrl.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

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
    const auto takesValues = [this] {
        const CSelectionProperties selection = GetSelectionProperties(EntrySource::ItemSelection);
        return selection.hasFiles && selection.TakesCatalogValues();
    };
    for (const auto kind : {CatalogKind::Category, CatalogKind::Collection})
        On(
            kind == CatalogKind::Category ? 9501 : 23430,
            [this, kind] { RemoveAllAssignments(*this, kind, m_fileList->GetSelection()); },
            [=](CmdUI& ui) { ui.enabled = takesValues(); });
    On(
        23428,
        [this] {
            if (const CatalogTreeItem* target = m_collections->GetTargetCollection())
                ChangeAssignment(*this, *target, m_fileList->GetSelection(), Assignment::Give);
        },
        [=, this](CmdUI& ui) {
            const CatalogTreeItem* target = m_collections ? m_collections->GetTargetCollection() : nullptr;
            ui.enabled = target && takesValues();
            if (target)
                ui.text = Str(126011, "Add to “%1”").arg(QString(target->name).replace(u'&', u"&&"_s));
        });
    const auto shownCollection = [this]() -> const CatalogTreeItem* {
        return m_collections && m_filter->GetState().collections.size() == 1
            ? m_collections->FindCollection(m_filter->GetState().collections[0].id)
            : nullptr;
    };
    On(
        23429,
        [=, this] {
            if (const CatalogTreeItem* shown = shownCollection())
                ChangeAssignment(*this, *shown, m_fileList->GetSelection(), Assignment::Take);
        },
        [=](CmdUI& ui) { ui.enabled = shownCollection() && shownCollection()->TakesPictures() && takesValues(); });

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
            FillAssignmentMenu(menu, *this, kind,
                m_fileList->GetSelectionFacts().TakesCatalogValues() ? m_fileList->GetSelection() : CDirRefTable());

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
            action.setEnabled(!item.IsSet());
        });
}
