// What is drawn: strokes of brushes, shapes, gradients and fills. They are drawn again by the tools' own renderer.
#include "Common/PImage/Drawing/DrawInstruction.h"
#include "Common/PImage/Drawing/ShapeInstructions.h"
#include "Common/PImage/Filters/Params/BrushParams.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"
#include "Common/ZozuDez/Actions/Filters/StoredValues.h"
#include "Common/ZozuDez/Session/Filtering/FilterLimits.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;
using Stroke = CAirbrushInstructions;

enum Type {
    DodgeAndBurn = 5,
    Saturation,
    Blur,
    Sharpen,
    Clone,
    Repair,
    Fill = 104,
    AirBrush,
    Eraser,
    Rectangle,
    Gradient,
    Ellipse,
    Line,
    Polygon,
    Curve,
};

int TypeOf(const DrawingInstruction& drawing)
{
    if (const auto* shape = dynamic_cast<const CShapeInstructions*>(&drawing))
        return std::array{Rectangle, Ellipse, Line, Curve, Polygon}.at(size_t(shape->GetKind()));
    if (dynamic_cast<const CGradientInstructions*>(&drawing))
        return Gradient;
    if (dynamic_cast<const CFillInstructions*>(&drawing))
        return Fill;
    const auto* stroke = dynamic_cast<const Stroke*>(&drawing);
    switch (stroke ? BrushKind(stroke->ToolNumber) : BrushKind::None) {
    case BrushKind::Paint:
        return AirBrush;
    case BrushKind::Dodge:
    case BrushKind::Burn:
        return DodgeAndBurn;
    case BrushKind::Saturate:
    case BrushKind::Desaturate:
        return Saturation;
    case BrushKind::Blur:
        return Blur;
    case BrushKind::Sharpen:
        return Sharpen;
    case BrushKind::Clone:
        return Clone;
    case BrushKind::Heal:
    case BrushKind::BlendedClone:
        return Repair;
    case BrushKind::Eraser:
        return Eraser;
    default:
        return 0;
    }
}

class CDrawingAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

    void SetRecord(const CUndoRedoParamChangeDIB& step)
    {
        SetTarget(step.layer, step.target);
        RenderingParams rendering = step.rendering;
        rendering.blendMode = BlendMode(std::max(step.instruction->BlendMode, 0));
        m_pDrawing = step.instruction;
        m_effect = step.effect;
        m_radius = float(step.effect.sharpenRadius);
        m_drawnSize = step.imageSize;
        if (const auto* stroke = dynamic_cast<const Stroke*>(m_pDrawing.get())) {
            const auto kind = BrushKind(stroke->ToolNumber);
            const int amount = std::clamp(stroke->TypeParam2, -100, 100);
            m_strength = kind == BrushKind::Burn ? -amount : kind == BrushKind::Desaturate ? -std::abs(amount) : amount;
            m_sharpening = 3 * m_strength;
            m_isBlended = kind == BrushKind::BlendedClone;
            m_width = stroke->GetDiameter(step.imageSize);
            m_feathering = stroke->GetFeatherWidth(step.imageSize);
            m_colour = stroke->Colour;
            const bool paints = kind == BrushKind::Paint || kind == BrushKind::Eraser;
            rendering.opacity = paints ? stroke->Level : stroke->Opacity;
        } else if (const auto* fill = dynamic_cast<const CFillInstructions*>(m_pDrawing.get())) {
            m_fill.m_target = fill->Seed;
            m_fill.m_threshold = fill->Tolerance;
            m_fill.m_contiguous = fill->Connected;
            m_fill.SetNumber("Fill", double(fill->Colour));
            m_fill.m_opacity = rendering.opacity = fill->Opacity;
            m_fill.m_blendMode = fill->BlendMode;
            m_fill.m_alphaBlend = true;
        }
        SetRendering(rendering);
    }

    [[nodiscard]] QString GetName() const override
    {
        const auto* shape = dynamic_cast<const CShapeInstructions*>(m_pDrawing.get());
        if (GetType() == DodgeAndBurn && m_strength < 0)
            return Str(25738, "Burn");
        if (GetType() == Saturation && m_strength < 0)
            return Str(25740, "Desaturate");
        return shape && GetType() == Line && shape->Arrows != 0 ? Str(25732, "Draw arrow") : CFilterAction::GetName();
    }

    [[nodiscard]] bool Execute(State& state) const override
    {
        if (!SelectLayer(state))
            return false;
        const CDIBPtr before = state.GetState().GetTargetPixels().GetVersion();
        const auto limit = before ? GetLimits(state).BuildFilterMask(before, state.GetRenderInfo()) : std::nullopt;
        if (!limit)
            return false;
        BrushSurroundings around{.selection = *limit, .guide = before, .effect = m_effect};
        around.effect.sharpenRadius = std::max(int(std::lround(m_radius * state.GetScale())), 1);
        CPictureSurface surface(before);
        if (!DrawInstruction(surface, *MakeDrawing(before->GetSize()), around, state.GetProgress()))
            return false;
        state.Document().SetLayerImage(
            surface.GetResult(), state.GetTargetIndex(), state.GetState().GetTarget(), false);
        return true;
    }

