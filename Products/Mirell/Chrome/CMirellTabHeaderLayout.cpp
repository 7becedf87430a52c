#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QContextMenuEvent>
#include <QDockWidget>
#include <QMainWindow>
#include <QMenu>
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
    , m_buttons(new QHBoxLayout)
{
    setFixedHeight(Look::ControlHeight);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(10, 3, 4, 3);
    row->setSpacing(0);
    row->addSpacing(120); // for the title; a pane that is dropped beside another gets no more than its least width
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

    connect(qApp, &QApplication::focusChanged, this, qOverload<>(&QWidget::update));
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
    QMenu menu;
    if (m_pin->isVisible())
        menu.addAction(m_pin->accessibleName(), this, &CMirellTabHeaderLayout::PinClicked);
    menu.addAction(orv::Str(29249, "Close"), this, &CMirellTabHeaderLayout::CloseClicked);
    if (const auto* frame = qobject_cast<QMainWindow*>(m_pane->parent());
        frame && !frame->tabifiedDockWidgets(m_pane).isEmpty())
        menu.addAction(orv::Str(288024, "Close all tabs here"), this, &CMirellTabHeaderLayout::CloseGroupClicked);
    menu.exec(event->globalPos());
}

void CMirellTabHeaderLayout::paintEvent(QPaintEvent* /*event*/)
{
    const bool active = parentWidget()->isAncestorOf(QApplication::focusWidget());
    QPainter painter(this);
    painter.fillRect(rect(), ThemeColor("ControlBar/Caption/TabBackground"));
    QFont font = Look::Small();
    font.setWeight(QFont::DemiBold);
    painter.setFont(font);
    painter.setPen(
        active ? ThemeColor("ControlBar/Caption/TextActive") : ThemeColor("ControlBar/Caption/TextInactive"));
    const QRect textRect = rect().adjusted(10, 0, -56 - m_buttons->sizeHint().width(), 0);
    painter.drawText(textRect, Qt::AlignVCenter,
        painter.fontMetrics().elidedText(m_pane->windowTitle(), Qt::ElideRight, textRect.width()));
}
