// The edits of the stack of layers and of their properties.
#include "Common/PImage/Adjustments/CAdjustmentLayerFactory.h"
#include "Common/PImage/Filters/StoredFields.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Layers/CLayerAction.h"
#include "Common/ZozuDez/Actions/Selection/CSelectionMaskActionSupport.h"

namespace orv {

std::shared_ptr<CEditAction> ActionOfContent(const CUndoRedoParamAddLayer& step); // in ContentKinds.cpp

using namespace Qt::StringLiterals;

namespace {

// What a command answers counts only where it can't do its work; most also answer false when there is none.
using State = CMirellActionStepState;

ActionLayers Adding(ActionLayers layers, ActionLayers::New kind, int layerKind = 0)
{
    layers.adds = kind;
    layers.layerKind = layerKind;
    return layers;
}

struct CAddEmptyLayerAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        return Adding(CLayerAction::GetLayers(), ActionLayers::Empty);
    }
    [[nodiscard]] bool Apply(State& state, int /*layer*/) const override { return state.Layers().AddEmptyLayer(); }
};

struct CDuplicateLayerAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        return Adding(CLayerAction::GetLayers(), ActionLayers::Copy);
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override { return state.Layers().DuplicateLayer(layer); }
};

struct CMergeLayerDownAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.removes = true;
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override { return state.Layers().MergeDown(layer); }
};

struct CMoveLayerAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    int destination = 0;
    [[nodiscard]] FieldList Fields() override { return {{"Destination", destination, 0, 10000}}; }
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.destination = destination;
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        const int to = state.MapIndex(destination);
        return layer == to || (state.Document().GetLayer(to) && state.Layers().MoveLayer(layer, to));
    }
};

struct CFlattenImageAction final : CEditAction {
    using CEditAction::CEditAction;
    [[nodiscard]] ActionLayers GetLayers() const override { return {.indices = {0}, .removes = true}; }
    [[nodiscard]] bool Execute(State& state) const override
    {
        const bool isDone = state.Layers().FlattenImage();
        state.ResetBaseLayer();
        return isDone;
    }
    [[nodiscard]] bool SaveValues(const Writer& /*to*/) const override { return true; }
    [[nodiscard]] bool LoadValues(const Reader& /*from*/) override { return true; }
};

struct CFrequencySplitLayerAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    float radius = 50;
    [[nodiscard]] FieldList Fields() override { return {{"BlurStrength", radius, 0, 1000}}; }
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = Adding(CLayerAction::GetLayers(), ActionLayers::Copy);
        layers.worksOnImage = true;
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Layers().SplitFrequencies(layer, radius * float(state.GetScale()));
    }
};

// Which layers go is told by numbers, or by what stays.
struct CDeleteLayerAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    enum Mode { UseTarget, AllButTop, AllButBottom };
    static constexpr std::array Modes{"UseTarget"_L1, "AllButTop"_L1, "AllButBottom"_L1};
    Mode mode = UseTarget;
    std::vector<int> indices;

    [[nodiscard]] QString GetName() const override
    {
        return indices.size() > 1 ? Str(45361, "Delete layers") : Str(28201, "Delete layer");
    }
    [[nodiscard]] ActionLayers GetLayers() const override { return {.indices = indices, .removes = true}; }
    [[nodiscard]] bool Execute(State& state) const override
    {
        std::vector<int> going;
        const int count = state.Document().GetLayerCount();
        if (mode == UseTarget)
            std::ranges::transform(
                indices, std::back_inserter(going), [&](int index) { return state.MapIndex(index); });
        else
            for (int index = mode == AllButBottom; index < count - (mode == AllButTop); ++index)
                going.push_back(index);
        const auto isThere = [&](int index) { return index >= 0 && index < count; };
        return std::ranges::all_of(going, isThere) && state.Layers().DeleteLayers(going);
    }
    [[nodiscard]] bool Apply(State& /*state*/, int /*layer*/) const override { return true; }

    [[nodiscard]] bool IsShort() const { return mode == UseTarget && indices.size() == 1; }
    [[nodiscard]] Version GetVersionToSave() const override { return {IsShort() ? 1U : 2U}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        if (!IsShort())
            to.element.AddChildText(u"TargetLayers"_s, Modes[mode]);
        for (int position = 0; const int index : indices) {
            CXMLNode* child = to.element.AddChildInt(u"TargetLayerIndex"_s, index);
            if (!IsShort())
                child->AddAttributeInt(u"idx"_s, position++);
        }
        return true;
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        if (from.version.major == 1) {
            indices = {0};
            const bool isRead = from.element.GetChildInt(u"TargetLayerIndex", indices[0]);
            return isRead && indices[0] <= ActionLayers::Highest;
        }
        QString text;
        if (!from.element.GetChildText(u"TargetLayers", text))
            return false;
        const auto named = std::ranges::find(Modes, text);
        mode = Mode(named - Modes.begin());
        const std::vector<CXMLNode*> children = from.element.GetChildrenNamed(u"TargetLayerIndex");
        indices.assign(children.size(), 0);
        return named != Modes.end() && std::ranges::all_of(children, [&](const CXMLNode* child) {
            uint32_t position = 0;
            if (!child->GetAttributeUInt(u"idx", position) || position >= indices.size())
                return false;
            indices[position] = child->Text().toInt();
            return indices[position] <= ActionLayers::Highest;
        });
    }
};