private:
    [[nodiscard]] int GetType() const { return GetKind().type; }
    [[nodiscard]] bool IsShape() const { return GetType() >= Rectangle && GetType() != Gradient; }
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& /*state*/) const override { return {}; }

    // The kind's own values count, whatever the text of the drawing says.
    [[nodiscard]] std::shared_ptr<DrawingInstruction> MakeDrawing(QSize size) const
    {
        const std::shared_ptr<DrawingInstruction> drawing = m_pDrawing->Clone();
        if (auto* shape = dynamic_cast<CShapeInstructions*>(drawing.get()); shape && !m_drawnSize.isEmpty())
            shape->FitTo(size, m_drawnSize);
        if (auto* fill = dynamic_cast<CFillInstructions*>(drawing.get())) {
            fill->Seed = m_fill.m_target;
            fill->Tolerance = m_fill.m_threshold;
            fill->Connected = m_fill.m_contiguous;
            fill->Colour = ColorRef(int(m_fill.GetNumber("Fill").value_or(0)));
            fill->Opacity = m_fill.m_opacity;
            fill->BlendMode = m_fill.m_blendMode;
        }
        if (auto* stroke = dynamic_cast<Stroke*>(drawing.get())) {
            stroke->ToolNumber = int(GetBrush());
            if (IsEffectBrush(GetBrush()))
                stroke->TypeParam2 = std::abs(m_strength);
            if (GetType() == Eraser)
                stroke->Colour = m_colour;
        }
        return drawing;
    }
    [[nodiscard]] BrushKind GetBrush() const
    {
        switch (GetType()) {
        case DodgeAndBurn:
            return m_strength < 0 ? BrushKind::Burn : BrushKind::Dodge;
        case Saturation:
            return m_strength < 0 ? BrushKind::Desaturate : BrushKind::Saturate;
        case Blur:
            return BrushKind::Blur;
        case Sharpen:
            return BrushKind::Sharpen;
        case Clone:
            return BrushKind::Clone;
        case Repair:
            return m_isBlended ? BrushKind::BlendedClone : BrushKind::Heal;
        case Eraser:
            return BrushKind::Eraser;
        default:
            return BrushKind::Paint;
        }
    }

    [[nodiscard]] FieldList OwnFields() // before the drawing
    {
        switch (GetType()) {
        case DodgeAndBurn:
            return {{"Strength", m_strength, -100, 100}, {"Range", m_effect.toneReach, 0, 100}};
        case Saturation:
            return {{"Strength", m_strength, -100, 100}, {"UseVibrance", m_effect.useVibrance}};
        case Blur:
            return {{"Strength", m_strength, 0, 100}};
        case Sharpen:
            return {{"Radius", m_radius, 0, 1000}, {"Threshold", m_effect.sharpenThreshold, 0, 255},
                {"Amount", m_sharpening, 0, 300}};
        case Repair: {
            const FieldList blended{{"Blended", m_isBlended}};
            return FieldList{{"NibWidth", m_width, 0, 1e6}, {"Feathering", m_feathering, 0, 1e6}}
            + (m_isBlended ? blended : FieldList());
        }
        case Fill:
            return m_fill.Fields();
        case Eraser:
            return {{"Color", m_colour, 0, 0xFFFFFF}};
        default:
            return IsShape() ? FieldList{{"Original", m_drawnSize}} : FieldList();
        }
    }
    [[nodiscard]] Version GetVersionToSave() const override
    {
        return {GetType() == Fill && m_fill.m_blendMode > 15 ? 2U : 1U};
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        if (!m_pDrawing)
            return false;
        SaveFields(const_cast<CDrawingAction*>(this)->OwnFields(), to.element); // only reads them
        const bool isOlder = int(GetRendering().blendMode) < 16
            && (m_pDrawing->BlendMode < 16 || dynamic_cast<const CRepairToolInstructions*>(m_pDrawing.get()));
        CXMLNode* parent = &to.element;
        if (!isOlder) {
            parent = to.element.AddChild(u"Drawing"_s);
            parent->SetVersionAttribute(2, 1);
        }
        CXMLNode* text = parent->AddChildText(u"Stroke"_s, m_pDrawing->GetText());
        text->AddAttribute(u"name"_s, m_pDrawing->GetName());
        parent->AddChildInt(u"Opacity"_s, GetRendering().opacity);
        parent->AddChildInt(u"BlendMode"_s, int(GetRendering().blendMode));
        return CFilterAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        m_isBlended = GetType() == Repair && from.element.FindChild(u"Blended");
        if ((GetType() == Fill && !HasKnownBlendMode(from.element)) || !LoadFields(from.element, OwnFields()))
            return false;
        if (GetType() == Sharpen)
            m_strength = m_sharpening / 3;

        const CXMLNode* parent = &from.element;
        uint32_t major = 0, minor = 0;
        if (!parent->FindChild(u"Stroke"))
            parent = parent->FindChild(u"Drawing");
        const CXMLNode* stroke = parent ? parent->FindChild(u"Stroke") : nullptr;
        QString name;
        if (!stroke || (parent != &from.element && !parent->CheckVersion(2, major, minor))
            || !HasKnownBlendMode(*parent) || !stroke->GetAttributeText(u"name", name))
            return false;
        const auto read = ReadDrawingInstruction(name, stroke->Text());
        const bool isStroke = read && dynamic_cast<const Stroke*>(read->get());
        const bool wantsStroke = GetType() < Fill || GetType() == AirBrush || GetType() == Eraser;
        if (!read || isStroke != wantsStroke || (!isStroke && TypeOf(**read) != GetType()))
            return false;
        m_pDrawing = *read;
        return CFilterAction::LoadValues(from);
    }

    std::shared_ptr<const DrawingInstruction> m_pDrawing;
    BrushEffectSettings m_effect;
    int m_strength = 0, m_sharpening = 0;
    bool m_isBlended = false;
    int m_width = 0, m_feathering = 0; // kept as they are read: the stroke has its own
    float m_radius = 4;
    ColorRef m_colour{};
    CFillFunctionParams m_fill;
    QSize m_drawnSize{0, 0};
};

} // namespace

