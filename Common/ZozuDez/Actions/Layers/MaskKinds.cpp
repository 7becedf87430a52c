// The edits of the masks of layers.
#include "Common/LayerEngine/CEMLayerRenderer.h"
#include "Common/PImage/Filters/StoredFields.h"
#include "Common/PImage/Targeting/CPixelTargetingMask.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Layers/CLayerAction.h"
#include "Common/ZozuDez/Actions/Selection/CSelectionMaskActionSupport.h"
#include "Common/ZozuDez/Actions/Selection/PixelTargetingXml.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;

// A mask that shows all of the layer, or nothing; it replaces the one that was there.
struct CAddLayerMaskAction : CLayerAction {
    using CLayerAction::CLayerAction;
    bool shows = true;
    [[nodiscard]] FieldList Fields() override { return {{"Transparent", shows}}; }
    [[nodiscard]] QString GetName() const override
    {
        return shows ? Str(25647, "Add white mask") : Str(25648, "Add black mask");
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override { return state.Masks().ResetMask(layer, shows); }
};

struct CSetLayerMaskTransparentAction final : CAddLayerMaskAction {
    using CAddLayerMaskAction::CAddLayerMaskAction;
    [[nodiscard]] QString GetName() const override
    {
        return shows ? CEditAction::GetName() : CAddLayerMaskAction::GetName();
    }
};

struct CAddLayerMaskFromSelectionAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    CSelectionMaskActionSupport mask;
    [[nodiscard]] Version GetVersionToSave() const override { return {mask.IsBinary() ? 1U : 2U}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        to.element.AddChildText(u"Mask"_s, mask.GetText());
        return CLayerAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        const CXMLNode* text = from.element.FindChild(u"Mask");
        mask = CSelectionMaskActionSupport(text ? text->Text() : QString());
        return text && CLayerAction::LoadValues(from);
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Masks().MaskFromImage(layer, mask.GetMask());
    }
};

struct CDeleteLayerMaskAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.worksOnMask = true;
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return !state.Document().HasLayerMask(layer) || state.Masks().DeleteMask(layer);
    }
};

struct CInvertLayerMaskAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Document().HasLayerMask(layer) ? state.Masks().InvertMask(layer)
                                                    : state.Masks().ResetMask(layer, false); // that of a white one
    }
};

struct CToggleLayerMaskAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    bool isOn = true;
    [[nodiscard]] FieldList Fields() override { return {{"Toggle", isOn}}; }
    [[nodiscard]] QString GetName() const override
    {
        return isOn ? Str(32502, "Switch on mask") : Str(32503, "Switch off mask");
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return !state.Document().HasLayerMask(layer) || state.Masks().SetMaskEnabled(layer, isOn);
    }
};

struct CSetLayerMaskFeatheringAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    int pixels = 0;
    [[nodiscard]] FieldList Fields() override { return {{"Feathering", pixels, 0, 10000}}; }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        (void)state.Masks().SetMaskFeathering(layer, int(std::lround(pixels * state.GetScale())));
        return true;
    }
};

// The mask of each picture's own colours and tones.
struct CMaskFromPixelTargetingAction : CLayerAction {
    using CLayerAction::CLayerAction;
    std::shared_ptr<const PixelTargetingMaskParams> settings = std::make_shared<const PixelTargetingMaskParams>();

    [[nodiscard]] Version GetVersionToSave() const override { return {2}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        WritePixelTargeting(*settings, to.element);
        return CLayerAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        PixelTargetingMaskParams read;
        const bool isRead = ReadPixelTargeting(from.element, from.version.major, read);
        settings = std::make_shared<const PixelTargetingMaskParams>(read);
        return isRead && CLayerAction::LoadValues(from);
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        const CDIBPtr source = CEMLayerRenderer(state.GetLayerManager()).GetSelectedLayerImage();
        const CDIBPtr mask = source ? CPixelTargetingMask(*settings).Compute(
                                 source, CPixelTargetingMask::Feathering::On, {}, state.GetProgress())
                                    : source;
        return mask && state.Masks().MaskFromImage(layer, mask);
    }
};

