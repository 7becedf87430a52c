#include "Products/Mirell/Chrome/CMirellMenuCaptionBar.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellModeToolBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"

#include <QMenu>
#include <QMenuBar>
#include <QToolButton>
#include <QWindow>

using namespace Qt::StringLiterals;

CMirellMenuCaptionBar::CMirellMenuCaptionBar(CModeFrameWnd* frame, CMirellModeToolBar* modeBar)
    : QWidget(frame)
    , m_frame(frame)
    , m_modeBar(modeBar)
    , m_menu(new QMenuBar(this))
    , m_room(new QSpacerItem(0, 0, QSizePolicy::Expanding))
{
    setFixedHeight(std::max(38, fontMetrics().height() + 22));
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(12, 0, 0, 0);
    row->setSpacing(0);
    row->addWidget(IconPicture(u"camera2"_s, 18));
    row->addSpacing(10);

    m_menu->setNativeMenuBar(false);
    m_menu->setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Fixed);
    row->addWidget(m_menu, 0, Qt::AlignVCenter);
    row->addItem(m_room);
    m_commands = new QHBoxLayout;
    row->addLayout(m_commands);
    row->addSpacing(12);
    row->addWidget(modeBar); // at the same place in every mode
    row->addSpacing(8);

    const auto addButton = [&](const QString& icon, int textId, auto clicked) {
        QToolButton* button = IconButton(icon, orv::Str(textId), 38, 12);
        button->setFixedWidth(42);
        button->setFocusPolicy(Qt::NoFocus); // the desktop's own keys do this
        row->addWidget(button);
        connect(button, &QToolButton::clicked, this, clicked);
        return button;
    };
    addButton(u"dash-lg"_s, orv::TextId(29250, "Minimise"), [this] { m_frame->showMinimized(); });
    m_maximize = addButton(u"square"_s, orv::TextId(29251, "Maximise"), [this] { ToggleMaximized(); });
    addButton(u"x-lg"_s, orv::TextId(29249, "Close"), [this] { m_frame->close(); });
    connect(frame, &QWidget::windowTitleChanged, this, qOverload<>(&QWidget::update));
}

void CMirellMenuCaptionBar::AddCommands(const std::vector<int>& commands)
{
    m_commands->setSpacing(0);
    for (const int command : commands) {
        auto* button = new QToolButton;
        button->setDefaultAction(m_frame->Actions().Get(command));
        button->setProperty(StyleMark::Bare, true);
        button->setFocusPolicy(Qt::NoFocus);
        button->setFixedSize(30, 28);
        m_commands->addWidget(button);
    }
}

void CMirellMenuCaptionBar::AddButton(QToolButton* button)
{
    button->setFocusPolicy(Qt::NoFocus);
    m_commands->insertWidget(0, button);
}

void CMirellMenuCaptionBar::OnWindowStateChanged()
{
    const bool maximized = m_frame->isMaximized();
    m_maximize->setIcon(ThemeIcon(maximized ? u"front"_s : u"square"_s));
    m_maximize->setToolTip(orv::Str(maximized ? orv::TextId(29252, "Restore") : orv::TextId(29251, "Maximise")));
    m_maximize->setAccessibleName(m_maximize->toolTip());
}

void CMirellMenuCaptionBar::ToggleMaximized()
{
    m_frame->isMaximized() ? m_frame->showNormal() : m_frame->showMaximized();
}

void CMirellMenuCaptionBar::ShowSystemMenu(QPoint globalPosition)
{
    const bool maximized = m_frame->isMaximized();
    QMenu menu(this);
    menu.addAction(orv::Str(29252, "Restore"), m_frame, &QWidget::showNormal)->setEnabled(maximized);
    menu.addAction(orv::Str(288042, "Move"), m_frame, [this] { m_frame->windowHandle()->startSystemMove(); })
        ->setEnabled(!maximized);
    menu.addAction(orv::Str(288043, "Size"), m_frame,
            [this] { m_frame->windowHandle()->startSystemResize(Qt::BottomEdge | Qt::RightEdge); })
        ->setEnabled(!maximized);
    menu.addAction(orv::Str(29250, "Minimise"), m_frame, &QWidget::showMinimized);
    menu.addAction(orv::Str(29251, "Maximise"), m_frame, &QWidget::showMaximized)->setEnabled(!maximized);
    menu.addSeparator();
    QAction* close = menu.addAction(ThemeIcon(u"x-lg"_s), orv::Str(29249, "Close"));
    if (menu.exec(globalPosition) == close) // after the menu: closing may delete the frame
        m_frame->close();
}

