// Several layers brought into register, or blended into a new one on top.
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Vision/MultiImageProcessing.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CActionSeries.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;
using namespace MultiImageProcessing;

class CCombineAction final : public CEditAction {
public:
    enum Type { Align = 121, FocusBlend = 122, HDRBlend = 123 };
    using CEditAction::CEditAction;
    CCombineAction(Type type, std::vector<int> layers, AlignMethod method = AlignMethod::Homography)
        : CEditAction(*FindActionKind(ActionFamily::Filter, type))
        , m_layers(std::move(layers))
        , m_method(method)
    {
    }

    [[nodiscard]] ActionLayers GetLayers() const override
    {
        return {.indices = m_layers,
            .adds = Aligns() ? ActionLayers::None : ActionLayers::Image,
            .takesAll = m_layers.empty(),
            .blends = !Aligns(),
            .atLeast = 2};
    }

    [[nodiscard]] bool Execute(State& state) const override
    {
        if (!state.SelectTargets(GetLayers()))
            return false;
        const auto tell = [&state](const Error& error) {
            if (error.code == Refused)
                (void)state.Fail(QString::fromStdString(error.message));
        };
        LayerCombination how;
        if (Aligns())
            how.align = [&](const std::vector<CDIBPtr>& images, const Progress& progress) {
                Result<AlignResult> aligned = AlignImages(images, m_method, AlignEdges::Transparent, progress);
                if (!aligned)
                    tell(aligned.error());
                return aligned ? std::move(aligned->images) : std::vector<CDIBPtr>();
            };
        else
            how.blend = [&](const std::vector<CDIBPtr>& images, const Progress& progress) {
                const auto method = GetKind().type == HDRBlend ? BlendMethod::HDR : BlendMethod::Focus;
                const Result<CDIBPtr> blended = BlendImages(images, method, progress);
                if (!blended)
                    tell(blended.error());
                return blended.value_or(CDIBPtr());
            };
        return state.Layers().CombineLayers(how) && state.GetFailure().isEmpty();
    }

private:
    [[nodiscard]] bool Aligns() const { return GetKind().type == Align; }

    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        if (Aligns())
            to.element.AddChildText(u"Algorithm"_s, m_method == AlignMethod::Exposure ? u"Exposure"_s : u"Vertical"_s);
        for (int order = 0; const int layer : m_layers) {
            CXMLNode* target = to.element.AddChild(u"TargeLayer"_s);
            target->AddAttributeInt(u"LayerIndexOrder"_s, order++);
            target->SetVersionAttribute(1, 0);
            target->AddChildInt(u"LayerIndex"_s, layer);
            target->AddChildInt(u"LayerChannel"_s, 0);
        }
        return true;
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        QString method;
        if (Aligns()
            && (!from.element.GetChildText(u"Algorithm", method) || (method != u"Exposure" && method != u"Vertical")))
            return false;
        m_method = method == u"Exposure" ? AlignMethod::Exposure : AlignMethod::Homography;
        std::map<int, int> layers;
        for (const auto& child : from.element.GetChildren()) {
            int order = -1, layer = -1;
            uint32_t major = 0, minor = 0;
            if (child->Name() != u"TargeLayer" || !child->CheckVersion(1, major, minor))
                continue;
            if (!child->GetAttributeInt(u"LayerIndexOrder", order) || !child->GetChildInt(u"LayerIndex", layer)
                || layer < 0 || layer > ActionLayers::Highest)
                return false;
            layers[order] = layer;
        }
        m_layers.clear();
        for (const auto& [order, layer] : layers)
            m_layers.push_back(layer);
        return true;
    }

    std::vector<int> m_layers; // empty: all
    AlignMethod m_method = AlignMethod::Homography;
};

// The same filter for another layer, whatever is selected. Null for what does more than change the layer's pixels.
std::shared_ptr<CEditAction> CopyForLayer(const CEditAction& action, int layer)
{
    const ActionLayers layers = action.GetLayers();
    if (action.GetKind().stepType != ActionStepType::Filter || !layers.worksOnImage
        || layers.adds != ActionLayers::None)
        return nullptr;
    CXMLNode stored(u"Steps"_s);
    CActionFileResources files;
    int index = 0;
    const auto copy = std::dynamic_pointer_cast<CFilterAction>(action.GetKind().Create());
    if (!copy || !action.Save(stored, index, files) || !copy->Load(*stored.GetChildren().front(), index, files))
        return nullptr;
    RenderingParams rendering = copy->GetRendering();
    rendering.useSelection = false;
    copy->SetRendering(rendering);
    copy->SetTarget(layer, EditTarget::Image);
    return copy;
}

// All or nothing.
CActionSeries::Actions ActionsOfStyle(const BlendStyle& style, int layer)
{
    CActionSeries::Actions each;
    for (const EditActionPtr& action : style.actions)
        if (each.push_back(CopyForLayer(*action, layer)); !each.back())
            return {};
    return each;
}

} // namespace

ActionRows GetCombineRows()
{
    using enum ActionFamily;
    constexpr auto Make = MakeAction<CCombineAction>;
    constexpr auto AnyLayer = ActionKind::AnyLayer;
    static constexpr ActionKind s_rows[] = {
        {Filter, CCombineAction::Align, "AutoAlignLayers", TextId(32599, "Align layers"), ActionStepType::Filter,
            AnyLayer, Make},
        {Filter, CCombineAction::FocusBlend, "FocusBlendLayers", TextId(32603, "Blend layers"),
            ActionStepType::BlendLayers, AnyLayer, Make},
        {Filter, CCombineAction::HDRBlend, "HDRBlendLayers", TextId(32603, "Blend layers"), ActionStepType::BlendLayers,
            AnyLayer, Make},
    };
    return s_rows;
}

void TeachCombineActions(CUndoRedoFactory& table)
{
    table.Register<CUndoRedoParamCombineLayers>([](const CUndoRedoParamCombineLayers& step) {
        const bool isHDR = step.blending == LayerBlending::HDR;
        CActionSeries::Actions each;
        if (step.aligns)
            each.push_back(std::make_shared<CCombineAction>(
                CCombineAction::Align, step.indices, isHDR ? AlignMethod::Exposure : AlignMethod::Homography));
        if (step.blending != LayerBlending::None)
            each.push_back(std::make_shared<CCombineAction>(
                isHDR ? CCombineAction::HDRBlend : CCombineAction::FocusBlend, step.indices));
        const CActionSeries::Actions style = ActionsOfStyle(*step.style, step.blended);
        const bool isWhole = style.size() == step.style->actions.size();
        std::ranges::copy(style, std::back_inserter(each));
        if (!step.dropped.empty())
            each.push_back(ActionOfDeletedLayers(step.dropped));
        return CActionSeries::Of(std::move(each), isWhole ? QString() : step.style->name);
    });
}

} // namespace orv
