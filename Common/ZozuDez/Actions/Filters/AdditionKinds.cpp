// The filters that bring something of their own: a frame, a watermark, a text, room around the picture; and crop.
#include "Common/PImage/Filters/Frames/CBorder.h"
#include "Common/PImage/Filters/Geometry/CCrop.h"
#include "Common/PImage/Filters/Geometry/CExpandImage.h"
#include "Common/PImage/Filters/Overlays/TextRenderer.h"
#include "Common/PImage/Filters/Overlays/WatermarkRenderer.h"
#include "Common/PImage/Filters/Params/AnchorPositioningParams.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CActionPicture.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/RecordedPages.h"
#include "Common/ZozuDez/Actions/Filters/StoredValues.h"
#include "Common/ZozuDez/Filters/FilterDescription.h"
#include "Common/ZozuDez/Filters/Pages/CropPlacement.h"
#include "Common/ZozuDez/Filters/Pages/PageWork.h"
#include "Common/ZozuDez/Tools/View/PositioningPacket.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;

// Crop

class CCropAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

    void SetPage(const FilterValues& values, QSize picture) { m_params = GetCropParams(values, picture); }

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& state) const override
    {
        const QRect crop = FitCropToImage(m_params, state.Document().GetCanvasSize(), state.GetScale());
        FilterRun run;
        run.geometry = [crop, scale = state.GetScale()](
                           QSize) { return QTransform::fromTranslate(-crop.x() / scale, -crop.y() / scale); };
        run.render = [crop](const CDIBPtr& source, const FilterRenderInfo& info) {
            CCropParams params;
            params.m_progress = info.progress;
            params.m_cropRect = crop;
            return CCrop().Apply(source, params);
        };
        return run;
    }
    [[nodiscard]] Version GetVersionToSave() const override { return {2}; }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        CCropParams params = m_params;
        if (!params.m_anchor)
            params.m_anchor.emplace();
        SaveFields(params.Fields(), to.element);
        return CFilterAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        FieldList fields = m_params.Fields();
        if (from.version.major < 2)
            fields.erase(fields.begin() + 2, fields.end());
        return LoadFields(from.element, fields) && (from.version.major < 2 || m_params.m_anchor)
            && CFilterAction::LoadValues(from);
    }

    CCropParams m_params;
};

// Border

class CBorderAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

    void SetPage(const FilterDescription& page, const FilterValues& values)
    {
        page.SetFields(values, m_params);
        for (const char* key : {"TopMargin", "BottomMargin", "LeftMargin", "RightMargin"})
            if (values["SameMargins"] != 0)
                m_params.SetNumber(key, values["Size"]);
        m_texture = CActionPicture::FromFile(GetBorderTexturePath(values.Text("Texture")));
        m_edge = CActionPicture::FromFile(GetBorderEdgePath(values.Text("Edge")));
        m_params.m_useTexture = !m_texture.IsEmpty();
        m_params.m_useEdgeShape = !m_edge.IsEmpty();
    }

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& state) const override
    {
        CBorderParams params = m_params;
        params.m_pTextureDIB = m_texture.GetPixels();
        params.m_pEdgeDIB = m_edge.GetPixels();
        if ((!m_texture.IsEmpty() && !params.m_pTextureDIB) || (!m_edge.IsEmpty() && !params.m_pEdgeDIB)) {
            (void)state.Fail(Str(156004, "The picture of this step is missing or damaged."));
            return {};
        }
        FilterRun run;
        run.geometry = [params](QSize size) {
            const QMargins margins = CBorder::GetMargins(size, params);
            return QTransform::fromTranslate(margins.left(), margins.top());
        };
        run.render = [params](const CDIBPtr& source, const FilterRenderInfo& info) {
            return ApplyBorder(params, source, info);
        };
        return run;
    }
    [[nodiscard]] FieldList Fields(Version /*version*/) override { return m_params.Fields(); }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        return (m_texture.IsEmpty() || m_texture.Save(to.files, to.index, u"TextureDIB"_s))
            && (m_edge.IsEmpty() || m_edge.Save(to.files, to.index, u"EdgeDIB"_s)) && CFilterAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        (void)m_texture.Load(from.files, from.index, u"TextureDIB"_s);
        (void)m_edge.Load(from.files, from.index, u"EdgeDIB"_s);
        return CFilterAction::LoadValues(from);
    }

    CBorderParams m_params;
    CActionPicture m_texture, m_edge;
};

// Watermark and text

template<typename Params>
class COverlayAction : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

    void SetPage(const FilterDescription& page, const FilterValues& values, QSize picture)
    {
        if (const auto made = page.MakeParams(values, picture))
            m_params = static_cast<const Params&>(*made);
        m_params.m_progress = {};
        m_params.m_opacity = values.Int("Opacity"); // a new layer has these two itself
        m_params.m_blendMode = values.Int("BlendMode");
        m_isOnNewLayer = values["AddAsNewLayer"] != 0;
    }
    [[nodiscard]] bool IsLayerIndependent() const override { return m_isOnNewLayer || GetLayers().GetFirst() == 0; }

