#include "Common/ThemeLib/CMirellVisualStyle.h"

#include "Common/ThemeLib/Look.h"

#include <QAbstractSpinBox>
#include <QApplication>
#include <QComboBox>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QMenu>
#include <QMenuBar>
#include <QPointer>
#include <QScreen>
#include <QScrollBar>
#include <QSlider>
#include <QStyleOption>
#include <QTabBar>
#include <QToolButton>
#include <QTreeView>

namespace {

// Turning the wheel over a panel scrolls the panel: a field that passes below the pointer keeps its value.
class WheelNeedsFocus : public QObject {
public:
    explicit WheelNeedsFocus(QWidget* field)
        : QObject(field)
    {
        field->setFocusPolicy(Qt::StrongFocus);
        field->installEventFilter(this);
    }

    bool eventFilter(QObject* field, QEvent* event) override
    {
        if (event->type() != QEvent::Wheel || static_cast<QWidget*>(field)->hasFocus())
            return false;
        event->ignore();
        return true;
    }
};

// Who clicks slowly on a combo box finds its list open, too. Qt closes it, and the next keys would go past it.
class SlowClickLeavesOpen : public QObject {
public:
    explicit SlowClickLeavesOpen(QWidget* list)
        : QObject(list)
    {
        list->installEventFilter(this);
    }

    bool eventFilter(QObject* list, QEvent* event) override
    {
        return event->type() == QEvent::MouseButtonRelease
            && !static_cast<QWidget*>(list)->rect().contains(static_cast<QMouseEvent*>(event)->position().toPoint());
    }
};

// A control hears too late, or never, that the pointer is elsewhere, and would stay lit. When a menu's item opens a
// dialog, the one that lay below the menu learns only at the dialog's end that it was entered, and the one where the
// pointer then rests is never told that it was left. When a mode opens, its bars are laid out anew under the resting
// pointer. And while a menu is open, nothing that is left is repainted.
class LitControls : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject* object, QEvent* event) override
    {
        if (event->type() == QEvent::Enter) {
            LeaveLast();
            auto* const control = qobject_cast<QWidget*>(object);
            if (!control || !control->testAttribute(Qt::WA_Hover))
                return false;
            if (!IsUnderPointer(*control))
                return true;
            m_lit = control;
        } else if (event->type() == QEvent::Move && m_lit) {
            const auto* const moved = qobject_cast<QWidget*>(object);
            if (moved && (moved == m_lit || moved->isAncestorOf(m_lit)))
                LeaveLast();
        } else if (event->type() == QEvent::Hide && m_lit && qobject_cast<QMenu*>(object)) {
            m_lit->update();
        }
        return false;
    }

private:
    static bool IsUnderPointer(const QWidget& control)
    {
        return control.rect().contains(control.mapFromGlobal(QCursor::pos()));
    }

    void LeaveLast()
    {
        if (!m_lit || !m_lit->underMouse() || IsUnderPointer(*m_lit))
            return;
        QEvent leave(QEvent::Leave);
        QCoreApplication::sendEvent(m_lit, &leave);
        m_lit->update();
    }

    QPointer<QWidget> m_lit; // the last that was entered
};

// The letters that Alt reaches are marked while it is held, as in the menu bar.
class AccessKeyMarks : public QObject {
public:
    using QObject::QObject;
    [[nodiscard]] static bool AreShown() { return s_areShown; }

    bool eventFilter(QObject* /*object*/, QEvent* event) override
    {
        const bool isPress = event->type() == QEvent::KeyPress;
        const bool isAlt = (isPress || event->type() == QEvent::KeyRelease)
            && static_cast<const QKeyEvent*>(event)->key() == Qt::Key_Alt;
        if ((!isAlt && event->type() != QEvent::WindowDeactivate) || std::exchange(s_areShown, isPress) == isPress)
            return false;
        if (const QWidget* const window = QApplication::activeWindow())
            for (QWidget* const widget : window->findChildren<QWidget*>())
                if (qobject_cast<QAbstractButton*>(widget) || qobject_cast<QLabel*>(widget))
                    widget->update();
        return false;
    }

private:
    static inline bool s_areShown = false;
};

constexpr int s_separatorHeight = 8;

int MenuRowHeight(int textHeight)
{
    return std::max(26, textHeight + 7); // somewhat larger texts don't make it longer than the screen
}

