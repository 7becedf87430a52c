#include "Products/Mirell/Dashboard/Pages/CStatisticsCard.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"

#include <QLabel>
#include <QPainter>
#include <QVBoxLayout>

CStatisticsCard::CStatisticsCard(const QString& title, QWidget* content)
    : m_head(new QHBoxLayout)
{
    setAccessibleName(title);
    auto* const column = new QVBoxLayout(this);
    column->setContentsMargins(Look::DialogMargin, Look::PaneMargin, Look::DialogMargin, Look::GroupGap);
    column->setSpacing(Look::RowGap);
    auto* const head = new QWidget;
    head->setFixedHeight(Look::ControlHeight);
    head->setLayout(m_head);
    m_head->setContentsMargins({});
    m_head->setSpacing(Look::Step);
    m_head->addWidget(Heading(title));
    m_head->addStretch();
    column->addWidget(head);
    column->addWidget(content, 1);
}

void CStatisticsCard::AddBeside(QWidget* control)
{
    m_head->addWidget(control);
}

void CStatisticsCard::paintEvent(QPaintEvent*)
{
    QPainter painter(this);
    Look::Box(painter, rect(), Look::Pane(), Look::IsDark() ? QColor() : Look::Line(), 5);
}