protected:
    [[nodiscard]] FilterTraits GetTraits() const override { return {.ignoresSelection = true}; }
    [[nodiscard]] std::optional<NewLayerResult> GetNewLayer() const override
    {
        return m_isOnNewLayer ? std::optional(NewLayerResult{BlendMode(m_params.m_blendMode), m_params.m_opacity})
                              : std::nullopt;
    }
    [[nodiscard]] Params GetParams() const
    {
        Params params = m_params;
        if (m_isOnNewLayer) {
            params.m_opacity = 100;
            params.m_blendMode = 0;
        }
        return params;
    }
    template<typename Renderer>
    [[nodiscard]] FilterRun RunOf(const Params& own) const
    {
        FilterRun run;
        run.render = [own](const CDIBPtr& source, const FilterRenderInfo& info) {
            Params params = own;
            params.m_progress = info.progress;
            return Renderer().Apply(source, params);
        };
        return run;
    }

    Params m_params;
    bool m_isOnNewLayer = false;
};

AnchorPositioningParams GetWatermarkAnchor(int anchor, const CWatermarkParams& params)
{
    AnchorPositioningParams place;
    place.m_active = true;
    place.m_anchorPoint = AnchorPositioningParams::Point(anchor);
    const auto along = [&](int third) { // of the picture
        using enum CRectPositioningParam::Reference;
        return CRectPositioningParam{.fromFarEdge = third == 2,
            .reference = anchor < 0 ? Centre
                : third == 2        ? FarSide
                                    : NearSide,
            .inPercent = anchor < 0};
    };
    SetAxis(place, Qt::Horizontal, along(anchor % 3));
    SetAxis(place, Qt::Vertical, along(anchor / 3));
    return BuildPositioningPacket(place, params.m_imageRect, params.m_originalRect.size());
}

// As on the page: its size and its margins follow the picture's shorter side.
QRect FitWatermarkToImage(const AnchorPositioningParams& place, QSize picture)
{
    const int anchor = int(place.m_anchorPoint);
    const double scale = double(std::min(picture.width(), picture.height()))
        / std::max(std::min(place.m_originalImageWidth, place.m_originalImageHeight), 1);
    const QSize size = (QSizeF(place.m_rect.size()) * scale).expandedTo({1, 1}).boundedTo({1e6, 1e6}).toSize();
    const auto start = [&](Qt::Orientation axis, int third, int room, int length, int pixels, double share) {
        if (third == 1)
            return (room - length) / 2;
        const CRectPositioningParam from = GetAxis(place, axis);
        const double distance = anchor < 0 ? share * room : pixels * scale,
                     at = (from.fromFarEdge ? room - distance : distance) - length * from.reference / 2;
        return at + length < 0 ? 0 : at > room ? room - length : qRound(at); // never out of sight
    };
    return {{start(Qt::Horizontal, anchor % 3, picture.width(), size.width(), place.m_pixelsH, place.m_percentH),
                start(Qt::Vertical, anchor / 3, picture.height(), size.height(), place.m_pixelsV, place.m_percentV)},
        size};
}

class CWatermarkAction final : public COverlayAction<CWatermarkParams> {
public:
    using COverlayAction::COverlayAction;

    void SetPage(const FilterDescription& page, const FilterValues& values, QSize picture)
    {
        COverlayAction::SetPage(page, values, picture);
        m_params.m_anchor = GetWatermarkAnchor(values.Int("Anchor"), m_params);
        m_picture = CActionPicture(std::exchange(m_params.m_pImage, {}));
    }

private:
    [[nodiscard]] FieldList OwnFields()
    {
        FieldList fields = m_params.Fields();
        const FieldList own{{"NewLayer", m_isOnNewLayer}, {"Embedded", m_isEmbedded}};
        fields.insert(fields.end() - 1, own.begin(), own.end()); // before the anchor
        return fields;
    }
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& state) const override
    {
        CWatermarkParams params = GetParams();
        params.m_pImage = m_picture.GetPixels();
        if (!params.m_pImage) {
            (void)state.Fail(Str(156004, "The picture of this step is missing or damaged."));
            return {};
        }
        if (const auto& place = params.m_anchor; place && place->m_active) {
            const QSize picture = state.Document().GetCanvasSize();
            params.m_originalRect = {{}, picture};
            params.m_imageRect = FitWatermarkToImage(*place, picture);
        }
        return RunOf<WatermarkRenderer>(params);
    }
    [[nodiscard]] Version GetVersionToSave() const override
    {
        return m_params.m_anchor && m_params.m_anchor->m_active ? Version{2, 1}
            : m_params.m_blendMode < 16                         ? Version{1}
                                                                : Version{2};
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        CWatermarkAction copy(GetKind());
        copy.m_params = m_params;
        copy.m_isOnNewLayer = m_isOnNewLayer;
        copy.m_isEmbedded = m_isEmbedded;
        if (!copy.m_params.m_anchor)
            copy.m_params.m_anchor.emplace();
        SaveFields(copy.OwnFields(), to.element);
        return m_picture.Save(to.files, to.index, u"WatermarkImage"_s) && CFilterAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        FieldList fields = OwnFields();
        if (from.version.minor == 0)
            fields.pop_back();
        return HasKnownBlendMode(from.element) && LoadFields(from.element, fields)
            && m_picture.Load(from.files, from.index, u"WatermarkImage"_s) && CFilterAction::LoadValues(from);
    }

    bool m_isEmbedded = true; // its alpha belongs to it
    CActionPicture m_picture;
};

