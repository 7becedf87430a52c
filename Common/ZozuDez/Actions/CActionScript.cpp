#include "Common/ZozuDez/Actions/CActionScript.h"

#include "Common/Utils/RegKey.h"
#include "Common/ZozuDez/Actions/CScriptLayerHistory.h"

#include <QLoggingCategory>

namespace orv {

using namespace Qt::StringLiterals;
using enum ActionStepType;

namespace {

Q_LOGGING_CATEGORY(logActions, "orv.actions")

bool IsSelection(const ActionStepPtr& step)
{
    return step->GetType() == Selection;
}

bool IsEdit(const CActionScriptStep& step)
{
    return step.GetType() == Filter || step.GetType() == LayerProperty;
}

bool ChangesStack(const CActionScriptStep& step)
{
    switch (step.GetType()) {
    case AddLayer:
    case RemoveLayer:
    case EditLayer:
    case MoveLayer:
    case FlattenImage:
        return true;
    default:
        return false;
    }
}

// Of the steps before the first layer that is added.
struct Beginning {
    explicit Beginning(const ActionSteps& steps)
    {
        for (const ActionStepPtr& step : steps) {
            const ActionLayers& layers = step->GetLayers();
            if (layers.adds != ActionLayers::None)
                break;
            changesStack |= ChangesStack(*step);
            hasEdits |= IsEdit(*step) || step->GetType() == FrequencySplit;
            if (layers.removes || step->GetType() == EditLayer || step->GetType() == MoveLayer)
                continue;
            editsPixels |= layers.worksOnImage;
            editsMask |= layers.worksOnMask;
        }
    }
    bool changesStack = false, hasEdits = false, editsPixels = false, editsMask = false;
};

bool IsTraced()
{
    return RegKey(RegRoot::User, uR"(Software\Orv Systems\Actions\V10)"_s).GetDWORD(u"ActionsDebug"_s, 0) == 1;
}

ScriptAnalysis Analyze(const QString& name, const ActionSteps& steps)
{
    ScriptAnalysis result;
    result.endsWithSelection = !steps.empty() && IsSelection(steps.back());
    result.isSelectionOnly = !steps.empty() && std::ranges::all_of(steps, IsSelection);
    if (steps.empty() || result.isSelectionOnly)
        return result;

    CScriptLayerHistory history;
    bool usesOtherLayers = false, changesStack = false, hasEdits = false, takesAll = false;
    for (const ActionStepPtr& step : steps) {
        const ActionLayers& layers = step->GetLayers();
        usesOtherLayers |= layers.takesAll || layers.AreSeveral() || layers.GetFirst() != 0;
        takesAll |= layers.takesAll || layers.blends;
        changesStack |= ChangesStack(*step) || step->GetType() == RasterizeLayer || layers.adds != ActionLayers::None;
        hasEdits |= IsEdit(*step);
        result.hasCommitStep |= step->GetType() == CommitChanges;
        history.Play(*step);
    }
    static const bool s_isTraced = IsTraced();
    if (s_isTraced)
        qCInfo(logActions).noquote() << "Layer history for Action:" << name << '\n' << history.ToString();

    result.inputLayerKinds = history.GetInputLayerKinds();
    result.isLayerFree = !usesOtherLayers && !changesStack;
    result.isLayerFreeWithEdits = result.isLayerFree && hasEdits;
    // The layers that it adds itself are there wherever it plays.
    result.hasLayerBoundStep = !history.IsSingleLayer()
        && std::ranges::any_of(steps, [](const ActionStepPtr& step) { return !step->IsLayerIndependent(); });
    const bool isSingleLayer = history.IsSingleLayer() && !takesAll;
    if (!isSingleLayer && !result.isLayerFree)
        return result;
    const Beginning beginning(steps);
    result.hasPixelEditsOnly = beginning.editsPixels && !beginning.editsMask;
    result.hasMaskEditsOnly = beginning.editsMask && !beginning.editsPixels;
    if (isSingleLayer) {
        result.isSingleLayerStable = !beginning.changesStack;
        result.isSingleLayerWithEdits = beginning.hasEdits;
        result.isSingleLayerPixelEditsOnly = result.hasPixelEditsOnly;
        result.isSingleLayerMaskEditsOnly = result.hasMaskEditsOnly;
    }
    return result;
}

} // namespace

ScriptAnalysis::Kind ScriptAnalysis::GetKind() const
{
    if (isSelectionOnly)
        return Kind::Selection;
    if (isLayerFreeWithEdits)
        return hasPixelEditsOnly ? Kind::Pixels : hasMaskEditsOnly ? Kind::Mask : Kind::PixelsAndMask;
    if (!isSingleLayerStable)
        return Kind::Layers;
    return !isSingleLayerWithEdits    ? Kind::Additions
        : isSingleLayerPixelEditsOnly ? Kind::PixelsAndAdditions
        : isSingleLayerMaskEditsOnly  ? Kind::MaskAndAdditions
                                      : Kind::AllAndAdditions;
}

CActionScript::CActionScript(QString name, QString guid, ActionSteps steps)
    : m_name(std::move(name))
    , m_guid(std::move(guid))
    , m_steps(std::move(steps))
    , m_analysis(Analyze(m_name, m_steps))
{
}

std::vector<ScriptObstacle> CActionScript::FindObstacles(const std::vector<int>& layerKinds) const
{
    std::vector<ScriptObstacle> obstacles;
    const auto count = int(layerKinds.size());
    int required = m_analysis.GetRequiredLayerCount();
    for (const ActionStepPtr& step : m_steps)
        required = std::max(required, step->GetLayers().atLeast);
    if (count < required)
        obstacles.push_back({ScriptObstacle::TooFewLayers, -1, required, count});
    for (int i = 0; i < std::min(count, int(m_analysis.inputLayerKinds.size())); ++i) {
        const int kind = m_analysis.inputLayerKinds[size_t(i)], actual = layerKinds[size_t(i)];
        if (kind != ScriptAnalysis::AnyKind && kind != actual)
            obstacles.push_back({ScriptObstacle::WrongLayerKind, i, kind, actual});
    }
    return obstacles;
}

ActionSteps CActionScript::GetRunSteps(const RunOptions& options) const
{
    const auto own = [](ActionStepType type) { return std::make_shared<const CActionScriptStep>(type); };
    ActionSteps steps;
    bool isUntouched = true, isUnsaved = false, hasOtherLayers = false, hasNewPixels = false;
    for (const ActionStepPtr& step : m_steps) {
        const ActionStepType type = step->GetType();
        const bool adds = step->GetLayers().adds != ActionLayers::None;
        if (type == Filter && isUntouched && options.flattensBeforeFirstEdit)
            steps.push_back(own(FlattenImage));
        if (type == CommitChanges)
            isUntouched = isUnsaved = false;
        else if (type != Selection) {
            isUntouched = false;
            isUnsaved = true;
            hasOtherLayers |= adds || (type != Filter && type != FlattenImage);
            hasNewPixels |= type == AddLayer && step->GetLayers().adds == ActionLayers::Image;
        }
        steps.push_back(step);
    }
    if ((options.flattens || options.commits) && hasNewPixels)
        steps.push_back(own(CropLargeImages));
    if (options.flattens || (options.flattensIfLayersChanged && hasOtherLayers))
        steps.push_back(own(FlattenImage));
    if (options.commits && isUnsaved)
        steps.push_back(own(CommitChanges));
    return steps;
}

} // namespace orv
