// The edits of the effects of layers.
#include "Common/PImage/Filters/StoredFields.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Layers/CLayerAction.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;
using enum LayerEffectType;

constexpr double MostPixels = 5000;

FieldList FieldsOf(CLayerEffectInnerGlow& effect)
{
    return {{"IsActive", effect.active}, {"BlurRadius", effect.blur, 0, MostPixels},
        {"Thickness", effect.thickness, 0, MostPixels}, {"Opacity", effect.opacity, 0, 100},
        {"Color", effect.colour, 0, 0xFFFFFF}, {"BlendMode", effect.blendMode, 0, LayerBlendModeCount - 1}};
}

FieldList FieldsOf(CLayerEffectInnerShadow& effect)
{
    return {{"IsActive", effect.active}, {"BlurRadius", effect.radius, 0, MostPixels},
        {"Distance", effect.distance, 0, MostPixels}, {"Opacity", effect.opacity, 0, 100}, {"Angle", effect.angle},
        {"ShadowColor", effect.colour, 0, 0xFFFFFF}, {"BlendMode", effect.blendMode, 0, LayerBlendModeCount - 1}};
}

FieldList FieldsOf(CLayerEffectBevel& effect)
{
    return {{"IsActive", effect.active}, {"Weight", effect.weight, 0, 1000}, {"Elevation", effect.elevation, -360, 360},
        {"Radius", effect.radius, 0, MostPixels}, {"Angle", effect.angle}};
}

FieldList FieldsOf(CLayerEffectOutline& effect)
{
    return {{"IsActive", effect.active}, {"Thickness", effect.thickness, 0, MostPixels},
        {"Opacity", effect.opacity, 0, 100}, {"BlurRadius", effect.blur, 0, MostPixels},
        {"Color", effect.colour, 0, 0xFFFFFF}};
}

FieldList FieldsOf(CLayerEffectBlur& effect)
{
    return {{"IsActive", effect.active}, {"Strength", effect.strength, 0, MostPixels}};
}

FieldList FieldsOf(CLayerEffectDropShadow& effect)
{
    return {{"IsActive", effect.active}, {"BlurRadius", effect.radius, 0, MostPixels},
        {"Distance", effect.distance, 0, MostPixels}, {"Opacity", effect.opacity, 0, 100}, {"Angle", effect.angle},
        {"ShadowColor", effect.colour, 0, 0xFFFFFF}};
}

// By type.
constexpr std::array Elements{"InnerGlow"_L1, "InnerShadow"_L1, "Bevel"_L1, "Outline"_L1, "Blur"_L1, "DropShadow"_L1};
constexpr std::array StoredOrder{Bevel, Blur, DropShadow, InnerGlow, InnerShadow, Outline};

void SaveEffect(CLayerEffect effect, CXMLNode& parent)
{
    CXMLNode* element = parent.AddChild(Elements[effect.index()]);
    element->SetVersionAttribute(1, 0);
    SaveFields(std::visit([](auto& kind) { return FieldsOf(kind); }, effect), *element);
}

bool LoadEffect(const CXMLNode& parent, CLayerEffect& effect)
{
    uint32_t major = 0, minor = 0;
    const CXMLNode* element = parent.FindChild(QString(Elements[effect.index()]));
    return element && element->CheckVersion(1, major, minor)
        && (!element->FindChild(u"BlendMode") || HasKnownBlendMode(*element))
        && LoadFields(*element, std::visit([](auto& kind) { return FieldsOf(kind); }, effect));
}

// Shadows and outlines are as wide for the picture, or for its letters, as they were when they were recorded.
struct CFittingEffectsAction : CLayerAction {
    using CLayerAction::CLayerAction;
    QSize originalSize; // empty in older actions

    [[nodiscard]] CLayerEffectStack Fit(const CLayerEffectStack& effects, const State& state, int layer) const
    {
        const QSizeF canvas = state.Document().GetCanvasSize();
        const double up = canvas.height() / originalSize.height(); // by which letters grow
        LayerProperties fitted{.effects = effects};
        fitted.ScaleLengths(originalSize.isEmpty()      ? state.GetScale()
                : state.Document().IsTextLayerAt(layer) ? up
                                                        : std::min(canvas.width() / originalSize.width(), up));
        return fitted.effects;
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        QSize size = originalSize;
        SaveFields({{"OriginalSize", size}}, to.element);
        return CLayerAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        return (!from.element.FindChild(u"OriginalSize") || LoadFields(from.element, {{"OriginalSize", originalSize}}))
            && CLayerAction::LoadValues(from);
    }
};

struct CSetLayerEffectAction final : CFittingEffectsAction {
    using CFittingEffectsAction::CFittingEffectsAction;
    CLayerEffect effect;
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        SaveEffect(effect, to.element);
        return CFittingEffectsAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        return LoadEffect(from.element, effect) && CFittingEffectsAction::LoadValues(from);
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        CLayerEffectStack alone;
        alone.SetEffect(effect);
        return state.Layers().SetLayerEffect(
            layer, Fit(alone, state, layer).GetEffect(LayerEffectType(effect.index())));
    }
};