// A menu that is longer than the screen gets a second column. It would also cover the menu bar, so that nobody could go
// on to the next menu: so as much of the screen stays free as lies above it.
int RoomAroundMenu(const QWidget* menu)
{
    const auto* const bar = menu ? qobject_cast<const QMenuBar*>(menu->parentWidget()) : nullptr;
    if (!bar)
        return 0;
    const QRect screen = bar->screen()->availableGeometry(); // a panel above isn't room for menus either
    const int above = bar->mapToGlobal(QPoint(0, bar->height())).y() - screen.top();
    int height = 0;
    for (const QAction* const action : menu->actions())
        if (action->isVisible())
            height += action->isSeparator() ? s_separatorHeight : MenuRowHeight(menu->fontMetrics().height());
    const bool isLong = height > screen.height() - above; // its own margins may touch the bar
    return isLong && above < screen.height() / 6 ? above : 0;
}

} // namespace

CMirellVisualStyle::CMirellVisualStyle()
    : QProxyStyle(QStringLiteral("Fusion"))
{
}

QPalette CMirellVisualStyle::MakePalette()
{
    QPalette palette;
    palette.setColor(QPalette::Window, Look::Pane());
    palette.setColor(QPalette::WindowText, Look::Text());
    palette.setColor(QPalette::Base, ThemeColor("TreeView/Background"));
    palette.setColor(QPalette::AlternateBase, ThemeColor("TreeView/Hilite"));
    palette.setColor(QPalette::Text, Look::Text());
    palette.setColor(QPalette::Button, Look::Raised());
    palette.setColor(QPalette::ButtonText, Look::Text());
    palette.setColor(QPalette::Highlight, Look::Select());
    palette.setColor(QPalette::HighlightedText, Look::SelectText());
    palette.setColor(QPalette::PlaceholderText, ThemeColor("Edit/Prompt"));
    palette.setColor(QPalette::Link, Look::Link());
    palette.setColor(QPalette::LinkVisited, Look::Link());
    palette.setColor(QPalette::ToolTipBase, ThemeColor("ToolBar/Menu/Background"));
    palette.setColor(QPalette::ToolTipText, ThemeColor("ToolBar/Menu/Text"));
    palette.setColor(QPalette::Light, Look::Line());
    palette.setColor(QPalette::Mid, Look::Line());
    palette.setColor(QPalette::Dark, Look::Gap());
    palette.setColor(QPalette::Shadow, Look::Gap());
    // Roles without a use of their own here, so that bars and quiet labels follow a theme switch by themselves.
    palette.setColor(QPalette::Midlight, Look::Bar());
    palette.setColor(QPalette::BrightText, Look::Dim());
    for (const auto role : {QPalette::WindowText, QPalette::Text, QPalette::ButtonText, QPalette::BrightText})
        palette.setColor(QPalette::Disabled, role, Look::Off());
    return palette;
}

void CMirellVisualStyle::polish(QWidget* widget)
{
    QProxyStyle::polish(widget);
    if (auto* edit = qobject_cast<QLineEdit*>(widget)) {
        QWidget* parent = widget->parentWidget();
        if (!qobject_cast<QAbstractSpinBox*>(parent) && !qobject_cast<QComboBox*>(parent))
            edit->setTextMargins(4, 0, 4, 0);
        widget->setAttribute(Qt::WA_Hover);
    }
    if (qobject_cast<QComboBox*>(widget->parentWidget()) && widget->isWindow()
        && !widget->property(StyleMark::Framed).toBool()) {
        widget->setProperty(StyleMark::Framed, true); // its list, which would melt into what lies behind it
        new SlowClickLeavesOpen(widget);
    }
    if ((qobject_cast<QComboBox*>(widget) || qobject_cast<QAbstractSpinBox*>(widget))
        && widget->focusPolicy() == Qt::WheelFocus)
        new WheelNeedsFocus(widget);
    if (auto* tree = qobject_cast<QTreeView*>(widget))
        tree->setAllColumnsShowFocus(true); // the ring goes around all that is selected
    if (auto* label = qobject_cast<QLabel*>(widget)) {
        if (label->textFormat() == Qt::AutoText)
            label->setTextFormat(Qt::PlainText); // names of files may look like markup
        if (widget->property(StyleMark::Quiet).toBool())
            widget->setForegroundRole(QPalette::BrightText);
    }
    if (qobject_cast<QScrollBar*>(widget) || qobject_cast<QTabBar*>(widget) || qobject_cast<QSlider*>(widget)
        || qobject_cast<QAbstractButton*>(widget) || qobject_cast<QComboBox*>(widget))
        widget->setAttribute(Qt::WA_Hover);
}

void CMirellVisualStyle::polish(QApplication* application)
{
    QProxyStyle::polish(application);
    application->installEventFilter(new LitControls(this));
    application->installEventFilter(new AccessKeyMarks(this));
}

