#include "Common/PImage/Develop/DevelopProcessing.h"

#include "Common/PImage/Convert.h"
#include "Common/PImage/Develop/CDevelopProcessor.h"
#include "Common/PImage/Develop/Geometry/CDevelopGeometryMapper.h"
#include "Common/PImage/Develop/LocalAdjustmentMasks.h"
#include "Common/PImage/Develop/Private/DevelopPass.h"
#include "Common/PImage/Develop/Private/MovePixels.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"

#include <QLoggingCategory>

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logDevelop, "orv.develop", QtWarningMsg)

bool LacksMasks(const CDevelopParams& params)
{
    return std::ranges::any_of(params.GetSelectiveGroups(), [](const CSelectiveAdjustmentGroup* group) {
        return group->Active && std::ranges::any_of(group->Entries, [](const auto& entry) {
            return !entry.Strokes.empty() && !entry.Mask;
        });
    });
}

} // namespace

CDIBPtr ApplyDevelopProcessing(const CDIBPtr& source, QStringView settings, const DevelopRenderSettings& render,
    double pixelScale, const Progress& progress)
{
    CDevelopParams params(render.raw ? CDevelopParams::Defaults::Raw : CDevelopParams::Defaults::Plain);
    DeserializeDevelopParams(settings, params);
    params.m_pixelScale = float(pixelScale);
    params.m_progress = progress;
    return ApplyDevelopProcessing(source, std::move(params), render);
}

CDIBPtr ApplyDevelopProcessing(const CDIBPtr& source, CDevelopParams params, const DevelopRenderSettings& render)
{
    if (source && LacksMasks(params)) {
        const QSize size = GetMaskSize(source->GetSize());
        const CDIBPtr guide = params.HasBrushStrokeWithMode() ? MakeMaskGuide(source, render.raw.get(), size) : source;
        if (!guide)
            return {};
        BuildLocalAdjustmentMasks(params, size, guide);
    }
    CDevelopProcessor processor;
    processor.SetRenderSettings(render);
    const CDIBPtr result = processor.Render(source, params);
    if (!result)
        qCDebug(logDevelop) << "ApplyDevelopProcessing: Failed!";
    else if (result != source) { // on paper it stays as large
        int across = source->GetHeader().xPelsPerMeter, down = source->GetHeader().yPelsPerMeter;
        const DevelopGeometry moved(params, render.raw ? render.raw->orientation : SensorOrientation());
        if (moved.orientation.degrees % 180 != 0)
            std::swap(across, down);
        result->SetResolution(across, down);
    }
    return result;
}

CDIBPtr MakeMaskGuide(const CDIBPtr& source, const RAWRenderSettings* raw, QSize size)
{
    const CDIBPtr picture = raw ? RenderRawBase(source, *raw, double(size.width()) / source->GetWidth()) : source;
    const CDIBPtr deep = picture ? IP_ConvertPixelFormat(picture, FormatRGBA64) : picture;
    try {
        return deep ? IP_ConvertPixelFormat(Reduced(deep, size), FormatBGRA32) : deep;
    } catch (const std::bad_alloc&) {
        return {};
    }
}

ColorQuad SampleRawPixelColor(
    const std::array<uint16_t, 4>& values, const RAWRenderSettings& raw, const CDevelopWhiteBalanceParams& balance)
{
    CDevelopParams params;
    params.WhiteBalance = balance;
    const CDIBPtr pixel = NewPicture({1, 1});
    std::ranges::copy(values, reinterpret_cast<uint16_t*>(pixel->GetBits()));
    return MakePass({params, &raw}).Run({pixel, {1, 1}, pixel->GetRect()})->GetPixel(0, 0);
}

CDIBPtr RenderRawBase(const CDIBPtr& source, const RAWRenderSettings& raw, double scale)
{
    const auto asStored = std::make_shared<RAWRenderSettings>(raw);
    asStored->orientation = {};
    CDevelopProcessor processor;
    processor.SetRenderSettings({.raw = asStored, .scale = scale, .format = FormatBGR24});
    return processor.Render(source, CDevelopParams());
}

} // namespace orv
