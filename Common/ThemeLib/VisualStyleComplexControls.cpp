// Controls of CMirellVisualStyle with several pieces: scroll bars, fields with arrows, sliders, tool buttons.
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"

#include <QStyleOption>
#include <QToolButton>

void CMirellVisualStyle::DrawField(
    ComplexControl control, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const
{
    const bool spin = control == CC_SpinBox;
    const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option);
    const bool typing = spin || (combo && combo->editable);
    const bool enabled = option->state & State_Enabled;
    const bool isHot = option->state & State_MouseOver, isFocused = option->state & State_HasFocus;
    if (typing)
        Look::Box(*painter, option->rect, ThemeColor(enabled ? "Edit/Background" : "Edit/BackgroundDisabled"),
            ThemeColor(!enabled ? "Edit/BorderDisabled"
                    : isFocused ? "Edit/BorderFocus"
                                : "Edit/Border"));
    else
        Look::Box(*painter, option->rect,
            ThemeColor(!enabled ? "ComboBox/BackgroundDisabled"
                    : isHot     ? "ComboBox/BackgroundHilite"
                                : "ComboBox/Background"),
            ThemeColor(!enabled ? "ComboBox/BorderDisabled"
                    : isFocused ? "ComboBox/BorderFocus"
                    : isHot     ? "ComboBox/BorderHover"
                                : "ComboBox/Border"));

    const auto color = [&](SubControl arrow) {
        return !enabled                         ? ThemeColor("ToolBar/TextDisabled")
            : option->activeSubControls & arrow ? Look::Link()
                                                : ThemeColor("ComboBox/Button/Arrow");
    };
    if (spin && static_cast<const QStyleOptionSpinBox*>(option)->buttonSymbols == QAbstractSpinBox::NoButtons)
        return;
    if (spin) {
        const QRectF up = subControlRect(control, option, SC_SpinBoxUp, widget);
        const QRectF down = subControlRect(control, option, SC_SpinBoxDown, widget);
        PaintChevron(*painter, up.center() + QPointF(0, 1), Chevron::Up, color(SC_SpinBoxUp));
        PaintChevron(*painter, down.center() - QPointF(0, 1), Chevron::Down, color(SC_SpinBoxDown));
    } else {
        PaintChevron(*painter, QPointF(option->rect.right() - 12.5, option->rect.center().y() + .5), Chevron::Down,
            color(SC_None));
    }
}

bool CMirellVisualStyle::DrawSlider(const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const
{
    const auto* slider = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (!slider)
        return false;

    const bool horizontal = slider->orientation == Qt::Horizontal;
    const bool enabled = slider->state & State_Enabled;
    const QPointF handle = QRectF(subControlRect(CC_Slider, option, SC_SliderHandle, widget)).center();
    const QRectF rect = slider->rect;
    QRectF groove, filled;
    if (horizontal) {
        groove = QRectF(rect.left(), handle.y() - 1.5, rect.width(), 3);
        filled = QRectF(groove.topLeft(), QPointF(handle.x(), groove.bottom()));
    } else { // fills from the lower end
        groove = QRectF(handle.x() - 1.5, rect.top(), 3, rect.height());
        filled = QRectF(QPointF(groove.left(), handle.y()), groove.bottomRight());
    }
    Look::Box(*painter, groove, ThemeColor("Slider/Channel/Track"), {}, 1.5);
    if (enabled)
        Look::Box(*painter, filled, ThemeColor("Slider/Channel/Selection"), {}, 1.5);

    const QRectF knob(handle - QPointF(5.5, 5.5), QSizeF(11, 11));
    const bool showFocus = slider->state & State_HasFocus && slider->state & State_KeyboardFocusChange;
    if (showFocus)
        Look::Box(*painter, knob.adjusted(-2.5, -2.5, 2.5, 2.5), {}, Look::Accent(), 8);
    Look::Box(*painter, knob, ThemeColor(enabled ? "Slider/Thumb/Background" : "Slider/Thumb/BackgroundDisabled"),
        enabled ? ThemeColor("Slider/Thumb/Line") : QColor(), 5.5);
    return true;
}

void CMirellVisualStyle::drawComplexControl(
    ComplexControl control, const QStyleOptionComplex* option, QPainter* painter, const QWidget* widget) const
{
    switch (control) {
    case CC_ScrollBar: {
        const bool onCanvas = widget && widget->property(StyleMark::OnCanvas).toBool();
        painter->fillRect(
            option->rect, ThemeColor(onCanvas ? "FileListController/Background" : "ScrollBar/Background"));
        if (option->state & State_Enabled)
            Look::Box(*painter, QRectF(ScrollBarPart(option, SC_ScrollBarSlider)).adjusted(3, 3, -3, -3),
                ThemeColor(option->state & State_Sunken   ? "ScrollBar/Thumb/Pressed"
                        : option->state & State_MouseOver ? "ScrollBar/Thumb/Hovered"
                                                          : "ScrollBar/Thumb/Normal"),
                {}, 3);
        return;
    }
    case CC_ComboBox:
    case CC_SpinBox:
        DrawField(control, option, painter, widget);
        return;
    case CC_Slider:
        if (DrawSlider(option, painter, widget))
            return;
        break;
    case CC_ToolButton:
        // One box around icon, text and arrow.
        if (const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option)) {
            QStyleOptionToolButton whole = *button;
            whole.rect = button->rect;
            drawPrimitive(PE_PanelButtonTool, &whole, painter, widget);
            drawControl(CE_ToolButtonLabel, &whole, painter, widget);
            return;
        }
        break;
    default:
        break;
    }
    QProxyStyle::drawComplexControl(control, option, painter, widget);
}

