// Boxes, marks and frames of CMirellVisualStyle.
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"

#include <QAbstractSpinBox>
#include <QComboBox>
#include <QStyleOption>
#include <QTreeView>

namespace {

struct Conditions {
    explicit Conditions(const QStyleOption& option)
        : hovered(option.state & QStyle::State_MouseOver)
        , pressed(option.state & QStyle::State_Sunken)
        , on(option.state & QStyle::State_On)
        , enabled(option.state & QStyle::State_Enabled)
        , focused(option.state & QStyle::State_HasFocus)
        , selected(option.state & QStyle::State_Selected)
    {
    }
    bool hovered, pressed, on, enabled, focused, selected;
};

void DrawPushButton(const QStyleOption& option, QPainter& painter)
{
    const Conditions is(option);
    const auto* button = qstyleoption_cast<const QStyleOptionButton*>(&option);
    if (button && is.enabled && button->features & QStyleOptionButton::DefaultButton) {
        const QColor ground = ThemeColor("Button/CommitPush/Background");
        Look::Box(painter, option.rect, is.pressed ? ground.darker(115) : is.hovered ? ground.lighter(110) : ground);
        if (is.focused && option.state & QStyle::State_KeyboardFocusChange) // a ring inside the filled button
            Look::Box(painter, option.rect.adjusted(2, 2, -2, -2), {}, ThemeColor("Button/CommitPush/Text"), 3);
        return;
    }
    const auto draw = [&](const char* ground, const char* line) {
        Look::Box(painter, option.rect, ThemeColor(ground), is.focused ? Look::Accent() : ThemeColor(line));
    };
    if (!is.enabled)
        draw("Button/Push/BackgroundDisabled", "Button/Push/BorderDisabled");
    else if (is.on) // the chosen one of a row of choices
        draw("Button/Push/BackgroundChecked", "Button/Push/BorderChecked");
    else if (is.pressed)
        draw("Button/Push/BackgroundPushed", "Button/Push/BorderPushed");
    else if (is.hovered)
        draw("Button/Push/BackgroundHilite", "Button/Push/BorderHilite");
    else
        draw("Button/Push/Background", "Button/Push/Border");
}

struct CheckColors {
    const char *ground, *groundHot, *groundPushed, *groundOff, *filled, *filledOff;
    const char *line, *lineHot, *linePushed, *lineOff;
    const char *mark, *markOff;
};
#define CHECK_COLORS(element, mark)                                                                                    \
    {                                                                                                                  \
        element "/Background", element "/BackgroundHilite", element "/BackgroundPushed",                               \
            element "/BackgroundDisabled", element "/BackgroundChecked", element "/BackgroundCheckedDisabled",         \
            element "/Border", element "/BorderHilite", element "/BorderPushed", element "/BorderDisabled",            \
            element "/" mark, element "/" mark "Disabled"                                                              \
    }
constexpr CheckColors s_check = CHECK_COLORS("Button/Check", "Check"),
                      s_radio = CHECK_COLORS("Button/Radio", "Ellipse");

void DrawCheckMark(const QStyleOption& option, QPainter& painter, bool radio)
{
    const Conditions is(option);
    const CheckColors& colors = radio ? s_radio : s_check;
    const QRectF rect = QRectF(option.rect).adjusted(.5, .5, -.5, -.5);
    const qreal radius = radio ? rect.width() / 2 : 3;
    if (!is.on && !(option.state & QStyle::State_NoChange)) {
        const auto draw = [&](const char* ground, const char* line) {
            Look::Box(painter, rect, ThemeColor(ground), ThemeColor(line), radius);
        };
        return !is.enabled             ? draw(colors.groundOff, colors.lineOff)
            : is.pressed               ? draw(colors.groundPushed, colors.linePushed)
            : is.hovered || is.focused ? draw(colors.groundHot, colors.lineHot)
                                       : draw(colors.ground, colors.line);
    }
    Look::Box(painter, rect, ThemeColor(is.enabled ? colors.filled : colors.filledOff), {}, radius);

    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(
        QPen(ThemeColor(is.enabled ? colors.mark : colors.markOff), 1.8, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    const QPointF center = rect.center();
    if (radio) {
        painter.setBrush(painter.pen().color());
        painter.setPen(Qt::NoPen);
        painter.drawEllipse(center, 2.6, 2.6);
    } else if (is.on) {
        painter.drawPolyline(
            QPolygonF{center + QPointF(-3.4, .2), center + QPointF(-1, 2.7), center + QPointF(3.6, -2.6)});
    } else {
        painter.drawLine(center - QPointF(3, 0), center + QPointF(3, 0));
    }
    painter.restore();
}

// A selected row is one box over all of its columns: only its outer ends are round.
void DrawItemBox(const QStyleOption& option, QPainter& painter, const QWidget* widget)
{
    const Conditions is(option);
    if (!is.selected && !is.hovered)
        return;

    QRect rect = option.rect;
    if (const auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(&option)) {
        using Position = QStyleOptionViewItem;
        if (item->viewItemPosition == Position::Beginning || item->viewItemPosition == Position::Middle)
            rect.setRight(rect.right() + 6);
        // A tree's selection begins left of its branches.
        const bool afterBranch = rect.left() > 0 && item->viewItemPosition != Position::End && is.selected
            && qobject_cast<const QTreeView*>(widget);
        if (item->viewItemPosition == Position::End || item->viewItemPosition == Position::Middle || afterBranch)
            rect.setLeft(rect.left() - 6);
    }
    painter.save();
    painter.setClipRect(option.rect, Qt::IntersectClip);
    Look::Box(painter, rect, is.selected ? Look::Select() : ThemeColor("TreeView/Hilite"), {}, 3);
    painter.restore();
}

void DrawBranchRow(const QStyleOption& option, QPainter& painter, const QWidget* widget)
{
    if (!(option.state & QStyle::State_Selected) || !qobject_cast<const QTreeView*>(widget)
        || widget->property(StyleMark::Ticking).toBool())
        return;
    painter.save();
    painter.setClipRect(option.rect, Qt::IntersectClip);
    Look::Box(painter, option.rect.adjusted(0, 0, 6, 0), Look::Select(), {}, 3);
    painter.restore();
}

} // namespace

void PaintChevron(QPainter& painter, QPointF center, Chevron direction, const QColor& color)
{
    static const QPolygonF shapes[] = {
        {{-1.5, -3.5}, {2, 0}, {-1.5, 3.5}}, // right
        {{-3.5, -1.5}, {0, 2}, {3.5, -1.5}}, // down
        {{-3.5, 1.5}, {0, -2}, {3.5, 1.5}},  // up
    };
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(QPen(color, 1.3, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.drawPolyline(shapes[static_cast<int>(direction)].translated(center));
    painter.restore();
}

void CMirellVisualStyle::drawPrimitive(
    PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    const Conditions is(*option);
    switch (element) {
    case PE_PanelButtonTool:
        if (is.on && !is.hovered && !is.pressed && widget && widget->property(StyleMark::Bare).toBool())
            return;
        if (is.enabled && (is.hovered || is.pressed || is.on))
            Look::Box(*painter, option->rect,
                ThemeColor(is.pressed ? "ToolBar/Button/Pressed0"
                        : is.on       ? "ToolBar/Button/Checked0"
                                      : "ToolBar/Button/Highlight0"));
        if (is.focused && option->state & State_KeyboardFocusChange)
            Look::Box(*painter, option->rect, {}, Look::Accent());
        return;
    case PE_PanelButtonCommand:
        DrawPushButton(*option, *painter);
        return;
    case PE_PanelLineEdit: {
        const QWidget* parent = widget ? widget->parentWidget() : nullptr;
        if (qobject_cast<const QComboBox*>(parent) || qobject_cast<const QAbstractSpinBox*>(parent))
            return;
        if (widget && widget->property(StyleMark::Quiet).toBool() && !is.hovered && !is.focused)
            return;
        const bool isReadOnly = option->state & State_ReadOnly;
        Look::Box(*painter, option->rect,
            ThemeColor(!is.enabled ? "Edit/BackgroundDisabled"
                    : isReadOnly   ? "Edit/BackgroundReadOnly"
                                   : "Edit/Background"),
            ThemeColor(!is.enabled ? "Edit/BorderDisabled"
                    : is.focused   ? "Edit/BorderFocus"
                                   : "Edit/Border"));
        return;
    }
    case PE_FrameFocusRect:
        if (option->state & State_KeyboardFocusChange)
            Look::Box(*painter, option->rect, {}, Look::Accent());
        return;
    case PE_PanelMenu:
    case PE_PanelTipLabel:
        Look::Box(*painter, option->rect, ThemeColor("ToolBar/Menu/Background"), ThemeColor("ToolBar/Menu/Border"), 0);
        return;
    case PE_IndicatorHeaderArrow: // Qt calls the rising order "down"
        if (const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option))
            PaintChevron(*painter, QRectF(option->rect).center(),
                header->sortIndicator == QStyleOptionHeader::SortDown ? Chevron::Up : Chevron::Down, Look::Text());
        return;
    case PE_IndicatorBranch:
        if (option->state & State_Children)
            PaintChevron(*painter, QRectF(option->rect).center(),
                option->state & State_Open ? Chevron::Down : Chevron::Right, ThemeColor("ToolBar/Text"));
        return;
    case PE_IndicatorCheckBox:
    case PE_IndicatorItemViewItemCheck:
        DrawCheckMark(*option, *painter, false);
        return;
    case PE_IndicatorRadioButton:
        DrawCheckMark(*option, *painter, true);
        return;
    case PE_FrameTabWidget:
        painter->setPen(ThemeColor("Dialog/Group/Border"));
        painter->drawLine(option->rect.topLeft(), option->rect.topRight());
        return;
    case PE_FrameGroupBox:
        Look::Box(*painter, option->rect, {}, ThemeColor("Dialog/Group/Border"));
        return;
    case PE_Frame: // lists inside dialogs; those of panes have none
        if (widget && widget->property(StyleMark::Framed).toBool())
            Look::Box(*painter, option->rect, option->palette.color(QPalette::Base),
                is.focused ? Look::Accent() : Look::FieldLine(), widget->windowType() == Qt::Popup ? 0 : 4);
        return;
    case PE_PanelItemViewRow:
        DrawBranchRow(*option, *painter, widget);
        return;
    case PE_PanelItemViewItem:
        DrawItemBox(*option, *painter, widget);
        return;
    case PE_IndicatorItemViewItemDrop:
        if (option->rect.height() > 1)
            Look::Box(*painter, option->rect, {}, Look::Accent(), 3);
        else
            painter->fillRect(option->rect.adjusted(0, -1, 0, 1), Look::Accent());
        return;
    case PE_IndicatorDockWidgetResizeHandle:
        painter->fillRect(option->rect, ThemeColor("ControlBar/Separator"));
        return;
    case PE_IndicatorToolBarSeparator: {
        const QRect rect = option->rect;
        if (option->state & State_Horizontal)
            painter->fillRect(
                rect.center().x(), rect.top() + 8, 1, rect.height() - 16, ThemeColor("ToolBar/Separator"));
        else
            painter->fillRect(
                rect.left() + 8, rect.center().y(), rect.width() - 16, 1, ThemeColor("ToolBar/Separator"));
        return;
    }
    case PE_FrameMenu:
    case PE_FrameStatusBarItem:
    case PE_FrameTabBarBase:
    case PE_FrameDockWidget:
    case PE_IndicatorToolBarHandle:
        return;
    default:
        QProxyStyle::drawPrimitive(element, option, painter, widget);
    }
}