class CTextAction final : public COverlayAction<CTextParams> {
public:
    using COverlayAction::COverlayAction;

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& state) const override
    {
        CTextParams params = GetParams();
        if (state.KnowsMetadata())
            params.m_auxText = state.FormatMetadata(params.m_text);
        return RunOf<TextRenderer>(params);
    }
    [[nodiscard]] Version GetVersionToSave() const override { return {m_params.m_blendMode < 16 ? 1U : 2U}; }
    [[nodiscard]] FieldList Fields(Version /*version*/) override
    {
        return m_params.Fields() + FieldList{{"NewLayer", m_isOnNewLayer}};
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        return HasKnownBlendMode(from.element) && CFilterAction::LoadValues(from);
    }
};

// Room around the picture

class CResizeCanvasAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;
    void SetParams(const CResizeCanvasParams& params) { m_params = params; }

    [[nodiscard]] bool Execute(State& state) const override
    {
        CResizeCanvasParams params = m_params;
        const auto scaled = [&](int length) { return int(std::lround(length * state.GetScale())); };
        params.m_filteredImageSize
            = QSize(scaled(params.m_filteredImageSize.width()), scaled(params.m_filteredImageSize.height()))
                  .expandedTo({1, 1});
        params.m_leftMargin = scaled(params.m_leftMargin);
        params.m_bottomMargin = scaled(params.m_bottomMargin);
        (void)state.Geometry().ResizeCanvasAllLayers(params); // false when it fits already
        return state.GetFailure().isEmpty();
    }

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& /*state*/) const override { return {}; }
    [[nodiscard]] FieldList Fields(Version /*version*/) override { return m_params.Fields(); }

    CResizeCanvasParams m_params;
};

} // namespace

std::shared_ptr<CFilterAction> ActionOfAddition(
    const FilterDescription& page, const FilterValues& values, QSize picture)
{
    const std::string_view name = page.info.name;
    if (name == "Crop") {
        const auto action = NewAction<CCropAction>();
        action->SetPage(values, picture);
        return action;
    }
    if (name == "Border") {
        const auto action = NewAction<CBorderAction>();
        action->SetPage(page, values);
        return action;
    }
    if (name == "Watermark") {
        const auto action = NewAction<CWatermarkAction>();
        action->SetPage(page, values, picture);
        return action;
    }
    if (name == "BubbleText") {
        const auto action = NewAction<CTextAction>();
        action->SetPage(page, values, picture);
        return action;
    }
    return nullptr;
}

ActionRows GetAdditionRows()
{
    using enum ActionFamily;
    using enum ActionKind::Trait;
    constexpr auto Step = ActionStepType::Filter;
    static constexpr ActionKind s_rows[] = {
        {Filter, 98, "Crop", TextId(25656, "Crop"), Step, AllLayers, MakeAction<CCropAction>, 2},
        {Filter, 101, "Watermark", TextId(25669, "Watermark"), Step, IgnoresSelection, MakeAction<CWatermarkAction>, 2},
        {Filter, 102, "Text", TextId(25670, "Text"), Step, IgnoresSelection, MakeAction<CTextAction>, 2},
        {Filter, 103, "Border", TextId(25671, "Border"), Step, AllLayers, MakeAction<CBorderAction>},
        {Filter, 120, "ExpandCanvas", TextId(32565, "Resize canvas"), Step, AllLayers, MakeAction<CResizeCanvasAction>},
    };
    return s_rows;
}

void TeachAdditionActions(CUndoRedoFactory& table)
{
    table.Register<CUndoRedoParamResizeCanvas>([](const CUndoRedoParamResizeCanvas& step) {
        const auto action = NewAction<CResizeCanvasAction>();
        action->SetParams(static_cast<const CResizeCanvasParams&>(*step.params));
        return action;
    });
}

} // namespace orv
