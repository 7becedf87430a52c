#include "Common/PImage/Filters/Overlays/CBatchTextOverlayEffect.h"

#include <QtMath>

#include <span>
#include <variant>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

constexpr std::array s_blendModes{"normal", "screen", "multiply", "dodge", "burn", "overlay", "difference", "darken",
    "lighten", "hard light", "soft light", "hue", "saturation", "color", "luminosity"};
constexpr std::array s_effects{
    "dauber", "tiles", "blur", "spread", "furry edges", "ripple", "shift", "swirl", "stripes", "pixelate", "weave"};

struct Keyword {
    int* pIndex;
    std::span<const char* const> names;
};

struct Attribute {
    const char* name;
    std::variant<int*, bool*, Keyword> value;
};

struct Element {
    QString name;
    std::vector<Attribute> attributes;
    std::vector<Element> children = {};
};

// `chosen` stands in for the effect, counted from 0.
Element Describe(CBatchTextOverlayEffect& group, const QString& name, int& chosen)
{
    auto& [dauber, tiles, blur, spread, fur, ripple, shift, swirl, stripes, pixelate, weave] = group.effects.each;
    auto& shadow = group.shadow;
    auto& bevel = group.bevel;
    return {name, {{"BlendMode", Keyword{&group.blendMode, s_blendModes}}},
        {
            {u"Shadow"_s,
                {{"enabled", &shadow.enabled}, {"distance", &shadow.distance}, {"opacity", &shadow.opacity},
                    {"blur", &shadow.blur}, {"angle", &shadow.angle}}},
            {u"Bevel"_s,
                {{"enabled", &bevel.enabled}, {"bevel", &bevel.size}, {"elevation", &bevel.elevation},
                    {"strength", &bevel.strength}, {"angle", &bevel.angle}}},
            {u"Effects"_s, {{"enabled", &group.effects.enabled}, {"option", Keyword{&chosen, s_effects}}},
                {
                    {u"Blur"_s, {{"strength", &blur.first}}},
                    {u"Tiles"_s, {{"size", &tiles.first}, {"scatter", &tiles.second}}},
                    {u"Weave"_s, {{"strip", &weave.first}, {"gap", &weave.second}}},
                    {u"Shift"_s, {{"amount", &shift.first}, {"width", &shift.second}, {"angle", &shift.angle}}},
                    {u"Swirl"_s, {{"strength", &swirl.first}}},
                    {u"Dauber"_s, {{"intensity", &dauber.first}, {"frequency", &dauber.second}}},
                    {u"Spread"_s, {{"distance", &spread.first}}},
                    {u"Ripple"_s, {{"wavelength", &ripple.second}, {"amplitude", &ripple.first}}},
                    {u"Stripes"_s,
                        {{"angle", &stripes.angle}, {"opacity", &stripes.second}, {"width", &stripes.first}}},
                    {u"Pixelate"_s,
                        {{"width", &pixelate.first}, {"height", &pixelate.second}, {"square", &pixelate.option}}},
                    {u"FurryEdges"_s,
                        {{"length", &fur.second}, {"angle", &fur.angle}, {"frequency", &fur.first},
                            {"outline", &fur.option}}},
                }},
        }};
}

QString TextOf(const Attribute& attribute)
{
    if (const auto* keyword = std::get_if<Keyword>(&attribute.value))
        return QLatin1StringView(
            keyword->names[size_t(*keyword->pIndex) < keyword->names.size() ? size_t(*keyword->pIndex) : 0]);
    if (const auto* flag = std::get_if<bool*>(&attribute.value))
        return **flag ? u"true"_s : u"false"_s;
    return QString::number(*std::get<int*>(attribute.value));
}

QString Write(const Element& element, int indentation)
{
    const QString margin(indentation, u' ');
    QString text = margin + u'<' + element.name;
    for (const Attribute& attribute : element.attributes)
        text += u" %1=\"%2\""_s.arg(QLatin1StringView(attribute.name), TextOf(attribute));
    if (element.children.empty())
        return text + u"/>\n"_s;
    text += u">\n"_s;
    for (const Element& child : element.children)
        text += Write(child, indentation + 4);
    return text + margin + u"</%1>\n"_s.arg(element.name);
}

QStringList ReadElement(
    const Element& element, const QString& path, const std::function<std::optional<QString>(const QString&)>& valueAt)
{
    QStringList problems;
    for (const auto& [name, value] : element.attributes) {
        const QString place = path + u".@"_s + QLatin1StringView(name);
        const std::optional<QString> text = valueAt(place);
        if (!text)
            continue;
        const auto says
            = [&](const char* word) { return text->compare(QLatin1StringView(word), Qt::CaseInsensitive) == 0; };
        if (const auto* keyword = std::get_if<Keyword>(&value)) {
            const auto found = std::ranges::find_if(keyword->names, says);
            *keyword->pIndex = found == keyword->names.end() ? 0 : int(found - keyword->names.begin());
            if (found == keyword->names.end())
                problems << u"unknown name : %1 = %2"_s.arg(place, *text);
        } else if (const auto* flag = std::get_if<bool*>(&value))
            **flag = says("true") || says("1");
        else
            *std::get<int*>(value) = std::clamp(text->toInt(), -100000, 100000);
    }
    for (const Element& child : element.children)
        problems << ReadElement(child, path + u'.' + child.name, valueAt);
    return problems;
}

} // namespace

OverlayStyle CBatchTextOverlayEffect::ToStyle() const
{
    const double angle = qDegreesToRadians(double(shadow.angle));
    const size_t index = size_t(effects.chosen) - 1;
    return {blendMode,
        {shadow.enabled, (QPointF(std::cos(angle), -std::sin(angle)) * shadow.distance).toPoint(), shadow.opacity,
            shadow.blur},
        bevel, effects.enabled && index < effects.each.size() ? effects.each[index] : OverlayEffect()};
}

QString CBatchTextOverlayEffect::ToXml(const QString& element, int indentation) const
{
    CBatchTextOverlayEffect copy = *this;
    int chosen = int(effects.chosen) - 1;
    return Write(Describe(copy, element, chosen), indentation);
}

QStringList CBatchTextOverlayEffect::Read(
    const QString& path, const std::function<std::optional<QString>(const QString& path)>& valueAt)
{
    int chosen = int(effects.chosen) - 1;
    const QStringList problems = ReadElement(Describe(*this, {}, chosen), path, valueAt);
    effects.chosen = OverlayEffectKind(chosen + 1);
    return problems;
}

} // namespace orv