bool CMirellMenuCaptionBar::event(QEvent* event)
{
    if (event->type() == QEvent::LayoutRequest) { // another mode has other menus, which leave the title another place
        MakeRoomForMenus();
        update();
    }
    return QWidget::event(event);
}

void CMirellMenuCaptionBar::resizeEvent(QResizeEvent* event)
{
    QWidget::resizeEvent(event);
    MakeRoomForMenus();
}

// On a small screen, or with everything twice as large, the last menus would be hidden.
void CMirellMenuCaptionBar::MakeRoomForMenus()
{
    const auto menus = std::ranges::count_if(m_menu->actions(), &QAction::isVisible);
    const int saved = m_menu->property(StyleMark::Tight).toBool() ? int(menus) * StyleMark::TightBy : 0;
    // The row as a whole remembers the old width of the modes until they are laid out anew: asked for it, menus and
    // modes would never stop making room for each other.
    int others = layout()->contentsMargins().left() + saved;
    for (int i = 0; i < layout()->count(); ++i)
        if (const QLayoutItem* const part = layout()->itemAt(i); part->widget() != m_modeBar)
            others += part->sizeHint().width();
    const bool isTight = !m_modeBar->FitInto(width() - others);
    if (isTight == (saved > 0))
        return;
    m_menu->setProperty(StyleMark::Tight, isTight);
    QEvent measureAnew(QEvent::FontChange);
    QCoreApplication::sendEvent(m_menu, &measureAnew);
    m_menu->updateGeometry();
}

void CMirellMenuCaptionBar::paintEvent(QPaintEvent* event)
{
    QPainter painter(this);
    painter.fillRect(event->rect(), ThemeColor("Frame/Caption/Background"));

    // In the middle of the window, as far as menus and buttons leave room there.
    constexpr int Gap = 20, LeastWidth = 60;
    const int left = m_room->geometry().left() + Gap, right = m_room->geometry().right() - Gap;
    if (right - left < LeastWidth)
        return;
    painter.setFont(Look::Small());
    painter.setPen(isActiveWindow() ? Look::Dim() : Look::Off());
    QString title = m_frame->windowTitle();
    if (painter.fontMetrics().horizontalAdvance(title)
        > right - left) // what is shown says more than the program's name
        title = painter.fontMetrics().elidedText(
            title.left(title.lastIndexOf(QStringLiteral(" - "))), Qt::ElideMiddle, right - left);
    const int width = painter.fontMetrics().horizontalAdvance(title);
    painter.drawText(QRect(std::clamp((this->width() - width) / 2, left, right - width), 0, width + 1, height()),
        Qt::AlignVCenter, title);
}

void CMirellMenuCaptionBar::mousePressEvent(QMouseEvent* event)
{
    m_pressed = event->button() == Qt::LeftButton ? event->pos() : QPoint();
}

void CMirellMenuCaptionBar::mouseMoveEvent(QMouseEvent* event)
{
    // Not on the press already: the desktop would take the second click of a double click for itself.
    if (m_pressed.isNull() || (event->pos() - m_pressed).manhattanLength() < QApplication::startDragDistance())
        return;
    m_pressed = {};
    m_frame->windowHandle()->startSystemMove();
}

void CMirellMenuCaptionBar::mouseDoubleClickEvent(QMouseEvent* event)
{
    m_pressed = {};
    if (event->button() == Qt::LeftButton)
        ToggleMaximized();
}

void CMirellMenuCaptionBar::contextMenuEvent(QContextMenuEvent* event)
{
    ShowSystemMenu(event->globalPos());
}
