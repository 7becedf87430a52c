// CDevelopGeometryMapper: where the points of a picture go when it is developed, and where they come from.
//
// In this order: mirrored and turned by quarters, corrected for the lens, set in perspective and straightened, cropped.
// The pixels are moved by the same object, so the two always agree. Places count from the top left corner; the middle
// of the first pixel is (0.5, 0.5). Several threads may ask one mapper.
#pragma once

#include "Common/PImage/Develop/Raw/RAWRenderSettings.h"
#include "Common/PImage/Develop/Settings/CDevelopParams.h"
#include "Common/PImage/Filters/Distortion/LensModels.h"

#include <QPolygonF>
#include <QTransform>

namespace orv {

// All that moves pixels. Groups that are switched off are as new, so that equal ones move them alike.
struct DevelopGeometry {
    enum class Cropping { Cropped, Uncropped };

    explicit DevelopGeometry(
        const CDevelopParams& params, SensorOrientation sensor = {}, Cropping cropping = Cropping::Cropped);

    SensorOrientation orientation; // with the quarter turns
    CDevelopLensDistortionParams lens;
    int redCyan = 0, blueYellow = 0;
    CDevelopPerspectiveParams perspective;
    double straightenDegrees = 0;
    QRectF crop{0, 0, 1, 1};
    bool showsBorders; // what lies outside the picture is filled, even where only the lens has uncovered it

    bool operator==(const DevelopGeometry&) const = default;
};

class CDevelopGeometryMapper {
public:
    CDevelopGeometryMapper(const DevelopGeometry& geometry, QSize source);

    [[nodiscard]] QSize GetSourceSize() const { return m_source; }
    [[nodiscard]] QSize GetUncroppedSize() const { return m_uncropped; }
    [[nodiscard]] QRect GetCropRect() const { return m_crop; } // within that; at least one pixel
    [[nodiscard]] QSize GetOutputSize() const { return m_crop.size(); }

    [[nodiscard]] QPointF MapToOutput(QPointF source) const;
    [[nodiscard]] QPointF MapToSource(QPointF output) const { return MapChannelsToSource(output).green; }
    [[nodiscard]] ChannelPlaces MapChannelsToSource(QPointF output) const;

    [[nodiscard]] QPolygonF GetOutline() const; // of the picture in the output, clockwise; it may leave the crop
    // The circle around an eye, in the source and in the output.
    [[nodiscard]] QRectF NormalizedEyeRect(const CDevelopRedEyeParams::Eye& eye) const; // in parts of its sides
    [[nodiscard]] QRectF EyeRect(const CDevelopRedEyeParams::Eye& eye) const;

    [[nodiscard]] bool KeepsPixelsWhole() const { return !m_bends && !m_slants; }
    [[nodiscard]] bool IsIdentity() const
    {
        return KeepsPixelsWhole() && m_turn.isIdentity() && GetOutputSize() == m_source;
    }
    [[nodiscard]] bool PartsColours() const { return m_partsColours; }
    [[nodiscard]] bool UncoversBorders() const { return m_slants || m_geometry.showsBorders; }

private:
    [[nodiscard]] ChannelPlaces ThroughProfile(QPointF place) const;
    [[nodiscard]] QPointF Unbent(QPointF place, double stretch) const;

    DevelopGeometry m_geometry;
    QSize m_source, m_turned, m_uncropped;
    QRect m_crop;
    QTransform m_turn, m_unturn, m_slant, m_unslant;
    double m_bend = 0, m_lensScale = 1;
    std::shared_ptr<CLensFunModWrapper> m_pLens;
    bool m_bends, m_slants, m_partsColours;
};

[[nodiscard]] QSize GetDevelopedSize(QSize source, const DevelopGeometry& geometry);

// The least size to decode a picture at, in hundredths of it, so that it still fills the target when it is developed.
[[nodiscard]] QSize FindDecodeSizeForTarget(QSize target, QSize full, const DevelopGeometry& geometry);

} // namespace orv
