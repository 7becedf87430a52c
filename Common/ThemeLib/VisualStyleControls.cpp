// Controls of CMirellVisualStyle that consist of one piece: labels, menu items, headers, tabs, progress.
#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"

#include <QStyleOption>
#include <QTabBar>

namespace {

QIcon::Mode IconMode(const QStyleOption& option)
{
    return option.state & QStyle::State_Enabled ? QIcon::Normal : QIcon::Disabled;
}

QIcon::State IconState(const QStyleOption& option)
{
    return option.state & QStyle::State_On ? QIcon::On : QIcon::Off;
}

// The keys of the menu bar are marked while somebody works with the keyboard.
int MenuBarMnemonics(const QWidget* menuBar)
{
    const bool byKeyboard = QGuiApplication::keyboardModifiers() & Qt::AltModifier || (menuBar && menuBar->hasFocus());
    return byKeyboard ? Qt::TextShowMnemonic : Qt::TextHideMnemonic;
}

} // namespace

bool CMirellVisualStyle::DrawMenuItem(const QStyleOption* option, QPainter* painter) const
{
    const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option);
    if (!item)
        return false;

    const QRect rect = item->rect;
    if (item->menuItemType == QStyleOptionMenuItem::Separator) {
        painter->fillRect(rect.left() + 8, rect.center().y(), rect.width() - 16, 1, ThemeColor("ToolBar/Menu/Border"));
        return true;
    }
    const bool enabled = item->state & State_Enabled;
    if (item->state & State_Selected)
        Look::Box(*painter, rect.adjusted(4, 0, -4, 0), enabled ? ThemeColor("ToolBar/Menu/Highlight0") : QColor(),
            enabled ? QColor() : ThemeColor("ToolBar/Menu/Border"));

    const QRect iconRect(rect.left() + 11, rect.center().y() - 7, 16, 16);
    if (item->checked && item->icon.isNull())
        ThemeIcon(item->checkType == QStyleOptionMenuItem::Exclusive ? QStringLiteral("dot") : QStringLiteral("check2"))
            .paint(painter, iconRect, Qt::AlignCenter, IconMode(*item));
    else if (!item->icon.isNull()) {
        if (item->checked)
            Look::Box(*painter, iconRect.adjusted(-3, -3, 3, 3), Look::Checked(), {}, 3);
        item->icon.paint(painter, iconRect, Qt::AlignCenter, IconMode(*item), item->checked ? QIcon::On : QIcon::Off);
    }

    painter->setFont(item->font);
    const QColor ink = ThemeColor(enabled ? "ToolBar/Menu/Text" : "ToolBar/Menu/TextDisabled");
    painter->setPen(ink);
    const QStringList texts = item->text.split(u'\t');
    const QRect textRect = rect.adjusted(36, 0, -24, 0);
    painter->drawText(textRect, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextShowMnemonic, texts.first());
    if (texts.size() > 1) {
        painter->setPen(enabled ? ThemeColor("ToolBar/Menu/TextKeys") : ink);
        painter->drawText(textRect, Qt::AlignVCenter | Qt::AlignRight, texts[1]);
    }
    if (item->menuItemType == QStyleOptionMenuItem::SubMenu)
        PaintChevron(*painter, QPointF(rect.right() - 13, rect.center().y() + .5), Chevron::Right, ink);
    return true;
}

bool CMirellVisualStyle::DrawToolButtonLabel(const QStyleOption* option, QPainter* painter) const
{
    const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option);
    if (!button || button->icon.isNull() || button->toolButtonStyle == Qt::ToolButtonTextUnderIcon
        || button->toolButtonStyle == Qt::ToolButtonTextOnly)
        return false;

    const int size = button->iconSize.width();
    constexpr int ArrowRoom = 18; // a small button has its icon alone
    const bool hasArrow
        = button->features & QStyleOptionToolButton::HasMenu && button->rect.width() >= size + ArrowRoom;
    const QColor color = !(button->state & State_Enabled) ? ThemeColor("ToolBar/TextDisabled")
        : button->state & State_On                        ? Look::SelectText()
                                                          : ThemeColor("ToolBar/Text");
    QRect iconRect(0, 0, size, size);
    iconRect.moveCenter(button->rect.center() + QPoint(size % 2 ? 0 : 1, size % 2 ? 0 : 1));
    if (button->toolButtonStyle == Qt::ToolButtonTextBesideIcon) {
        iconRect.moveLeft(button->rect.left() + 10);
        painter->setPen(color);
        painter->drawText(
            button->rect.adjusted(size + 17, 0, 0, 0), Qt::AlignVCenter | Qt::TextHideMnemonic, button->text);
    } else if (hasArrow) {
        iconRect.translate(-6, 0);
    }
    button->icon.paint(painter, iconRect, Qt::AlignCenter, IconMode(*button), IconState(*button));
    if (hasArrow)
        PaintChevron(
            *painter, QPointF(button->rect.right() - 10, button->rect.center().y() + .5), Chevron::Down, color);
    return true;
}

