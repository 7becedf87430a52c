#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Adjustments/Private/KindHelpers.h"
#include "Common/PImage/Effects/Colour/ToneEffects.h"
#include "Common/PImage/Effects/Detail/CD2DEffectLCE.h"
#include "Common/Utils/CEITCCXMLParser.h"

using namespace Qt::StringLiterals;

namespace orv {

auto CAdjustmentLayerExposureSettings::ListFields() -> Fields
{
    return {{u"Brightness", &m_brightness}, {u"Contrast", &m_contrast}};
}

EffectPtr CAdjustmentLayerExposureSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectExposure>();
    effect->SetExposure(2 * Percent(m_brightness));
    effect->SetContrast(Percent(m_contrast));
    return effect;
}

auto CAdjustmentLayerLevelsSettings::ListFields() -> Fields
{
    auto& [red, blue, green, all] = m_points;
    return {{u"BlackPointRGB", &all.black}, {u"WhitePointRGB", &all.white}, {u"GammaRGB", &all.gamma},
        {u"BlackPointRed", &red.black}, {u"WhitePointRed", &red.white}, {u"GammaRed", &red.gamma},
        {u"BlackPointGreen", &green.black}, {u"WhitePointGreen", &green.white}, {u"GammaGreen", &green.gamma},
        {u"BlackPointBlue", &blue.black}, {u"WhitePointBlue", &blue.white}, {u"GammaBlue", &blue.gamma},
        {u"CurrentChannel", &m_currentChannel, NotInCommands}};
}

EffectPtr CAdjustmentLayerLevelsSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectLevels>();
    const auto set = [&](CD2DEffectLevels::Channel channel, const Points& points) {
        effect->SetLevels(channel, float(points.black) / 255, float(points.white) / 255, points.gamma);
    };
    set(CD2DEffectLevels::Red, m_points[ChannelRed]);
    set(CD2DEffectLevels::Green, m_points[ChannelGreen]);
    set(CD2DEffectLevels::Blue, m_points[ChannelBlue]);
    set(CD2DEffectLevels::Composite, m_points[ChannelRGB]);
    return effect;
}

CAdjustmentLayerCurvesSettings::Table CAdjustmentLayerCurvesSettings::IdentityTable()
{
    Table table;
    for (size_t i = 0; i < table.size(); ++i)
        table[i] = float(i) * (1.0F / 255);
    table.back() = 1;
    return table;
}

auto CAdjustmentLayerCurvesSettings::ListFields() -> Fields
{
    return {{u"Red", m_tables[ChannelRed], u"RedCurveArray"}, {u"Green", m_tables[ChannelGreen], u"GreenCurveArray"},
        {u"Blue", m_tables[ChannelBlue], u"BlueCurveArray"}, {u"RGBNodeValues", &m_nodes[ChannelRGB]},
        {u"RedNodeValues", &m_nodes[ChannelRed]}, {u"GreenNodeValues", &m_nodes[ChannelGreen]},
        {u"BlueNodeValues", &m_nodes[ChannelBlue]}, {u"CurrentChannel", &m_currentChannel},
        {u"ShowHistogram", &m_showHistogram}};
}

void CAdjustmentLayerCurvesSettings::ReadParameters(const CEITCCXMLParser& command)
{
    constexpr int32_t mostNodes = 1024;
    constexpr QStringView names[] = {u"Red", u"Blue", u"Green", u"RGB"};
    CAdjustmentLayerSettings::ReadParameters(command);
    for (size_t channel = 0; channel < m_nodes.size(); ++channel) {
        std::vector<QPointF>& nodes = m_nodes[channel];
        if (int32_t count = 0;
            command.GetIntParameter(u"Num%1Nodes"_s.arg(names[channel]), count) && count >= 0 && count <= mostNodes)
            nodes.resize(size_t(count));
        for (size_t i = 0; i < nodes.size(); ++i) {
            command.GetFloatParameter(u"%1NodesX%2"_s.arg(names[channel]).arg(i), nodes[i].rx());
            command.GetFloatParameter(u"%1NodesY%2"_s.arg(names[channel]).arg(i), nodes[i].ry());
        }
    }
}

EffectPtr CAdjustmentLayerCurvesSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectTableTransfer>();
    effect->SetTables(
        {CToneTable(m_tables[ChannelRed]), CToneTable(m_tables[ChannelGreen]), CToneTable(m_tables[ChannelBlue])});
    return effect;
}

auto CAdjustmentLayerLCESettings::ListFields() -> Fields
{
    return {{u"Brightening", &m_brightening}, {u"Darkening", &m_darkening}, {u"TarvixerValues", m_equalizerValues}};
}

EffectPtr CAdjustmentLayerLCESettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectLCE>();
    effect->SetBrightening(m_brightening);
    effect->SetDarkening(m_darkening);
    return effect;
}

auto CAdjustmentLayerVignetteSettings::ListFields() -> Fields
{
    return {{u"Strength", &m_strength}, {u"Distance", &m_distance}, {u"Shape", &m_shape}};
}

EffectPtr CAdjustmentLayerVignetteSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectVignette>();
    effect->SetStrength(Percent(m_strength));
    effect->SetDistance(Percent(m_distance));
    effect->SetShape(Percent(m_shape));
    return effect;
}

auto CAdjustmentLayerPosterizeSettings::ListFields() -> Fields
{
    return {{u"Levels", &m_levels}};
}

EffectPtr CAdjustmentLayerPosterizeSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectPosterize>();
    effect->SetLevels(m_levels);
    return effect;
}

auto CAdjustmentLayerThresholdSettings::ListFields() -> Fields
{
    return {{u"Threshold", &m_threshold}};
}

EffectPtr CAdjustmentLayerThresholdSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectThreshold>();
    effect->SetThreshold(Percent(m_threshold));
    return effect;
}

auto CAdjustmentLayerInvertSettings::ListFields() -> Fields
{
    return {{u"Levels", &m_levels, NotInCommands}};
}

EffectPtr CAdjustmentLayerInvertSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    const CToneTable falling(std::array{1.0F, 0.0F});
    auto effect = std::make_shared<CD2DEffectTableTransfer>();
    effect->SetTables({falling, falling, falling});
    return effect;
}

auto CAdjustmentLayerLowLightSettings::ListFields() -> Fields
{
    return {
        {u"ScotopicWhite", m_scotopicWhite, NotInCommands}, {u"Nodes", &m_nodes}, {u"Curve", m_curve, NotInCommands}};
}

EffectPtr CAdjustmentLayerLowLightSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    const auto [lightness, a, b] = m_scotopicWhite;
    const float middle = (lightness + 16) / 116;
    const auto fromLab = [](float f) { return f > 6.0F / 29 ? f * f * f : (f - 16.0F / 116) * 0.12841856F; };
    auto effect = std::make_shared<CD2DEffectLowLight>();
    effect->SetScotopicWhite(
        {0.96422F * fromLab(middle + a / 500), fromLab(middle), 0.82521F * fromLab(middle - b / 200)}); // D50
    effect->SetCurve(m_curve);
    return effect;
}

} // namespace orv
