#include "Common/RImage/Private/CSensorReader.h"

#include "Common/Codecs/orv_sensor.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Develop/Raw/CameraCurve.h"
#include "Common/PImage/Develop/Raw/ColourMatrix.h"
#include "Common/PImage/Develop/Raw/UndoLensWarp.h"

#include <cstring>

namespace orv {

namespace {

// The record comes from a stranger's file: its numbers count only where they are plausible, which NaN never is.
bool IsModest(double value)
{
    return std::abs(value) < 1000;
}

std::array<double, 4> Multipliers(std::span<const float> given)
{
    std::array<double, 4> multipliers{1, 1, 1, 1};
    const double least = *std::ranges::min_element(given);
    if (std::ranges::all_of(given, [&](float one) { return least > 0 && IsModest(one / least); }))
        std::ranges::transform(given, multipliers.begin(), [&](float one) { return one / least; });
    return multipliers;
}

std::vector<double> RowsOf(const ColourMatrix& matrix, size_t colours)
{
    std::vector<double> values;
    for (size_t row = 0; row < colours; ++row)
        values.insert(values.end(), matrix.rows[row].begin(), matrix.rows[row].begin() + 3);
    return std::ranges::all_of(values, IsModest) ? values : std::vector<double>();
}

ColourMatrix Transposed(const ColourMatrix& matrix)
{
    ColourMatrix result;
    for (size_t i = 0; i < 16; ++i)
        result.rows[i / 4][i % 4] = matrix.rows[i % 4][i / 4];
    return result;
}

CameraProfile ProfileOf(const orv_sensor& sensor)
{
    CameraProfile profile;
    bool isCalibrated = false;
    for (size_t i = 0; i < 2; ++i) {
        const orv_calibration& given = sensor.calibrations[i];
        if (given.illuminant == 0)
            continue;
        ColourMatrix matrix;
        for (size_t row = 0; row < sensor.colours; ++row)
            std::ranges::copy(given.from_xyz[row], matrix.rows[row].begin());
        profile.calibrations[i] = {int(given.illuminant), RowsOf(matrix, sensor.colours)};
        isCalibrated = true;
    }
    if (isCalibrated)
        return profile;

    const auto daylight = Multipliers({sensor.daylight, sensor.colours});
    ColourMatrix toRgb; // from the sensor's values
    for (size_t row = 0; row < 3; ++row)
        for (size_t column = 0; column < sensor.colours; ++column)
            toRgb.rows[row][column] = sensor.to_srgb[row][column] * daylight[column];
    const ColourMatrix rgbOfXYZ = DevelopColourSpace::Named({}).toXYZ.Inverted() * AdaptWhite(WhiteD65, WhiteD50);
    profile.calibrations[1].colorMatrix = RowsOf(Transposed(Transposed(toRgb).Inverted()) * rgbOfXYZ, sensor.colours);
    return profile;
}

LensWarp WarpOf(const orv_sensor& sensor)
{
    const auto isInside = [](double part) { return part >= 0 && part <= 1; };
    if (sensor.warp_planes > 3 || !std::ranges::all_of(sensor.warp_centre, isInside))
        return {};
    LensWarp warp{{}, {sensor.warp_centre[0], sensor.warp_centre[1]}};
    for (const auto& terms : std::span(sensor.warp, sensor.warp_planes)) {
        if (!std::ranges::all_of(terms, IsModest))
            return {};
        warp.planes.push_back({{terms[0], terms[1], terms[2], terms[3]}, {terms[4], terms[5]}});
    }
    return warp;
}

} // namespace

SensorOrientation OrientationOfExif(uint32_t orientation)
{
    constexpr SensorOrientation all[]{
        {}, {}, {0, true}, {180, false}, {180, true}, {270, true}, {90, false}, {90, true}, {270, false}};
    return orientation < std::size(all) ? all[orientation] : SensorOrientation();
}

int CSensorReader::Read(
    CDecoderHandle& handle, uint32_t orientation, const CDIBPtr& camerasOwn, const Progress& progress)
{
    DecodeOrder order;
    order.flags = ORV_D_SENSOR;
    order.progress = progress;
    DecodeFrame begun;
    int result = handle.Begin(order, begun);
    if (result == PlugInOk)
        result = ReadRecord(handle);
    if (result == PlugInOk)
        result = ReadValues(handle, begun.frame);
    if (result != PlugInOk)
        return result;

    m_pRaw->orientation = OrientationOfExif(orientation);
    const CDIBPtr sample = camerasOwn ? GetPixels(128.0 / std::max(GetSize().width(), GetSize().height())) : CDIBPtr();
    m_pRaw->cameraCurves = FitCameraCurves(sample, *m_pRaw, camerasOwn);
    return PlugInOk;
}

int CSensorReader::ReadRecord(CDecoderHandle& handle)
{
    std::vector<PlugInBlob> blobs;
    if (const int result = handle.GetBlobs(0, 1U << ORV_BLOB_SENSOR, blobs))
        return result;
    orv_sensor sensor{};
    if (blobs.size() != 1 || size_t(blobs[0].bytes.size()) < sizeof sensor)
        return PlugInUnsupported;
    std::memcpy(&sensor, blobs[0].bytes.constData(), sizeof sensor);
    if (sensor.colours != 1 && sensor.colours != 3 && sensor.colours != 4)
        return PlugInUnsupported;

    for (size_t y = 0; y < Mosaic::s_period; ++y)
        for (size_t x = 0; x < Mosaic::s_period; ++x)
            m_mosaic.pattern[y][x] = std::min<uint8_t>(sensor.pattern[y][x], 2);
    RAWRenderSettings& raw = *m_pRaw;
    raw.pattern = m_mosaic.pattern;
    raw.channelCount = int(sensor.colours);
    raw.whiteLevel = int(std::clamp(sensor.white, 1U, 65535U));
    raw.blackLevel = int(std::min(sensor.black, 65535U));
    raw.levelScale = int(std::clamp(sensor.scale, 1U, 256U));
    raw.asShotMultipliers = Multipliers({sensor.as_shot, sensor.colours});
    raw.params.m_profile = ProfileOf(sensor);
    raw.params.m_warp = WarpOf(sensor);
    raw.params.m_exposure = IsModest(sensor.exposure) ? sensor.exposure : 0;
    return PlugInOk;
}

int CSensorReader::ReadValues(CDecoderHandle& handle, const orv_frame& frame)
{
    const bool isMosaic = frame.format == FormatGray16;
    if ((!isMosaic && frame.format != FormatRGBA64) || std::min(frame.width, frame.height) < Mosaic::s_period)
        return PlugInUnsupported;
    const CDIBPtr values = CDIBFactory::GetInstance()->GetDIB(
        int(frame.width), int(frame.height), isMosaic ? 16 : 64, 0, nullptr, nullptr, isMosaic);
    if (!values)
        return PlugInNoMemory;
    for (uint32_t next = 0;;) {
        RowBlock rows;
        if (const int result = handle.NextRows(rows))
            return result;
        if (rows.count == 0 ? next != frame.height : rows.first != next)
            return PlugInDamaged;
        if (rows.count == 0)
            break;
        for (uint32_t i = 0; i < rows.count; ++i)
            std::memcpy(values->GetScanLine(int(frame.height - ++next)), rows.pixels + i * rows.stride,
                size_t(frame.width) * size_t(values->GetBytesPerPixel()));
    }
    if (!isMosaic)
        values->AddFlags(DevelopFlagDemosaiced);
    m_mosaic.values = values;
    return PlugInOk;
}

CDIBPtr CSensorReader::GetPixels(double scale, const Progress& progress) const
{
    CDIBPtr pixels = m_mosaic.values;
    if (!(pixels->GetFlags() & DevelopFlagDemosaiced)) {
        const int cells = int(1.001 / scale) / m_mosaic.GetCellSize();
        pixels = cells > 0 ? AverageMosaic(m_mosaic, cells)
                           : Demosaic(m_mosaic, m_pRaw->asShotMultipliers, DemosaicQuality::Refined, progress);
    }
    return UndoLensWarp(pixels, m_pRaw->params.m_warp, progress);
}

} // namespace orv