struct CSetLayerVisibilityAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    bool visible = true;
    [[nodiscard]] FieldList Fields() override { return {{"Visible", visible}}; }
    [[nodiscard]] QString GetName() const override
    {
        return visible ? Str(25672, "Show layer") : Str(25673, "Hide layer");
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Layers().SetLayerVisibility(layer, visible);
    }
};

struct CSetAllLayerVisibilityAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    bool visible = true;
    [[nodiscard]] QString GetName() const override
    {
        return visible ? Str(45409, "Show all layers") : Str(45408, "Hide all layers");
    }
    [[nodiscard]] ActionLayers GetLayers() const override { return {.takesAll = true}; }
    [[nodiscard]] bool Execute(State& state) const override { return state.Layers().SetAllLayersVisibility(visible); }
    [[nodiscard]] bool Apply(State& /*state*/, int /*layer*/) const override { return true; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        return to.element.AddChildInt(u"Visible"_s, visible);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        return from.element.GetChildBool(u"Visible", visible);
    }
};

struct CSetLayerClippingAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    bool clipped = true;
    [[nodiscard]] FieldList Fields() override { return {{"Clipped", clipped}}; }
    [[nodiscard]] QString GetName() const override
    {
        return clipped ? Str(25703, "Clip layer to the layer below") : Str(25704, "Release clipped layer");
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Layers().SetLayerClipping(layer, clipped);
    }
};

struct CSetLayerOpacityAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    int opacity = 100;
    [[nodiscard]] FieldList Fields() override { return {{"Opacity", opacity, 0, 100}}; }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        (void)state.Layers().SetLayerOpacity(layer, opacity);
        return true;
    }
};

struct CSetLayerBlendModeAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    BlendMode mode = BlendMode::Normal;
    [[nodiscard]] Version GetVersionToSave() const override { return {int(mode) < 16 ? 1U : 2U}; }
    [[nodiscard]] FieldList Fields() override { return {{"BlendMode", mode, 0, LayerBlendModeCount - 1}}; }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        return HasKnownBlendMode(from.element) && CLayerAction::LoadValues(from);
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Layers().SetLayerBlendMode(layer, mode);
    }
};

struct CSetLayerNameAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    QString name;
    [[nodiscard]] FieldList Fields() override { return {{"Name", name}}; }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        (void)state.Layers().RenameLayer(layer, name);
        return true;
    }
};

// Adjustments

QString NameWith(int pattern, const std::shared_ptr<const CAdjustmentLayerSettings>& settings)
{
    return settings ? Str(pattern).arg(settings->GetDisplayName()) : QString();
}

struct CAdjustmentLayerAction : CLayerAction {
    using CLayerAction::CLayerAction;
    std::shared_ptr<const CAdjustmentLayerSettings> settings;
    [[nodiscard]] int GetLayerKind() const { return settings ? int(settings->GetAdjustmentLayerType()) : 0; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        return settings && settings->WriteXML(&to.element) && CLayerAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        const auto& children = from.element.GetChildren();
        settings = children.empty() ? nullptr : CAdjustmentLayerFactory::CreateFromXML(*children.front());
        return settings && CLayerAction::LoadValues(from);
    }
};

