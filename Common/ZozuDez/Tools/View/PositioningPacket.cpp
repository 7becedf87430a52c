#include "Common/ZozuDez/Tools/View/PositioningPacket.h"

namespace orv {

using Edge = PositioningPacket::Edge;
using Measure = PositioningPacket::Measure;

CRectPositioningParam GetAxis(const PositioningPacket& packet, Qt::Orientation axis)
{
    const bool isAcross = axis == Qt::Horizontal;
    const Edge far = isAcross ? Edge::Right : Edge::Bottom, side = isAcross ? packet.m_rectEdgeH : packet.m_rectEdgeV;
    return {(isAcross ? packet.m_imageEdgeH : packet.m_imageEdgeV) == far,
        side == far                ? CRectPositioningParam::FarSide
            : side == Edge::Centre ? CRectPositioningParam::Centre
                                   : CRectPositioningParam::NearSide,
        (isAcross ? packet.m_measureModeH : packet.m_measureModeV) == Measure::Percent};
}

void SetAxis(PositioningPacket& packet, Qt::Orientation axis, const CRectPositioningParam& placement)
{
    const bool isAcross = axis == Qt::Horizontal;
    const std::array sides{isAcross ? Edge::Left : Edge::Top, Edge::Centre, isAcross ? Edge::Right : Edge::Bottom};
    (isAcross ? packet.m_imageEdgeH : packet.m_imageEdgeV) = placement.fromFarEdge ? sides.back() : sides.front();
    (isAcross ? packet.m_rectEdgeH : packet.m_rectEdgeV) = sides[placement.reference];
    (isAcross ? packet.m_measureModeH : packet.m_measureModeV)
        = placement.inPercent ? Measure::Percent : Measure::Pixels;
}

PositioningPacket BuildPositioningPacket(PositioningPacket packet, const QRect& frame, QSize image)
{
    const auto distance = [&](Qt::Orientation axis, int start, int length, int whole) {
        const CRectPositioningParam placement = GetAxis(packet, axis);
        const int at = start + length * placement.reference / 2;
        return placement.fromFarEdge ? whole - at : at;
    };
    const QSize whole = image.expandedTo({1, 1});
    packet.m_rect = frame;
    packet.m_originalImageWidth = image.width();
    packet.m_originalImageHeight = image.height();
    packet.m_pixelsH = distance(Qt::Horizontal, frame.x(), frame.width(), image.width());
    packet.m_pixelsV = distance(Qt::Vertical, frame.y(), frame.height(), image.height());
    packet.m_percentH = float(packet.m_pixelsH) / float(whole.width());
    packet.m_percentV = float(packet.m_pixelsV) / float(whole.height());
    packet.m_aspectRatio = double(frame.width()) / std::max(frame.height(), 1);
    packet.m_heightPercentage = double(frame.height()) / whole.height();
    return packet;
}

} // namespace orv
