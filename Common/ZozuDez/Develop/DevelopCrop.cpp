#include "Common/ZozuDez/Develop/DevelopCrop.h"

#include "Common/PImage/CDIB.h"
#include "Common/ZozuDez/Tools/View/CGeometryCropTool.h"

namespace orv {

namespace {

constexpr auto Uncropped = DevelopGeometry::Cropping::Uncropped;

QRectF RectOf(const CDevelopCropParams& crop)
{
    return {QPointF(crop.Left, crop.Top), QPointF(crop.Right, crop.Bottom)};
}

int QuarterTurns(const CDevelopParams& params)
{
    return params.Rotation.Active ? params.Rotation.Rotate90 : 0;
}

// Width by height; 0: free.
double AspectOf(const CDevelopCropParams& crop, QSize picture)
{
    const bool isOwn = crop.ProportionConstrainedOriginal || crop.ProportionNum <= 0 || crop.ProportionDen <= 0;
    const QSizeF sides = isOwn ? picture : QSize(crop.ProportionNum, crop.ProportionDen);
    const double wide = std::max(sides.width() / sides.height(), sides.height() / sides.width());
    const bool isPortrait = crop.ProportionOrientation == CropPortrait
        || (crop.ProportionOrientation != CropLandscape && picture.height() > picture.width());
    return !crop.ProportionConstrained ? 0 : isPortrait ? 1 / wide : wide;
}

} // namespace

bool MovesOutline(const CDevelopParams& before, const CDevelopParams& after)
{
    const DevelopGeometry from(before, {}, Uncropped), to(after, {}, Uncropped);
    return std::tie(from.orientation, from.lens, from.perspective, from.straightenDegrees)
        != std::tie(to.orientation, to.lens, to.perspective, to.straightenDegrees);
}

CDevelopCropParams CarryCrop(const CDevelopParams& before, const CDevelopParams& after, const DevelopPicture& picture)
{
    CDevelopParams params = after;
    CDevelopCropParams& crop = params.Crop = before.Crop;
    for (int turns = (QuarterTurns(after) - QuarterTurns(before)) & 3; turns > 0; --turns) {
        SetCropRect(crop, {QPointF(1 - crop.Bottom, crop.Left), QPointF(1 - crop.Top, crop.Right)});
        if (crop.ProportionOrientation == CropLandscape || crop.ProportionOrientation == CropPortrait)
            crop.ProportionOrientation = CropPortrait - crop.ProportionOrientation;
    }
    if (!crop.Active && !crop.Automatic) // the person has switched it off
        return crop;
    CGeometryCropTool tool;
    SetUpCropTool(tool, params, picture);
    SetCropRect(crop, tool.GetCropRect());
    crop.Active = !crop.Automatic || RectOf(crop) != QRectF(0, 0, 1, 1);
    return crop;
}

void SetUpCropTool(CGeometryCropTool& tool, const CDevelopParams& params, const DevelopPicture& picture)
{
    const DevelopGeometry geometry(params, picture.raw ? picture.raw->orientation : SensorOrientation(), Uncropped);
    const CDevelopGeometryMapper mapper(geometry, picture.source->GetSize());
    const QSize whole = picture.source->GetSize();
    tool.SetImageGeometry(mapper.GetOutputSize(), mapper.KeepsPixelsWhole() ? QPolygonF() : mapper.GetOutline());
    tool.SetAspectRatio(AspectOf(params.Crop, geometry.orientation.degrees % 180 ? whole.transposed() : whole));
    if (params.Crop.Automatic)
        tool.FitCrop();
    else
        tool.SetCropRect(RectOf(params.Crop));
}

void SetCropRect(CDevelopCropParams& crop, const QRectF& parts)
{
    parts.getCoords(&crop.Left, &crop.Top, &crop.Right, &crop.Bottom);
}

} // namespace orv
