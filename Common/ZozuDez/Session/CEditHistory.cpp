#include "Common/ZozuDez/Session/CEditHistory.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Session/CUndoStep.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"
#include "Common/ZozuDez/Undo/CUndoRedoCacheManager.h"
#include "Common/ZozuDez/Undo/CUndoRedoOpContainer.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

#include <QLoggingCategory>

#include <future>

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logHistory, "orv.edit")

} // namespace

CEditHistory::CEditHistory(IUndoRedoStateCB& picture, CUndoRedoCacheManager& cache, CPreviewWorker& worker,
    IEditMessages& messages, HistoryGuards guards)
    : m_picture(picture)
    , m_cache(cache)
    , m_worker(worker)
    , m_messages(messages)
    , m_guards(std::move(guards))
{
    BeginGroup();
}

CEditHistory::~CEditHistory() = default;

bool CEditHistory::PrepareStep()
{
    if (m_worker.IsBusy())
        return false;
    m_guards.commitTools();
    return m_openStep.expired() && !m_worker.IsBusy();
}

std::shared_ptr<const bool> CEditHistory::OpenStep()
{
    const auto token = PrepareStep() ? std::make_shared<bool>(true) : nullptr;
    if (token)
        m_openStep = token;
    return token;
}

bool CEditHistory::Record(const IUndoRedoParams& record, const std::function<bool()>& change)
{
    CUndoStep step(*this);
    if (!step.IsOpen())
        return false;
    if (change()) {
        step.Commit(record);
        return true;
    }
    step.Cancel();
    m_messages.ShowError(Str(138000, "“%1” can't be done, and the picture is as it").arg(record.name));
    return false;
}

void CEditHistory::AddOperation(const IUndoRedoParams& record, UndoOperationPtr operation)
{
    operation->Describe(record, m_factory.CreateAction(record));
    const QTransform geometry = operation->GetGeometry();
    Current().AddOperation(std::move(operation));
    if (!geometry.isIdentity())
        Q_EMIT GeometryChanged(geometry);
    Q_EMIT StepRecorded(record);
}

void CEditHistory::BeginGroup()
{
    if (!m_levels.empty())
        m_guards.commitTools();
    m_levels.push_back(std::make_unique<CUndoRedoManager>(m_cache));
    connect(m_levels.back().get(), &CUndoRedoManager::Changed, this, &CEditHistory::Changed);
    Q_EMIT Changed();
}

void CEditHistory::EndGroup(const IUndoRedoParams& record)
{
    if (GetGroupDepth() == 0)
        return;
    m_guards.commitTools();
    Current().disconnect(this);
    std::vector<UndoOperationPtr> steps = Current().TakeUndoOperations();
    m_levels.pop_back();
    std::erase_if(steps, [](const UndoOperationPtr& step) { return step->EndsWithGroup(); });
    if (steps.empty()) {
        Q_EMIT Changed();
        return;
    }
    auto group = std::make_unique<CUndoRedoOpContainer>(std::move(steps));
    group->Describe(record, m_factory.CreateAction(record));
    Current().AddOperation(std::move(group));
}

void CEditHistory::CancelGroup()
{
    if (GetGroupDepth() == 0)
        return;
    m_guards.commitTools();
    // Steps that can't be taken back have to stay in the history, or those before them wouldn't fit.
    Move(-Current().GetUndoCount());
    EndGroup(CUndoRedoParamContainer(Current().GetUndoName()));
}

bool CEditHistory::MayMove() const
{
    return !m_worker.IsBusy() && !m_guards.blocksUndo();
}

bool CEditHistory::CanUndo() const
{
    if (m_stepsAfterWay)
        return GetUndoRedoManager().GetUndoCount() > 0;
    return MayMove() && (GetUndoRedoManager().GetUndoCount() > 0 || m_guards.toolsArePending());
}

bool CEditHistory::CanRedo() const
{
    return (m_stepsAfterWay || MayMove()) && GetUndoRedoManager().GetRedoCount() > 0;
}

bool CEditHistory::Undo()
{
    return (!m_worker.IsBusy() && m_guards.undoInTool()) || Step(-1);
}

bool CEditHistory::Step(int count)
{
    if (m_stepsAfterWay) {
        *m_stepsAfterWay += count;
        return true;
    }
    return MayMove() && PrepareStep() && Go(count);
}

bool CEditHistory::GoToHistoryState(int position)
{
    return MayMove() && PrepareStep() && position >= 0 && position <= Current().GetCount()
        && Go(position - Current().GetUndoCount());
}

