#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"

#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/Effects/Detail/CSurroundEffect.h"
#include "Common/Utils/CEITCCXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"

#include <cmath>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

using Nodes = std::vector<QPointF>;
using Depth = AdjustmentKindInfo::DepthBelow;

template<typename... Cases>
struct ByType : Cases... {
    using Cases::operator()...;
};

const AdjustmentKindInfo& InfoOf(const CAdjustmentLayerSettings& settings)
{
    return *CAdjustmentLayerFactory::Find(settings.GetAdjustmentLayerType());
}

float Finite(float value)
{
    return std::isfinite(value) ? value : 0;
}

// Nodes lose some of their digits in a file.
bool AreAlike(QPointF a, QPointF b)
{
    return std::abs(a.x() - b.x()) < 0.001 && std::abs(a.y() - b.y()) < 0.001;
}

} // namespace

QString GetAdjustmentLayerDisplayName(AdjustmentType type)
{
    const AdjustmentKindInfo* kind = CAdjustmentLayerFactory::Find(type);
    return kind ? Str(kind->nameText) : QString();
}

CAdjustmentLayerSettings::CAdjustmentLayerSettings(AdjustmentType type)
    : m_versionMajor(CAdjustmentLayerFactory::Find(type)->version)
{
}

bool CAdjustmentLayerSettings::NeedsFullDepthBelow() const
{
    return InfoOf(*this).depthBelow == Depth::Needed || InfoOf(*this).depthBelow == Depth::NeededAndHidden;
}

bool CAdjustmentLayerSettings::HidesDepthBelow() const
{
    return InfoOf(*this).depthBelow == Depth::Hidden || InfoOf(*this).depthBelow == Depth::NeededAndHidden;
}

bool CAdjustmentLayerSettings::IsEqual(const CAdjustmentLayerSettings& other) const
{
    if (other.GetAdjustmentLayerType() != GetAdjustmentLayerType() || other.m_versionMajor != m_versionMajor)
        return false;
    const ByType same{[](Nodes* a, Nodes* b) { return std::ranges::equal(*a, *b, AreAlike); },
        []<typename Number>(Number* a, Number* b) { return *a == *b; },
        []<typename Number>(std::span<Number> a, std::span<Number> b) { return std::ranges::equal(a, b); }};
    return std::ranges::equal(FieldsToRead(), other.FieldsToRead(), [&](const auto& own, const auto& others) {
        return std::visit(
            [&]<typename Value>(Value value) { return same(value, std::get<Value>(others.value)); }, own.value);
    });
}

std::optional<double> CAdjustmentLayerSettings::GetValue(QStringView key) const
{
    for (const AdjustmentField& field : FieldsToRead()) {
        if (const auto* whole = std::get_if<int32_t*>(&field.value); whole && field.key == key)
            return **whole;
        if (const auto* real = std::get_if<float*>(&field.value); real && field.key == key)
            return **real;
    }
    return {};
}

bool CAdjustmentLayerSettings::SetValue(QStringView key, double value)
{
    if (!GetValue(key) || !(std::abs(value) < 1e9))
        return false;
    const Fields fields = ListFields();
    std::visit(ByType{[&](int32_t* whole) { *whole = int32_t(std::lround(value)); },
                   [&](float* real) { *real = float(value); }, [](auto /*list*/) {}},
        std::ranges::find(fields, key, &AdjustmentField::key)->value);
    return true;
}

CAdjustmentLayerEffectChain CAdjustmentLayerSettings::GetAdjustmentEffect(const CAdjustmentRenderParams& params) const
{
    const std::shared_ptr<CPixelEffect> effect = MakeEffect(params);
    if (!effect)
        return {};
    if (auto* surround = dynamic_cast<CSurroundEffect*>(effect.get())) {
        surround->SetCache(params.cache);
        surround->SetImageSize(QSizeF(params.width, params.height) * params.scale);
    }
    return {{{effect}}};
}

