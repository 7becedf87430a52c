#include "Products/Mirell/SlideShow/Music/CFilmFrames.h"

#include <QTransform>
#include <QVideoFrame>

extern "C" {
#include <libswscale/swscale.h>
}

namespace {

AVPixelFormat ToPixelFormat(QVideoFrameFormat::PixelFormat format)
{
    switch (format) {
    case QVideoFrameFormat::Format_YUV420P:
        return AV_PIX_FMT_YUV420P;
    case QVideoFrameFormat::Format_YUV422P:
        return AV_PIX_FMT_YUV422P;
    case QVideoFrameFormat::Format_NV12:
        return AV_PIX_FMT_NV12;
    case QVideoFrameFormat::Format_P010:
        return AV_PIX_FMT_P010;
    default:
        return AV_PIX_FMT_NONE;
    }
}

int ColourSpaceOf(const QVideoFrameFormat& format)
{
    switch (format.colorSpace()) {
    case QVideoFrameFormat::ColorSpace_BT601:
        return SWS_CS_ITU601;
    case QVideoFrameFormat::ColorSpace_BT709:
        return SWS_CS_ITU709;
    case QVideoFrameFormat::ColorSpace_BT2020:
        return SWS_CS_BT2020;
    default:
        return format.frameHeight() > 576 ? SWS_CS_ITU709 : SWS_CS_ITU601;
    }
}

} // namespace

CFilmFrames::~CFilmFrames()
{
    sws_freeContext(m_scaler);
}

QImage CFilmFrames::Convert(QVideoFrame frame, QSize box)
{
    const AVPixelFormat format = ToPixelFormat(frame.pixelFormat());
    if (format == AV_PIX_FMT_NONE) // a rare one
        return frame.toImage();

    const int turnDegrees = frame.rotationAngle();
    const QSize size
        = frame.size().scaled(turnDegrees % 180 ? box.transposed() : box, Qt::KeepAspectRatio).boundedTo(frame.size());
    m_scaler = sws_getCachedContext(m_scaler, frame.width(), frame.height(), format, size.width(), size.height(),
        AV_PIX_FMT_RGB32, SWS_BILINEAR, nullptr, nullptr, nullptr);
    if (!m_scaler || !frame.map(QVideoFrame::ReadOnly))
        return {};
    const int* weights = sws_getCoefficients(ColourSpaceOf(frame.surfaceFormat()));
    const bool isFullRange = frame.surfaceFormat().colorRange() == QVideoFrameFormat::ColorRange_Full;
    sws_setColorspaceDetails(m_scaler, weights, isFullRange, weights, 1, 0, 1 << 16, 1 << 16);

    const uint8_t* planes[4] = {};
    int strides[4] = {};
    for (int plane = 0; plane < frame.planeCount(); ++plane) {
        planes[plane] = frame.bits(plane);
        strides[plane] = frame.bytesPerLine(plane);
    }
    // The scaler writes whole groups of pixels, beyond the end of a row.
    QImage picture(size.width() / 16 * 16 + 16, size.height(), QImage::Format_RGB32);
    uint8_t* target[4] = {picture.bits()};
    const int targetStrides[4] = {int(picture.bytesPerLine())};
    if (!picture.isNull())
        sws_scale(m_scaler, planes, strides, 0, frame.height(), target, targetStrides);
    frame.unmap();
    return picture.copy(QRect({}, size)).transformed(QTransform().rotate(turnDegrees));
}
