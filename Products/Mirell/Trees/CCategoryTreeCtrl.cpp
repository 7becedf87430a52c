#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Search/SavedSearchUT.h"
#include "Products/Mirell/Search/StartSavedSearch.h"
#include "Products/Mirell/Trees/CCategoryTree.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QMenu>
#include <QMouseEvent>
#include <QStyledItemDelegate>

namespace {

// What is selected has its box ticked instead of a bar.
class TickingDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override
    {
        QStyledItemDelegate::initStyleOption(option, index);
        if (!(index.flags() & Qt::ItemIsSelectable))
            return;
        option->features |= QStyleOptionViewItem::HasCheckIndicator;
        option->checkState = option->state & QStyle::State_Selected ? Qt::Checked : Qt::Unchecked;
        option->state &= ~QStyle::State_Selected;
    }
};

} // namespace

CCategoryTreeCtrl::CCategoryTreeCtrl(IBrowser& browser, QWidget* parent)
    : CCategoryTreeCtrl(browser, new CCategoryTree(*browser.GetDataManager(), nullptr), parent)
{
}

CCategoryTreeCtrl::CCategoryTreeCtrl(IBrowser& browser, CCategoryTree* tree, QWidget* parent)
    : CBaseCategoryTreeCtrl(browser, tree, parent)
    , m_tree(tree)
{
    setItemDelegate(new TickingDelegate(this));
    setProperty(StyleMark::Ticking, true);
    TakeCommands();
}

// Choosing

void CCategoryTreeCtrl::ShowChosen()
{
    // A search stands for itself.
    const QModelIndex current = currentIndex();
    if (selectionModel()->isSelected(current) && m_tree->GetItem(current).kind == CatalogKind::SavedSearch) {
        const QSignalBlocker blocker(this);
        SelectRows({current});
        StartSavedSearch(GetBrowser(), m_tree->GetItem(current).name);
        return;
    }
    const CatalogSelection selection = m_tree->ToSelection(selectedIndexes());
    const ViewFilterMode shown = GetBrowser().GetViewFilter()->GetState().mode;
    if (!selection.IsEmpty())
        GetBrowser().OnCategoriesSelected(selection);
    else if (shown == ViewFilterMode::Catalog || shown == ViewFilterMode::Search)
        GetBrowser().GetViewFilter()->GoBack(); // the last tick was taken away
}

void CCategoryTreeCtrl::FollowFilter()
{
    const CHistoryItem& state = GetBrowser().GetViewFilter()->GetState();
    const QModelIndex current = currentIndex();
    const bool showsSearch = state.mode == ViewFilterMode::Search && current.isValid()
        && m_tree->GetItem(current).kind == CatalogKind::SavedSearch
        && m_tree->GetItem(current).name == state.searchText;
    if (showsSearch)
        return;
    const CatalogSelection shown = state.mode == ViewFilterMode::Catalog ? state.catalog : CatalogSelection();
    const QModelIndexList rows = m_tree->ToRows(shown);
    if (m_tree->ToSelection(selectedIndexes()) != shown || selectedIndexes().size() != rows.size())
        SelectRows(rows);
}

// A click on the box adds or takes away, one on the name chooses this item alone. A heading opens and closes.
void CCategoryTreeCtrl::mousePressEvent(QMouseEvent* event)
{
    const QModelIndex item = indexAt(event->position().toPoint());
    if (item.isValid() && event->button() == Qt::LeftButton) {
        const int fromItem = event->position().toPoint().x() - visualRect(item).left();
        if (m_tree->GetItem(item).kind == CatalogKind::Heading && fromItem >= 0) {
            setExpanded(item, !isExpanded(item));
            return;
        }
        const int box = style()->pixelMetric(QStyle::PM_IndicatorWidth, nullptr, this) + 6;
        if (fromItem >= 0 && fromItem < box) {
            QMouseEvent withControl(event->type(), event->position(), event->globalPosition(), event->button(),
                event->buttons(), event->modifiers() | Qt::ControlModifier);
            CBaseTreeCtrl::mousePressEvent(&withControl);
            return;
        }
    }
    CBaseTreeCtrl::mousePressEvent(event);
}

void CCategoryTreeCtrl::keyPressEvent(QKeyEvent* event)
{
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

bool CCategoryTreeCtrl::IsTopOf(const CatalogTreeItem& dragged, const CatalogTreeItem& target) const
{
    return target.kind == CatalogKind::Heading
        && target.id == (dragged.kind == CatalogKind::Keyword ? CCategoryTree::Keywords : CCategoryTree::Categories);
}

void CCategoryTreeCtrl::TakeCommands()
{
    const auto pictures = [this] { return GetBrowser().GetEntries(EntrySource::ItemSelection); };
    On(
        2084, [=, this] { Assign(GetTarget(), pictures(), Assignment::Give); },
        [=, this](CmdUI& ui) { ui.enabled = GetTarget().TakesPictures() && !pictures().IsEmpty(); });
    On(
        2086, [=, this] { Assign(GetTarget(), pictures(), Assignment::Take); },
        [=, this](CmdUI& ui) { ui.enabled = GetTarget().IsOwn() && !pictures().IsEmpty(); });

    constexpr NewItemTexts newCategory{124007, 124008}, newKeyword{124006, 124014};
    On(
        2083,
        [=, this] {
            const CatalogKind kind = KindBelow(GetTarget());
            Create({kind}, GetTarget(), kind == CatalogKind::Keyword ? newKeyword : newCategory);
        },
        [this](CmdUI& ui) {
            ui.text = KindBelow(GetTarget()) == CatalogKind::Keyword ? orv::Str(124004)
                                                                     : CommandName(2083, NameStyle::Mnemonic);
        });
    On(9502, [=, this] { Create({CatalogKind::Category}, {}, newCategory); });
    On(
        21473,
        [this] {
            const SavedSearchUT news(SavedSearchUT::Action::Open, GetTarget().name);
            GetBrowser().Notify(&news);
        },
        [this](CmdUI& ui) { ui.enabled = GetTarget().kind == CatalogKind::SavedSearch; });
    const auto isOwn = [this](CmdUI& ui) { ui.enabled = GetTarget().HasOwnName(); };
    On(
        2032, [this] { edit(GetTargetIndex()); }, isOwn);
    On(
        2031, [this] { DeleteTarget(); }, isOwn);
}

void CCategoryTreeCtrl::ShowContextMenu(QPoint globalPosition)
{
    QMenu* menu = GetBrowser().GetFrameWnd()->Actions().MakeSubMenu(402, 0, this);
    menu->exec(globalPosition);
    menu->deleteLater();
}
