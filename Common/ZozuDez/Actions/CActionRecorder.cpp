#include "Common/ZozuDez/Actions/CActionRecorder.h"

#include "Common/ZozuDez/Actions/CActionSeries.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"

namespace orv {

namespace {

EditActions Flatten(const EditActions& actions, QStringList& missing)
{
    EditActions each;
    for (const std::shared_ptr<CEditAction>& action : actions)
        if (const auto* series = dynamic_cast<const CActionSeries*>(action.get())) {
            std::ranges::copy(series->GetActions(), std::back_inserter(each));
            if (!series->GetMissing().isEmpty())
                missing << series->GetMissing();
        } else
            each.push_back(action);
    return each;
}

} // namespace

CActionRecorder::CActionRecorder(CEditMgr& session)
    : m_session(session)
{
}

CActionRecorder::~CActionRecorder()
{
    Stop();
}

void CActionRecorder::Start()
{
    CEditHistory& history = m_session.History();
    history.StopMerging();
    m_past = history.GetMainHistory().GetStateIds();
    m_made.clear();
    m_steps.clear();
    m_missing.clear();
    m_isRecording = true;
    TeachActions(history.ActionTable());
    connect(&history, &CEditHistory::Changed, this, &CActionRecorder::Update);
    Q_EMIT StepsChanged();
}

void CActionRecorder::Stop()
{
    if (!std::exchange(m_isRecording, false))
        return;
    CEditHistory& history = m_session.History();
    history.disconnect(this);
    history.ActionTable().Clear();
}

void CActionRecorder::Update()
{
    const CUndoRedoManager& history = m_session.History().GetMainHistory();
    const std::vector<uint64_t> states = history.GetStateIds();
    const auto common = std::ranges::mismatch(states, m_past).in1 - states.begin();

    std::map<EditActionPtr, ActionStepPtr> made;
    ActionSteps steps;
    QStringList missing;
    for (auto index = int(common); index < int(states.size()); ++index) {
        const IUndoRedoOperation& operation = history.GetOperation(index);
        const EditActions actions = Flatten(operation.GetActions(), missing);
        if (actions.empty())
            missing << operation.GetName();
        for (const EditActionPtr action : actions) {
            const auto old = m_made.find(action);
            const ActionStepPtr step = old == m_made.end() ? CreateStepFromAction(action) : old->second;
            made.emplace(action, step);
            AddRecordedStep(steps, step);
        }
    }
    m_made = std::move(made);
    if (steps == m_steps && missing == m_missing)
        return;
    m_steps = std::move(steps);
    m_missing = std::move(missing);
    Q_EMIT StepsChanged();
}

} // namespace orv