int CMirellVisualStyle::pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const
{
    switch (metric) {
    case PM_ScrollBarExtent:
        return 12;
    case PM_DockWidgetSeparatorExtent:
        return 5;
    case PM_DefaultFrameWidth:
        if (!qobject_cast<const QAbstractScrollArea*>(widget))
            return 1;
        return widget->property(StyleMark::Framed).toBool() ? 2 : 0; // its round corners are inside the line
    case PM_FocusFrameHMargin: // flat lists keep their texts off the edge; trees have their branches for that
        if (const auto* tree = qobject_cast<const QTreeView*>(widget); tree && !tree->rootIsDecorated())
            return 5;
        return QProxyStyle::pixelMetric(metric, option, widget);
    case PM_ToolBarItemSpacing:
        return 2;
    case PM_ToolBarItemMargin:
        return 4;
    case PM_ToolBarFrameWidth:
        return 0;
    case PM_ToolBarExtensionExtent:
        return 20;
    case PM_SmallIconSize:
    case PM_ListViewIconSize:
    case PM_ButtonIconSize:
    case PM_TabBarIconSize:
    case PM_ToolBarIconSize:
        return 16;
    case PM_MessageBoxIconSize:
        return 32;
    case PM_IndicatorWidth:
    case PM_IndicatorHeight:
    case PM_ExclusiveIndicatorWidth:
    case PM_ExclusiveIndicatorHeight:
        return 14;
    case PM_CheckBoxLabelSpacing:
    case PM_RadioButtonLabelSpacing:
        return 7;
    case PM_MenuPanelWidth:
        return 1;
    case PM_MenuVMargin:
        return 4;
    case PM_MenuDesktopFrameWidth: // of the screen, which stays free above and below
        return RoomAroundMenu(widget);
    case PM_MenuBarPanelWidth:
        return 0;
    case PM_TreeViewIndentation:
        return 16;
    case PM_SliderThickness:
        return 16;
    case PM_SliderLength:
        return 12;
    case PM_ToolTipLabelFrameWidth:
        return 5;
    default:
        return QProxyStyle::pixelMetric(metric, option, widget);
    }
}

int CMirellVisualStyle::styleHint(
    StyleHint hint, const QStyleOption* option, const QWidget* widget, QStyleHintReturn* returnData) const
{
    switch (hint) {
    case SH_DialogButtonBox_ButtonsHaveIcons:
    case SH_ComboBox_Popup:
    case SH_EtchDisabledText:
    case SH_DitherDisabledText:
        return 0;
    case SH_ItemView_ShowDecorationSelected:
    case SH_Menu_SloppySubMenus:
    case SH_ScrollBar_LeftClickAbsolutePosition:
        return 1;
    case SH_UnderlineShortcut:
        return AccessKeyMarks::AreShown();
    case SH_ToolTipLabel_Opacity:
        return 255;
    case SH_ToolTip_WakeUpDelay:
        return 500;
    default:
        return QProxyStyle::styleHint(hint, option, widget, returnData);
    }
}

QSize CMirellVisualStyle::sizeFromContents(
    ContentsType type, const QStyleOption* option, const QSize& size, const QWidget* widget) const
{
    QSize result = QProxyStyle::sizeFromContents(type, option, size, widget);
    // Room for the text at the design's size; a larger text size makes everything higher.
    const int textHeight = option ? option->fontMetrics.height() : 16;
    const int controlHeight = std::max(Look::ControlHeight, textHeight + 12);

    switch (type) {
    case CT_MenuItem:
        if (const auto* item = qstyleoption_cast<const QStyleOptionMenuItem*>(option)) {
            if (item->menuItemType == QStyleOptionMenuItem::Separator)
                return {result.width(), s_separatorHeight};
            const int shortcut = item->text.contains(u'\t') ? 24 : 0;
            return {item->fontMetrics.boundingRect(item->text).width() + 34 + 28 + shortcut, MenuRowHeight(textHeight)};
        }
        return result;
    case CT_ToolButton:
        if (const auto* button = qstyleoption_cast<const QStyleOptionToolButton*>(option)) {
            const int arrow = button->features & QStyleOptionToolButton::HasMenu ? 14 : 0;
            if (button->toolButtonStyle == Qt::ToolButtonTextBesideIcon)
                return {button->fontMetrics.size(Qt::TextHideMnemonic, button->text).width() + button->iconSize.width()
                        + 27 + arrow,
                    controlHeight};
            if (button->toolButtonStyle == Qt::ToolButtonIconOnly)
                return {std::max(30, button->iconSize.width() + 14) + arrow, controlHeight};
        }
        return result;
    case CT_MenuBarItem:
        return {size.width() + 18 - (widget && widget->property(StyleMark::Tight).toBool() ? StyleMark::TightBy : 0),
            controlHeight + 6};
    case CT_PushButton: {
        const auto* button = qstyleoption_cast<const QStyleOptionButton*>(option);
        const int besideArrow = button && (button->features & QStyleOptionButton::HasMenu) ? 8 : 0;
        return {std::max(result.width() + 8 + besideArrow, 84), controlHeight};
    }
    case CT_ComboBox:
        return {result.width() + 8, controlHeight};
    case CT_LineEdit:
    case CT_SpinBox:
        return {result.width(), controlHeight};
    case CT_HeaderSection:
        return {result.width() + 8, std::max(26, textHeight + 10)}; // its text has that much room beside it
    case CT_TabBarTab:
        return {size.width() + 8, controlHeight};
    case CT_ItemViewItem:
        return {result.width(), std::max(Look::RowHeight, result.height())};
    default:
        return result;
    }
}