// Without arrow buttons, so the thumb has the whole length.
QRect CMirellVisualStyle::ScrollBarPart(const QStyleOptionComplex* option, SubControl part) const
{
    const auto* bar = qstyleoption_cast<const QStyleOptionSlider*>(option);
    if (!bar)
        return {};

    const bool horizontal = bar->orientation == Qt::Horizontal;
    const int length = horizontal ? bar->rect.width() : bar->rect.height();
    const qint64 range = qint64(bar->maximum) - bar->minimum;
    const int thumb = range
        ? static_cast<int>(std::max<qint64>(28, length * qint64(bar->pageStep) / (range + bar->pageStep)))
        : length;
    const int start
        = sliderPositionFromValue(bar->minimum, bar->maximum, bar->sliderPosition, length - thumb, bar->upsideDown);
    const auto piece = [&](int from, int size) {
        const QRect& whole = bar->rect;
        return visualRect(bar->direction, whole,
            horizontal ? QRect(whole.left() + from, whole.top(), size, whole.height())
                       : QRect(whole.left(), whole.top() + from, whole.width(), size));
    };
    switch (part) {
    case SC_ScrollBarSlider:
        return piece(start, thumb);
    case SC_ScrollBarGroove:
        return piece(0, length);
    case SC_ScrollBarSubPage:
        return piece(0, start);
    case SC_ScrollBarAddPage:
        return piece(start + thumb, length - start - thumb);
    default:
        return {};
    }
}

// The title stands above the frame.
QRect CMirellVisualStyle::GroupBoxPart(const QStyleOptionComplex* option, SubControl part) const
{
    const auto* box = qstyleoption_cast<const QStyleOptionGroupBox*>(option);
    if (!box)
        return {};

    constexpr int checkSize = 14, checkSpace = checkSize + 7;
    const bool hasTitle = !box->text.isEmpty() || box->subControls & SC_GroupBoxCheckBox;
    const int titleHeight = hasTitle ? std::max(box->fontMetrics.height(), checkSize) : 0;
    const QRect title(box->rect.left(), box->rect.top(), box->rect.width(), titleHeight);
    const QRect frame = box->rect.adjusted(0, hasTitle ? titleHeight + 6 : 0, 0, 0);
    switch (part) {
    case SC_GroupBoxFrame:
        return frame;
    case SC_GroupBoxContents:
        return frame.adjusted(1, 1, -1, -1);
    case SC_GroupBoxCheckBox:
        return visualRect(box->direction, box->rect,
            QRect(title.left(), title.center().y() - checkSize / 2 + 1, checkSize, checkSize));
    case SC_GroupBoxLabel:
        return visualRect(box->direction, box->rect,
            title.adjusted(box->subControls & SC_GroupBoxCheckBox ? checkSpace : 0, 0, 0, 0));
    default:
        return {};
    }
}

QRect CMirellVisualStyle::subControlRect(
    ComplexControl control, const QStyleOptionComplex* option, SubControl subControl, const QWidget* widget) const
{
    if (control == CC_ScrollBar)
        return ScrollBarPart(option, subControl);
    if (control == CC_GroupBox)
        return GroupBoxPart(option, subControl);
    if (control == CC_ComboBox && subControl == SC_ComboBoxEditField)
        return option->rect.adjusted(7, 1, -24, -1);
    // The list of a combo box is as wide as its longest item.
    if (const auto* combo = qobject_cast<const QComboBox*>(widget); combo && subControl == SC_ComboBoxListBoxPopup) {
        const int wanted = combo->view()->sizeHintForColumn(combo->modelColumn())
            + pixelMetric(PM_ScrollBarExtent, option, widget) + 8;
        return {option->rect.topLeft(), option->rect.size().expandedTo({wanted, 0})};
    }
    if (const auto* spin = qstyleoption_cast<const QStyleOptionSpinBox*>(option);
        spin && subControl == SC_SpinBoxEditField)
        return option->rect.adjusted(6, 1, spin->buttonSymbols == QAbstractSpinBox::NoButtons ? -6 : -20, -1);
    return QProxyStyle::subControlRect(control, option, subControl, widget);
}
