#include "Common/ZozuDez/View/CEditModeToolbar.h"

#include "Common/ThemeLib/Look.h"

#include <QFrame>
#include <QHBoxLayout>
#include <QLabel>

namespace orv {

namespace {

QHBoxLayout* MakeRow(int spacing, QWidget* parent = nullptr)
{
    auto* row = new QHBoxLayout(parent);
    row->setContentsMargins(0, 0, 0, 0);
    row->setSpacing(spacing);
    return row;
}

} // namespace

CEditModeToolbar::CEditModeToolbar(QWidget* parent)
    : QWidget(parent)
    , m_pLeft(MakeRow(Look::GroupGap))
    , m_pRight(MakeRow(Look::GroupGap))
{
    QHBoxLayout* row = MakeRow(Look::GroupGap, this);
    row->setContentsMargins(2 * Look::Step, 0, 2 * Look::Step, 0);
    row->addLayout(m_pLeft);
    row->addStretch(1); // all of it: else captions and their controls drift apart
    row->addLayout(m_pRight);
}

QWidget* CEditModeToolbar::Add(const QString& caption, QWidget* control)
{
    auto* both = new QWidget(this);
    auto* label = new QLabel(caption);
    QHBoxLayout* row = MakeRow(2 * Look::Step, both);
    row->addWidget(label);
    row->addWidget(control);
    label->setBuddy(control);
    if (control->accessibleName().isEmpty())
        control->setAccessibleName(QString(caption).remove(u'&'));
    Add(both);
    return both;
}

void CEditModeToolbar::Add(QWidget* control)
{
    m_pLeft->addWidget(control);
}

void CEditModeToolbar::AddButtons(std::initializer_list<QWidget*> buttons)
{
    QHBoxLayout* row = MakeRow(0);
    m_pLeft->addLayout(row);
    for (QWidget* button : buttons)
        row->addWidget(button);
}

void CEditModeToolbar::AddSeparator()
{
    auto* line = new QFrame;
    line->setFixedSize(1, 16);
    line->setAutoFillBackground(true);
    line->setBackgroundRole(QPalette::Mid);
    Add(line);
}

void CEditModeToolbar::AddAtRight(QWidget* control)
{
    m_pRight->addWidget(control);
}

} // namespace orv
