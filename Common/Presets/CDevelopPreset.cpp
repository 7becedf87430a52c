#include "Common/Presets/CDevelopPreset.h"

#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Presets/CORVPresetManager.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Type = CORVPreset::PresetTypes;

std::vector<Type> TypesFrom(Type first, Type end)
{
    std::vector<Type> types;
    for (int type = first; type < end; ++type)
        types.push_back(Type(type));
    return types;
}

std::vector<Type> AllTypes()
{
    return TypesFrom(Type::PRESET_DEVELOP_GLOBAL, Type::PRESET_DEVELOP_GROUP_NOPRESET);
}

QString LegacyKey(Type type)
{
    const QString root = uR"(Software\Orv Systems\ZozuDez\Version 1.0\Develop\Presets\)"_s;
    if (type == Type::PRESET_DEVELOP_GLOBAL)
        return root + u"Global"_s;
    return root + (type < Type::PRESET_DEVELOP_GROUP_GENERAL ? u"Tab\\"_s : u"Group\\"_s)
        + CDevelopPreset::GetKindName(type);
}

// Each holds the same groups, so that one takes the place of another. Exposure and white balance belong to the shot:
// they stay, and warmth comes from split toning, which means the same for RAW files and others.
std::vector<PresetClass::Installed> InstalledPresets()
{
    using enum DevelopGroup;
    constexpr DevelopGroupSelection groups{ExposureTreatment, HighlightRecovery, FillLight, Contrast, Saturation,
        Vibrance, Clarity, Dehaze, SplitTone, SoftFocus, PostCropVignette, SkinTune, AdvancedBlackAndWhite};
    std::vector<PresetClass::Installed> presets;
    const auto add = [&](const QString& category, const QString& name, void (*set)(CDevelopParams&)) {
        CDevelopParams params;
        params.Exposure.Active = true;
        set(params);
        auto preset = std::make_shared<CDevelopPreset>(Type::PRESET_DEVELOP_GLOBAL);
        preset->SetParams(params, groups);
        presets.push_back({name, category, preset});
    };
    const QString landscape = Str(127000, "Landscape"), portrait = Str(127001, "Portrait"),
                  blackAndWhite = Str(127002, "Black and white");
    add(landscape, Str(127003, "Clear air"), [](CDevelopParams& p) {
        p.Exposure.HighlightRecovery = 0.3;
        p.Exposure.Contrast = 6;
        p.Exposure.Vibrance = 18;
        p.Exposure.ClarityStrength = 0.2;
        p.Exposure.Dehaze = 25;
    });
    add(landscape, Str(127004, "Evening light"), [](CDevelopParams& p) {
        p.Exposure.HighlightRecovery = 0.3;
        p.Exposure.Contrast = 8;
        p.Exposure.Vibrance = 12;
        p.SplitTone = {{{true}}, 20, 14, 36, 34};
        p.PostCropVignette = {{{true}}, -0.2, 0.6, 0.9};
    });
    add(landscape, Str(127005, "Soft morning"), [](CDevelopParams& p) {
        p.Exposure.FillLight = 0.2;
        p.Exposure.Contrast = -18;
        p.Exposure.Saturation = -8;
        p.SplitTone = {{{true}}, 215, 12, 40, 14};
        p.SoftFocus = {{{true}}, 0.3, 0.3};
    });
    add(portrait, Str(127006, "Gentle skin"), [](CDevelopParams& p) {
        p.Exposure.FillLight = 0.1;
        p.Exposure.ClarityStrength = -0.15;
        p.SkinTune = {{{true}}, 40, 12};
    });
    add(portrait, Str(127007, "Window light"), [](CDevelopParams& p) {
        p.Exposure.FillLight = 0.25;
        p.Exposure.Contrast = 14;
        p.Exposure.Saturation = -6;
        p.SplitTone = {{{true}}, 220, 8, 42, 10};
        p.PostCropVignette = {{{true}}, -0.35, 0.4, 1};
    });
    add(blackAndWhite, Str(127008, "High contrast"), [](CDevelopParams& p) {
        p.Exposure.Treatment = 1;
        p.Exposure.Contrast = 40;
        p.Exposure.ClarityStrength = 0.35;
        p.AdvancedBlackAndWhite = {{{true}}, {10, 10, 10, 0, -15, -30}};
    });
    add(blackAndWhite, Str(127009, "Silver"), [](CDevelopParams& p) {
        p.Exposure.Treatment = 1;
        p.Exposure.FillLight = 0.18;
        p.Exposure.Contrast = 14;
        p.Exposure.ClarityStrength = 0.15;
        p.SplitTone = {{{true}}, 215, 8, 210, 6};
    });
    return presets;
}

} // namespace