CXMLNode* CAdjustmentLayerSettings::WriteXML(CXMLNode* parent) const
{
    if (!parent)
        return nullptr;
    CXMLNode* element = parent->AddChild(InfoOf(*this).element.toString());
    element->SetVersionAttribute(uint32_t(InfoOf(*this).version), 0);
    WriteValues(*element);
    return element;
}

void CAdjustmentLayerSettings::WriteValues(CXMLNode& element) const
{
    for (const AdjustmentField& field : FieldsToRead()) {
        const QString key = field.key.toString();
        std::visit(ByType{[&](int32_t* whole) { element.AddChildInt(key, *whole); },
                       [&](float* real) { element.AddChildDouble(key, *real); },
                       [&](std::span<int32_t> list) { element.AddIntTable(key, list); },
                       [&](std::span<float> list) { element.AddFloatTable(key, list); },
                       [&](Nodes* nodes) { element.AddIndexedPointsD(key, *nodes); }},
            field.value);
    }
}

bool CAdjustmentLayerSettings::ReadXML(const CXMLNode* element)
{
    uint32_t major = 0, minor = 0;
    const bool isOwn = element && element->Name() == InfoOf(*this).element
        && element->CheckVersion(uint32_t(InfoOf(*this).version), major, minor);
    m_versionMajor = isOwn ? int(major) : 0;
    m_versionMinor = isOwn ? int(minor) : 0;
    return isOwn && ReadValues(*element);
}

bool CAdjustmentLayerSettings::HasListOf(const CXMLNode& element, QStringView key, size_t length)
{
    const CXMLNode* list = element.FindChild(key);
    int32_t size = -1;
    return list && list->GetAttributeInt(u"Size", size) && std::cmp_equal(size, length);
}

bool CAdjustmentLayerSettings::ReadValues(const CXMLNode& element)
{
    return std::ranges::all_of(ListFields(), [&](const AdjustmentField& field) {
        if (field.sinceVersion > std::max(m_versionMajor, 1))
            return true;
        const auto readList = [&]<typename Number>(std::span<Number> list, auto getTable) {
            std::vector<Number> values;
            if (!HasListOf(element, field.key, list.size()) || !(element.*getTable)(field.key, values))
                return false;
            std::ranges::copy(values, list.begin());
            return true;
        };
        return std::visit(ByType{[&](int32_t* whole) { return element.GetChildInt(field.key, *whole); },
                              [&](float* real) {
                                  const bool isThere = element.GetChildFloat(field.key, *real);
                                  *real = Finite(*real);
                                  return isThere;
                              },
                              [&](std::span<int32_t> list) { return readList(list, &CXMLNode::GetIntTable); },
                              [&](std::span<float> list) {
                                  const bool isThere = readList(list, &CXMLNode::GetFloatTable);
                                  std::ranges::transform(list, list.begin(), Finite);
                                  return isThere;
                              },
                              [&](Nodes* nodes) { return element.GetIndexedPointsD(field.key, *nodes); }},
            field.value);
    });
}

void CAdjustmentLayerSettings::ReadParameters(const CEITCCXMLParser& command)
{
    for (const AdjustmentField& field : ListFields()) {
        const QStringView key = field.commandKey;
        if (key != AdjustmentField::NotInCommands)
            std::visit(ByType{[&](int32_t* whole) { command.GetIntParameter(key, *whole); },
                           [&](float* real) { command.GetFloatParameter(key, *real); },
                           [&](std::span<int32_t> list) { command.GetIntArrayParameter(key, list); },
                           [&](std::span<float> list) { command.GetFloatingPointArrayParameter(key, list); },
                           [](Nodes* /*a kind reads these itself*/) {}},
                field.value);
    }
}

bool CAdjustmentLayerSettings::LoadFromParameterString(const QString& text)
{
    CEITCCXMLParser command;
    if (!command.Parse(text))
        return false;
    ReadParameters(command);
    return true;
}

} // namespace orv
