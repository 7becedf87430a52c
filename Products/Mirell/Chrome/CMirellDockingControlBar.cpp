#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"
#include "Products/Mirell/Chrome/CommandInfo.h"

#include <QGuiApplication>
#include <QLayout>
#include <QMainWindow>
#include <QPainter>

#include <functional>
#include <numeric>

using namespace Qt::StringLiterals;

namespace {

using Tabs = QList<QDockWidget*>; // one pane, or several in one place

int LeastHeight(const Tabs& tabs)
{
    int height = 0;
    for (const QDockWidget* const pane : tabs)
        height = std::max({height, pane->minimumHeight(), pane->minimumSizeHint().height()});
    return height;
}

// What stands above each other at a side, the highest first.
QList<Tabs> GetColumn(const QMainWindow& frame, Qt::DockWidgetArea side)
{
    QList<Tabs> column;
    for (QDockWidget* const pane : frame.findChildren<QDockWidget*>(Qt::FindDirectChildrenOnly))
        if (!pane->isHidden() && !pane->isFloating() && frame.dockWidgetArea(pane) == side
            && std::ranges::none_of(column, [pane](const Tabs& tabs) { return tabs.contains(pane); }))
            column.append(Tabs{pane} + frame.tabifiedDockWidgets(pane));
    std::ranges::stable_sort(column, std::greater(), LeastHeight);
    return column;
}

} // namespace

void MakeRoomForPanes(QMainWindow& frame, QDockWidget* opened)
{
    const auto isTooHigh = [&frame] { return frame.layout()->minimumSize().height() > frame.height(); };
    const auto heightOf = [](const QList<Tabs>& column) {
        return std::transform_reduce(column.begin(), column.end(), 0, std::plus(), LeastHeight);
    };
    constexpr int most = 8; // a window that allows no tabs keeps them as they are
    for (int joined = 0; joined < most && frame.isVisible() && isTooHigh(); ++joined) {
        const QList<Tabs> left = GetColumn(frame, Qt::LeftDockWidgetArea),
                          right = GetColumn(frame, Qt::RightDockWidgetArea);
        // Joining panes of the lower column would win nothing, and cost people their order.
        const QList<Tabs>& column = heightOf(left) >= heightOf(right) ? left : right;
        if (column.size() < 2)
            return;
        // The new one joins the highest; if it is that itself, the one that has its place for itself does.
        auto joins = std::find_if(
            column.begin() + 1, column.end(), [opened](const Tabs& tabs) { return tabs.contains(opened); });
        if (joins == column.end())
            joins = std::min_element(column.begin() + 1, column.end(),
                [](const Tabs& one, const Tabs& other) { return one.size() < other.size(); });
        const auto isSeen = [](const QDockWidget* pane) { return !pane->visibleRegion().isEmpty(); };
        const auto front = std::ranges::find_if(column[0], isSeen);
        for (QDockWidget* const pane : *joins)
            frame.tabifyDockWidget(column[0].front(), pane);
        (front == column[0].end() ? column[0].front() : *front)->raise();
    }
}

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
    if (auto* const frame = qobject_cast<QMainWindow*>(parent()); frame && !isFloating())
        MakeRoomForPanes(*frame, this);
    raise();
    if (isFloating())
        activateWindow();
    widget()->setFocus();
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
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
