// CMaskPainter: a QPainter on a buffer of 8-bit grey. Its y counts storage rows, from the bottom.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QImage>
#include <QPainter>

namespace orv {

class CMaskPainter {
public:
    explicit CMaskPainter(CDIB& mask)
        : m_image(
            mask.GetBits(), mask.GetWidth(), mask.GetHeight(), qsizetype(mask.GetStride()), QImage::Format_Grayscale8)
        , m_painter(&m_image)
    {
        m_painter.setRenderHint(QPainter::Antialiasing);
        m_painter.setPen(Qt::NoPen);
        m_painter.setBrush(Qt::white);
    }

    QPainter* operator->() { return &m_painter; }

private:
    QImage m_image;
    QPainter m_painter;
};

} // namespace orv