bool CMirellVisualStyle::DrawPushButtonLabel(const QStyleOption* option, QPainter* painter) const
{
    const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
    if (!button)
        return false;

    const bool enabled = button->state & State_Enabled;
    const bool isDefault = button->features & QStyleOptionButton::DefaultButton;
    painter->setPen(ThemeColor(!enabled       ? "Button/Push/TextDisabled"
            : isDefault                       ? "Button/CommitPush/Text"
            : button->state & State_On        ? "Button/Push/TextChecked"
            : button->state & State_Sunken    ? "Button/Push/TextPushed"
            : button->state & State_MouseOver ? "Button/Push/TextHilite"
                                              : "Button/Push/Text"));
    const int marks = proxy()->styleHint(SH_UnderlineShortcut, option) ? Qt::TextShowMnemonic : Qt::TextHideMnemonic;
    QRect rect = button->rect;
    if (!button->icon.isNull()) {
        const int size = button->iconSize.width();
        const int textWidth
            = button->text.isEmpty() ? 0 : button->fontMetrics.size(Qt::TextShowMnemonic, button->text).width() + 7;
        const int left = rect.left() + (rect.width() - size - textWidth) / 2;
        const QRect iconRect(left, rect.center().y() - size / 2 + 1, size, size);
        // On the filled button an icon has the colour of the text.
        const QIcon::Mode mode = !enabled ? QIcon::Disabled : isDefault ? QIcon::Selected : QIcon::Normal;
        button->icon.paint(painter, iconRect, Qt::AlignCenter, mode, IconState(*button));
        rect.setLeft(left + size + 7);
        painter->drawText(rect, Qt::AlignVCenter | Qt::AlignLeft | marks, button->text);
        return true;
    }
    if (button->features & QStyleOptionButton::HasMenu) {
        PaintChevron(
            *painter, QPointF(rect.right() - 12, rect.center().y() + .5), Chevron::Down, painter->pen().color());
        rect.setRight(rect.right() - 14);
    }
    painter->drawText(rect, Qt::AlignCenter | marks, button->text);
    return true;
}

bool CMirellVisualStyle::DrawTab(ControlElement element, const QStyleOption* option, QPainter* painter) const
{
    const auto* tab = qstyleoption_cast<const QStyleOptionTab*>(option);
    if (!tab)
        return false;

    const bool selected = tab->state & State_Selected;
    if (element == CE_TabBarTabShape) {
        painter->fillRect(
            tab->rect, ThemeColor(selected ? "ControlBar/Caption/TabActive" : "ControlBar/Caption/TabBackground"));
        if (selected) {
            const bool below = tab->shape == QTabBar::RoundedSouth || tab->shape == QTabBar::TriangularSouth;
            const int y = below ? tab->rect.top() : tab->rect.bottom() - 1;
            painter->fillRect(
                tab->rect.left() + 8, y, tab->rect.width() - 16, 2, ThemeColor("ControlBar/Caption/BorderActive"));
        }
        return true;
    }
    const bool strong = selected || tab->state & State_MouseOver;
    painter->setPen(!(tab->state & State_Enabled) ? Look::Off()
            : strong                              ? ThemeColor("ControlBar/Caption/TextActive")
                                                  : ThemeColor("ControlBar/Caption/TextInactive"));
    painter->drawText(tab->rect, Qt::AlignCenter | Qt::TextHideMnemonic, tab->text);
    if (tab->state & State_HasFocus && tab->state & State_KeyboardFocusChange)
        Look::Box(*painter, tab->rect.adjusted(2, 3, -2, -3), {}, Look::Accent(), 3);
    return true;
}

