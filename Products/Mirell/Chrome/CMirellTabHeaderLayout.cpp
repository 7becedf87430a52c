#include "Products/Mirell/Chrome/CMirellTabHeaderLayout.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDockWidget>
#include <QToolButton>

using namespace Qt::StringLiterals;

CMirellTabHeaderLayout::CMirellTabHeaderLayout(QDockWidget* pane)
    : QWidget(pane)
    , m_pane(pane)
{
    setFixedHeight(Look::ControlHeight);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(10, 3, 4, 3);
    row->setSpacing(0);
    row->addSpacing(120); // for the title; a pane that is dropped beside another gets no more than its least width
    row->addStretch();

    const auto addButton = [&](const QString& icon, int textId, void (CMirellTabHeaderLayout::*clicked)()) {
        QToolButton* button = IconButton(icon, orv::Str(textId), 22, 13);
        button->setFocusPolicy(Qt::NoFocus); // the commands that show and hide panes do the same by keyboard
        row->addWidget(button);
        connect(button, &QToolButton::clicked, this, clicked);
    };
    addButton(u"pin-angle"_s, orv::TextId(16033, "Hide automatically"), &CMirellTabHeaderLayout::PinClicked);
    addButton(u"x"_s, orv::TextId(29249, "Close"), &CMirellTabHeaderLayout::CloseClicked);

    connect(qApp, &QApplication::focusChanged, this, qOverload<>(&QWidget::update));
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
    const QRect textRect = rect().adjusted(10, 0, -56, 0);
    painter.drawText(textRect, Qt::AlignVCenter,
        painter.fontMetrics().elidedText(m_pane->windowTitle(), Qt::ElideRight, textRect.width()));
}
