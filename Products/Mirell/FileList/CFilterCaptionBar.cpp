#include "Products/Mirell/FileList/CFilterCaptionBar.h"

#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QToolButton>

CFilterCaptionBar::CFilterCaptionBar(QWidget* parent)
    : QWidget(parent)
    , m_text(new QLabel(this))
{
    setObjectName(QStringLiteral("FilterCaptionBar"));
    QToolButton* all = TextButton(QStringLiteral("x-lg"), orv::Str(122070));
    all->setIconSize({10, 10});
    connect(all, &QToolButton::clicked, this, &CFilterCaptionBar::CloseClicked);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(16, 4, 8, 4);
    row->addWidget(m_text);
    row->addStretch();
    row->addWidget(all);
}

void CFilterCaptionBar::SetText(const QString& text)
{
    m_text->setText(text);
}

void CFilterCaptionBar::paintEvent(QPaintEvent* event)
{
    QPainter(this).fillRect(event->rect(), Look::Checked());
}
