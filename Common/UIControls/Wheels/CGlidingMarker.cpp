#include "Common/UIControls/Wheels/CGlidingMarker.h"

#include <QWidget>

#include <cmath>

CGlidingMarker::CGlidingMarker(QWidget* control, Way way)
    : m_control(control)
    , m_way(way)
{
    m_glide.setDuration(200);
    m_glide.setEasingCurve(QEasingCurve::OutCubic);
    QObject::connect(&m_glide, &QVariantAnimation::valueChanged, control, [this](const QVariant& place) {
        if (m_glide.state() != QAbstractAnimation::Running)
            return;
        m_place = place.toDouble();
        m_control->update();
    });
}

void CGlidingMarker::MoveTo(std::optional<double> place)
{
    m_glide.stop();
    if (!place || !m_place) {
        m_place = place;
        m_control->update();
        return;
    }
    m_glide.setStartValue(*m_place);
    m_glide.setEndValue(m_way == Way::Round ? *m_place + std::remainder(*place - *m_place, 1) : *place);
    m_glide.start();
}
