#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"
#include "Products/Mirell/Chrome/CommandInfo.h"

#include <QGuiApplication>
#include <QMainWindow>
#include <QPainter>
#include <QShortcut>

using namespace Qt::StringLiterals;

CMirellDockingControlBar::CMirellDockingControlBar(int captionId, int controlId, QWidget* frame)
    : CMirellDockingControlBar(orv::Str(captionId), controlId, frame)
{
}

CMirellDockingControlBar::CMirellDockingControlBar(int controlId, QWidget* frame)
    : CMirellDockingControlBar(CommandName(controlId), controlId, frame)
{
}

CMirellDockingControlBar::CMirellDockingControlBar(const QString& caption, int controlId, QWidget* frame)
    : QDockWidget(caption, frame)
    , m_controlId(controlId)
{
    setObjectName(u"MirellDockingControlBar-%1"_s.arg(controlId));
    setAccessibleName(windowTitle());
    auto* header = new CMirellTabHeaderLayout(this);
    setTitleBarWidget(header);
    connect(header, &CMirellTabHeaderLayout::CloseClicked, this, &QWidget::close);
    connect(header, &CMirellTabHeaderLayout::PinClicked, this, &CMirellDockingControlBar::TogglePin);
    new QShortcut(
        Qt::CTRL | Qt::SHIFT | Qt::Key_F10, this,
        [header] { header->ShowMenu(header->mapToGlobal(header->rect().bottomLeft())); },
        Qt::WidgetWithChildrenShortcut);
    connect(header, &CMirellTabHeaderLayout::CloseGroupClicked, this, [this] {
        for (CMirellDockingControlBar* pane : Group())
            pane->close();
    });
}

CMirellDockingControlBar::~CMirellDockingControlBar()
{
    delete m_content;
}

void CMirellDockingControlBar::AddCaptionCommand(QAction* action)
{
    addAction(action); // for the caption that it has while it is slid out
    static_cast<CMirellTabHeaderLayout*>(titleBarWidget())->AddCommand(action);
}

void CMirellDockingControlBar::SetAutoHide(bool autoHide)
{
    if (m_autoHide == autoHide)
        return;
    EnsureContent();
    m_content = Content();
    m_autoHide = autoHide;
    Q_EMIT AutoHideChanged(autoHide);
}

// Qt forgets the tabs of closed panes, and answers only those that are open.
QList<CMirellDockingControlBar*> CMirellDockingControlBar::Group() const
{
    if (const auto& tabs = static_cast<CMirellTabHeaderLayout*>(titleBarWidget())->GetTabs(); !tabs.isEmpty())
        return tabs;
    QList<CMirellDockingControlBar*> group{const_cast<CMirellDockingControlBar*>(this)};
    if (const auto* frame = qobject_cast<QMainWindow*>(parent()))
        for (QDockWidget* tab : frame->tabifiedDockWidgets(group.front()))
            if (auto* const pane = qobject_cast<CMirellDockingControlBar*>(tab))
                group.append(pane);
    return group;
}

void CMirellDockingControlBar::TogglePin()
{
    if (m_autoHide) {
        QList<CMirellDockingControlBar*> group = m_hiddenWith;
        group.append(this);
        for (CMirellDockingControlBar* pane : group)
            pane->SetAutoHide(false);
        raise();
        return;
    }
    QList<CMirellDockingControlBar*> group = Group();
    erase_if(group, [](const CMirellDockingControlBar* pane) { return pane->isHidden(); });
    for (CMirellDockingControlBar* pane : group) {
        pane->m_hiddenWith = group;
        pane->SetAutoHide(true);
    }
}

void CMirellDockingControlBar::EnsureContent()
{
    if (!HasContent())
        OnFirstShow();
}

void CMirellDockingControlBar::ShowAndActivate()
{
    if (m_autoHide) {
        Q_EMIT SlideOutWanted();
        return;
    }
    EnsureContent();
    show();
    Q_EMIT Opened();
    raise();
    if (isFloating())
        activateWindow();
    widget()->setFocus();
}

void CMirellDockingControlBar::TellSlid(bool isSeen)
{
    QShowEvent shown;
    QHideEvent hidden;
    isSeen ? showEvent(&shown) : hideEvent(&hidden);
}

void CMirellDockingControlBar::showEvent(QShowEvent* event)
{
    EnsureContent();
    QDockWidget::showEvent(event);
}

// While it is carried over the frame, one sees where it may go.
void CMirellDockingControlBar::moveEvent(QMoveEvent* event)
{
    QDockWidget::moveEvent(event);
    if (isFloating() && QGuiApplication::mouseButtons() & Qt::LeftButton)
        setWindowOpacity(.5);
}

bool CMirellDockingControlBar::event(QEvent* event)
{
    if (event->type() == QEvent::MouseButtonRelease)
        setWindowOpacity(1);
    return QDockWidget::event(event);
}

// Floating, it has no border of the desktop.
void CMirellDockingControlBar::paintEvent(QPaintEvent* /*event*/)
{
    if (!isFloating())
        return;
    QPainter painter(this);
    Look::Box(painter, rect(), {}, palette().color(QPalette::Mid), 0);
}