bool CEditHistory::Go(int count)
{
    const CUndoRedoManager& history = Current();
    const int direction = count < 0 ? -1 : 1;
    count = std::clamp(count, -history.GetUndoCount(), history.GetRedoCount());
    std::vector<std::vector<std::weak_ptr<CUndoRedoCacheDIB>>> way; // what each step on it needs
    size_t toWaitFor = 0;
    for (int index = history.GetUndoCount() - (count < 0); int(way.size()) < std::abs(count); index += direction) {
        const CacheDIBs buffers = history.GetOperation(index).GetCacheDIBs();
        way.emplace_back(buffers.begin(), buffers.end());
        for (const CacheDIBPtr& buffer : buffers)
            // Of several steps, each waits until those before it have made room in memory.
            toWaitFor += std::abs(count) == 1 && buffer->IsInMemory() ? 0 : buffer->GetByteSize();
    }
    if (toWaitFor <= m_readingLimit)
        return Move(count);

    // The worker reads, we take the step; wherever that is cancelled, the document is in a state of its history.
    const auto travel = [this, way, direction](CPreviewWorker::Job& job) -> std::function<void()> {
        size_t broughtBack = 0;
        for (int done = 0; done < int(way.size()) && job.GetProgress()(done, int(way.size())); ++done) {
            if (broughtBack > m_cache.GetBudget()) { // then there is room in memory again
                m_cache.WaitUntilSettled();
                broughtBack = 0;
            }
            for (const auto& weak : way[size_t(done)])
                if (const CacheDIBPtr buffer = weak.lock()) {
                    (void)buffer->Get(); // the step tells a failure
                    broughtBack += buffer->GetByteSize();
                }
            const auto moved = std::make_shared<std::promise<bool>>();
            std::future<bool> answer = moved->get_future();
            job.Deliver([this, moved, direction] { moved->set_value(Move(direction)); });
            while (answer.wait_for(std::chrono::milliseconds(20)) != std::future_status::ready && !job.IsStopped()) { }
            if (job.IsStopped() || !answer.get())
                break;
        }
        return [] {};
    };
    m_stepsAfterWay = 0;
    return m_worker.Run(
        count < 0 ? Str(26201, "Undoing…") : Str(26202, "Redoing…"), travel, [this](CPreviewWorker::Outcome outcome) {
            if (const int more = *std::exchange(m_stepsAfterWay, {}); more && outcome == CPreviewWorker::Outcome::Done)
                Step(more);
        });
}

bool CEditHistory::Move(int count)
{
    CUndoRedoManager& history = Current();
    const int start = history.GetUndoCount();
    const Result<> result = history.Step(count);
    const int end = history.GetUndoCount();

    QTransform geometry;
    for (int index = std::min(start, end); index < std::max(start, end); ++index)
        geometry *= history.GetOperation(index).GetGeometry();
    if (!geometry.isIdentity())
        Q_EMIT GeometryChanged(end < start ? geometry.inverted() : geometry);
    if (end != start)
        Q_EMIT Moved();
    if (!result) {
        qCWarning(logHistory) << result.error().message.c_str();
        m_messages.ShowError(count < 0
                ? Str(138001, "“%1” can't be undone, because what was kept").arg(history.GetUndoName())
                : Str(138002, "“%1” can't be redone, because what was kept").arg(history.GetRedoName()));
    }
    return result && end != start;
}

void CEditHistory::ResetUndoStack()
{
    if (const auto open = std::exchange(m_openStep, {}).lock())
        *open = false;
    m_levels.resize(1);
    m_savedPictureId = 0;
    Current().Reset();
}

bool CEditHistory::HasAnyUndo() const
{
    return GetStateId() != 0;
}

uint64_t CEditHistory::GetStateId() const
{
    for (auto level = m_levels.rbegin(); level != m_levels.rend(); ++level)
        if (const uint64_t id = (*level)->GetStateId())
            return id;
    return 0;
}

uint64_t CEditHistory::GetPictureId() const
{
    for (auto level = m_levels.rbegin(); level != m_levels.rend(); ++level)
        if (const uint64_t id = (*level)->GetPictureId())
            return id;
    return 0;
}

void CEditHistory::MarkSaved(uint64_t pictureId)
{
    m_savedPictureId = pictureId;
    if (pictureId == GetPictureId())
        StopMerging(); // so that undo can come back to what the file holds
    Q_EMIT Changed();
}

EditActions CEditHistory::GetAllActions() const
{
    EditActions all;
    for (const auto& level : m_levels)
        std::ranges::move(level->GetAllActions(), std::back_inserter(all));
    return all;
}

} // namespace orv
