#include "Common/Presets/CNewImagePreset.h"

#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr uint32_t LayeredFormat = 'O' | 'R' << 8 | 'V' << 16 | 'C' << 24;
const QStringList s_units{u"PIXELS"_s, u"INCHES"_s, u"CENTIMETERS"_s};

bool ReadWhole(const QJsonValue& value, int& number)
{
    number = value.toInt();
    return value.isDouble() && value.toDouble() == number;
}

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

QJsonObject CNewImagePreset::WriteValues(const CNewImageParams& values)
{
    return {{u"Version"_s, MakeVersion(1, 0)}, {u"Width"_s, values.width}, {u"Height"_s, values.height},
        {u"BitDepth"_s, values.bitDepth}, {u"MaxValue"_s, values.bitDepth == 64 || values.bitDepth == 16 ? 65535 : 255},
        {u"Alpha"_s, values.isTransparent ? 0 : 65535}, {u"FileName"_s, values.fileName},
        {u"FileExtension"_s, values.fileExtension}, {u"FillColour"_s, qint64(values.fillColour)},
        {u"FormatId"_s, qint64(values.formatId)}, {u"PixelsPerInch"_s, values.pixelsPerInch},
        {u"UnitType"_s, s_units[int(values.unit)]}, {u"BackgroundFill"_s, values.isTransparent}};
}

PresetResult CNewImagePreset::ReadValues(const QJsonObject& own, CNewImageParams& values)
{
    if (const PresetResult result = ReadVersion(own, 1); !Succeeded(result))
        return result;
    CNewImageParams read;
    const qint64 colour = own[u"FillColour"].toInteger(-1), format = own[u"FormatId"].toInteger(-1);
    const qsizetype unit = s_units.indexOf(own[u"UnitType"].toString());
    if (!ReadWhole(own[u"Width"], read.width) || !ReadWhole(own[u"Height"], read.height)
        || !ReadWhole(own[u"BitDepth"], read.bitDepth) || !ReadJson(own[u"FileName"], read.fileName)
        || !ReadJson(own[u"FileExtension"], read.fileExtension) || !ReadWhole(own[u"PixelsPerInch"], read.pixelsPerInch)
        || !ReadJson(own[u"BackgroundFill"], read.isTransparent) || !std::in_range<uint32_t>(colour)
        || !std::in_range<uint32_t>(format) || unit < 0)
        return PresetResult::BadKey;
    read.fillColour = ColorRef(colour);
    read.formatId = uint32_t(format);
    read.unit = CNewImageParams::DimensionUnits(unit);
    values = read;
    return PresetResult::Done;
}

QJsonObject CNewImagePreset::ToJson() const
{
    QJsonObject root = CORVPreset::ToJson();
    root[u"NewImage"] = WriteValues(values);
    return root;
}

PresetResult CNewImagePreset::FromJson(const QJsonObject& root)
{
    const PresetResult result = CORVPreset::FromJson(root);
    return Succeeded(result) ? ReadValues(root[u"NewImage"].toObject(), values) : result;
}

} // namespace orv
