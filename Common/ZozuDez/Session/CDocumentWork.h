// CDocumentWork: a step that takes long. It is made on a copy of the state, on the worker, with progress; the document
// gets the whole result, or stays as it was when the work is cancelled or fails.
#pragma once

#include "Common/ZozuDez/Session/CPreviewWorker.h"
#include "Common/ZozuDez/Undo/EditState.h"
#include "Common/ZozuDez/Undo/IUndoRedoParams.h"

namespace orv {

class CEditHistory;
class CUndoRedoCacheManager;

class CDocumentWork {
public:
    using Change = std::function<bool(EditState& state, CPreviewWorker::Job& job)>;
    using Ended = std::function<void(CPreviewWorker::Outcome)>;

    CDocumentWork(CEditHistory& history, CPreviewWorker& worker, CUndoRedoCacheManager& cache)
        : m_history(history)
        , m_worker(worker)
        , m_cache(cache)
    {
    }

    // Has the tools record what they have pending, and gives the state to plan with. Nothing while the session is busy.
    [[nodiscard]] std::optional<EditState> Prepare();

    // False when it can't begin now; then `ended` isn't called.
    template<std::derived_from<IUndoRedoParams> Record>
    bool Run(Record record, Change change, Ended ended = {})
    {
        return Start(std::make_shared<const Record>(std::move(record)), std::move(change), std::move(ended));
    }

private:
    bool Start(std::shared_ptr<const IUndoRedoParams> record, Change change, Ended ended);
    void Commit(const IUndoRedoParams& record, EditState result);

    CEditHistory& m_history;
    CPreviewWorker& m_worker;
    CUndoRedoCacheManager& m_cache;
};

} // namespace orv
