// The edits that bring layers with pictures and texts, change texts, and move what a layer shows.
#include "Common/LayerEngine/CSelection.h"
#include "Common/LayerEngine/Text/CTextLayerSettings.h"
#include "Common/PImage/Drawing/PaintSurface.h"
#include "Common/PImage/Filters/StoredFields.h"
#include "Common/PImage/Measure.h"
#include "Common/PImage/Scaling.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CActionPicture.h"
#include "Common/ZozuDez/Actions/CActionSeries.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Layers/CLayerAction.h"
#include "Common/ZozuDez/Actions/Selection/CSelectionAction.h"
#include "Common/ZozuDez/Session/CLayerMove.h"

#include <numbers>

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;

// A layer with a picture, which fits pictures of other sizes.
struct CAddLayerAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    CActionPicture picture;
    QSize originalSize;

    [[nodiscard]] FieldList Fields() override { return {{"OriginalSize", originalSize}}; }
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.adds = ActionLayers::Image;
        return layers;
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        return picture.Save(to.files, to.index, u"NewLayer"_s) && CLayerAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        return picture.Load(from.files, from.index, u"NewLayer"_s) && CLayerAction::LoadValues(from);
    }
    [[nodiscard]] bool Apply(State& state, int /*layer*/) const override
    {
        const CDIBPtr pixels = picture.GetPixels();
        if (!pixels)
            return state.Fail(Str(156004, "The picture of this step is missing or damaged."));
        const QSizeF canvas = state.Document().GetCanvasSize();
        const bool isKnown = !originalSize.isEmpty();
        const double scale = isKnown
            ? std::min(canvas.width() / originalSize.width(), canvas.height() / originalSize.height())
            : state.GetScale();
        // Not as a transform of the layer: moves that follow say how its own pixels lie.
        const QSize size = (QSizeF(pixels->GetSize()) * scale).toSize().expandedTo({1, 1});
        return state.Layers().InsertImageLayer({.image = scale == 1 ? pixels : IP_Resample(pixels, size)});
    }
};

// Letters grow with the height of the picture. What a narrower one would then cut off follows its width instead.
void KeepWhole(CTextLayerSettings& text, QSizeF before, QSizeF now)
{
    const double narrower = before.isEmpty() ? 1 : now.width() / now.height() * before.height() / before.width();
    const QRectF picture({}, now);
    if (narrower >= 1 || text.GetRenderType() != TextRenderType::Scaling || picture.contains(text.GetBounds()))
        return;
    CTextLayerSettings smaller = text;
    smaller.ScaleFontSizes(narrower);
    smaller.SetLayoutSize(smaller.GetLayoutSize());
    if (picture.contains(smaller.GetBounds())) // else it hung over the edge from the start
        text = smaller;
}

// Texts keep their own words; fields in them show what each picture has.
struct CTextLayerAction : CLayerAction {
    using CLayerAction::CLayerAction;
    CStringWithFormating text;
    QSize originalSize;

    [[nodiscard]] std::shared_ptr<CTextLayerSettings> MakeSettings(const State& state) const
    {
        auto settings = std::make_shared<CTextLayerSettings>(text);
        settings->Resize(originalSize, state.Document().GetCanvasSize());
        if (state.KnowsMetadata())
            settings->RefreshInlineFields([&](const QString& tag) { return state.FormatMetadata(tag); });
        KeepWhole(*settings, originalSize, state.Document().GetCanvasSize());
        return settings;
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        if (!text.Save(&to.element))
            return false;
        CXMLNode* size = to.element.AddChild(u"OriginalImageSize"_s);
        size->AddAttributeInt(u"Width"_s, originalSize.width());
        size->AddAttributeInt(u"Height"_s, originalSize.height());
        return CLayerAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        if (const CXMLNode* size = from.element.FindChild(u"OriginalImageSize")) {
            int width = 0, height = 0;
            size->GetAttributeInt(u"Width", width);
            size->GetAttributeInt(u"Height", height);
            originalSize = {width, height};
        }
        return CLayerAction::LoadValues(from) && text.Load(&from.element);
    }
};

struct CAddTextLayerAction final : CTextLayerAction {
    using CTextLayerAction::CTextLayerAction;
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.adds = ActionLayers::TextOrBlend;
        layers.layerKind = TextLayerKind;
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int /*layer*/) const override
    {
        return state.Layers().AddTextLayer(MakeSettings(state));
    }
};

