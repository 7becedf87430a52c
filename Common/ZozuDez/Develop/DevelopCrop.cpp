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

SensorOrientation OrientationOf(const DevelopPicture& picture)
{
    return picture.raw ? picture.raw->orientation : SensorOrientation();
}

void SetUp(CGeometryCropTool& tool, const CDevelopParams& params, QSize whole, SensorOrientation orientation)
{
    const DevelopGeometry geometry(params, orientation, Uncropped);
    const CDevelopGeometryMapper mapper(geometry, whole);
    tool.SetImageGeometry(mapper.GetOutputSize(), mapper.KeepsPixelsWhole() ? QPolygonF() : mapper.GetOutline());
    tool.SetAspectRatio(AspectOf(params.Crop, geometry.orientation.degrees % 180 ? whole.transposed() : whole));
    if (params.Crop.Automatic)
        tool.FitCrop();
    else
        tool.SetCropRect(RectOf(params.Crop));
}

void Fit(CDevelopParams& params, QSize whole, SensorOrientation orientation)
{
    CDevelopCropParams& crop = params.Crop;
    if (!crop.Active && !crop.Automatic) // the person has switched it off
        return;
    CGeometryCropTool tool;
    SetUp(tool, params, whole, orientation);
    SetCropRect(crop, tool.GetCropRect());
    crop.Active = !crop.Automatic || RectOf(crop) != QRectF(0, 0, 1, 1);
}

} // namespace

int QuarterTurns(const CDevelopParams& params)
{
    return params.Rotation.Active ? params.Rotation.Rotate90 : 0;
}

void TakeGroups(CDevelopParams& params, const CDevelopParams& from, DevelopGroupSelection groups)
{
    const int before = QuarterTurns(params);
    params.CopySelectedGroups(from, groups);
    const int turns = QuarterTurns(params) - before;
    if (!groups.Has(DevelopGroup::Perspective))
        params.Perspective.Turn(turns);
    if (!groups.Has(DevelopGroup::Crop))
        params.Crop.Turn(turns);
}

bool MovesOutline(const CDevelopParams& before, const CDevelopParams& after)
{
    const DevelopGeometry from(before, {}, Uncropped), to(after, {}, Uncropped);
    return std::tie(from.orientation, from.lens, from.perspective, from.straightenDegrees)
        != std::tie(to.orientation, to.lens, to.perspective, to.straightenDegrees);
}

CDevelopCropParams CarryCrop(const CDevelopParams& before, const CDevelopParams& after, const DevelopPicture& picture)
{
    CDevelopParams params = after;
    params.Crop = before.Crop;
    params.Crop.Turn(QuarterTurns(after) - QuarterTurns(before));
    Fit(params, picture.source->GetSize(), OrientationOf(picture));
    return params.Crop;
}

void FitCropTo(CDevelopParams& params, QSize size, SensorOrientation orientation)
{
    if (params.ChangesGeometry())
        Fit(params, size, orientation);
}

void FitCropTo(CDevelopParams& params, const DevelopPicture& picture)
{
    FitCropTo(params, picture.source->GetSize(), OrientationOf(picture));
}

void SetUpCropTool(CGeometryCropTool& tool, const CDevelopParams& params, const DevelopPicture& picture)
{
    SetUp(tool, params, picture.source->GetSize(), OrientationOf(picture));
}

void SetCropRect(CDevelopCropParams& crop, const QRectF& parts)
{
    parts.getCoords(&crop.Left, &crop.Top, &crop.Right, &crop.Bottom);
}

} // namespace orv
