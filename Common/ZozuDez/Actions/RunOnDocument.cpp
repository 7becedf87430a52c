#include "Common/ZozuDez/Actions/RunOnDocument.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Actions/CMirellActionStepState.h"

namespace orv {

using Kind = ScriptAnalysis::Kind;

ScriptRun ScriptRun::For(const CActionScript& script, bool isOpenInEdit)
{
    const Kind kind = script.GetAnalysis().GetKind();
    ScriptRun how;
    how.isRelative = kind >= Kind::Additions && kind <= Kind::AllAndAdditions;
    // In Edit, what adds nothing changes the selected layer.
    how.needsOneLayer = kind == Kind::PixelsAndAdditions || kind == Kind::AllAndAdditions
        || (!isOpenInEdit && (kind == Kind::Pixels || kind == Kind::PixelsAndMask));
    if (isOpenInEdit && kind == Kind::Pixels)
        how.targeting = LayerTargeting::Selected;
    else if (isOpenInEdit && (kind == Kind::Mask || kind == Kind::PixelsAndMask))
        how.targeting = LayerTargeting::SelectedLayer;
    return how;
}

RunResult RunOnDocument(const CActionScript& script, EditState& state, const ScriptRun& how)
{
    CActionScript::RunOptions options = how.options;
    options.flattensBeforeFirstEdit |= how.needsOneLayer && state.document.layers.size() > 1;
    const ActionSteps steps = script.GetRunSteps(options);
    const auto count = int(steps.size());
    CMirellActionStepState run(std::move(state), how);
    for (int index = 0; index < count; ++index) {
        const CActionScriptStep& step = *steps[size_t(index)];
        if (how.stepBegins && !how.stepBegins(index, count, step.GetName()))
            return {RunResult::Stopped, {}};
        run.BeginStep(step, index, count);
        bool isDone = false;
        try {
            isDone = !run.IsStopped() && step.Execute(run);
        } catch (const std::bad_alloc&) {
            run.Fail(Str(156001, "There isn't enough memory."));
        }
        if (run.IsStopped())
            return {RunResult::Stopped, {}};
        if (!isDone) {
            const QString reason = run.GetFailure();
            const QString what = Str(156002, "“%1” can't be done.").arg(step.GetName());
            return {RunResult::Failed, reason.isEmpty() ? what : what + u' ' + reason};
        }
    }
    state = run.TakeResult();
    return {};
}

} // namespace orv