struct CEditTextLayerAction final : CTextLayerAction {
    using CTextLayerAction::CTextLayerAction;
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.layerKind = TextLayerKind;
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        if (!state.Document().IsTextLayerAt(layer))
            return state.Fail(Str(156003, "Layer %1 is of another kind than").arg(layer + 1));
        (void)state.Layers().SetTextSettings(layer, *MakeSettings(state));
        return true;
    }
};

struct CRasterizeLayerAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    bool withEffects = true;
    [[nodiscard]] FieldList Fields() override { return {{"RasterizeLayerEffects", withEffects}}; }
    [[nodiscard]] ActionLayers GetLayers() const override
    {
        ActionLayers layers = CLayerAction::GetLayers();
        layers.layerKind = TextLayerKind;
        return layers;
    }
    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        return state.Document().IsTextLayerAt(layer)
            ? state.Layers().RasterizeTextLayers(withEffects)
            : state.Fail(Str(156003, "Layer %1 is of another kind than").arg(layer + 1));
    }
};

// What a layer shows, or the selected part of it, at another place, turned and stretched. Places follow the size of the
// picture.
struct CMoveFunctionAction final : CLayerAction {
    using CLayerAction::CLayerAction;
    bool isLifted = false, isCanceled = false, keepsBounds = false;
    QPointF end, scale{1, 1}; // `end`: of the middle
    double degrees = 0;       // clockwise
    float textHeight = -1;
    ColorRef background{};
    QSize originalSize;

    [[nodiscard]] Version GetVersionToSave() const override { return {2}; }
    [[nodiscard]] FieldList Fields() override
    {
        FieldList fields{{"AssociatedLayer", isLifted}, {"Canceled", isCanceled}};
        return isCanceled ? fields
                          : fields
                + FieldList{{"PointEnd", end}, {"Scale", scale}, {"Rotation", degrees},
                    {"AssociatedBoundChange", keepsBounds}, {"ResultingHeight", textHeight}};
    }
    [[nodiscard]] FieldList LastFields()
    {
        return {{"Background", background, 0, 0xFFFFFF}, {"OriginalSize", originalSize}};
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        auto* self = const_cast<CMoveFunctionAction*>(this);
        SaveFields(self->Fields() + self->LastFields(), to.element);
        SaveTarget(to.element);
        return true;
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        if (!from.element.GetChildBool(u"Canceled", isCanceled))
            return false;
        FieldList fields = Fields() + LastFields();
        std::erase_if(fields, [&](const FilterField& field) {
            return !from.element.FindChild(u"ResultingHeight") && field.Key() == "ResultingHeight"_L1;
        });
        return LoadFields(from.element, fields) && LoadTarget(from.element);
    }

    void SetTransform(const QTransform& transform, QPointF centre)
    {
        end = transform.map(centre);
        const double x = std::hypot(transform.m11(), transform.m12());
        scale = {x, x > 0 ? transform.determinant() / x : 0};
        degrees = std::atan2(transform.m12(), transform.m11()) * 180 / std::numbers::pi;
    }
    [[nodiscard]] QTransform GetTransform(QPointF centre, QSize canvas) const
    {
        if (isCanceled)
            return {};
        const double x = originalSize.isEmpty() ? 1 : double(canvas.width()) / originalSize.width();
        const double y = originalSize.isEmpty() ? 1 : double(canvas.height()) / originalSize.height();
        const QPointF to(end.x() * x, end.y() * y);
        const bool isMoveOnly = scale == QPointF(1, 1) && degrees == 0;
        if (isMoveOnly && !centre.isNull()) // between two pixels it would only get soft
            return QTransform::fromTranslate(std::round(to.x() - centre.x()), std::round(to.y() - centre.y()));
        return QTransform::fromTranslate(-centre.x(), -centre.y()) * QTransform::fromScale(scale.x(), scale.y())
            * QTransform().rotate(degrees) * QTransform::fromTranslate(to.x(), to.y());
    }

