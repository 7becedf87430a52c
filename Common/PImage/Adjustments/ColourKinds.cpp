#include "Common/PImage/Adjustments/AdjustmentKinds.h"
#include "Common/PImage/Adjustments/Private/KindHelpers.h"
#include "Common/PImage/Effects/Colour/ColourEffects.h"
#include "Common/PImage/Effects/Colour/CPhotoEffectResourceSource.h"
#include "Common/PImage/Effects/Colour/TableEffects.h"
#include "Common/Utils/CEITCCXMLParser.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

TileColour OfBytes(int red, int green, int blue)
{
    return {float(red) / 256, float(green) / 256, float(blue) / 256}; // not 255: stored layers look so
}

template<typename Effect>
std::shared_ptr<Effect> WithChange(int hue, int saturation, int lightness)
{
    auto effect = std::make_shared<Effect>();
    effect->SetChange({Percent(hue), Percent(saturation), Percent(lightness)});
    return effect;
}

} // namespace

auto CAdjustmentLayerWhiteBalanceSettings::ListFields() -> Fields
{
    return {{u"TemperatureOffset", &m_temperatureOffset}, {u"TintOffset", &m_tintOffset}};
}

EffectPtr CAdjustmentLayerWhiteBalanceSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectWhiteBalance>();
    effect->SetTemperatureOffset(m_temperatureOffset);
    effect->SetTintOffset(m_tintOffset);
    return effect;
}

auto CAdjustmentLayerSaturationSettings::ListFields() -> Fields
{
    return {{u"Saturation", &m_saturation}};
}

EffectPtr CAdjustmentLayerSaturationSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectSaturation>();
    effect->SetSaturation(Percent(m_saturation));
    return effect;
}

auto CAdjustmentLayerHSLSettings::ListFields() -> Fields
{
    return {{u"Hue", &m_hue}, {u"Saturation", &m_saturation}, {u"Lightness", &m_lightness}};
}

EffectPtr CAdjustmentLayerHSLSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    return WithChange<CD2DEffectHSL>(m_hue, m_saturation, m_lightness);
}

auto CAdjustmentLayerColorBalanceSettings::ListFields() -> Fields
{
    return {{u"Hue", &m_hue}, {u"Saturation", &m_saturation}, {u"Lightness", &m_lightness}};
}

EffectPtr CAdjustmentLayerColorBalanceSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    return WithChange<CD2DEffectColorBalance>(m_hue, m_saturation, m_lightness);
}

auto CAdjustmentLayerVibranceSettings::ListFields() -> Fields
{
    return {{u"Hue", &m_hue}, {u"Saturation", &m_saturation}, {u"Lightness", &m_lightness}, {u"Vibrance", &m_vibrance}};
}

EffectPtr CAdjustmentLayerVibranceSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = WithChange<CD2DEffectVibrance>(m_hue, m_saturation, m_lightness);
    effect->SetVibrance(Percent(m_vibrance));
    return effect;
}

auto CAdjustmentLayerAdvancedColorSettings::ListFields() -> Fields
{
    return {{u"Hue", m_hue}, {u"Saturation", m_saturation}, {u"Lightness", m_lightness}, {u"Vibrance", &m_vibrance},
        {u"activeChannel", &m_activeChannel, u"ActiveChannel"}};
}

EffectPtr CAdjustmentLayerAdvancedColorSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    const auto bands = [](const std::array<int32_t, 8>& values) {
        CD2DEffectAdvancedColor::Bands changes;
        std::ranges::copy(values, changes.begin());
        return changes;
    };
    auto effect = std::make_shared<CD2DEffectAdvancedColor>();
    effect->SetHues(bands(m_hue));
    effect->SetSaturations(bands(m_saturation));
    effect->SetLightnesses(bands(m_lightness));
    effect->SetVibrance(Percent(m_vibrance));
    return effect;
}

auto CAdjustmentLayerRGBSettings::ListFields() -> Fields
{
    return {{u"Red", &m_red}, {u"Green", &m_green}, {u"Blue", &m_blue}};
}

EffectPtr CAdjustmentLayerRGBSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectRGB>();
    effect->SetChanges({Percent(m_red), Percent(m_green), Percent(m_blue)});
    return effect;
}

auto CAdjustmentLayerBlackAndWhiteSettings::ListFields() -> Fields
{
    return {{u"Red", &m_red}, {u"Green", &m_green}, {u"Blue", &m_blue}, {u"Brightness", &m_brightness}};
}

EffectPtr CAdjustmentLayerBlackAndWhiteSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectBlackAndWhite>();
    effect->SetWeights({Percent(m_red), Percent(m_green), Percent(m_blue)});
    effect->SetBrightness(Percent(m_brightness));
    return effect;
}

auto CAdjustmentLayerAddSolidColorSettings::ListFields() -> Fields
{
    return {{u"Red", &m_red}, {u"Green", &m_green}, {u"Blue", &m_blue}, {u"Density", &m_density}};
}

EffectPtr CAdjustmentLayerAddSolidColorSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectAddSolidColor>();
    effect->SetColor(OfBytes(m_red, m_green, m_blue));
    effect->SetAlpha(Percent(m_density));
    return effect;
}

