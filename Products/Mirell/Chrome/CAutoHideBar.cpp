#include "Products/Mirell/Chrome/CAutoHideBar.h"

#include "Common/ThemeLib/Look.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"

#include <QKeyEvent>
#include <QMainWindow>
#include <QToolButton>

using namespace Qt::StringLiterals;

namespace {

constexpr int EdgeWidth = 5, LeastSize = 160;

class CAutoHideTab : public QToolButton {
public:
    explicit CAutoHideTab(const QString& text, bool vertical)
        : m_vertical(vertical)
    {
        setText(text);
        setAccessibleName(text);
        setFocusPolicy(Qt::TabFocus);
    }

    QSize sizeHint() const override
    {
        const QSize size(fontMetrics().horizontalAdvance(text()) + 24, 26);
        return m_vertical ? size.transposed() : size;
    }

protected:
    void paintEvent(QPaintEvent* /*event*/) override
    {
        QPainter painter(this);
        if (underMouse())
            painter.fillRect(rect(), Look::Hover());
        if (hasFocus())
            Look::Box(painter, rect(), {}, Look::Accent());
        painter.setPen(underMouse() ? Look::Text() : ThemeColor("ControlBar/Caption/TextInactive"));
        if (!m_vertical)
            return painter.drawText(rect(), Qt::AlignCenter, text());
        painter.translate(width(), 0);
        painter.rotate(90);
        painter.drawText(QRect(0, 0, height(), width()), Qt::AlignCenter, text());
    }

private:
    bool m_vertical;
};

Qt::ToolBarArea EdgeOf(Qt::DockWidgetArea side)
{
    switch (side) {
    case Qt::RightDockWidgetArea:
        return Qt::RightToolBarArea;
    case Qt::BottomDockWidgetArea:
        return Qt::BottomToolBarArea;
    default:
        return Qt::LeftToolBarArea;
    }
}

} // namespace

CAutoHideBar::CAutoHideBar(QMainWindow* frame, Qt::DockWidgetArea side)
    : QToolBar(frame)
    , m_frame(frame)
    , m_side(side)
    , m_flyOut(new QFrame(frame))
{
    setObjectName(u"AutoHide%1"_s.arg(side));
    setMovable(false);
    frame->addToolBar(EdgeOf(side), this);
    hide();

    m_flyOut->setAutoFillBackground(true);
    m_flyOut->setFrameStyle(QFrame::Box | QFrame::Plain);
    m_flyOut->setForegroundRole(QPalette::Mid); // one line around the content
    m_flyOut->hide();
    m_flyOut->setMouseTracking(true);
    // The edge that is dragged is the fly-out's own.
    const int left = side == Qt::RightDockWidgetArea ? EdgeWidth : 0,
              top = side == Qt::BottomDockWidgetArea ? EdgeWidth : 0;
    (new QVBoxLayout(m_flyOut))->setContentsMargins(left, top, left || top ? 0 : EdgeWidth, 0);
    m_flyOut->layout()->setSpacing(0);
}

void CAutoHideBar::Add(CMirellDockingControlBar* pane)
{
    auto* tab = new CAutoHideTab(pane->windowTitle(), m_side != Qt::BottomDockWidgetArea);
    m_tabs[pane] = addWidget(tab);
    connect(tab, &QToolButton::clicked, this, [this, pane] { m_open == pane ? SlideIn() : SlideOut(pane); });
    connect(pane, &CMirellDockingControlBar::SlideOutWanted, tab, [this, pane] { SlideOut(pane); });
    pane->hide();
    show();
}

void CAutoHideBar::Remove(CMirellDockingControlBar* pane)
{
    if (m_open == pane)
        SlideIn();
    delete m_tabs.take(pane);
    pane->show();
    setVisible(!m_tabs.isEmpty());
}

void CAutoHideBar::SlideOut(CMirellDockingControlBar* pane)
{
    SlideIn();
    m_open = pane;
    QWidget* content = pane->widget();
    auto* caption = new CMirellTabHeaderLayout(pane);
    connect(caption, &CMirellTabHeaderLayout::PinClicked, pane, &CMirellDockingControlBar::TogglePin);
    connect(caption, &CMirellTabHeaderLayout::CloseClicked, pane, [pane] {
        pane->SetAutoHide(false);
        pane->close();
    });
    m_flyOut->layout()->addWidget(caption);
    m_flyOut->layout()->addWidget(content);
    content->show();
    PlaceFlyOut();
    m_flyOut->raise();
    m_flyOut->show();
    content->setFocus();
    qApp->installEventFilter(this);
    pane->TellSlid(true);
}

