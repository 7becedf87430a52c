#include "Common/ZozuDez/Layers/Rows/CLayerPaletteItemContainer.h"

#include "Common/LayerEngine/CEMMultiLayerManager.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Layers/CLayerPropertiesDlg.h"
#include "Common/ZozuDez/Layers/Rows/CLayerPaletteItem.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/Commands/CEditLayers.h"
#include "Common/ZozuDez/Session/Commands/LayerCommandRules.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

#include <QAccessible>
#include <QKeyEvent>
#include <QScrollBar>

namespace orv {

namespace {

constexpr int RowHeight = CLayerPaletteItem::Height;
constexpr int DragThreshold = 5, SlideMs = 200;

} // namespace

CLayerPaletteItemContainer::CLayerPaletteItemContainer(CEditMgr& session)
    : m_session(session)
    , m_thumbnails(*session.Document(), session.GetHost())
{
    setAccessibleName(Str(146015, "List of layers"));
    setFrameShape(QFrame::NoFrame);
    setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    setFocusPolicy(Qt::StrongFocus);
    setWidget(new QWidget);
    verticalScrollBar()->setSingleStep(RowHeight / 3);
    m_slide.setStartValue(0.);
    m_slide.setEndValue(1.);
    m_slide.setDuration(SlideMs);
    m_slide.setEasingCurve(QEasingCurve::InOutQuad);
    connect(&m_slide, &QVariantAnimation::valueChanged, this, &CLayerPaletteItemContainer::PlaceItems);
    connect(&m_thumbnails, &CLayerThumbnails::Arrived, this, [this] { widget()->update(); });
}

QSize CLayerPaletteItemContainer::minimumSizeHint() const
{
    return {200, 2 * RowHeight};
}

bool CLayerPaletteItemContainer::IsMaskChosen() const
{
    const LayerFacts* layer = m_stack.GetCurrent();
    return layer && layer->HasMask()
        && (layer->properties.adjustment ? layer->id == m_adjustmentWithMaskChosen
                                         : m_stack.target == EditTarget::Mask);
}

// Showing

CLayerPaletteItem* CLayerPaletteItemContainer::MakeItem(uint64_t id)
{
    auto* item = new CLayerPaletteItem(m_thumbnails, widget());
    const CEMMultiLayerManager* document = m_session.Document().get();
    connect(item, &CLayerPaletteItem::VisibilityToggled, this, [=, this] {
        const int index = document->IndexOfLayer(id);
        m_session.Layers().SetLayerVisibility(index, !document->IsLayerVisible(index));
    });
    connect(item, &CLayerPaletteItem::ClippingToggled, this, [=, this] {
        const int index = document->IndexOfLayer(id);
        m_session.Layers().SetLayerClipping(index, !document->IsLayerClipped(index));
    });
    connect(item, &CLayerPaletteItem::EffectsRequested, this, [=, this] {
        Choose(m_stack.IndexOf(id), {});
        Q_EMIT EffectsRequested();
    });
    item->show();
    return item;
}

CLayerPaletteItem* CLayerPaletteItemContainer::ItemOf(int index) const
{
    return m_rows.at(m_stack.layers[size_t(index)].id).item;
}

int CLayerPaletteItemContainer::TopOf(int index) const
{
    return (m_stack.GetCount() - 1 - index) * RowHeight;
}

void CLayerPaletteItemContainer::RefreshItems(const StackFacts& stack)
{
    const int cursorBefore = m_stack.IndexOf(m_cursor);
    const uint64_t layerBefore = m_cursor;
    m_stack = stack;
    m_thumbnails.Follow(stack);
    std::erase_if(m_rows, [&](const auto& row) {
        if (m_stack.IndexOf(row.first) >= 0)
            return false;
        row.second.item->hide();
        row.second.item->deleteLater(); // it may be on its way with a click
        return true;
    });
    for (int index = 0; index < m_stack.GetCount(); ++index)
        if (const uint64_t id = m_stack.layers[size_t(index)].id; !m_rows.contains(id))
            m_rows[id] = {MakeItem(id), TopOf(index), TopOf(index)};
    if (m_drag && !m_rows.contains(m_drag->layer))
        m_drag.reset();
    if (const LayerFacts* current = m_stack.GetCurrent(); current && !m_stack.IsSelected(m_stack.IndexOf(m_cursor)))
        m_anchor = m_cursor = current->id;

    UpdateItems();
    LayOut();
    if (const int cursor = m_stack.IndexOf(m_cursor);
        cursor >= 0 && (cursor != cursorBefore || m_cursor != layerBefore))
        ShowCursor();
}

void CLayerPaletteItemContainer::UpdateItems()
{
    const EditTarget target = IsMaskChosen() ? EditTarget::Mask : EditTarget::Image;
    for (int index = 0; index < m_stack.GetCount(); ++index) {
        const LayerFacts& layer = m_stack.layers[size_t(index)];
        ItemOf(index)->UpdateItem({layer, m_stack.IsSelected(index), index == 0,
            index == m_stack.GetCurrentIndex() ? std::optional(target) : std::nullopt,
            hasFocus() && layer.id == m_cursor});
    }
}

// The others make room for a dragged row where it would go.
void CLayerPaletteItemContainer::LayOut()
{
    const int from = m_drag ? m_stack.IndexOf(m_drag->layer) : -1, to = m_drag ? DropIndex() : -1;
    bool slides = false;
    for (int index = 0; index < m_stack.GetCount(); ++index) {
        const int place = index == from ? to : index - (index > from && index <= to) + (index < from && index >= to);
        Row& row = m_rows.at(m_stack.layers[size_t(index)].id);
        slides |= std::exchange(row.top, TopOf(place)) != TopOf(place);
    }
    widget()->resize(viewport()->width(), m_stack.GetCount() * RowHeight);
    if (slides && isVisible()) {
        for (auto& [id, row] : m_rows)
            row.slidesFrom = row.item->height() == RowHeight ? row.item->y() : row.top; // a new one is there at once
        m_slide.stop();
        m_slide.start();
    }
    PlaceItems();
}

void CLayerPaletteItemContainer::PlaceItems()
{
    const double done = m_slide.state() == QAbstractAnimation::Running ? m_slide.currentValue().toDouble() : 1;
    for (const auto& [id, row] : m_rows) {
        const int top = m_drag && m_drag->moved && m_drag->layer == id
            ? std::clamp(TopOf(m_stack.IndexOf(id)) + *m_drag->moved, 0, TopOf(0))
            : qRound(std::lerp(double(row.slidesFrom), double(row.top), done));
        row.item->setGeometry(0, top, widget()->width(), RowHeight);
    }
}

void CLayerPaletteItemContainer::resizeEvent(QResizeEvent* event)
{
    QScrollArea::resizeEvent(event);
    LayOut();
    // The settings of the layer that was just chosen may have taken its place. Under a held button nothing moves.
    if (!m_drag && event->size().height() < event->oldSize().height())
        ShowCursor();
}

void CLayerPaletteItemContainer::ShowCursor()
{
    if (const int cursor = m_stack.IndexOf(m_cursor); cursor >= 0)
        ensureVisible(0, TopOf(cursor) + RowHeight / 2, 0, RowHeight / 2);
}

// Selecting

// A text that was begun and left without a word leaves no layer behind.
void CLayerPaletteItemContainer::DropEmptyText(std::vector<int>& chosen)
{
    const int left = m_stack.GetCurrentIndex();
    const auto text = m_session.Document()->GetTextLayerSettings(left);
    if (!text || !text->GetText().isEmpty() || std::ranges::count(chosen, left) > 0
        || m_session.Tools().GetToolKind(ToolFamily::View) != TextTool || !m_session.Layers().DeleteLayers({left}))
        return;
    for (int& index : chosen)
        index -= index > left;
}

void CLayerPaletteItemContainer::Choose(int index, Qt::KeyboardModifiers modifiers, std::optional<EditTarget> target)
{
    if (index < 0 || index >= m_stack.GetCount())
        return;
    const uint64_t id = m_stack.layers[size_t(index)].id;
    std::vector<int> chosen{index};
    if (const int anchor = m_stack.IndexOf(m_anchor); modifiers == Qt::ShiftModifier && anchor >= 0) {
        chosen.resize(size_t(std::abs(index - anchor)) + 1);
        std::iota(chosen.begin(), chosen.end(), std::min(index, anchor));
    } else {
        m_anchor = id;
        if (modifiers == Qt::ControlModifier) {
            chosen = m_stack.selected;
            if (std::erase(chosen, index) == 0 || chosen.empty())
                chosen.push_back(index);
        }
    }
    m_cursor = id;
    m_adjustmentWithMaskChosen = target == EditTarget::Mask ? id : 0;
    const CEMMultiLayerManager& document = *m_session.Document();
    if (!target)
        target = chosen.size() == 1 && document.GetLayer(chosen[0]).value_or(CEMLayer()).IsEditingMask()
            ? EditTarget::Mask
            : EditTarget::Image;
    DropEmptyText(chosen);
    m_session.Layers().SelectLayers(chosen, *target);
    Q_EMIT ChoiceChanged();

    if (const int cursor = m_stack.IndexOf(m_cursor); cursor >= 0) {
        ShowCursor();
        QAccessibleEvent news(ItemOf(cursor), QAccessible::Focus);
        QAccessible::updateAccessibility(&news);
    }
}

// Keyboard

std::function<void()> CLayerPaletteItemContainer::ActionOf(const QKeyEvent& event)
{
    const int cursor = m_stack.IndexOf(m_cursor), top = m_stack.GetCount() - 1, key = event.key();
    const Qt::KeyboardModifiers modifiers = event.modifiers() & ~Qt::KeypadModifier;
    if (cursor < 0)
        return {};
    if (key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_Home || key == Qt::Key_End) {
        const int to = key == Qt::Key_Home ? top
            : key == Qt::Key_End           ? 0
                                           : std::clamp(cursor + (key == Qt::Key_Up ? 1 : -1), 0, top);
        if (modifiers == Qt::ControlModifier)
            return [=, this] { m_session.Layers().MoveLayer(cursor, to); };
        if (modifiers == Qt::NoModifier || modifiers == Qt::ShiftModifier)
            return [=, this] { Choose(to, modifiers); };
    }
    if (modifiers != Qt::NoModifier)
        return {};
    switch (key) {
    case Qt::Key_Left:
    case Qt::Key_Right:
        return [=, this] { Choose(cursor, {}, key == Qt::Key_Left ? EditTarget::Image : EditTarget::Mask); };
    case Qt::Key_Space:
        return
            [=, this] { m_session.Layers().SetLayerVisibility(cursor, !m_session.Document()->IsLayerVisible(cursor)); };
    case Qt::Key_F2:
        return [this] { CLayerPropertiesDlg::RenameSelectedLayer(this, m_session); };
    case Qt::Key_Delete:
        return [this, isHeld = event.isAutoRepeat()] {
            if (!isHeld && IsLayerCommandEnabled(LayerCommand::Delete, m_session.GetCommandFacts()))
                m_session.Layers().DeleteSelectedLayers();
        };
    case Qt::Key_Escape:
        if (!m_drag)
            return {};
        return [this] {
            m_drag.reset();
            LayOut();
        };
    default:
        return {};
    }
}

bool CLayerPaletteItemContainer::event(QEvent* event)
{
    if (event->type() == QEvent::ShortcutOverride && ActionOf(*static_cast<QKeyEvent*>(event))) {
        event->accept();
        return true;
    }
    if (event->type() == QEvent::FocusIn || event->type() == QEvent::FocusOut)
        UpdateItems();
    return QScrollArea::event(event);
}

void CLayerPaletteItemContainer::keyPressEvent(QKeyEvent* event)
{
    const auto action = ActionOf(*event);
    if (!action)
        return event->ignore();
    window()->setAttribute(Qt::WA_KeyboardFocusChange);
    action();
    Q_EMIT ChoiceChanged(); // the next key may be there already
}

// Mouse

int CLayerPaletteItemContainer::IndexAt(QPoint onScreen) const
{
    const QPoint point = widget()->mapFromGlobal(onScreen);
    return widget()->rect().contains(point) ? m_stack.GetCount() - 1 - point.y() / RowHeight : -1;
}

// A row has passed another when its middle has passed the other's.
int CLayerPaletteItemContainer::DropIndex() const
{
    return std::clamp(
        m_stack.IndexOf(m_drag->layer) - m_drag->moved.value_or(0) / RowHeight, 0, m_stack.GetCount() - 1);
}

void CLayerPaletteItemContainer::mousePressEvent(QMouseEvent* event)
{
    const QPoint onScreen = event->globalPosition().toPoint();
    const int index = IndexAt(onScreen);
    if (index < 0 || event->button() != Qt::LeftButton)
        return;
    const uint64_t id = m_stack.layers[size_t(index)].id;
    Choose(index, event->modifiers(), ItemOf(index)->TargetAt(ItemOf(index)->mapFromGlobal(onScreen)));
    if (m_stack.selected.size() == 1 && m_rows.contains(id))
        m_drag = Drag{id, widget()->mapFromGlobal(onScreen).y(), {}};
}

void CLayerPaletteItemContainer::mouseMoveEvent(QMouseEvent* event)
{
    if (!m_drag || !event->buttons().testFlag(Qt::LeftButton))
        return;
    const int y = widget()->mapFromGlobal(event->globalPosition().toPoint()).y();
    if (!m_drag->moved && std::abs(y - m_drag->pressY) < DragThreshold)
        return;
    m_drag->moved = y - m_drag->pressY;
    m_rows.at(m_drag->layer).item->raise();
    ensureVisible(0, y, 0, 0);
    LayOut();
}

void CLayerPaletteItemContainer::mouseReleaseEvent(QMouseEvent* event)
{
    if (!m_drag || event->button() != Qt::LeftButton)
        return;
    const int from = m_stack.IndexOf(m_drag->layer), to = DropIndex();
    const bool isClick = !m_drag->moved && event->modifiers() == Qt::NoModifier;
    m_drag.reset();
    m_session.Layers().MoveLayer(from, to);
    Q_EMIT ChoiceChanged();
    ShowCursor();
    if (IEditTool* tool = m_session.Tools().GetTool(ToolFamily::View); tool && isClick)
        tool->OnLayerClicked();
}

void CLayerPaletteItemContainer::mouseDoubleClickEvent(QMouseEvent* event)
{
    const QPoint onScreen = event->globalPosition().toPoint();
    const int index = IndexAt(onScreen);
    if (index >= 0 && index == m_stack.GetCurrentIndex() && event->button() == Qt::LeftButton
        && event->modifiers() == Qt::NoModifier && !ItemOf(index)->TargetAt(ItemOf(index)->mapFromGlobal(onScreen)))
        CLayerPropertiesDlg::RenameSelectedLayer(this, m_session);
    else
        mousePressEvent(event);
}

void CLayerPaletteItemContainer::contextMenuEvent(QContextMenuEvent* event)
{
    const bool byKey = event->reason() == QContextMenuEvent::Keyboard;
    const int index = byKey ? m_stack.IndexOf(m_cursor) : IndexAt(event->globalPos());
    const QPoint place
        = byKey && index >= 0 ? ItemOf(index)->mapToGlobal(ItemOf(index)->rect().center()) : event->globalPos();
    if (!m_stack.IsSelected(index))
        Choose(index, {});
    Q_EMIT MenuRequested(place);
}

} // namespace orv
