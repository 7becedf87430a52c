#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/SearchRules/SavedSearchCommands.h"
#include "Products/Mirell/SearchRules/SavedSearchUT.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CategoryIcons.h"
#include "Products/Mirell/Trees/CCategoryCreateDlg.h"
#include "Products/Mirell/Trees/CCategoryTree.h"
#include "Products/Mirell/Trees/Commands.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QMenu>
#include <QMouseEvent>

CCategoryTreeCtrl::CCategoryTreeCtrl(IBrowser& browser, QWidget* parent)
    : CCategoryTreeCtrl(browser, new CCategoryTree(*browser.GetDataManager()), parent)
{
}

CCategoryTreeCtrl::CCategoryTreeCtrl(IBrowser& browser, CCategoryTree* tree, QWidget* parent)
    : CBaseCategoryTreeCtrl(browser, tree, CCategoryTree::ReadCatalog, parent)
    , m_tree(tree)
{
    setAccessibleName(orv::Str(985, "Catalog"));
    TakeCommands();
    TakeSearchCommands();
    ApplyOptions();
    connect(this, &QTreeView::collapsed, m_tree, &CCategoryTree::ReadAgainWhenOpened);
    connect(m_tree, &CCategoryTree::PropertiesRead, this, [this] {
        if (!IsChoosing())
            FollowFilter();
    });
}

void CCategoryTreeCtrl::ApplyOptions()
{
    CBaseCategoryTreeCtrl::ApplyOptions();
    const auto options = GetBrowser().GetOptions()->Get<orv::CCategoryTreeOptions>().Lock();
    SetTicking(options->showCategoryTreeEasySelect,
        options->enableCategoryTreeEasySelectTooltip ? BoxTip::Explains : BoxTip::None);
}

// Choosing

void CCategoryTreeCtrl::ShowChosen()
{
    const CatalogSelection selection = m_tree->ToSelection(selectionModel()->selectedIndexes());
    const bool isHeading = m_tree->GetItem(currentIndex()).IsHeading();
    if (!selection.IsEmpty() || (GetBrowser().GetViewFilter()->GetState().IsCombined() && !isHeading))
        GetBrowser().OnCategoriesSelected(selection);
    else if (isHeading)
        FollowFilter(); // the keyboard only passes it
    else if (GetBrowser().GetViewFilter()->GetState().mode == ViewFilterMode::Catalog)
        GetBrowser().GetViewFilter()->ShowLastFolders(); // the last tick was taken away
}

void CCategoryTreeCtrl::FollowFilter()
{
    const CatalogSelection& shown = GetBrowser().GetViewFilter()->GetState().catalog;
    m_tree->ReadPropertiesOf(shown); // else a further choice would lose them
    const QModelIndexList rows = m_tree->ToRows(shown);
    if (std::ranges::is_permutation(rows, selectionModel()->selectedIndexes()))
        return;
    const QModelIndex current = currentIndex();
    SelectRows(rows);
    if (hasFocus() && current.isValid())
        selectionModel()->setCurrentIndex(current, QItemSelectionModel::NoUpdate);
}

// A heading opens and closes.
void CCategoryTreeCtrl::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex item = indexAt(event->position().toPoint());
    if (item.isValid() && event->button() == Qt::LeftButton) {
        const int fromItem = event->position().toPoint().x() - visualRect(item).left();
        if (m_tree->GetItem(item).IsHeading() && fromItem >= 0) {
            setExpanded(item, !isExpanded(item));
            return;
        }
    }
    CBaseCategoryTreeCtrl::mousePressEvent(event);
}

void CCategoryTreeCtrl::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_Insert) {
        OnCmdMsg(Cmd::NewCategory, nullptr);
        return;
    }
    if (event->key() != Qt::Key_Space || !event->text().trimmed().isEmpty()) {
        CBaseTreeCtrl::keyPressEvent(event);
        return;
    }
    QKeyEvent withControl(event->type(), event->key(), event->modifiers() | Qt::ControlModifier, event->text());
    CBaseTreeCtrl::keyPressEvent(&withControl);
}

// Commands

namespace {

CatalogKind KindBelow(const CatalogTreeItem& parent)
{
    const bool isKeyword = parent.kind == CatalogKind::Keyword
        || (parent.kind == CatalogKind::Heading && parent.id == CCategoryTree::Keywords);
    return isKeyword ? CatalogKind::Keyword : CatalogKind::Category;
}

} // namespace

bool CCategoryTreeCtrl::IsTopOf(const CatalogTreeItem& item, const QModelIndex& target) const
{
    return m_tree->GetItem(target).IsSame({CatalogKind::Heading,
        item.kind == CatalogKind::Keyword ? CCategoryTree::Keywords : CCategoryTree::Categories});
}