void CAutoHideBar::SlideIn()
{
    if (!m_open)
        return;
    qApp->removeEventFilter(this);
    const bool hadFocus = m_flyOut->isAncestorOf(QApplication::focusWidget());
    QWidget* const caption = m_flyOut->layout()->itemAt(0)->widget();
    m_flyOut->layout()->removeWidget(caption);
    caption->hide();
    caption->deleteLater(); // its button may be what was clicked
    CMirellDockingControlBar* const pane = m_open;
    pane->setWidget(pane->Content());
    m_open = nullptr;
    m_flyOut->hide();
    pane->TellSlid(false);
    if (hadFocus && m_frame->centralWidget())
        m_frame->centralWidget()->setFocus();
}

void CAutoHideBar::PlaceFlyOut()
{
    const QRect middle = m_frame->centralWidget()->geometry();
    const auto fit = [&](int usual, int room) {
        return std::min(std::max(m_open->GetSlideSize() ? m_open->GetSlideSize() : usual, LeastSize), room);
    };
    const int width = fit(300, middle.width()), height = fit(260, middle.height());
    switch (m_side) {
    case Qt::RightDockWidgetArea:
        m_flyOut->setGeometry(geometry().left() - width, middle.top(), width, middle.height());
        break;
    case Qt::BottomDockWidgetArea:
        m_flyOut->setGeometry(middle.left(), geometry().top() - height, middle.width(), height);
        break;
    default:
        m_flyOut->setGeometry(geometry().right() + 1, middle.top(), width, middle.height());
    }
}

bool CAutoHideBar::IsAtEdge(QPointF point) const
{
    switch (m_side) {
    case Qt::RightDockWidgetArea:
        return point.x() < EdgeWidth;
    case Qt::BottomDockWidgetArea:
        return point.y() < EdgeWidth;
    default:
        return point.x() >= m_flyOut->width() - EdgeWidth;
    }
}

bool CAutoHideBar::DragEdge(QEvent* event)
{
    const bool isWide = m_side != Qt::BottomDockWidgetArea;
    if (event->type() != QEvent::MouseMove && event->type() != QEvent::MouseButtonPress
        && event->type() != QEvent::MouseButtonRelease)
        return false;
    const QPointF point = static_cast<QMouseEvent*>(event)->position();
    if (event->type() == QEvent::MouseButtonPress)
        m_isDragged = IsAtEdge(point);
    else if (event->type() == QEvent::MouseButtonRelease)
        m_isDragged = false;
    else if (m_isDragged) {
        m_open->SetSlideSize(std::max(LeastSize,
            qRound(m_side == Qt::RightDockWidgetArea ? m_flyOut->width() - point.x()
                    : isWide                         ? point.x()
                                                     : m_flyOut->height() - point.y())));
        PlaceFlyOut();
    } else if (IsAtEdge(point)) {
        m_flyOut->setCursor(isWide ? Qt::SplitHCursor : Qt::SplitVCursor);
    } else {
        m_flyOut->unsetCursor();
    }
    return true;
}

bool CAutoHideBar::eventFilter(QObject* object, QEvent* event)
{
    const auto* widget = qobject_cast<QWidget*>(object);
    if (m_open.isNull() || !widget || widget->window() != m_frame) // a pane that is being destroyed has events, too
        return false;

    if (widget == m_flyOut && DragEdge(event))
        return true;
    if (event->type() == QEvent::MouseButtonPress && widget != m_flyOut && !m_flyOut->isAncestorOf(widget)
        && !isAncestorOf(widget))
        SlideIn();
    if (event->type() == QEvent::ShortcutOverride && static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape
        && (widget == m_flyOut || !m_flyOut->isAncestorOf(widget))) { // in Compare it would end the comparison
        event->accept();
        return true;
    }
    if (event->type() == QEvent::KeyPress && (widget == m_flyOut || !m_flyOut->isAncestorOf(widget))) {
        // What the content leaves is the pane's, as when it is docked: Escape gives up what was typed.
        const bool isTaken
            = widget == m_flyOut && static_cast<QObject*>(m_open.data())->event(event) && event->isAccepted();
        const bool isEscape = static_cast<QKeyEvent*>(event)->key() == Qt::Key_Escape;
        if (isEscape) {
            SlideIn();
            event->accept(); // left over, it would close the picture or end the editing, too
        }
        return isTaken || isEscape;
    }
    if (event->type() == QEvent::Resize && object == m_frame)
        PlaceFlyOut();
    return false;
}
