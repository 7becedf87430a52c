#include "Common/LayerEngine/File/CORVCFilePage.h"

#include "Common/LayerEngine/Private/StoredValues.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

struct Field {
    QStringView key;
    std::variant<int*, bool*, float*, double*, QString*, ColorRef*, BlendMode*> value;
};

template<typename... Cases>
struct Overloads : Cases... {
    using Cases::operator()...;
};

void Write(CXMLNode& to, const std::vector<Field>& fields)
{
    for (const Field& field : fields) {
        const QString key = field.key.toString();
        std::visit(Overloads{[&](std::floating_point auto* value) { to.AddChildDouble(key, *value); },
                       [&](QString* value) { to.AddChildText(key, *value); },
                       [&](auto* value) { to.AddChildInt(key, int32_t(*value)); }},
            field.value);
    }
}

template<typename Enum>
bool ReadEnum(const CXMLNode& from, QStringView key, Enum& value)
{
    uint32_t number = 0;
    const bool isThere = from.GetChildUInt(key, number);
    value = Enum(number);
    return isThere;
}

// Reads those that are there; true when all were.
bool Read(const CXMLNode& from, const std::vector<Field>& fields)
{
    bool isWhole = true;
    for (const auto& [key, place] : fields)
        isWhole &= std::visit(Overloads{[&](std::floating_point auto* value) { return ReadNumber(from, key, *value); },
                                  [&](QString* value) { return from.GetChildText(key, *value); },
                                  [&](int* value) { return from.GetChildInt(key, *value); },
                                  [&](bool* value) { return ReadSwitch(from, key, *value); },
                                  [&](auto* value) { return ReadEnum(from, key, *value); }},
            place);
    return isWhole;
}

std::vector<Field> FieldsOf(CameraSettings& camera)
{
    return {{u"FocalLength", &camera.focalLength}, {u"FocalDistance", &camera.focalDistance},
        {u"Aperature", &camera.aperture}, {u"LensModel", &camera.lensModel}, {u"CameraMake", &camera.cameraMake},
        {u"CameraModel", &camera.cameraModel}, {u"ShutterSpeed", &camera.shutterSpeed}, {u"ISOValue", &camera.iso},
        {u"FNumber", &camera.fNumber}};
}

std::vector<Field> FieldsOf(CLayerEffectStack& effects)
{
    auto& [glow, inner, bevel, outline, blur, shadow] = effects;
    return {{u"FX_BLUR_ACTIVE", &blur.active}, {u"FX_BLUR_STRENGTH", &blur.strength}, //
        {u"FX_SHADOW_ACTIVE", &shadow.active}, {u"FX_SHADOW_RADIUS", &shadow.radius},
        {u"FX_SHADOW_OPACITY", &shadow.opacity}, {u"FX_SHADOW_DISTANCE", &shadow.distance},
        {u"FX_SHADOW_ANGLE", &shadow.angle}, {u"FX_SHADOW_COLOUR", &shadow.colour}, //
        {u"FX_3D_ACTIVE", &bevel.active}, {u"FX_3D_WEIGHT", &bevel.weight}, {u"FX_3D_ELEVATION", &bevel.elevation},
        {u"FX_3D_RADIUS", &bevel.radius}, {u"FX_3D_ANGLE", &bevel.angle}, //
        {u"FX_OUTLINE_ACTIVE", &outline.active}, {u"FX_OUTLINE_THICKNESS", &outline.thickness},
        {u"FX_OUTLINE_BLUR", &outline.blur}, {u"FX_OUTLINE_OPACITY", &outline.opacity},
        {u"FX_OUTLINE_COLOUR", &outline.colour}, //
        {u"FX_INNER_GLOW_ACTIVE", &glow.active}, {u"FX_INNER_GLOW_BLUR", &glow.blur},
        {u"FX_INNER_GLOW_THICKNESS", &glow.thickness}, {u"FX_INNER_GLOW_OPACITY", &glow.opacity},
        {u"FX_INNER_GLOW_COLOUR", &glow.colour}, {u"FX_INNER_GLOW_BLEND_MODE", &glow.blendMode}, //
        {u"FX_INNER_SHADOW_ACTIVE", &inner.active}, {u"FX_INNER_SHADOW_RADIUS", &inner.radius},
        {u"FX_INNER_SHADOW_OPACITY", &inner.opacity}, {u"FX_INNER_SHADOW_DISTANCE", &inner.distance},
        {u"FX_INNER_SHADOW_ANGLE", &inner.angle}, {u"FX_INNER_SHADOW_COLOUR", &inner.colour},
        {u"FX_INNER_SHADOW_BLEND_MODE", &inner.blendMode}};
}