QRect CMirellVisualStyle::subElementRect(SubElement element, const QStyleOption* option, const QWidget* widget) const
{
    if (element == SE_ItemViewItemFocusRect)
        return option->rect; // the ring goes around the whole item, not around its text
    if (element == SE_TabBarTabText)
        return option->rect.adjusted(Look::Step, 0, -Look::Step, 0); // narrow tabs shorten their texts only beyond it
    const QRect rect = QProxyStyle::subElementRect(element, option, widget);
    // Text beside an icon in a row: 7 pixels apart, like everywhere else.
    if (element == SE_ItemViewItemText)
        if (const auto* item = qstyleoption_cast<const QStyleOptionViewItem*>(option); item
            && item->features & QStyleOptionViewItem::HasDecoration
            && item->decorationPosition == QStyleOptionViewItem::Left)
            return rect.adjusted(3, 0, 0, 0);
    return rect;
}

QIcon CMirellVisualStyle::standardIcon(StandardPixmap icon, const QStyleOption* option, const QWidget* widget) const
{
    switch (icon) {
    case SP_MessageBoxInformation:
        return ThemeIcon(QStringLiteral("info-circle"));
    case SP_MessageBoxWarning:
        return ThemeIcon(QStringLiteral("exclamation-triangle"));
    case SP_MessageBoxCritical:
        return ThemeIcon(QStringLiteral("exclamation-octagon"));
    case SP_MessageBoxQuestion:
        return ThemeIcon(QStringLiteral("question-circle"));
    case SP_LineEditClearButton:
        return ThemeIcon(QStringLiteral("x"));
    case SP_ToolBarHorizontalExtensionButton:
        return ThemeIcon(QStringLiteral("chevron-double-right"));
    case SP_ToolBarVerticalExtensionButton:
        return ThemeIcon(QStringLiteral("chevron-double-down"));
    case SP_DirIcon:
    case SP_DirClosedIcon:
    case SP_DirOpenIcon:
        return ThemeIcon(QStringLiteral("folder"));
    case SP_DirHomeIcon:
        return ThemeIcon(QStringLiteral("house"));
    case SP_ComputerIcon:
        return ThemeIcon(QStringLiteral("display"));
    case SP_DriveHDIcon:
        return ThemeIcon(QStringLiteral("hdd"));
    case SP_FileDialogBack:
    case SP_ArrowBack:
        return ThemeIcon(QStringLiteral("arrow-left"));
    case SP_ArrowForward:
        return ThemeIcon(QStringLiteral("arrow-right"));
    case SP_FileDialogToParent:
        return ThemeIcon(QStringLiteral("arrow-up"));
    case SP_FileDialogNewFolder:
        return ThemeIcon(QStringLiteral("folder-plus"));
    case SP_FileDialogListView:
        return ThemeIcon(QStringLiteral("grid"));
    case SP_FileDialogDetailedView:
        return ThemeIcon(QStringLiteral("list-ul"));
    case SP_FileIcon:
        return ThemeIcon(QStringLiteral("file-earmark"));
    default:
        return QProxyStyle::standardIcon(icon, option, widget);
    }
}

// A selected picture keeps its colours: its row tells that it is selected.
QPixmap CMirellVisualStyle::generatedIconPixmap(
    QIcon::Mode mode, const QPixmap& picture, const QStyleOption* option) const
{
    return mode == QIcon::Selected ? picture : QProxyStyle::generatedIconPixmap(mode, picture, option);
}
