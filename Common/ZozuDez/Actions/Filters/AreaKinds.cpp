// The edits that change a marked area alone: filled from what is around it, and cleared.
#include "Common/PImage/Filters/Params/RepairParams.h"
#include "Common/PImage/Filters/Repair/CInpaintD.h"
#include "Common/Utils/CXMLParser.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/ActionRows.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"
#include "Common/ZozuDez/Actions/Filters/CFilterAction.h"
#include "Common/ZozuDez/Actions/Selection/CSelectionMaskActionSupport.h"
#include "Common/ZozuDez/Session/Commands/CEditMasks.h"

namespace orv {

using namespace Qt::StringLiterals;

namespace {

using State = CMirellActionStepState;

class CSmartFillAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;
    void SetArea(const CDIBPtr& area) { m_area = CSelectionMaskActionSupport(area); }

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& state) const override
    {
        const CDIBPtr layer = state.GetState().GetTargetPixels().GetVersion();
        const CDIBPtr area = layer ? FitMask(m_area.GetMask(), layer->GetSize(), FormatGray8) : layer;
        if (layer && layer->IsGrayscale())
            (void)state.Fail(Str(26093, "Smart erase and smart fill don't work"));
        if (area && CInpaintD::IsTooLarge(area))
            (void)state.Fail(Str(222400, "More than half of the picture is marked"));
        if (!layer || !state.GetFailure().isEmpty())
            return {};
        FilterRun run;
        run.render = [area](const CDIBPtr& source, const FilterRenderInfo& info) {
            CInpaintDParams params;
            params.SetMask(area);
            params.m_progress = info.progress;
            return area ? CInpaintD().Apply(source, params) : source;
        };
        return run;
    }
    [[nodiscard]] bool SaveValues(const Writer& to) const override
    {
        to.element.AddChildText(u"Selection"_s, m_area.GetText());
        return CFilterAction::SaveValues(to);
    }
    [[nodiscard]] bool LoadValues(const Reader& from) override
    {
        QString text;
        const bool isThere = from.element.GetChildText(u"Selection", text);
        m_area = CSelectionMaskActionSupport(text);
        return isThere && CFilterAction::LoadValues(from);
    }

    CSelectionMaskActionSupport m_area;
};

class CClearSelectedAction final : public CFilterAction {
public:
    using CFilterAction::CFilterAction;

    [[nodiscard]] bool Execute(State& state) const override
    {
        return SelectLayer(state) && (!state.GetState().selection || state.Selection().DeleteSelected());
    }

private:
    [[nodiscard]] std::optional<FilterRun> MakeRun(State& /*state*/) const override { return {}; }
};

} // namespace

ActionRows GetAreaRows()
{
    using enum ActionFamily;
    constexpr auto Step = ActionStepType::Filter;
    static constexpr ActionKind s_rows[] = {
        {Filter, 116, "SmartFill", TextId(29624, "Smart fill"), Step, 0, MakeAction<CSmartFillAction>},
        {Filter, 130, "ClearSelected", TextId(26322, "Clear selection"), Step, 0, MakeAction<CClearSelectedAction>},
    };
    return s_rows;
}

void TeachAreaActions(CUndoRedoFactory& table)
{
    table.Register<CUndoRedoParamDeleteSelected>([](const CUndoRedoParamDeleteSelected& step) {
        const auto action = NewAction<CClearSelectedAction>();
        action->SetTarget(step.layer, step.target);
        return action;
    });
    table.Register<CUndoRedoParamChangeDIB>([](const CUndoRedoParamChangeDIB& step) -> std::shared_ptr<CEditAction> {
        if (!step.fillArea)
            return ActionOfDrawing(step);
        const auto action = NewAction<CSmartFillAction>();
        action->SetTarget(step.layer, step.target);
        action->SetArea(step.fillArea);
        return action;
    });
}

} // namespace orv