ORVCResult Needed(bool isThere)
{
    return isThere ? ORVCResult::Ok : ORVCResult::Damaged;
}

// One element of a page's description.
struct PropertySet {
    QStringView name;
    uint32_t majorVersion, minorVersion;
    void (*save)(const CORVCFilePage& page, CXMLNode& to);
    ORVCResult (*load)(CORVCFilePage& page, const CXMLNode& from);
    int sincePageVersion = 0; // pages before it don't have the set
};

constexpr PropertySet Flattened{u"FlattenedPageProperties", 1, 0,
    [](const CORVCFilePage& page, CXMLNode& to) {
        to.AddChildBase64(u"ApplicationName"_s, page.applicationName);
        to.AddChildBase64(u"ApplicationVersion"_s, page.applicationVersion);
        if (page.isGrey)
            to.AddChildInt(u"Grey"_s, 1);
    },
    [](CORVCFilePage& page, const CXMLNode& from) {
        ReadSwitch(from, u"Grey", page.isGrey);
        return Needed(from.GetChildBase64(u"ApplicationName", page.applicationName)
            && from.GetChildBase64(u"ApplicationVersion", page.applicationVersion));
    }};

// The last guide line has the number 0.
constexpr PropertySet Guidelines{u"GuidelinePageProperties", 2, 0,
    [](const CORVCFilePage& page, CXMLNode& to) {
        to.AddChildBase64(u"NumberOfGuidelines"_s, QString::number(page.guidelines.size()));
        for (int number = 0; const Guideline& line : std::vector(page.guidelines.rbegin(), page.guidelines.rend())) {
            to.AddChildBase64(u"GuidelineNumber_P%1"_s.arg(number), QString::number(line.position));
            to.AddChildBase64(u"GuidelineNumber_H%1"_s.arg(number++), QString::number(line.isHorizontal));
        }
    },
    [](CORVCFilePage& page, const CXMLNode& from) {
        const auto numberOf = [&](const QString& key) {
            QString text;
            return from.GetChildBase64(key, text) ? std::optional(text.toInt()) : std::nullopt;
        };
        for (int number = std::clamp(numberOf(u"NumberOfGuidelines"_s).value_or(0), 0, 2000); number-- > 0;)
            if (const auto position = numberOf(u"GuidelineNumber_P%1"_s.arg(number)))
                page.guidelines.push_back({numberOf(u"GuidelineNumber_H%1"_s.arg(number)).value_or(0) != 0,
                    std::clamp(*position, -10'000'000, 10'000'000)});
        return ORVCResult::Ok;
    },
    2};

constexpr PropertySet Position{u"LayerPageProperties", 1, 0,
    [](const CORVCFilePage& page, CXMLNode& to) { to.AddChildInt(u"Position"_s, page.position); },
    [](CORVCFilePage& page, const CXMLNode& from) { return Needed(from.GetChildInt(u"Position", page.position)); }};