// An older form, with the levels alone.
struct CPixelTargetLayerMaskAction final : CMaskFromPixelTargetingAction {
    using CMaskFromPixelTargetingAction::CMaskFromPixelTargetingAction;
    [[nodiscard]] Version GetVersionToSave() const override { return {1}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        PixelTargetingMaskParams copy = *settings;
        for (const auto& [key, level] : GetTargetingLevels(copy, u"Strength"_s))
            to.element.AddChildInt(key, *level);
        return CLayerAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        PixelTargetingMaskParams read;
        for (const auto& [key, level] : GetTargetingLevels(read, u"Strength"_s)) {
            if (!from.element.GetChildInt(key, *level))
                return false;
            *level = std::clamp(*level, -255, 255);
        }
        settings = std::make_shared<const PixelTargetingMaskParams>(read);
        return CLayerAction::LoadValues(from);
    }
};

// For a new mask as for one that replaces another.
std::shared_ptr<CEditAction> ActionOfMask(const CUndoRedoParamAddMask& step, bool isNew)
{
    if (step.targeting) {
        const auto action = NewAction<CMaskFromPixelTargetingAction>();
        action->SetTarget(step.layer);
        action->settings = step.targeting;
        return action;
    }
    if (step.source == MaskSource::White || step.source == MaskSource::Black) {
        const std::shared_ptr<CAddLayerMaskAction> action
            = isNew ? NewAction<CAddLayerMaskAction>() : NewAction<CSetLayerMaskTransparentAction>();
        action->SetTarget(step.layer);
        action->shows = step.source == MaskSource::White;
        return action;
    }
    const auto action = NewAction<CAddLayerMaskFromSelectionAction>();
    action->SetTarget(step.layer);
    action->mask = CSelectionMaskActionSupport(step.mask);
    return action;
}

} // namespace

ActionRows GetMaskRows()
{
    constexpr auto Layer = ActionFamily::Layer;
    constexpr auto Step = ActionStepType::LayerProperty;
    static constexpr ActionKind s_rows[] = {
        {Layer, 4, "AddLayerMask", TextId(25648, "Add black mask"), Step, 0, MakeAction<CAddLayerMaskAction>},
        {Layer, 5, "AddLayerMaskFromSelection", TextId(25649, "Add mask from selection"), Step, 0,
            MakeAction<CAddLayerMaskFromSelectionAction>, 2},
        {Layer, 11, "SetLayerMaskFeathering", TextId(418, "Feather mask"), Step, ActionKind::Repeats,
            MakeAction<CSetLayerMaskFeatheringAction>},
        {Layer, 16, "DeleteLayerMask", TextId(25679, "Delete mask"), Step, 0, MakeAction<CDeleteLayerMaskAction>},
        {Layer, 18, "SetLayerMaskTransparent", TextId(25763, "Reset mask"), Step, 0,
            MakeAction<CSetLayerMaskTransparentAction>},
        {Layer, 21, "InvertLayerMask", TextId(29282, "Invert mask"), Step, 0, MakeAction<CInvertLayerMaskAction>},
        {Layer, 22, "ToggleLayerMask", TextId(32502, "Switch on mask"), Step, 0, MakeAction<CToggleLayerMaskAction>},
        {Layer, 23, "PixelTargetLayerMask", TextId(29503, "Pixel targeting on the mask"), Step, 0,
            MakeAction<CPixelTargetLayerMaskAction>},
        {Layer, 25, "MaskFromPixelTargeting", TextId(420, "Mask from pixel targeting"), Step, 0,
            MakeAction<CMaskFromPixelTargetingAction>, 2},
    };
    return s_rows;
}

void TeachMaskActions(CUndoRedoFactory& table)
{
    TeachLayer<CUndoRedoParamDeleteMask, CDeleteLayerMaskAction>(table);
    TeachLayer<CUndoRedoParamInvertMask, CInvertLayerMaskAction>(table);
    TeachLayer<CUndoRedoParamToggleMask, CToggleLayerMaskAction>(
        table, [](auto& action, auto& step) { action.isOn = step.value; });
    TeachLayer<CUndoRedoParamMaskFeathering, CSetLayerMaskFeatheringAction>(
        table, [](auto& action, auto& step) { action.pixels = step.value; });
    table.Register<CUndoRedoParamAddMask>([](const auto& step) { return ActionOfMask(step, true); });
    table.Register<CUndoRedoParamSetMask>([](const auto& step) { return ActionOfMask(step, false); });
}

} // namespace orv
