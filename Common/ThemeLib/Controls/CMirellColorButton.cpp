#include "Common/ThemeLib/Controls/CMirellColorButton.h"

#include "Common/ThemeLib/Look.h"

#include <QColorDialog>
#include <QPainter>

CMirellColorButton::CMirellColorButton(const QString& name, const QColor& colour)
    : m_colour(colour)
{
    setAutoDefault(false);
    setAccessibleName(name);
    setToolTip(name);
    setFixedWidth(60);
    connect(this, &QPushButton::clicked, this, [this, name] {
        const QColor chosen = QColorDialog::getColor(m_colour, this, name, QColorDialog::DontUseNativeDialog);
        if (!chosen.isValid())
            return;
        m_colour = chosen;
        update();
        Q_EMIT ColorChanged();
    });
}

void CMirellColorButton::paintEvent(QPaintEvent* event)
{
    QPushButton::paintEvent(event);
    QPainter painter(this);
    painter.setOpacity(isEnabled() ? 1 : 0.3);
    Look::Box(painter, rect().adjusted(16, 7, -16, -7), m_colour, Look::Track(), 2);
}