struct CEditAdjustmentLayerAction final : CAdjustmentLayerAction {
    using CAdjustmentLayerAction::CAdjustmentLayerAction;
    [[nodiscard]] QString GetName() const override
    {
        return NameWith(TextId(25690, "Edit adjustment layer (%1)"), settings);
    }
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.layerKind = GetLayerKind();
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        const auto present = state.Document().GetAdjustmentLayerSettings(layer);
        if (!present || present->GetAdjustmentLayerType() != settings->GetAdjustmentLayerType())
            return state.Fail(Str(156003, "Layer %1 is of another kind than").arg(layer + 1));
        (void)state.Layers().SetAdjustmentSettings(layer, *settings);
        return true;
    }
};

// With the mask that the selection made; it isn't selected afterwards.
struct CAddAdjustmentLayerAction final : CAdjustmentLayerAction {
    using CAdjustmentLayerAction::CAdjustmentLayerAction;
    CSelectionMaskActionSupport mask;

    [[nodiscard]] QString GetName() const override
    {
        return NameWith(TextId(25689, "Add adjustment layer (%1)"), settings);
    }
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        return Adding(CLayerAction::GetLayers(), ActionLayers::Adjustment, GetLayerKind());
    }
    [[nodiscard]] bool Apply(State& state, int /*layer*/) const override
    {
        const CDIBPtr area = mask.GetMask();
        if (!area && !mask.IsEmpty()) // the layer would change the whole picture
            return state.Fail(Str(156004, "The picture of this step is missing or damaged."));
        const SelectionPtr before = state.Selection().GetSelection();
        (void)state.Selection().SetSelectionMask(area);
        const bool isDone = state.Layers().AddAdjustmentLayer(settings);
        if (mask.IsEmpty())
            (void)state.Selection().SetSelection(before);
        return isDone;
    }

    [[nodiscard]] Version GetVersionToSave() const override { return {mask.IsBinary() ? 1U : 3U}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        if (!settings || !settings->WriteXML(&to.element))
            return false;
        if (!mask.IsEmpty())
            to.element.AddChildText(u"Mask"_s, mask.GetText());
        SaveTarget(to.element);
        return true;
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        if (const CXMLNode* text = from.element.FindChild(u"Mask"))
            mask = CSelectionMaskActionSupport(text->Text());
        return CAdjustmentLayerAction::LoadValues(from);
    }
};

} // namespace

std::shared_ptr<CEditAction> ActionOfDeletedLayers(const std::vector<int>& layers)
{
    const auto action = NewAction<CDeleteLayerAction>();
    action->indices = layers;
    return action;
}

ActionRows GetLayerRows()
{
    using enum ActionStepType;
    constexpr auto Layer = ActionFamily::Layer;
    constexpr auto Repeats = ActionKind::Repeats;
    static constexpr ActionKind s_rows[] = {
        {Layer, 1, "AddEmptyLayer", TextId(25512, "Add empty layer"), AddLayer, 0, MakeAction<CAddEmptyLayerAction>},
        {Layer, 3, "FlattenImage", TextId(25580, "Flatten picture"), FlattenImage, 0, MakeAction<CFlattenImageAction>},
        {Layer, 6, "AddAdjustmentLayer", TextId(25689, "Add adjustment layer (%1)"), AddLayer, 0,
            MakeAction<CAddAdjustmentLayerAction>, 3},
        {Layer, 7, "EditAdjustmentLayer", TextId(25690, "Edit adjustment layer (%1)"), EditLayer, Repeats,
            MakeAction<CEditAdjustmentLayerAction>},
        {Layer, 8, "SetLayerVisibility", TextId(25672, "Show layer"), LayerProperty, Repeats,
            MakeAction<CSetLayerVisibilityAction>},
        {Layer, 9, "SetLayerClipping", TextId(25703, "Clip layer to the layer below"), LayerProperty, 0,
            MakeAction<CSetLayerClippingAction>},
        {Layer, 10, "SetLayerOpacity", TextId(25705, "Opacity"), LayerProperty, Repeats,
            MakeAction<CSetLayerOpacityAction>},
        {Layer, 12, "SetLayerBlendMode", TextId(25706, "Blend mode"), LayerProperty, Repeats,
            MakeAction<CSetLayerBlendModeAction>, 2},
        {Layer, 13, "SetLayerName", TextId(25708, "Rename layer"), LayerProperty, Repeats,
            MakeAction<CSetLayerNameAction>},
        {Layer, 14, "DuplicateLayer", TextId(25674, "Duplicate layer"), AddLayer, 0, MakeAction<CDuplicateLayerAction>},
        {Layer, 15, "DeleteLayer", TextId(28201, "Delete layer"), RemoveLayer, 0, MakeAction<CDeleteLayerAction>, 2},
        {Layer, 19, "MergeLayerDown", TextId(25764, "Merge layer down"), RemoveLayer, 0,
            MakeAction<CMergeLayerDownAction>},
        {Layer, 20, "MoveLayer", TextId(25792, "Change layer order"), MoveLayer, 0, MakeAction<CMoveLayerAction>},
        {Layer, 24, "FrequencySplitLayer", TextId(29504, "Separate frequencies"), FrequencySplit, 0,
            MakeAction<CFrequencySplitLayerAction>},
        {Layer, 36, "SetAllLayerVisibility", TextId(45409, "Show all layers"), LayerProperty, Repeats,
            MakeAction<CSetAllLayerVisibilityAction>},
    };
    return s_rows;
}

