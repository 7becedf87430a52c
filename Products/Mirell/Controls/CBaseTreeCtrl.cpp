#include "Products/Mirell/Controls/CBaseTreeCtrl.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDrag>
#include <QDragMoveEvent>
#include <QMimeData>
#include <QPainter>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QToolTip>

using namespace Qt::StringLiterals;

namespace {

constexpr int RestMs = 300;     // a held arrow key would otherwise browse every folder it passes
constexpr int OpenNodeMs = 700; // under the pointer that drags
constexpr int MostOpenItems = 500;

} // namespace

TreeState TreeState::Load(const orv::RegKey& section, const QString& tree)
{
    TreeState state;
    static_cast<void>(section.GetMultiString(tree + u"Open"_s, state.openItems)); // nothing was open
    state.topItem = section.GetString(tree + u"Top"_s, {});
    return state;
}

void TreeState::Save(const orv::RegKey& section, const QString& tree) const
{
    section.SetMultiString(tree + u"Open"_s, openItems);
    section.SetString(tree + u"Top"_s, topItem);
}

CBaseTreeCtrl::CBaseTreeCtrl(QWidget* parent)
    : QTreeView(parent)
{
    setHeaderHidden(true);
    setUniformRowHeights(true);
    setIndentation(15);
    setSelectionMode(ExtendedSelection);
    setEditTriggers(EditKeyPressed);
    setDragDropMode(DragDrop);
    setDragDropOverwriteMode(true); // on items, never between them
    setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    setFrameShape(NoFrame);
    connect(verticalScrollBar(), &QScrollBar::actionTriggered, this, [this] { m_isRestoring = false; });
    connect(verticalScrollBar(), &QScrollBar::valueChanged, this, [this] {
        if (m_dragPoint) // the pointer rests at the edge, and other items come under it
            SetDropTarget(indexAt(*m_dragPoint));
    });
}

void CBaseTreeCtrl::setModel(QAbstractItemModel* model)
{
    QTreeView::setModel(model);
    connect(model, &QAbstractItemModel::rowsInserted, this, [this](const QModelIndex& parent, int first, int last) {
        OpenRemembered(parent, first, last);
        if (m_isRestoring) // what opens above the chosen item pushes it away
            QMetaObject::invokeMethod(
                this,
                [this] {
                    if (m_isRestoring && selectionModel()->isSelected(currentIndex()))
                        scrollTo(currentIndex());
                },
                Qt::QueuedConnection);
    });
}

void CBaseTreeCtrl::MakeChooser(const QString& name)
{
    setAccessibleName(name);
    setSelectionMode(SingleSelection);
    setEditTriggers(NoEditTriggers);
    setDragDropMode(NoDragDrop);
    setFrameShape(StyledPanel);
    setProperty(StyleMark::Framed, true);
    setMinimumHeight(340);
}

void CBaseTreeCtrl::ShowCurrent(bool show)
{
    m_showsCurrent = show;
    viewport()->update();
}

void CBaseTreeCtrl::CollapseRecursively(const QModelIndex& item)
{
    collapse(item); // first: what is out of sight closes without a new layout
    for (int row = 0; row < model()->rowCount(item); ++row)
        CollapseRecursively(model()->index(row, 0, item));
}

void CBaseTreeCtrl::SetTicking(bool on, BoxTip tip)
{
    m_explainsBoxes = tip == BoxTip::Explains;
    if (property(StyleMark::Ticking).toBool() == on)
        return;
    setProperty(StyleMark::Ticking, on);
    scheduleDelayedItemsLayout();
    viewport()->update();
}

bool CBaseTreeCtrl::IsOnBox(QPoint point) const
{
    const QModelIndex item = indexAt(point);
    const int fromItem = point.x() - visualRect(item).left();
    return property(StyleMark::Ticking).toBool() && item.flags() & Qt::ItemIsSelectable && fromItem >= 0
        && fromItem < style()->pixelMetric(QStyle::PM_IndicatorWidth, nullptr, this) + 6;
}

bool CBaseTreeCtrl::viewportEvent(QEvent* event)
{
    if (event->type() != QEvent::ToolTip || !m_explainsBoxes)
        return QTreeView::viewportEvent(event);
    const auto* help = static_cast<QHelpEvent*>(event);
    if (!IsOnBox(help->pos()))
        return QTreeView::viewportEvent(event);
    QToolTip::showText(help->globalPos(), orv::Str(222226, "Tick several to see the pictures of all"), viewport(),
        visualRect(indexAt(help->pos())));
    return true;
}