    [[nodiscard]] bool Apply(State& state, int layer) const override
    {
        CEMMultiLayerManager& document = state.Document();
        const QSize canvas = document.GetCanvasSize();
        CLayerMove move(state.History());
        if (const auto text = document.GetTextLayerSettings(layer)) {
            const auto moved = text->Clone();
            moved->SetTransform(GetTransform({}, canvas));
            KeepWhole(*moved, originalSize, canvas);
            document.SetTextLayerSettings(layer, moved);
        } else if (const SelectionPtr selection = state.Selection().GetSelection(); isLifted && selection) {
            if (!move.LiftSelection(uint8_t(ToGreyColour(background))))
                return false;
            const QRectF moved = keepsBounds ? IP_GetContentBounds(document.GetSubLayerImage(layer, EditTarget::Image))
                                             : selection->GetBounds();
            document.SetSubLayerTransform(layer, GetTransform(moved.center(), canvas));
        } else {
            document.RestoreLayerFromArchive(layer);
            const CEMLayer now = *document.GetLayer(layer);
            const QRectF content = now.IsImageLayer() ? IP_GetContentBounds(now.GetImage()) : QRect({}, now.GetSize());
            document.SetLayerTransform(layer, GetTransform(content.center(), canvas));
        }
        return move.ApplyMoveToolTransforms() != CLayerMove::Outcome::Failed;
    }
};

template<typename Action>
std::shared_ptr<Action> TextAction(int target, const CTextLayerSettings& settings, QSize canvas)
{
    const std::shared_ptr<Action> action = NewAction<Action>();
    action->SetTarget(target);
    action->text = settings.GetFormattedText();
    action->originalSize = canvas;
    return action;
}

} // namespace

ActionRows GetContentRows()
{
    using enum ActionStepType;
    constexpr auto Layer = ActionFamily::Layer;
    static constexpr ActionKind s_rows[] = {
        {Layer, 2, "AddLayer", TextId(25635, "Add layer"), AddLayer, 0, MakeAction<CAddLayerAction>},
        {Layer, 17, "MoveFunction", TextId(25709, "Move"), Filter, 0, MakeAction<CMoveFunctionAction>, 2},
        {Layer, 33, "AddTextLayer", TextId(41016, "Add text layer"), AddLayer, 0, MakeAction<CAddTextLayerAction>},
        {Layer, 34, "EditTextLayer", TextId(41015, "Edit text layer"), EditLayer, 0, MakeAction<CEditTextLayerAction>},
        {Layer, 35, "RasterizeLayer", TextId(41014, "Turn into pixel layer"), RasterizeLayer, 0,
            MakeAction<CRasterizeLayerAction>},
    };
    return s_rows;
}

std::shared_ptr<CEditAction> ActionOfContent(const CUndoRedoParamAddLayer& step)
{
    const int below = step.layer - 1;
    if (const auto text = step.newLayer.GetProperties().text)
        return TextAction<CAddTextLayerAction>(below, *text, step.canvasSize);
    const auto action = NewAction<CAddLayerAction>();
    action->SetTarget(below);
    action->picture = CActionPicture(step.picture);
    action->originalSize = step.canvasSize;
    if (!step.corner)
        return action;
    CActionSeries::Actions all{action};
    if (!step.corner->isNull()) {
        const auto move = NewAction<CMoveFunctionAction>();
        move->SetTarget(step.layer);
        move->SetTransform(QTransform::fromTranslate(step.corner->x(), step.corner->y()),
            QRectF(IP_GetContentBounds(step.picture)).center());
        move->originalSize = step.canvasSize;
        all.push_back(move);
    }
    all.push_back(NewAction<CSelectionAction>());
    return CActionSeries::Of(std::move(all));
}

void TeachContentActions(CUndoRedoFactory& table)
{
    table.Register<CUndoRedoParamEditTextLayer>(
        [](const auto& step) { return TextAction<CEditTextLayerAction>(step.layer, *step.value, step.canvasSize); });
    table.Register<CUndoRedoParamRasterizeLayer>([](const CUndoRedoParamRasterizeLayer& step) {
        CActionSeries::Actions each;
        for (const int index : step.indices) {
            const auto action = NewAction<CRasterizeLayerAction>();
            action->SetTarget(index);
            action->withEffects = step.withEffects;
            each.push_back(action);
        }
        return CActionSeries::Of(std::move(each));
    });
    table.Register<CUndoRedoParamMove>([](const CUndoRedoParamMove& step) {
        CActionSeries::Actions each;
        for (const CUndoRedoParamMove::Moved& moved : step.layers) {
            const auto action = NewAction<CMoveFunctionAction>();
            action->SetTarget(moved.layer);
            action->SetTransform(moved.transform, moved.centre);
            action->isLifted = moved.isLifted;
            action->background = MakeColorRef(moved.grey, moved.grey, moved.grey);
            action->originalSize = step.canvasSize;
            each.push_back(action);
        }
        return CActionSeries::Of(std::move(each));
    });
}

} // namespace orv