constexpr PropertySet Mask{u"LayerMaskProperties", 1, 1,
    [](const CORVCFilePage& page, CXMLNode& to) {
        to.AddChildInt(u"MaskFeathering"_s, page.layer.maskFeathering);
        to.AddChildInt(u"MaskToggle"_s, page.layer.maskEnabled);
    },
    [](CORVCFilePage& page, const CXMLNode& from) {
        ReadSwitch(from, u"MaskToggle", page.layer.maskEnabled);
        const bool isThere = from.GetChildInt(u"MaskFeathering", page.layer.maskFeathering);
        page.layer.maskFeathering = std::clamp(page.layer.maskFeathering, 0, 100'000);
        return Needed(isThere);
    }};

constexpr PropertySet Appearance{u"RGBImagePageProperties", 1, 0,
    [](const CORVCFilePage& page, CXMLNode& to) {
        to.AddChildBase64(u"Name"_s, page.layer.name);
        to.AddChildInt(u"Opacity"_s, page.layer.opacity);
        to.AddChildText(u"BlendMode"_s, BlendModeToName(page.layer.blendMode));
        to.AddChildInt(u"Visibility"_s, page.layer.visible);
        to.AddChildInt(u"Clipped"_s, page.layer.clipped);
        WriteMatrix(to, page.transform);
        CameraSettings camera = page.layer.cameraSettings.value_or(CameraSettings{.focalDistance = 0});
        Write(to, FieldsOf(camera));
    },
    [](CORVCFilePage& page, const CXMLNode& from) {
        LayerProperties& layer = page.layer;
        CameraSettings camera{.focalDistance = 0};
        Read(from, FieldsOf(camera));
        if (!camera.cameraModel.isEmpty())
            layer.cameraSettings = camera;
        QString mode;
        const bool isWhole = from.GetChildBase64(u"Name", layer.name) && ReadMatrix(from, page.transform)
            && Read(from,
                {{u"Opacity", &layer.opacity}, {u"BlendMode", &mode}, {u"Visibility", &layer.visible},
                    {u"Clipped", &layer.clipped}});
        layer.opacity = std::clamp(layer.opacity, 0, 100);
        layer.blendMode = BlendModeFromName(mode);
        return Needed(isWhole);
    }};

constexpr PropertySet StyleSince(int pageVersion)
{
    return {u"LayerStyleProperties", 1, 0,
        [](const CORVCFilePage& page, CXMLNode& to) {
            CLayerEffectStack effects = page.layer.effects;
            Write(to, FieldsOf(effects));
        },
        [](CORVCFilePage& page, const CXMLNode& from) { return Needed(Read(from, FieldsOf(page.layer.effects))); },
        pageVersion};
}

constexpr PropertySet Text{u"TextLayerSetting", 2, 0,
    [](const CORVCFilePage& page, CXMLNode& to) { page.layer.text->Save(&to); },
    [](CORVCFilePage& page, const CXMLNode& from) {
        const auto text = std::make_shared<CTextLayerSettings>(CStringWithFormating());
        page.layer.text = text;
        return Needed(!from.GetChildren().empty() && text->Load(from.GetChildren().front().get()));
    }};

constexpr PropertySet Adjustment{u"AdjustmentLayerSetting", 1, 0,
    [](const CORVCFilePage& page, CXMLNode& to) { page.layer.adjustment->WriteXML(&to); },
    [](CORVCFilePage& page, const CXMLNode& from) {
        if (from.GetChildren().empty())
            return ORVCResult::Damaged;
        const CXMLNode& element = *from.GetChildren().front();
        page.layer.adjustment = CAdjustmentLayerFactory::CreateFromXML(element);
        return CAdjustmentLayerFactory::CreateByName(element.Name()) ? Needed(bool(page.layer.adjustment))
                                                                     : ORVCResult::UnknownPage;
    }};

struct PageKind {
    QStringView name;
    uint32_t majorVersion;
    std::vector<PropertySet> sets;
};

const std::array<PageKind, 5>& PageKinds() // by CORVCFilePage::Type
{
    static const std::array<PageKind, 5> kinds{{
        {u"RootPage", 2, {Flattened, Guidelines}},
        {u"RGBImagePage", 2, {Position, Appearance, StyleSince(2)}},
        {u"MaskPage", 1, {Position, Mask}},
        {u"TextPage", 1, {Position, Text, Appearance, StyleSince(0)}},
        {u"AdjustmentLayerPage", 1, {Position, Mask, Appearance, Adjustment}},
    }};
    return kinds;
}

void AddVersion(CXMLNode& element, uint32_t major, uint32_t minor)
{
    element.AddAttributeUInt(u"MajorVersion"_s, major);
    element.AddAttributeUInt(u"MinorVersion"_s, minor);
}

int MajorVersionOf(const CXMLNode& element)
{
    int32_t version = 1;
    element.GetAttributeInt(u"MajorVersion", version);
    return version;
}

} // namespace

CXMLNode* CORVCFilePage::Save(CXMLNode& parent) const
{
    const PageKind& kind = PageKinds()[size_t(type)];
    CXMLNode* element = parent.AddChild(ElementName.toString());
    element->AddAttribute(u"Type"_s, kind.name.toString());
    AddVersion(*element, kind.majorVersion, 0);
    for (const PropertySet& set : kind.sets) {
        CXMLNode& child = *element->AddChild(set.name.toString());
        AddVersion(child, set.majorVersion, set.minorVersion);
        set.save(*this, child);
    }
    return element;
}

ORVCResult CORVCFilePage::Load(const CXMLNode& element)
{
    QString name;
    element.GetAttributeText(u"Type", name);
    const auto kind = std::ranges::find(PageKinds(), QStringView(name), &PageKind::name);
    if (kind == PageKinds().end())
        return ORVCResult::UnknownPage;
    *this = {.type = Type(kind - PageKinds().begin())};
    if (uint32_t(MajorVersionOf(element)) > kind->majorVersion)
        return ORVCResult::TooNew;
    for (const PropertySet& set : kind->sets) {
        const CXMLNode* child = element.FindChild(set.name);
        if (!child && MajorVersionOf(element) < set.sincePageVersion)
            continue;
        const ORVCResult result = !child                     ? ORVCResult::MissingProperties
            : MajorVersionOf(*child) > int(set.majorVersion) ? ORVCResult::TooNew
                                                             : set.load(*this, *child);
        if (result != ORVCResult::Ok)
            return result;
    }
    return ORVCResult::Ok;
}

} // namespace orv