auto CAdjustmentLayerGradientMapSettings::ListFields() -> Fields
{
    return {{u"Red", &m_red}, {u"Green", &m_green}, {u"Blue", &m_blue}, {u"RedEnd", &m_redEnd},
        {u"GreenEnd", &m_greenEnd}, {u"BlueEnd", &m_blueEnd}};
}

EffectPtr CAdjustmentLayerGradientMapSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectGradientMap>();
    effect->SetStartColor(OfBytes(m_red, m_green, m_blue));
    effect->SetEndColor(OfBytes(m_redEnd, m_greenEnd, m_blueEnd));
    return effect;
}

auto CAdjustmentLayerSplitToneSettings::ListFields() -> Fields
{
    return {{u"ShadowsHue", &m_shadowsHue, NotInCommands}, {u"ShadowsSaturation", &m_shadowsSaturation, NotInCommands},
        {u"HighlightsHue", &m_highlightsHue, NotInCommands},
        {u"HighlightsSaturation", &m_highlightsSaturation, NotInCommands}, {u"Balance", &m_balance, NotInCommands}};
}

EffectPtr CAdjustmentLayerSplitToneSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectSplitTone>();
    effect->SetShadows(float(m_shadowsHue) / 360, Percent(m_shadowsSaturation));
    effect->SetHighlights(float(m_highlightsHue) / 360, Percent(m_highlightsSaturation));
    effect->SetBalance(float(m_balance));
    return effect;
}

auto CAdjustmentLayerPhotoEffectSettings::ListFields() -> Fields
{
    return {{u"PhotoEffectName", &m_effectIndex}};
}

void CAdjustmentLayerPhotoEffectSettings::WriteValues(CXMLNode& element) const
{
    element.AddChildText(u"PhotoEffectName"_s, CPhotoEffectResourceSource::GetEntry(m_effectIndex).name);
}

bool CAdjustmentLayerPhotoEffectSettings::ReadValues(const CXMLNode& element)
{
    if (QString name; element.GetChildText(u"PhotoEffectName", name))
        m_effectIndex = CPhotoEffectResourceSource::IndexOf(name);
    return element.FindChild(u"PhotoEffectName") != nullptr;
}

void CAdjustmentLayerPhotoEffectSettings::ReadParameters(const CEITCCXMLParser& command)
{
    if (QString name; command.GetStringParameter(u"PhotoEffectName", name))
        m_effectIndex = CPhotoEffectResourceSource::IndexOf(name);
}

EffectPtr CAdjustmentLayerPhotoEffectSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffectPhotoEffect>();
    effect->SetEffectIndex(m_effectIndex);
    return effect;
}

void CAdjustmentLayerColorLUTSettings::SetTable(std::shared_ptr<const CColourCube> table)
{
    constexpr int mostLevels = 65; // the text of a finer table is too long for a page of a layered file
    m_table = table && table->Levels() > mostLevels
        ? std::make_shared<const CColourCube>(mostLevels, [&](TileColour colour) { return table->At(colour); })
        : std::move(table);
    m_otherExtents.fill(m_table ? m_table->Levels() : 0);
}

auto CAdjustmentLayerColorLUTSettings::ListFields() -> Fields
{
    return {{u"Extents01", &m_otherExtents[0], NotInCommands}, {u"Extents02", &m_otherExtents[1], NotInCommands}};
}

bool CAdjustmentLayerColorLUTSettings::IsEqual(const CAdjustmentLayerSettings& other) const
{
    if (!CAdjustmentLayerSettings::IsEqual(other))
        return false;
    const auto& table = static_cast<const CAdjustmentLayerColorLUTSettings&>(other).m_table;
    return table == m_table || (table && m_table && *table == *m_table);
}

void CAdjustmentLayerColorLUTSettings::WriteValues(CXMLNode& element) const
{
    element.AddFloatTable(u"Data"_s, m_table ? std::span(m_table->Data()) : std::span<const float>());
    element.AddChildInt(u"Extents00"_s, m_table ? m_table->Levels() : 0);
    CAdjustmentLayerSettings::WriteValues(element);
    element.AddChildText(u"Title"_s, m_title);
    element.AddChildText(u"FilePath"_s, m_filePath);
}

bool CAdjustmentLayerColorLUTSettings::ReadValues(const CXMLNode& element)
{
    const CXMLNode *title = element.FindChild(u"Title"), *path = element.FindChild(u"FilePath");
    int32_t levels = 0;
    std::vector<float> data;
    if (!title || !path || !element.GetChildInt(u"Extents00", levels) || !CAdjustmentLayerSettings::ReadValues(element)
        || !HasListOf(element, u"Data", CColourCube::NumbersFor(levels)) || !element.GetFloatTable(u"Data", data))
        return false;
    m_title = title->Text();
    m_filePath = path->Text();
    m_table = CColourCube::FromData(levels, std::move(data));
    return m_table || levels == 0;
}

EffectPtr CAdjustmentLayerColorLUTSettings::MakeEffect(const CAdjustmentRenderParams&) const
{
    auto effect = std::make_shared<CD2DEffect3DLUT>();
    effect->SetTable(m_table);
    return effect;
}

} // namespace orv
