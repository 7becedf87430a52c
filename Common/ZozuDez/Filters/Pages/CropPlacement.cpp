#include "Common/ZozuDez/Filters/Pages/CropPlacement.h"

#include "Common/ZozuDez/Tools/View/PositioningPacket.h"

#include <cmath>

namespace orv {

QRect GetCropFrame(const FilterValues& values)
{
    return {values.Int("RectLeft"), values.Int("RectTop"), values.Int("RectRight") - values.Int("RectLeft"),
        values.Int("RectBottom") - values.Int("RectTop")};
}

AnchorPositioningParams GetCropPlacement(const FilterValues& values)
{
    using Edge = AnchorPositioningParams::Edge;
    using Measure = AnchorPositioningParams::Measure;
    AnchorPositioningParams place;
    place.m_active = values["active"] != 0;
    place.m_imageEdgeH = Edge(values.Int("horizontal_img"));
    place.m_rectEdgeH = Edge(values.Int("horizontal_wm"));
    place.m_measureModeH = Measure(values.Int("horizontal_mode"));
    place.m_imageEdgeV = Edge(values.Int("vertical_img"));
    place.m_rectEdgeV = Edge(values.Int("vertical_wm"));
    place.m_measureModeV = Measure(values.Int("vertical_mode"));
    return place;
}

CCropParams GetCropParams(const FilterValues& values, QSize picture)
{
    CCropParams params;
    params.m_cropRect = GetCropFrame(values);
    params.m_fullRect = {{}, picture};
    params.m_maintainAspectRatio = values.Int("Proportion") != CropRatio::Free;
    params.m_keepsImageAspect = values.Int("Proportion") == CropRatio::OfPicture;
    AnchorPositioningParams place = GetCropPlacement(values);
    if (!std::exchange(place.m_active, true)) { // the frame's middle keeps its place in proportion
        place = {};
        place.m_active = true;
        place.m_rectEdgeH = place.m_rectEdgeV = AnchorPositioningParams::Edge::Centre;
        place.m_measureModeH = place.m_measureModeV = AnchorPositioningParams::Measure::Percent;
    }
    params.m_anchor = BuildPositioningPacket(place, params.m_cropRect, picture);
    return params;
}

QRect FitCropToImage(const CCropParams& params, QSize picture, double scale)
{
    using Edge = AnchorPositioningParams::Edge;
    const QRect crop = params.m_cropRect, all({}, picture);
    const QSize before = params.m_fullRect.isEmpty() ? picture : params.m_fullRect.size();
    if (crop.isEmpty() || picture.isEmpty())
        return all;
    QRect frame;
    if (const auto& anchor = params.m_anchor;
        anchor && anchor->m_active && anchor->m_originalImageWidth > 0 && anchor->m_originalImageHeight > 0) {
        const auto [shorter, longer] = std::minmax(anchor->m_originalImageWidth, anchor->m_originalImageHeight);
        const auto [thin, thick] = std::minmax({crop.width(), crop.height()});
        const bool isTurned
            = (anchor->m_originalImageWidth < anchor->m_originalImageHeight) != (picture.width() < picture.height());
        const bool isWide = (crop.width() >= crop.height()) != isTurned;
        const auto [side, length] = std::minmax({picture.width(), picture.height()});
        const int most = int(double(length) * thick / longer + 1e-6);
        const int least = params.m_keepsImageAspect ? int(std::lround(double(side) / length * most))
            : params.m_maintainAspectRatio          ? int(std::lround(double(thin) / thick * most))
                                                    : int(double(side) * thin / shorter + 1e-6);
        frame.setSize(isWide ? QSize(most, least) : QSize(least, most));
        if (frame.width() > picture.width() || frame.height() > picture.height()) // of another shape, if only a little
            frame.setSize(frame.size().scaled(picture, Qt::KeepAspectRatio));

        using Measure = AnchorPositioningParams::Measure;
        const auto isEnd = [](Edge edge) { return edge == Edge::Right || edge == Edge::Bottom; };
        struct Side {
            bool isFromEnd; // of the picture
            bool isCentred; // the frame's middle has this distance; else one of its edges
            bool isFarEdge; // that which doesn't face the picture's
            bool isInPixels;
            int pixels;
            double share;
        };
        const auto sideOf = [&](Edge picture, Edge frame, Measure measure, int pixels, double share) {
            return Side{isEnd(picture), frame == Edge::Centre, isEnd(picture) != isEnd(frame),
                measure == Measure::Pixels, pixels, share};
        };
        Side across = sideOf(
            anchor->m_imageEdgeH, anchor->m_rectEdgeH, anchor->m_measureModeH, anchor->m_pixelsH, anchor->m_percentH);
        Side down = sideOf(
            anchor->m_imageEdgeV, anchor->m_rectEdgeV, anchor->m_measureModeV, anchor->m_pixelsV, anchor->m_percentV);
        if (isTurned) { // what was near the lower left corner stays there
            std::swap(across, down);
            std::swap(across.isFromEnd, down.isFromEnd);
        }
        const auto place = [&](const Side& side, int room, int extent) {
            const int offset
                = side.isInPixels ? int(std::lround(side.pixels * scale)) : int(std::lround(side.share * room));
            const int at = side.isFromEnd ? room - offset : offset;
            if (side.isCentred && !side.isInPixels) // it keeps no distance, so that it can give way
                return std::clamp(at - extent / 2, 0, room - extent);
            return side.isCentred ? at - extent / 2 : side.isFromEnd != side.isFarEdge ? at - extent : at;
        };
        frame.moveTo(place(across, picture.width(), frame.width()), place(down, picture.height(), frame.height()));
    } else {
        const QPoint centre(int(crop.center().x() * double(picture.width()) / before.width()),
            int(crop.center().y() * double(picture.height()) / before.height()));
        frame.setSize((QSizeF(crop.size()) * scale).toSize().expandedTo({1, 1}));
        frame.moveTo(centre - QPoint(frame.width() / 2, frame.height() / 2));
        frame.moveTo(std::clamp(frame.x(), 0, std::max(picture.width() - frame.width(), 0)),
            std::clamp(frame.y(), 0, std::max(picture.height() - frame.height(), 0)));
    }
    return all.contains(frame) && !frame.isEmpty() ? frame : all;
}

} // namespace orv
