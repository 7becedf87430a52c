// CEditHistory: the undo levels of a session, and the one way by which its document is changed.
//
//     history.Record(CUndoRedoParamLayerOpacity(name, index, 50), [&] {
//         document.SetLayerOpacity(index, 50);
//         return true;
//     });
//
// Whatever the function did is one step; when it fails, all of it is taken back. CUndoStep is the same for a change
// that lasts through a gesture, CRecordedStroke for painting, CDocumentWork for what takes long.
#pragma once

#include "Common/ZozuDez/Session/IFilterCB.h"
#include "Common/ZozuDez/Undo/CUndoRedoFactory.h"
#include "Common/ZozuDez/Undo/CUndoRedoManager.h"
#include "Common/ZozuDez/Undo/EditState.h"

namespace orv {

class CPreviewWorker;
class IEditMessages;

// What the history has to ask of those who work on the document besides it.
struct HistoryGuards {
    std::function<bool()> blocksUndo = [] { return false; }; // a filter or a tool holds the document
    std::function<bool()> undoInTool = [] { return false; }; // true: a tool took back something of its own
    std::function<bool()> toolsArePending = [] { return false; };
    std::function<void()> commitTools = [] {};
};

class CEditHistory final
    : public QObject
    , public IFilterUndo {
    Q_OBJECT

public:
    CEditHistory(IUndoRedoStateCB& picture, CUndoRedoCacheManager& cache, CPreviewWorker& worker,
        IEditMessages& messages, HistoryGuards guards = {});
    ~CEditHistory() override;

    // False when the session is busy, and when `change` fails, which is told to the person as a lack of memory.
    // The record is read afterwards, so `change` may fill it.
    bool Record(const IUndoRedoParams& record, const std::function<bool()>& change);
    // Has the tools record what they have pending. False when no step can be made now.
    bool PrepareStep();
    // As long as the answer is held, no other step can be made or undone. Null when none can be made now.
    // It turns false when the picture goes meanwhile: nothing of the old one may then be put back.
    [[nodiscard]] std::shared_ptr<const bool> OpenStep();
    // For steps that take themselves back in a way of their own.
    void AddOperation(const IUndoRedoParams& record, UndoOperationPtr operation);
    void StopMerging() { Current().StopMerging(); } // at the end of a drag, if the next shall be a step of its own

    // A group has a history of its own while it is open, and is then one step or none.
    void BeginGroup();
    void EndGroup(const IUndoRedoParams& record); // one without steps leaves nothing
    void CancelGroup();                           // takes its steps back
    [[nodiscard]] int GetGroupDepth() const { return int(m_levels.size()) - 1; }

    // Within the innermost group. A step that can't be read is told to the person and stays where it is.
    // A way that needs more than so many bytes from the disk goes on on the worker, with progress.
    void SetReadingLimit(size_t bytes) { m_readingLimit = bytes; }
    [[nodiscard]] bool CanUndo() const override;
    [[nodiscard]] bool CanRedo() const override;
    bool Undo() override;
    bool Redo() override { return Step(1); }
    bool Step(int count);
    bool GoToHistoryState(int position); // so many steps are done afterwards
    bool Revert() { return GoToHistoryState(0); }
    void ClearRedo() { Current().ClearRedo(); }
    void ResetUndoStack(); // for another picture

    [[nodiscard]] const CUndoRedoManager& GetUndoRedoManager() const { return *m_levels.back(); }
    [[nodiscard]] const CUndoRedoManager& GetMainHistory() const { return *m_levels.front(); } // for the pane
    [[nodiscard]] bool HasAnyUndo() const;

    [[nodiscard]] uint64_t GetStateId() const;
    // Saving takes the id with the picture that it writes, and marks it when the file stands.
    [[nodiscard]] uint64_t GetPictureId() const;
    void MarkSaved(uint64_t pictureId);
    void MarkUnsaved() { MarkSaved(UINT64_MAX); } // a new picture, or one whose file is gone
    [[nodiscard]] bool IsModified() const { return GetPictureId() != m_savedPictureId; }

    // Whoever records fills the table. The actions of all that is done give the picture on the screen.
    [[nodiscard]] CUndoRedoFactory& ActionTable() { return m_factory; }
    [[nodiscard]] EditActions GetAllActions() const;

    [[nodiscard]] IUndoRedoStateCB& GetPicture() const { return m_picture; }

Q_SIGNALS:
    // Each step, also one inside a group and one that merges with the last. Connect directly: the record is lent.
    void StepRecorded(const orv::IUndoRedoParams& record);
    void Moved();                                   // by undo or redo
    void GeometryChanged(const QTransform& points); // the picture was cropped, turned or resized, or no longer is
    void Changed();                                 // anything that the questions above answer

private:
    [[nodiscard]] CUndoRedoManager& Current() { return *m_levels.back(); }
    [[nodiscard]] bool MayMove() const;
    bool Go(int count);
    bool Move(int count);

    IUndoRedoStateCB& m_picture;
    CUndoRedoCacheManager& m_cache;
    CPreviewWorker& m_worker;
    IEditMessages& m_messages;
    const HistoryGuards m_guards;
    CUndoRedoFactory m_factory;
    std::vector<std::unique_ptr<CUndoRedoManager>> m_levels; // never empty
    uint64_t m_savedPictureId = 0;
    size_t m_readingLimit = size_t(16) << 20; // a stroke, not a layer of a photograph
    std::optional<int> m_stepsAfterWay;       // asked for while a long way is being gone
    std::weak_ptr<bool> m_openStep;
};

} // namespace orv