QModelIndex CBaseTreeCtrl::GetTargetIndex() const
{
    return m_isMenuOpen ? QModelIndex(m_menuTarget) : currentIndex();
}

// What was open

TreeState CBaseTreeCtrl::GetState() const
{
    TreeState state;
    state.topItem = indexAt({0, 0}).data(TreeKeyRole).toString();
    for (QModelIndex item = model()->index(0, 0); item.isValid() && state.openItems.size() < MostOpenItems;
         item = indexBelow(item))
        if (isExpanded(item))
            state.openItems.append(item.data(TreeKeyRole).toString());
    for (const QString& key : m_openWhenThere) // such as on a drive that is away
        if (state.openItems.size() < MostOpenItems)
            state.openItems.append(key);
    return state;
}

void CBaseTreeCtrl::RestoreState(const TreeState& state)
{
    m_isRestoring = true;
    m_openWhenThere = {state.openItems.begin(), state.openItems.end()};
    m_topWhenThere = state.topItem;
    if (const int count = model()->rowCount(); count > 0)
        OpenRemembered({}, 0, count - 1);
}

void CBaseTreeCtrl::OpenRemembered(const QModelIndex& parent, int first, int last)
{
    for (int row = first; row <= last && !(m_openWhenThere.isEmpty() && m_topWhenThere.isEmpty()); ++row) {
        const QPersistentModelIndex item = model()->index(row, 0, parent);
        const QString key = item.data(TreeKeyRole).toString();
        if (m_openWhenThere.remove(key))
            expand(item);
        if (const int count = model()->rowCount(item); count > 0)
            OpenRemembered(item, 0, count - 1);
        if (key == m_topWhenThere) {
            m_topWhenThere.clear();
            // Once the rows below it are laid out: a tree can't scroll further than its end.
            QMetaObject::invokeMethod(
                this, [this, item] { scrollTo(item, PositionAtTop); }, Qt::QueuedConnection);
        }
    }
}

// Choosing

void CBaseTreeCtrl::selectionChanged(const QItemSelection& selected, const QItemSelection& deselected)
{
    QTreeView::selectionChanged(selected, deselected);
    if (m_input == Input::Mouse) {
        m_rest.stop();
        m_chosen = true;
    } else if (m_input == Input::Keyboard) {
        m_rest.start(RestMs, this);
    }
}

void CBaseTreeCtrl::currentChanged(const QModelIndex& current, const QModelIndex& previous)
{
    QTreeView::currentChanged(current, previous);
    Q_EMIT TargetChanged();
}

void CBaseTreeCtrl::ChooseCurrent()
{
    m_rest.stop();
    if (!(currentIndex().flags() & Qt::ItemIsSelectable))
        return;
    if (!selectionModel()->isSelected(currentIndex()))
        selectionModel()->select(currentIndex(), QItemSelectionModel::ClearAndSelect);
    Q_EMIT SelectionChosen();
}

void CBaseTreeCtrl::TellChosen()
{
    if (std::exchange(m_chosen, false))
        Q_EMIT SelectionChosen();
}

void CBaseTreeCtrl::mousePressEvent(QMouseEvent* event)
{
    m_isRestoring = false;
    if (event->button() == Qt::RightButton)
        return; // the menu is for the item under the pointer; what is shown stays
    const QScopedValueRollback input(m_input, Input::Mouse);
    if (IsOnBox(event->position().toPoint())) { // adds or takes away; the name chooses this item alone
        QMouseEvent withControl(event->type(), event->position(), event->globalPosition(), event->button(),
            event->buttons(), event->modifiers() | Qt::ControlModifier);
        QTreeView::mousePressEvent(&withControl);
    } else {
        QTreeView::mousePressEvent(event);
    }
    if (!ChoosesOnRelease())
        TellChosen();
}

void CBaseTreeCtrl::mouseReleaseEvent(QMouseEvent* event)
{
    const QScopedValueRollback input(m_input, Input::Mouse);
    QTreeView::mouseReleaseEvent(event);
    TellChosen();
}

