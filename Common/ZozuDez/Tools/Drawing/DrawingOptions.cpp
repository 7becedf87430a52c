#include "Common/ZozuDez/Tools/Drawing/DrawingOptions.h"

#include "Common/Utils/CEITCCXMLParser.h"
#include "Common/ZozuDez/View/EditSettingsKey.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using enum EditToolId;

struct Subkey {
    EditToolId tool;
    QStringView name;
};

constexpr Subkey Subkeys[] = {{Brush, u"Airbrush"}, {Curve, u"Bezier"}, {Line, u"Line"}, {Arrow, u"Arrow"},
    {Rectangle, u"Rectangle"}, {Ellipse, u"Ellipse"}, {Polygon, u"Polygon"}, {Eraser, u"Eraser"},
    {SelectionBrush, u"SelectionBrush"}, {SmartErase, u"SmartEraseBrush"}, {Gradient, u"Gradient"}};

std::optional<RegKey> KeyOf(EditToolId tool)
{
    const auto* found = std::ranges::find(Subkeys, tool, &Subkey::tool);
    if (found == std::end(Subkeys))
        return {};
    return EditSettingsKey(uR"(Edit\DrawingTools\)"_s + found->name.toString());
}

enum class Stored { Int, Dword };

// `visit(name, how, value, least, greatest)` for each number that the tool keeps in its document.
template<typename Visit>
void ForEachParameter(DrawingOptions& options, EditToolId tool, const Visit& visit)
{
    const auto isOneOf
        = [tool](std::initializer_list<EditToolId> tools) { return std::ranges::count(tools, tool) > 0; };
    const auto flag = [&](QStringView name, bool& value) {
        int number = value;
        visit(name, Stored::Int, number, 0, 1);
        value = number;
    };
    if (isOneOf({Brush, Eraser, SelectionBrush}))
        visit(u"Feathering", Stored::Int, options.Feathering, 0, 100);
    if (tool == Gradient) {
        visit(u"RealFeatheringRadius", Stored::Int, options.RealFeatheringRadius, 0, 100);
        visit(u"ToolMode", Stored::Int, options.ToolMode, 0, 1);
    }
    if (isOneOf({Rectangle, Ellipse, Polygon}))
        flag(u"Fill", options.Fill);
    if (tool == SelectionBrush) {
        visit(u"SmartType", Stored::Dword, options.SmartType, 0, DrawingOptions::s_notSmart);
        visit(u"SmartSensitivity", Stored::Dword, options.SmartSensitivity, 1, 100);
    }
    if (isOneOf({Brush, Eraser}))
        visit(u"Spacing", Stored::Int, options.Spacing, 1, 100);
    if (isOneOf({Brush, Eraser, SmartErase}))
        flag(u"UseAutoSpacing", options.UseAutoSpacing);
    visit(u"BlendMode", Stored::Dword, options.BlendMode, 0, 24);
    visit(u"Opacity", Stored::Int, options.Opacity, 1, 100);
}

// `visit(key, name, value, greatest)` for each that is a value of its own.
template<typename Visit>
void ForEachValue(DrawingOptions& options, EditToolId tool, const Visit& visit)
{
    if (tool == Fill) {
        const RegKey key = EditSettingsKey(uR"(Edit\DrawingTools\FillTool)"_s);
        visit(key, u"FillToolThreshold"_s, options.Threshold, 255);
        visit(key, u"FillToolConnected"_s, options.Connected, 1);
    } else if (tool == MagicWand) {
        const RegKey key = EditSettingsKey(u"Selections"_s);
        visit(key, u"MagicWandThreshold"_s, options.Threshold, 255);
        visit(key, u"MagicWandType"_s, options.WandType, 3);
        visit(key, u"MagicWandConnected"_s, options.Connected, 1);
    } else if (tool == SelectionBrush)
        visit(EditSettingsKey(u"Selections"_s), u"SelectionStrength"_s, options.SelectionStrength, 100);
}

} // namespace

void LoadDrawingToolSettings(DrawingOptions& options, EditToolId tool, int maxNibWidth)
{
    ForEachValue(options, tool, [](const RegKey& key, const QString& name, auto& value, uint32_t greatest) {
        value = int(std::min(key.GetDWORD(name, uint32_t(value)), greatest));
    });
    const std::optional<RegKey> key = KeyOf(tool);
    const std::optional<QString> text = key ? key->GetString(u"Last Used"_s) : std::nullopt;
    CEITCCXMLParser stored;
    if (!text || !stored.Parse(*text))
        return;
    double percent = 10;
    stored.GetFloatParameter(u"NibWidthPercentage", percent);
    options.NibWidth = percent > 0 ? std::max(int(std::min(percent, 100.0) / 100 * maxNibWidth + 0.5), 1) : 1;
    ForEachParameter(options, tool, [&](QStringView name, Stored how, int& value, int least, int greatest) {
        if (uint32_t number = 0; how == Stored::Dword && stored.GetDWORDParameter(name, number))
            value = int(number);
        else if (how == Stored::Int)
            stored.GetIntParameter(name, value);
        value = std::clamp(value, least, greatest);
    });
}

void SaveDrawingToolSettings(const DrawingOptions& options, EditToolId tool, int maxNibWidth)
{
    DrawingOptions values = options;
    ForEachValue(values, tool, [](const RegKey& key, const QString& name, int value, uint32_t /*greatest*/) {
        std::ignore = key.SetDWORD(name, uint32_t(value));
    });
    const std::optional<RegKey> key = KeyOf(tool);
    if (!key)
        return;
    CEITCCXMLParser stored(u""_s);
    stored.SetFloatParameter(u"NibWidthPercentage", 100.0 * std::min(options.NibWidth, maxNibWidth) / maxNibWidth);
    ForEachParameter(values, tool, [&](QStringView name, Stored how, int value, int /*least*/, int /*greatest*/) {
        if (how == Stored::Dword)
            stored.SetDWORDParameter(name, uint32_t(value));
        else
            stored.SetIntParameter(name, value);
    });
    std::ignore = key->SetString(u"Last Used"_s, stored.ToString());
}

} // namespace orv