struct CSetLayerEffectsAction final : CFittingEffectsAction {
    using CFittingEffectsAction::CFittingEffectsAction;
    CLayerEffectStack effects;
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        CXMLNode* stack = to.element.AddChild(u"LayerEffectsStack"_s);
        stack->SetVersionAttribute(1, 0);
        for (const LayerEffectType type : StoredOrder)
            SaveEffect(effects.GetEffect(type), *stack);
        return CFittingEffectsAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        uint32_t major = 0, minor = 0;
        const CXMLNode* stack = from.element.FindChild(u"LayerEffectsStack");
        return stack && stack->CheckVersion(1, major, minor)
            && std::ranges::all_of(StoredOrder,
                [&](LayerEffectType type) {
                    CLayerEffect effect = effects.GetEffect(type);
                    const bool isRead = LoadEffect(*stack, effect);
                    effects.SetEffect(effect);
                    return isRead;
                })
            && CFittingEffectsAction::LoadValues(from);
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Layers().SetLayerEffects(layer, Fit(effects, state, layer));
    }
};

struct CResetLayerEffectsAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Layers().SetLayerEffects(layer, {});
    }
};

struct CSetLayerEffectActiveAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    static constexpr std::array Names{"InnerGlow", "InnerShadow", "Bevel", "Outline", "Blur", "Shadow"};
    bool isActive = false;
    LayerEffectType type{};
    [[nodiscard]] FieldList Fields() override { return {{"Active", isActive}, {"Type", type, 0, 5, Names}}; }
    [[nodiscard]] QString GetName() const override
    {
        return Str((isActive ? TextId(41070, "Switch on inner glow") : TextId(41076, "Switch off inner glow"))
            + int(type)); // those of the other effects follow
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Layers().SetLayerEffectActive(layer, type, isActive);
    }
};

template<LayerEffectType Type>
std::shared_ptr<CEditAction> MakeEffectAction(const ActionKind& kind)
{
    const auto action = std::make_shared<CSetLayerEffectAction>(kind);
    action->effect.emplace<size_t(Type)>();
    return action;
}

} // namespace

ActionRows GetEffectRows()
{
    constexpr auto Layer = ActionFamily::Layer;
    constexpr auto Step = ActionStepType::LayerProperty;
    constexpr auto Repeats = ActionKind::Repeats;
    static constexpr ActionKind s_rows[] = {
        {Layer, 29, "SetLayerEffectInnerGlow", TextId(41066, "Change inner glow"), Step, Repeats,
            MakeEffectAction<InnerGlow>},
        {Layer, 30, "SetLayerEffectInnerShadow", TextId(41067, "Change inner shadow"), Step, Repeats,
            MakeEffectAction<InnerShadow>},
        {Layer, 26, "SetLayerEffectBevel", TextId(41064, "Change bevel"), Step, Repeats, MakeEffectAction<Bevel>},
        {Layer, 31, "SetLayerEffectOutline", TextId(41069, "Change outline"), Step, Repeats, MakeEffectAction<Outline>},
        {Layer, 27, "SetLayerEffectBlur", TextId(41065, "Change blur"), Step, Repeats, MakeEffectAction<Blur>},
        {Layer, 28, "SetLayerEffectDropShadow", TextId(41068, "Change drop shadow"), Step, Repeats,
            MakeEffectAction<DropShadow>},
        {Layer, 32, "SetLayerEffects", TextId(41052, "Change layer effects"), Step, 0,
            MakeAction<CSetLayerEffectsAction>},
        {Layer, 37, "ResetLayerEffects", TextId(26380, "Clear layer effects"), Step, Repeats,
            MakeAction<CResetLayerEffectsAction>},
        {Layer, 38, "SetLayerEffectActive", TextId(41070, "Switch on inner glow"), Step, 0,
            MakeAction<CSetLayerEffectActiveAction>},
    };
    return s_rows;
}

void TeachEffectActions(CUndoRedoFactory& table)
{
    table.Register<CUndoRedoParamLayerEffect>([](const CUndoRedoParamLayerEffect& step) {
        const ActionRows rows = GetEffectRows(); // those of the six effects come first, by type
        const ActionKind* kind = FindActionKind(ActionFamily::Layer, rows[step.value.index()].type);
        const auto action = std::make_shared<CSetLayerEffectAction>(*kind);
        action->SetTarget(step.layer);
        action->effect = step.value;
        action->originalSize = step.canvasSize;
        return action;
    });
    TeachLayer<CUndoRedoParamLayerEffectActive, CSetLayerEffectActiveAction>(table, [](auto& action, auto& step) {
        action.isActive = step.isActive;
        action.type = step.effect;
    });
    table.Register<CUndoRedoParamLayerEffectStack>([](const auto& step) -> std::shared_ptr<CEditAction> {
        if (step.isReset) {
            const auto reset = NewAction<CResetLayerEffectsAction>();
            reset->SetTarget(step.layer);
            return reset;
        }
        const auto action = NewAction<CSetLayerEffectsAction>();
        action->SetTarget(step.layer);
        action->effects = step.effects;
        action->originalSize = step.canvasSize;
        return action;
    });
}

} // namespace orv
