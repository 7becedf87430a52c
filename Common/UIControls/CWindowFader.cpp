#include "Common/UIControls/CWindowFader.h"

#include <QPainter>

CWindowFader::CWindowFader(QWidget* covered, const QColor& colour, int durationMs)
    : QWidget(covered)
{
    for (CWindowFader* earlier : covered->findChildren<CWindowFader*>(Qt::FindDirectChildrenOnly))
        if (earlier != this)
            delete earlier;
    setAttribute(Qt::WA_TransparentForMouseEvents);
    setGeometry(covered->rect());
    m_colour.setStartValue(colour);
    m_colour.setEndValue(QColor(colour.red(), colour.green(), colour.blue(), 0));
    m_colour.setDuration(durationMs);
    connect(&m_colour, &QVariantAnimation::valueChanged, this, [this, covered] {
        setGeometry(covered->rect()); // also when that scrolls or gets another size
        update();
    });
    connect(&m_colour, &QVariantAnimation::finished, this, &QObject::deleteLater);
    m_colour.start();
    show();
}

void CWindowFader::paintEvent(QPaintEvent* /*event*/)
{
    QPainter(this).fillRect(rect(), m_colour.currentValue().value<QColor>());
}