void TeachLayerActions(CUndoRedoFactory& table)
{
    TeachLayer<CUndoRedoParamDuplicateLayer, CDuplicateLayerAction>(table);
    TeachLayer<CUndoRedoParamMergeLayer, CMergeLayerDownAction>(table);
    TeachLayer<CUndoRedoParamLayerVisibility, CSetLayerVisibilityAction>(
        table, [](auto& action, auto& step) { action.visible = step.value; });
    TeachLayer<CUndoRedoParamLayerClipping, CSetLayerClippingAction>(
        table, [](auto& action, auto& step) { action.clipped = step.value; });
    TeachLayer<CUndoRedoParamLayerOpacity, CSetLayerOpacityAction>(
        table, [](auto& action, auto& step) { action.opacity = step.value; });
    TeachLayer<CUndoRedoParamLayerBlendMode, CSetLayerBlendModeAction>(
        table, [](auto& action, auto& step) { action.mode = step.value; });
    TeachLayer<CUndoRedoParamLayerName, CSetLayerNameAction>(
        table, [](auto& action, auto& step) { action.name = step.value; });
    TeachLayer<CUndoRedoParamFreqSplit, CFrequencySplitLayerAction>(
        table, [](auto& action, auto& step) { action.radius = step.radius; });
    TeachLayer<CUndoRedoParamEditAdjustmentLayer, CEditAdjustmentLayerAction>(
        table, [](auto& action, auto& step) { action.settings = step.value; });
    table.Register<CUndoRedoParamDeleteLayer>(
        [](const CUndoRedoParamDeleteLayer& step) { return ActionOfDeletedLayers(step.indices); });
    TeachLayer<CUndoRedoParamLayerOrder, CMoveLayerAction>(table, [](auto& action, auto& step) {
        action.SetTarget(step.source);
        action.destination = step.destination;
    });
    table.Register<CUndoRedoParamAllLayerVisibility>([](const auto& step) {
        const auto action = NewAction<CSetAllLayerVisibilityAction>();
        action->visible = step.value;
        return action;
    });
    table.Register<CUndoRedoParamFlattenImage>([](const auto&) { return NewAction<CFlattenImageAction>(); });
    table.Register<CUndoRedoParamAddLayer>([](const CUndoRedoParamAddLayer& step) -> std::shared_ptr<CEditAction> {
        const int below = step.layer - 1;
        if (below < 0) // no step could put it there
            return nullptr;
        if (const auto settings = step.newLayer.GetProperties().adjustment) {
            const auto action = NewAction<CAddAdjustmentLayerAction>();
            action->SetTarget(below);
            action->settings = settings;
            if (step.maskFromSelection)
                action->mask = CSelectionMaskActionSupport(step.newLayer.GetMask());
            return action;
        }
        if (step.picture || step.newLayer.IsTextLayer())
            return ActionOfContent(step);
        const auto action = NewAction<CAddEmptyLayerAction>();
        action->SetTarget(below);
        return action;
    });
}

} // namespace orv
