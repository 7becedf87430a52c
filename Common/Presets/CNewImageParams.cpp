#include "Common/Presets/CNewImageParams.h"

#include "Common/Presets/JsonFields.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr uint32_t LayeredFormat = 'O' | 'R' << 8 | 'V' << 16 | 'C' << 24;
constexpr std::array s_units{"PIXELS", "INCHES", "CENTIMETERS"};

} // namespace

CNewImageParams::CNewImageParams()
    : fileName(Str(41223, "New picture"))
    , fileExtension(u"orvc"_s)
    , formatId(LayeredFormat)
{
}

double CNewImageParams::GetPixelsPerUnit() const
{
    return unit == DimensionUnits::Pixels ? 1 : pixelsPerInch / (unit == DimensionUnits::Inches ? 1 : 2.54);
}

int CNewImageParams::ToPixels(double length) const
{
    // 4.35 inches are a hair less as a binary number, and shall not lose a pixel by it.
    return int(length * GetPixelsPerUnit() + (unit == DimensionUnits::Centimetres ? 0.5 : 1e-6));
}

QJsonObject CNewImageParams::ToJson() const
{
    return {{u"Version"_s, CORVPreset::MakeVersion(1, 0)}, {u"Width"_s, width}, {u"Height"_s, height},
        {u"BitDepth"_s, bitDepth}, {u"MaxValue"_s, bitDepth == 64 || bitDepth == 16 ? 65535 : 255},
        {u"Alpha"_s, isTransparent ? 0 : 65535}, {u"FileName"_s, fileName}, {u"FileExtension"_s, fileExtension},
        {u"FillColour"_s, qint64(fillColour)}, {u"FormatId"_s, qint64(formatId)}, {u"PixelsPerInch"_s, pixelsPerInch},
        {u"UnitType"_s, QLatin1StringView(s_units[size_t(unit)])}, {u"BackgroundFill"_s, isTransparent}};
}

PresetResult CNewImageParams::FromJson(const QJsonObject& own)
{
    if (const PresetResult result = CORVPreset::ReadVersion(own, 1); !Succeeded(result))
        return result;
    CNewImageParams read;
    JsonFieldReader reader(own);
    reader("Width", read.width);
    reader("Height", read.height);
    reader("BitDepth", read.bitDepth);
    reader("FileName", read.fileName);
    reader("FileExtension", read.fileExtension);
    reader("PixelsPerInch", read.pixelsPerInch);
    reader("BackgroundFill", read.isTransparent);
    reader("UnitType", read.unit, s_units);
    const qint64 colour = own[u"FillColour"].toInteger(-1), format = own[u"FormatId"].toInteger(-1);
    if (!reader.isGood || !std::in_range<uint32_t>(colour) || !std::in_range<uint32_t>(format))
        return PresetResult::BadKey;
    read.fillColour = ColorRef(colour);
    read.formatId = uint32_t(format);
    *this = read;
    return PresetResult::Done;
}

} // namespace orv
