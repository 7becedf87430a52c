#include "Common/ZozuDez/Actions/Selection/PixelTargetingXml.h"

#include "Common/PImage/Filters/StoredFields.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

constexpr size_t MostWheels = 1000;

FieldList RangeOf(LumaRange& range)
{
    return {{"UseLumaRange", range.UseLumaRange}, {"Luma0", range.Luma0, 0, 255}, {"Luma1", range.Luma1, 0, 255},
        {"Luma2", range.Luma2, 0, 255}, {"Luma3", range.Luma3, 0, 255}};
}

FieldList FeatheringOf(LumaRange& range)
{
    return {{"LumaRadius", range.LumaRadius, 0, 1000}, {"LumaSensitivity", range.LumaSensitivity, 0, 1000},
        {"Invert", range.Invert}};
}

FieldList FieldsOf(ColorWheelRange& wheel)
{
    return {{"WheelSmoothness", wheel.Smoothness, 0, 100}, {"SaturationRangeLow", wheel.SatRangeLow, 0, 1},
        {"SaturationRangeHigh", wheel.SatRangeHigh, 0, 1}};
}

bool IsReadable(const CXMLNode* element)
{
    uint32_t major = 0, minor = 0;
    return element && element->CheckVersion(1, major, minor);
}

bool ReadWheels(const CXMLNode& element, std::vector<ColorWheelRange>& wheels)
{
    const std::vector<CXMLNode*> children = element.GetChildrenNamed(u"ColorWheel");
    int size = 0;
    if (!element.GetAttributeInt(u"Size", size) || size < 1 || size_t(size) != children.size()
        || children.size() > MostWheels)
        return false;
    wheels.resize(children.size());
    return std::ranges::all_of(children, [&](const CXMLNode* child) {
        int index = -1;
        QPointF hues;
        if (!child->GetAttributeInt(u"Index", index) || index < 0 || index >= size
            || !child->GetChildPointD(u"WheelHueRange", hues))
            return false;
        ColorWheelRange& wheel = wheels[size_t(index)];
        wheel.HueRangeX = float(hues.x());
        wheel.HueRangeY = float(hues.y());
        return LoadFields(*child, FieldsOf(wheel));
    });
}

} // namespace

std::vector<std::pair<QString, int*>> GetTargetingLevels(PixelTargetingMaskParams& params, const QString& suffix)
{
    static constexpr std::array Names{"Black", "Shadow", "Midtone", "Highlight", "White", "Red", "Orange", "Yellow",
        "Green", "Aqua", "Blue", "Purple", "Magenta", "Skin"};
    std::vector<int*> values;
    for (int& level : params.Tones)
        values.push_back(&level);
    for (int& level : params.Colors)
        values.push_back(&level);
    values.push_back(&params.Skin);

    std::vector<std::pair<QString, int*>> levels;
    for (size_t i = 0; i < Names.size(); ++i)
        levels.emplace_back(QLatin1StringView(Names[i]) + suffix, values[i]);
    return levels;
}

void WritePixelTargeting(const PixelTargetingMaskParams& params, CXMLNode& element)
{
    PixelTargetingMaskParams copy = params;
    SaveFields({{"Skin", copy.Skin}, {"UseColorWheel", copy.UseColorWheel}}, element);
    CXMLNode* range = element.AddChild(u"LumaRange"_s);
    range->SetVersionAttribute(1, 0);
    SaveFields(RangeOf(copy), *range);
    range->AddByteTable(u"BrightnessLUT"_s, copy.BrightnessLUT);
    range->AddByteTable(u"BrightnessSensitivityLUT"_s, copy.BrightnessSensitivityLUT);
    SaveFields(FeatheringOf(copy), *range);
    if (copy.LimitsTones() || copy.LimitsColors())
        for (const auto& [key, level] : GetTargetingLevels(copy))
            if (level != &copy.Skin)
                element.AddChildInt(key, *level);
    if (copy.ColorWheels.empty())
        return;
    CXMLNode* wheels = element.AddChild(u"ColorWheels"_s);
    wheels->SetVersionAttribute(1, 0);
    wheels->AddAttributeInt(u"Size"_s, int(copy.ColorWheels.size()));
    for (int index = 0; ColorWheelRange & wheel : copy.ColorWheels) {
        CXMLNode* child = wheels->AddChild(u"ColorWheel"_s);
        child->SetVersionAttribute(1, 0);
        child->AddAttributeInt(u"Index"_s, index++);
        child->AddChildPointD(u"WheelHueRange"_s, {wheel.HueRangeX, wheel.HueRangeY});
        SaveFields(FieldsOf(wheel), *child);
    }
}

bool ReadPixelTargeting(const CXMLNode& element, uint32_t majorVersion, PixelTargetingMaskParams& params)
{
    params = {};
    const auto clamp = [](int& level, int low, int high) { level = std::clamp(level, low, high); };
    if (majorVersion == 1) {
        for (const auto& [key, level] : GetTargetingLevels(params)) {
            if (!element.GetChildInt(key, *level))
                return false;
            clamp(*level, -255, 255);
        }
        return true;
    }
    for (const auto& [key, level] : GetTargetingLevels(params)) // only there when they limit anything
        if (element.GetChildInt(key, *level))
            clamp(*level, -255, 255);
    const CXMLNode* range = element.FindChild(u"LumaRange");
    const CXMLNode* wheels = element.FindChild(u"ColorWheels");
    return IsReadable(range) && (!wheels || IsReadable(wheels))
        && LoadFields(element, {{"Skin", params.Skin, -255, 255}, {"UseColorWheel", params.UseColorWheel}})
        && LoadFields(*range, RangeOf(params)) && range->GetByteTable(u"BrightnessLUT", params.BrightnessLUT)
        && range->GetByteTable(u"BrightnessSensitivityLUT", params.BrightnessSensitivityLUT)
        && LoadFields(*range, FeatheringOf(params)) && (!wheels || ReadWheels(*wheels, params.ColorWheels));
}

} // namespace orv