void CCategoryTreeCtrl::TakeCommands()
{
    On(
        Cmd::NewCategory,
        [this] { NewItem(KindBelow(GetTarget()), GetTarget().IsOwn() ? GetTarget() : CatalogTreeItem()); },
        [this](CmdUI& ui) {
            if (KindBelow(GetTarget()) == CatalogKind::Keyword)
                ui.text = orv::Str(124004, "New keyword…");
        });
    On(Cmd::NewTopCategory, [this] { NewItem(CatalogKind::Category, {}); });
    On(Cmd::NewKeyword, [this] { NewItem(CatalogKind::Keyword, {}); });
    On(
        Cmd::CategoryIcon, [this] { ChooseIcon(GetTarget()); },
        [this](CmdUI& ui) {
            ui.isShown = GetTarget().kind == CatalogKind::Category && m_tree->GetParentId(GetTargetIndex()) == 0;
        });
}

void CCategoryTreeCtrl::NewItem(CatalogKind kind, const CatalogTreeItem& parent)
{
    WhenRead([=, this] {
        CCategoryCreateDlg dialog(this, kind, m_tree->GetBranches(kind), parent);
        if (dialog.exec() == QDialog::Accepted)
            Create(dialog.GetItem(), dialog.GetParentId());
    });
}

void CCategoryTreeCtrl::ChooseIcon(const CatalogTreeItem& category)
{
    QMenu menu(this);
    for (const CategoryIcon& icon : GetCategoryIcons()) {
        QAction* const action = menu.addAction(ThemeIcon(QString::fromLatin1(icon.icon)), orv::Str(icon.name));
        action->setData(icon.id);
        if (icon.id == FindCategoryIcon(category.iconId).id)
            menu.setActiveAction(action);
    }
    const QRect row = visualRect(GetTargetIndex()).intersected(viewport()->rect());
    if (const QAction* chosen = menu.exec(viewport()->mapToGlobal(row.bottomLeft())))
        Change([id = category.id, icon = chosen->data().toInt()](CDataManager& data) {
            CDBCategoryRec record;
            CCategoryHelper* const helper = data.GetCategoryHelper();
            return helper->GetCategoryInfo(id, record) && helper->SetRootIconID(record.CAT_ROOTID, icon);
        });
}

// Saved searches

void CCategoryTreeCtrl::TakeSearchCommands()
{
    const auto tell = [this](SavedSearchUT::Action action) {
        const SavedSearchUT news(action, GetTarget().name);
        GetBrowser().Notify(&news);
    };
    On(
        Cmd::OpenSavedSearch, [tell] { tell(SavedSearchUT::Action::Open); },
        [this](CmdUI& ui) { ui.enabled = GetTarget().kind == CatalogKind::SavedSearch; });
    On(Cmd::NewSavedSearch, [tell] { tell(SavedSearchUT::Action::New); });

    const auto options = GetBrowser().GetOptions()->Get<orv::CCategoryTreeOptions>();
    for (const bool all : {true, false})
        On(
            all ? Cmd::MatchAllSearches : Cmd::MatchAnySearch,
            [=, this] {
                options->categoryTreeSavedSearchesMatchAll = all;
                if (CViewFilter* filter = GetBrowser().GetViewFilter();
                    filter->GetState().catalog.savedSearches.size() > 1)
                    filter->FilterAgain();
            },
            [=](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = options->categoryTreeSavedSearchesMatchAll == all;
            });
}

void CCategoryTreeCtrl::RenameItem(const CatalogTreeItem& item, const QString& name)
{
    if (item.kind != CatalogKind::SavedSearch)
        return CBaseCategoryTreeCtrl::RenameItem(item, name);
    ConfirmRenameSavedSearch(GetBrowser(), item.name, name);
    WhenRead([this, item, name] { // with its name it is another row
        if (!m_tree->FindItem(item).isValid())
            Reveal(CCategoryTree::SavedSearchItem(name));
    });
}

void CCategoryTreeCtrl::DeleteTarget()
{
    if (GetTarget().kind == CatalogKind::SavedSearch)
        ConfirmDeleteSavedSearch(GetBrowser(), GetTarget().name);
    else
        CBaseCategoryTreeCtrl::DeleteTarget();
}

void CCategoryTreeCtrl::ShowContextMenu(QPoint globalPosition)
{
    const CatalogTreeItem item = GetTarget();
    const auto isHeading = [&](int text) { return item.IsSame({CatalogKind::Heading, text}); };
    const char* const menu = item.IsOwn()                                                  ? "OnCatalogItem"
        : isHeading(CCategoryTree::Categories)                                             ? "OnCatalogHeading"
        : isHeading(CCategoryTree::Keywords)                                               ? "OnKeywordsHeading"
        : item.kind == CatalogKind::SavedSearch || isHeading(CCategoryTree::SavedSearches) ? "OnSavedSearch"
        : item.TakesPictures()                                                             ? "OnRatingOrLabel"
                                                                                           : "OnCatalog";
    ShowMenu(menu, globalPosition);
}
