#include "Common/ZozuDez/View/CFullScreenPreview.h"

#include "Common/Utils/ResourceLibrary.h"

#include <QKeyEvent>
#include <QPainter>
#include <QScreen>

namespace orv {

CFullScreenPreview::CFullScreenPreview(CLayerView& over)
    : CLayerView(&over)
{
    setWindowFlags(Qt::Window | Qt::FramelessWindowHint);
    setWindowModality(Qt::WindowModal);
    setWindowTitle(Str(138008, "Full-screen preview"));
    setAttribute(Qt::WA_DeleteOnClose);
    setCursor(Qt::BlankCursor);
    setGeometry(over.screen()->geometry());
    TakeDisplayOf(over);
    SetBackground(Qt::black);
    SetBackgroundImage({});
    SetFitMargin(0);

    m_fade.setDuration(200);
    m_fade.setStartValue(255);
    m_fade.setEndValue(0);
    connect(&m_fade, &QVariantAnimation::valueChanged, this, qOverload<>(&QWidget::update));
    connect(&m_fade, &QVariantAnimation::finished, this, [this] {
        if (m_fade.direction() == QAbstractAnimation::Backward)
            close();
    });
}

void CFullScreenPreview::ShowImage(const CDIBPtr& image, CLayerView& over)
{
    auto* preview = new CFullScreenPreview(over);
    preview->SetImage(image);
    preview->showFullScreen();
    preview->activateWindow();
    preview->m_fade.start();
}

void CFullScreenPreview::FadeOut()
{
    m_fade.setDirection(QAbstractAnimation::Backward);
    m_fade.start();
}

void CFullScreenPreview::PaintOverlays(QPainter& painter, const QRect& area)
{
    painter.fillRect(area, QColor(0, 0, 0, m_fade.currentValue().toInt()));
}

void CFullScreenPreview::keyPressEvent(QKeyEvent* event)
{
    if (!event->isAutoRepeat()) // the key that opened it may still be held
        FadeOut();
}

void CFullScreenPreview::mousePressEvent(QMouseEvent* /*event*/)
{
    FadeOut();
}

} // namespace orv
