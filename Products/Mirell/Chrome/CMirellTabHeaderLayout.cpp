#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

#include <QContextMenuEvent>
#include <QMainWindow>
#include <QMenu>
#include <QTabBar>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

QToolButton* MakeButton(const QString& icon, const QString& tip)
{
    QToolButton* const button = IconButton(icon, tip, 22, 13);
    button->setFocusPolicy(Qt::NoFocus); // the menus do the same by keyboard
    return button;
}

} // namespace

CMirellTabHeaderLayout::CMirellTabHeaderLayout(QDockWidget* pane)
    : QWidget(pane)
    , m_pane(pane)
    , m_tabs(new QTabBar)
    , m_titleRoom(new QSpacerItem(120, 0)) // a pane that is dropped beside another gets no more than its least width
    , m_buttons(new QHBoxLayout)
{
    setFixedHeight(Look::ControlHeight);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(10, 0, 4, 0);
    row->setSpacing(0);
    row->addWidget(m_tabs);
    row->addSpacerItem(m_titleRoom);
    row->addStretch();
    row->addLayout(m_buttons);
    for (QAction* const action : pane->actions())
        AddCommand(action);

    const auto addButton = [&](const QString& icon, int textId, void (CMirellTabHeaderLayout::*clicked)()) {
        QToolButton* const button = MakeButton(icon, orv::Str(textId));
        row->addWidget(button);
        connect(button, &QToolButton::clicked, this, clicked);
        return button;
    };
    m_pin = addButton(u"pin-angle"_s, orv::TextId(16033, "Hide automatically"), &CMirellTabHeaderLayout::PinClicked);
    addButton(u"x"_s, orv::TextId(29249, "Close"), &CMirellTabHeaderLayout::CloseClicked);

    m_tabs->setDrawBase(false);
    m_tabs->setExpanding(false);
    m_tabs->setElideMode(Qt::ElideRight);
    m_tabs->installEventFilter(this);
    m_tabs->hide();
    connect(m_tabs, &QTabBar::currentChanged, this, [this](int index) {
        if (QGuiApplication::mouseButtons() == Qt::NoButton) // with the mouse it may become a drag
            ShowTab(index);
    });
    connect(qApp, &QApplication::focusChanged, this, qOverload<>(&QWidget::update));
}

// By it the pane places its content, also when the height is fixed.
QSize CMirellTabHeaderLayout::sizeHint() const
{
    return {QWidget::sizeHint().width(), minimumHeight()};
}

void CMirellTabHeaderLayout::SetTabs(const QList<CMirellDockingControlBar*>& panes)
{
    const QSignalBlocker blocker(m_tabs);
    while (m_tabs->count() > 0)
        m_tabs->removeTab(0);
    m_panes = panes.size() > 1 ? panes : QList<CMirellDockingControlBar*>();
    for (const CMirellDockingControlBar* const pane : std::as_const(m_panes))
        m_tabs->addTab(pane->windowTitle());
    m_tabs->setVisible(!m_panes.isEmpty());
    m_titleRoom->changeSize(m_panes.isEmpty() ? 120 : 16, 0); // to drag them all
    ShowOwnTab();
    m_tabs->updateGeometry(); // Qt doesn't while the pane waits behind another
    layout()->invalidate();
    update();
}

void CMirellTabHeaderLayout::ShowOwnTab()
{
    const QSignalBlocker blocker(m_tabs);
    m_tabs->setCurrentIndex(int(m_panes.indexOf(m_pane)));
}

void CMirellTabHeaderLayout::ShowTab(int index)
{
    CMirellDockingControlBar* const pane = m_panes.value(index);
    ShowOwnTab(); // for when this one is seen again
    if (pane && pane != m_pane)
        pane->ShowAndActivate();
}

// The pane of a tab comes forward when the button is released: until then the tab may be dragged out.
bool CMirellTabHeaderLayout::eventFilter(QObject* /*tabs*/, QEvent* event)
{
    if (event->type() == QEvent::MouseButtonRelease)
        QMetaObject::invokeMethod(
            this, [this, index = m_tabs->currentIndex()] { ShowTab(index); }, Qt::QueuedConnection);
    if (event->type() != QEvent::MouseMove)
        return false;
    const auto* const mouse = static_cast<QMouseEvent*>(event);
    const int slack = 2 * QApplication::startDragDistance();
    CMirellDockingControlBar* const pane = m_panes.value(m_tabs->currentIndex());
    if (!(mouse->buttons() & Qt::LeftButton) || !pane
        || m_tabs->rect().adjusted(-slack, -slack, slack, slack).contains(mouse->position().toPoint()))
        return false;
    ShowOwnTab();
    Q_EMIT TabDragged(pane, mouse->globalPosition().toPoint());
    return true;
}

void CMirellTabHeaderLayout::AddCommand(QAction* action)
{
    QToolButton* const button = MakeButton({}, {});
    button->setDefaultAction(action);
    m_buttons->addWidget(button);
}

bool CMirellTabHeaderLayout::event(QEvent* event)
{
    if (event->type() == QEvent::Show || event->type() == QEvent::Resize)
        m_pin->setVisible(!m_pane->isFloating() && qobject_cast<QMainWindow*>(m_pane->parentWidget()));
    // Two clicks would float the pane, which happens by mistake more often than on purpose.
    return event->type() == QEvent::MouseButtonDblClick || QWidget::event(event);
}

void CMirellTabHeaderLayout::contextMenuEvent(QContextMenuEvent* event)
{
    ShowMenu(event->globalPos());
}

void CMirellTabHeaderLayout::ShowMenu(QPoint place)
{
    QMenu menu;
    if (m_pin->isVisible())
        menu.addAction(m_pin->accessibleName(), this, &CMirellTabHeaderLayout::PinClicked);
    Q_EMIT MenuAboutToShow(menu);
    menu.addAction(orv::Str(29249, "Close"), this, &CMirellTabHeaderLayout::CloseClicked);
    const auto* const frame = qobject_cast<QMainWindow*>(m_pane->parent());
    if (!m_panes.isEmpty() || (frame && !frame->tabifiedDockWidgets(m_pane).isEmpty()))
        menu.addAction(orv::Str(288024, "Close all tabs here"), this, &CMirellTabHeaderLayout::CloseGroupClicked);
    menu.exec(place);
}

void CMirellTabHeaderLayout::paintEvent(QPaintEvent* /*event*/)
{
    const bool active = parentWidget()->isAncestorOf(QApplication::focusWidget());
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor("ControlBar/Caption/TabBackground"));
    if (!m_panes.isEmpty())
        return;
    QFont font = Look::Small();
    font.setWeight(QFont::DemiBold);
    painter.setFont(font);
    painter.setPen(
        active ? ThemeColor("ControlBar/Caption/TextActive") : ThemeColor("ControlBar/Caption/TextInactive"));
    const QRect textRect = rect().adjusted(10, 0, -56 - m_buttons->sizeHint().width(), 0);
    painter.drawText(textRect, Qt::AlignVCenter,
        painter.fontMetrics().elidedText(m_pane->windowTitle(), Qt::ElideRight, textRect.width()));
}
