// CUndoStep: a step in the making. Whatever happens to document and selection while it is open becomes one step of
// the history, or is taken back when it ends without a Commit.
//
// It shares the document's buffers, so the first patch to one copies it: painting uses CRecordedStroke.
#pragma once

#include "Common/ZozuDez/Undo/EditState.h"

namespace orv {

class CEditHistory;
class IUndoRedoParams;

class CUndoStep {
public:
    explicit CUndoStep(CEditHistory& history);
    ~CUndoStep() { Cancel(); }
    CUndoStep(const CUndoStep&) = delete;
    CUndoStep& operator=(const CUndoStep&) = delete;

    // False from the start while the session is busy or another step is open: then nothing may be changed.
    [[nodiscard]] bool IsOpen() const { return m_token && *m_token; }
    [[nodiscard]] const EditState& GetStateBefore() const { return m_before; }

    void Commit(const IUndoRedoParams& record, const QTransform& geometry = {});
    void Cancel();

private:
    CEditHistory& m_history;
    std::shared_ptr<const bool> m_token;
    EditState m_before;
};

} // namespace orv
