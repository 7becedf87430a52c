#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"

#include "Common/LayerEngine/CSelection.h"
#include "Common/PImage/Filters/StoredFields.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/DrawnMask.h"
#include "Common/ZozuDez/Actions/Filters/StoredValues.h"
#include "Common/ZozuDez/Actions/Selection/PixelTargetingXml.h"
#include "Common/ZozuDez/Session/Filtering/FilterJob.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

constexpr int LastStoredChannel = int(ChannelMode::Lightness);

CXMLNode& AddGroup(CXMLNode& parent, const QString& name, uint32_t major = 1)
{
    CXMLNode* group = parent.AddChild(name);
    group->SetVersionAttribute(major, 0);
    return *group;
}

// Null when it isn't there; `isReadable` stays true then.
const CXMLNode* FindGroup(
    const CXMLNode& parent, QStringView name, uint32_t highestMajor, bool& isReadable, uint32_t* version = nullptr)
{
    uint32_t major = 0, minor = 0;
    const CXMLNode* group = parent.FindChild(name);
    isReadable = !group || group->CheckVersion(highestMajor, major, minor);
    if (version)
        *version = major;
    return isReadable ? group : nullptr;
}

} // namespace

void CFilterAction::SetTarget(int layer, EditTarget target)
{
    m_layers = {std::max(layer, 0)};
    m_target = target;
}

void CFilterAction::SetRecord(const CUndoRedoParamFilter& step)
{
    SetTarget(step.layer, step.target);
    m_rendering = step.rendering;
    m_channel = step.channel;
    m_pTargeting = step.targeting;
    m_pDrawnMask = step.brushOrGradient;
}

ActionLayers CFilterAction::GetLayers() const
{
    ActionLayers layers{.indices = m_layers, .takesAll = GetKind().Has(ActionKind::AllLayers)};
    if (!layers.takesAll && !GetTraits().filtersSelection) {
        layers.worksOnImage = m_target == EditTarget::Image;
        layers.worksOnMask = m_target == EditTarget::Mask;
    }
    if (GetNewLayer())
        layers.adds = ActionLayers::Image;
    return layers;
}

FilterTraits CFilterAction::GetTraits() const
{
    const bool takesAll = GetKind().Has(ActionKind::AllLayers);
    return {.ignoresSelection = takesAll || GetKind().Has(ActionKind::IgnoresSelection),
        .changesAllLayers = takesAll,
        .filtersArchive = true,
        .hasChannels = true};
}

bool CFilterAction::SelectLayer(CMirellActionStepState& state) const
{
    if (!state.SelectTarget(GetLayers(), m_target))
        return false;
    const int layer = state.GetTargetIndex();
    if (state.Document().GetEditTarget() == EditTarget::Mask)
        return state.Document().HasLayerMask(layer) || state.Masks().ResetMask(layer, true);
    return !state.Document().IsTextLayerAt(layer)
        || state.Fail(Str(156005, "Layer %1 is a text. Turn it into pixels first.").arg(layer + 1));
}

FilterLimits CFilterAction::GetLimits(const CMirellActionStepState& state) const
{
    const EditState now = state.GetState();
    FilterLimits limits;
    limits.options = {.blendMode = m_rendering.blendMode,
        .opacity = m_rendering.opacity,
        .useSelection = m_rendering.useSelection,
        .channel = m_channel};
    if (m_rendering.useSelection && now.selection) {
        const CDIBPtr& mask = now.selection->GetMask();
        const int radius = int(std::lround(m_rendering.feathering * mask->GetDiagonal()));
        limits.selection = std::make_shared<CFeatheredMask>(mask, radius);
    }
    if (m_pTargeting)
        limits.targeting = {
            [settings = m_pTargeting](const CDIBPtr& source) { return CPixelTargetingMask(*settings).Compute(source); },
            m_pTargeting};
    if (m_pDrawnMask)
        limits.brush.SetImage(
            DrawMask(*m_pDrawnMask, now.document.GetCanvasSize(), now.GetTargetPixels().GetVersion()));
    return limits;
}

bool CFilterAction::Execute(CMirellActionStepState& state) const
{
    FilterJob job{
        .traits = GetTraits(), .newLayer = GetNewLayer(), .archiveFolder = state.Document().GetArchiveFolder()};
    if (job.traits.filtersSelection && !state.GetState().selection)
        return true;
    const bool isSelected = job.traits.changesAllLayers || job.traits.filtersSelection
        || (job.newLayer ? state.SelectTarget(GetLayers()) : SelectLayer(state));
    std::optional<FilterRun> run = isSelected ? MakeRun(state) : std::nullopt;
    if (!run)
        return false;
    job.run = std::move(*run);
    if (!job.traits.ignoresSelection)
        job.limits = GetLimits(state);
    return state.Change([&](EditState& changing) { return job.Apply(changing, state.GetRenderInfo()); });
}