void CBaseTreeCtrl::keyPressEvent(QKeyEvent* event)
{
    m_isRestoring = false;
    m_topWhenThere.clear();
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    if (isEnter && selectionMode() != SingleSelection && state() != EditingState) {
        if (m_rest.isActive() || !selectionModel()->isSelected(currentIndex()))
            ChooseCurrent();
        return;
    }
    const QScopedValueRollback input(m_input, Input::Keyboard);
    QTreeView::keyPressEvent(event);
}

void CBaseTreeCtrl::contextMenuEvent(QContextMenuEvent* event)
{
    const bool byKeyboard = event->reason() == QContextMenuEvent::Keyboard;
    m_menuTarget = byKeyboard ? currentIndex() : indexAt(event->pos());
    viewport()->update();
    m_isMenuOpen = true;
    ShowContextMenu(byKeyboard ? viewport()->mapToGlobal(visualRect(currentIndex()).center()) : event->globalPos());
    m_isMenuOpen = false;
    m_menuTarget = QModelIndex();
    Q_EMIT TargetChanged();
    viewport()->update();
}

void CBaseTreeCtrl::timerEvent(QTimerEvent* event)
{
    if (event->timerId() == m_rest.timerId()) {
        m_rest.stop();
        Q_EMIT SelectionChosen();
    } else if (event->timerId() == m_openNode.timerId()) {
        m_openNode.stop();
        expand(m_dropTarget);
    } else {
        QTreeView::timerEvent(event);
    }
}

// Dragging and dropping

void CBaseTreeCtrl::startDrag(Qt::DropActions actions)
{
    QMimeData* data = MakeMimeData(selectedIndexes());
    if (!data)
        return;
    m_chosen = false;
    auto* drag = new QDrag(this);
    drag->setMimeData(data);
    drag->setPixmap(currentIndex().data(Qt::DecorationRole).value<QIcon>().pixmap(24));
    drag->exec(
        actions | Qt::CopyAction | Qt::MoveAction | Qt::LinkAction, Qt::MoveAction); // whoever takes it does the work
}

void CBaseTreeCtrl::dragEnterEvent(QDragEnterEvent* event)
{
    setState(DraggingState);
    event->accept(); // each item decides for itself
}

void CBaseTreeCtrl::dragMoveEvent(QDragMoveEvent* event)
{
    QTreeView::dragMoveEvent(event); // scrolls at the edges
    m_dragPoint = event->position().toPoint();
    const QModelIndex target = indexAt(*m_dragPoint);
    const Qt::DropAction action
        = ChooseDropAction(*event->mimeData(), target, event->possibleActions(), event->modifiers());
    m_takesDrop = action != Qt::IgnoreAction;
    SetDropTarget(target);
    event->setDropAction(action);
    event->setAccepted(action != Qt::IgnoreAction);
}

void CBaseTreeCtrl::dragLeaveEvent(QDragLeaveEvent* event)
{
    m_dragPoint.reset();
    SetDropTarget({});
    QTreeView::dragLeaveEvent(event);
}

void CBaseTreeCtrl::dropEvent(QDropEvent* event)
{
    const QPersistentModelIndex target = m_dropTarget;
    QDragLeaveEvent leaves;
    dragLeaveEvent(&leaves); // ends scrolling and marks
    const Qt::DropAction action
        = ChooseDropAction(*event->mimeData(), target, event->possibleActions(), event->modifiers());
    event->setDropAction(action);
    event->setAccepted(action != Qt::IgnoreAction);
    if (event->isAccepted())
        Drop(*event->mimeData(), target, action);
}

void CBaseTreeCtrl::SetDropTarget(const QModelIndex& index)
{
    if (m_dropTarget == index)
        return;
    m_dropTarget = index;
    m_openNode.stop();
    if (index.isValid() && !isExpanded(index))
        m_openNode.start(OpenNodeMs, this);
    viewport()->update();
}

void CBaseTreeCtrl::drawRow(QPainter* painter, const QStyleOptionViewItem& option, const QModelIndex& index) const
{
    QTreeView::drawRow(painter, option, index);
    if (index != m_menuTarget && (index != m_dropTarget || !m_takesDrop)
        && (index != currentIndex() || !m_showsCurrent))
        return;
    const QRectF row(0, option.rect.top(), viewport()->width(), option.rect.height());
    Look::Box(*painter, row.adjusted(1, 1, -1, -1), Qt::transparent, Look::Accent(), 3);
}