void CDevelopPreset::RegisterClasses(CORVPresetManager& manager)
{
    for (const Type type : AllTypes()) {
        manager.RegisterClass(type,
            {.create = [=] { return std::make_shared<CDevelopPreset>(type); },
                .hasBuiltInPreset = false,
                .installed = type == PRESET_DEVELOP_GLOBAL ? InstalledPresets : nullptr,
                .legacyNames = [=] { return RegKey(RegRoot::User, LegacyKey(type)).EnumSubKeys(); }});
    }
}

std::vector<Type> CDevelopPreset::GetTabPresetTypes()
{
    return TypesFrom(PRESET_DEVELOP_TAB_TUNE, PRESET_DEVELOP_GROUP_GENERAL);
}

std::vector<Type> CDevelopPreset::GetGroupPresetTypes()
{
    return TypesFrom(PRESET_DEVELOP_GROUP_GENERAL, PRESET_DEVELOP_GROUP_NOPRESET);
}

QString CDevelopPreset::GetKindName(PresetTypes type)
{
    // The names follow each other as the types do.
    if (type >= PRESET_DEVELOP_GROUP_GENERAL)
        return Str(TextId(46545, "Exposure") + type - PRESET_DEVELOP_GROUP_GENERAL);
    return type >= PRESET_DEVELOP_TAB_TUNE ? Str(TextId(27260, "Tune") + type - PRESET_DEVELOP_TAB_TUNE) : QString();
}

QString CDevelopPreset::GetNameWithKind(const CORVPreset& preset)
{
    const bool isDevelop = GetCategoryGroup(preset.GetType()) == CategoryGroup::Develop;
    const QString kind = isDevelop ? GetKindName(preset.GetType()) : QString();
    return kind.isEmpty() ? preset.GetName() : u"%1 (%2)"_s.arg(preset.GetName(), kind);
}

Type CDevelopPreset::GetDevelopPresetTypeByName(const QString& kindName)
{
    for (const Type type : AllTypes())
        if (GetKindName(type) == kindName)
            return type;
    return PRESET_DEVELOP_GLOBAL;
}

void CDevelopPreset::SetParams(const CDevelopParams& params, DevelopGroupSelection groups)
{
    m_settingsText = SerializeDevelopParams(params, groups);
}

DevelopGroupSelection CDevelopPreset::ApplyTo(CDevelopParams& params, DevelopGroupSelection groups) const
{
    CDevelopParams own;
    DevelopGroupSelection held;
    DeserializeDevelopParams(m_settingsText, own, &held);
    params.CopySelectedGroups(own, groups & held);
    return groups & held;
}

bool CDevelopPreset::MatchesParams(const CDevelopParams& params, DevelopGroupSelection groups) const
{
    CDevelopParams applied = params;
    ApplyTo(applied, groups);
    return applied.IsEqual(&params);
}

QJsonObject CDevelopPreset::ToJson() const
{
    QJsonObject root = CORVPreset::ToJson();
    root[u"DevelopSettings"] = QJsonObject{{u"Version"_s, MakeVersion(1, 0)}, {u"DevelopParams"_s, m_settingsText}};
    return root;
}

PresetResult CDevelopPreset::FromJson(const QJsonObject& root)
{
    const QJsonObject own = root[u"DevelopSettings"].toObject();
    for (const PresetResult result : {CORVPreset::FromJson(root), ReadVersion(own, 1)})
        if (!Succeeded(result))
            return result;
    const QString text = own[u"DevelopParams"].toString();
    if (!text.contains(u"</command>"))
        return PresetResult::BadKey;
    m_settingsText = text;
    return PresetResult::Done;
}

PresetResult CDevelopPreset::ImportLegacyPreset(const QString& name)
{
    m_settingsText = RegKey(RegRoot::User, LegacyKey(GetType()) + u'\\' + name).GetString({}, {});
    return m_settingsText.isEmpty() ? PresetResult::LegacyUnreadable : PresetResult::Done;
}

std::set<PresetFrame> CDevelopPreset::GetShortcutModes() const
{
    return {PresetFrame::Manage, PresetFrame::View, PresetFrame::Develop};
}

QString CDevelopPreset::GetTypeDisplayName() const
{
    return Str(127010, "Develop");
}

} // namespace orv