FieldList CFilterAction::CombineFields()
{
    return {{"AlphaChannelBlend", m_alphaBlend, 0, 3}, {"AddPoint", m_origin},
        {"BlendMode", m_rendering.blendMode, 0, LayerBlendModeCount - 1}, {"Opacity", m_rendering.opacity, 0, 100}};
}

void CFilterAction::SaveGroups(CXMLNode& parent) const
{
    auto* self = const_cast<CFilterAction*>(this); // lists of fields only know how to change them
    SaveFields(self->CombineFields(), AddGroup(parent, u"IPCombineParams"_s, int(m_rendering.blendMode) < 16 ? 1 : 2));
    SaveFields({{"Enabled", self->m_rendering.useSelection}, {"Feathering", self->m_rendering.feathering}},
        AddGroup(parent, u"EditSelectionParams"_s));
    if (m_pTargeting)
        WritePixelTargeting(*m_pTargeting, AddGroup(parent, u"PixelTargeting"_s, 2));
    if (m_pDrawnMask)
        SaveDrawnMask(*m_pDrawnMask, parent);
    CXMLNode& layer = AddGroup(parent, u"TargeLayer"_s);
    layer.AddChildInt(u"LayerIndex"_s, m_layers.front());
    layer.AddChildInt(u"LayerChannel"_s, int(m_target));
}

bool CFilterAction::SaveValues(const Writer& to) const
{
    SaveFields(const_cast<CFilterAction*>(this)->Fields(GetVersionToSave()), to.element); // only reads them
    return GetTraits().filtersSelection || SaveLimits(to);
}

bool CFilterAction::SaveLimits(const Writer& to) const
{
    if (m_channel == ChannelMode::None) {
        SaveGroups(to.element);
        return true;
    }
    CXMLNode& all = AddGroup(to.element, u"FilterMetaParams"_s);
    SaveGroups(all);
    AddGroup(all, u"TargeChannel"_s).AddChildInt(u"Channel"_s, int(m_channel));
    return true;
}

bool CFilterAction::LoadGroups(const CXMLNode& parent)
{
    bool isReadable = false;
    const CXMLNode* combine = FindGroup(parent, u"IPCombineParams", 2, isReadable);
    const CXMLNode* selection = FindGroup(parent, u"EditSelectionParams", 1, isReadable);
    const CXMLNode* layer = FindGroup(parent, u"TargeLayer", 1, isReadable);
    int alpha = 0, target = 0;
    if (!combine || !selection || !layer || !HasKnownBlendMode(*combine)
        || !combine->GetChildInt(u"AlphaChannelBlend", alpha) || alpha < 0 || alpha > 3
        || !selection->GetChildBool(u"Enabled", m_rendering.useSelection)
        || !layer->GetChildInt(u"LayerIndex", m_layers.front()))
        return false;
    for (const FilterField& field : CombineFields()) // some may be missing
        (void)LoadFields(*combine, {field});
    (void)LoadFields(*selection, {{"Feathering", m_rendering.feathering, 0, 1}});
    m_layers.front() = std::clamp(m_layers.front(), 0, ActionLayers::Highest);
    m_target = layer->GetChildInt(u"LayerChannel", target) && target == 1 ? EditTarget::Mask : EditTarget::Image;

    uint32_t version = 0;
    if (const CXMLNode* targeting = FindGroup(parent, u"PixelTargeting", 2, isReadable, &version)) {
        PixelTargetingMaskParams read;
        isReadable = ReadPixelTargeting(*targeting, version, read);
        m_pTargeting = std::make_shared<const PixelTargetingMaskParams>(read);
    }
    return isReadable && LoadDrawnMask(parent, m_pDrawnMask);
}

bool CFilterAction::LoadValues(const Reader& from)
{
    if (!LoadInOrder(from.element, [&] { return Fields(from.version); }))
        return false;
    if (GetTraits().filtersSelection)
        return true;
    bool isReadable = false;
    const CXMLNode* all = FindGroup(from.element, u"FilterMetaParams", 1, isReadable);
    if (!all) // that of a newer version is left out
        return !isReadable || LoadGroups(from.element);
    const CXMLNode* channel = FindGroup(*all, u"TargeChannel", 1, isReadable);
    int number = 0;
    if (!isReadable || (channel && (!channel->GetChildInt(u"Channel", number) || number < 1)))
        return false;
    m_channel = ChannelMode(number);
    return (number <= LastStoredChannel || m_channel == ChannelMode::Edges) && LoadGroups(*all);
}

} // namespace orv