bool CMirellVisualStyle::DrawProgress(ControlElement element, const QStyleOption* option, QPainter* painter) const
{
    const auto* bar = qstyleoption_cast<const QStyleOptionProgressBar*>(option);
    if (!bar)
        return false;

    const QRectF groove(bar->rect.left(), bar->rect.center().y() - 2, bar->rect.width(), 5);
    if (element == CE_ProgressBarGroove) {
        Look::Box(*painter, groove, ThemeColor("ProgressCtrl/Background"), {}, 2.5);
        return true;
    }
    QRectF filled = groove;
    if (bar->maximum > bar->minimum) {
        const double share = double(bar->progress - bar->minimum) / (double(bar->maximum) - bar->minimum);
        filled.setWidth(groove.width() * std::clamp(share, 0., 1.));
    } else { // nobody knows how long: a piece that goes to and fro, slower where it turns
        constexpr int roundTripMs = 2400, frameMs = 25;
        const double phase = double(QDateTime::currentMSecsSinceEpoch() % roundTripMs) / roundTripMs;
        filled.setWidth(groove.width() * .3);
        filled.translate((1 - std::cos(2 * M_PI * phase)) / 2 * (groove.width() - filled.width()), 0);
        // Each frame asks for the next, so a bar that isn't seen rests.
        if (auto* widget = qobject_cast<QWidget*>(bar->styleObject)) {
            auto* next = widget->findChild<QTimer*>();
            if (!next) {
                next = new QTimer(widget);
                next->setSingleShot(true);
                connect(next, &QTimer::timeout, widget, qOverload<>(&QWidget::update));
            }
            next->start(frameMs);
        }
    }
    if (filled.width() >= 1)
        Look::Box(
            *painter, filled, bar->state & State_Enabled ? ThemeColor("ProgressCtrl/Marquee") : Look::Track(), {}, 2.5);
    return true;
}

void CMirellVisualStyle::drawControl(
    ControlElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const
{
    bool drawn = false;
    switch (element) {
    case CE_HeaderSection:
    case CE_HeaderEmptyArea: {
        const QRect rect = option->rect;
        const bool isHot = option->state & State_MouseOver && element == CE_HeaderSection;
        const QColor line = ThemeColor("ListView/Header/Border");
        painter->fillRect(rect, ThemeColor(isHot ? "ListView/Header/BackgroundHilite" : "ListView/Header/Background"));
        painter->fillRect(rect.left(), rect.bottom(), rect.width(), 1, line);
        if (element == CE_HeaderSection)
            painter->fillRect(rect.right(), rect.top() + 6, 1, rect.height() - 12, line);
        return;
    }
    case CE_HeaderLabel:
        if (const auto* header = qstyleoption_cast<const QStyleOptionHeader*>(option)) {
            painter->setPen(ThemeColor("ListView/Header/Text"));
            painter->drawText(header->rect.adjusted(4, 0, -4, 0), Qt::AlignVCenter | header->textAlignment,
                header->fontMetrics.elidedText(header->text, Qt::ElideRight, header->rect.width() - 8));
            return;
        }
        break;
    case CE_ToolBar:
        painter->fillRect(option->rect, ThemeColor("ToolBar/Background"));
        return;
    case CE_Splitter: // a gap, like the one between panes
    case CE_MenuBarEmptyArea:
    case CE_MenuEmptyArea:
        return;
    case CE_MenuBarItem:
        if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) {
            if (item->state & (State_Selected | State_Sunken))
                Look::Box(*painter, item->rect.adjusted(0, 3, 0, -3), ThemeColor("ToolBar/Button/Highlight0"));
            drawItemText(painter, item->rect, Qt::AlignCenter | MenuBarMnemonics(widget), item->palette,
                item->state & State_Enabled, item->text, QPalette::WindowText);
            return;
        }
        break;
    case CE_ComboBoxLabel:
        if (const auto* combo = qstyleoption_cast<const QStyleOptionComboBox*>(option)) {
            QRect text = subControlRect(CC_ComboBox, combo, SC_ComboBoxEditField, widget).adjusted(1, 0, 0, 0);
            const bool isEnabled = combo->state & State_Enabled;
            if (!combo->currentIcon.isNull()) {
                const QRect icon(text.topLeft(), QSize(combo->iconSize.width(), text.height()));
                combo->currentIcon.paint(painter, icon, Qt::AlignCenter, isEnabled ? QIcon::Normal : QIcon::Disabled);
                text.setLeft(icon.right() + 8);
            }
            if (combo->editable)
                return; // its field has the text
            painter->setPen(ThemeColor(isEnabled ? "ComboBox/Text" : "ComboBox/TextDisabled"));
            painter->drawText(text, Qt::AlignVCenter, // of a long path, the end tells more than the middle
                combo->fontMetrics.elidedText(combo->currentText, Qt::ElideMiddle, text.width()));
            return;
        }
        break;
    case CE_MenuItem:
        drawn = DrawMenuItem(option, painter);
        break;
    case CE_ToolButtonLabel:
        drawn = DrawToolButtonLabel(option, painter);
        break;
    case CE_PushButtonLabel:
        drawn = DrawPushButtonLabel(option, painter);
        break;
    case CE_TabBarTabShape:
    case CE_TabBarTabLabel:
        drawn = DrawTab(element, option, painter);
        break;
    case CE_ProgressBarGroove:
    case CE_ProgressBarContents:
        drawn = DrawProgress(element, option, painter);
        break;
    default:
        break;
    }
    if (!drawn)
        QProxyStyle::drawControl(element, option, painter, widget);
}