std::shared_ptr<CEditAction> ActionOfDrawing(const CUndoRedoParamChangeDIB& step)
{
    const ActionKind* kind
        = step.instruction ? FindActionKind(ActionFamily::Filter, TypeOf(*step.instruction)) : nullptr;
    if (!kind)
        return nullptr;
    const auto action = std::make_shared<CDrawingAction>(*kind);
    action->SetRecord(step);
    return action;
}

ActionRows GetDrawingRows()
{
    using enum ActionFamily;
    constexpr auto Step = ActionStepType::Filter;
    constexpr auto Make = MakeAction<CDrawingAction>;
    static constexpr ActionKind s_rows[] = {
        {Filter, DodgeAndBurn, "DodgeAndBurn", TextId(25511, "Dodge"), Step, 0, Make},
        {Filter, Saturation, "Saturation", TextId(25739, "Saturate"), Step, 0, Make},
        {Filter, Blur, "Blur", TextId(25737, "Blur brush"), Step, 0, Make},
        {Filter, Sharpen, "Sharpen", TextId(25513, "Sharpen brush"), Step, 0, Make},
        {Filter, Clone, "Clone", TextId(25816, "Clone"), Step, 0, Make},
        {Filter, Repair, "Repair", TextId(25514, "Heal and clone"), Step, 0, Make},
        {Filter, Fill, "FillFunction", TextId(25691, "Fill"), Step, 0, Make, 2},
        {Filter, AirBrush, "AirBrush", TextId(25712, "Brush"), Step, 0, Make},
        {Filter, Eraser, "EraserBrush", TextId(25713, "Eraser"), Step, ActionKind::AnyLayer, Make},
        {Filter, Rectangle, "RectangleFunction", TextId(25726, "Draw rectangle"), Step, 0, Make},
        {Filter, Gradient, "GradientFunction", TextId(25727, "Draw gradient"), Step, 0, Make},
        {Filter, Ellipse, "EllipseFunction", TextId(25728, "Draw ellipse"), Step, 0, Make},
        {Filter, Line, "LineFunction", TextId(25729, "Draw line"), Step, 0, Make},
        {Filter, Polygon, "PolygonFunction", TextId(25730, "Draw polygon"), Step, 0, Make},
        {Filter, Curve, "BezierFunction", TextId(25731, "Draw curve"), Step, 0, Make},
    };
    return s_rows;
}

} // namespace orv
