#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"
#include "Products/Mirell/Chrome/CommandInfo.h"

#include <QPainter>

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
    connect(header, &CMirellTabHeaderLayout::PinClicked, this, [this] { SetAutoHide(!m_autoHide); });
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

// Floating, it has no border of the desktop.
void CMirellDockingControlBar::paintEvent(QPaintEvent* /*event*/)
{
    if (!isFloating())
        return;
    QPainter painter(this);
    painter.setPen(palette().color(QPalette::Mid));
    painter.drawRect(rect().adjusted(0, 0, -1, -1));
}
