// CUndoRedoManager: one history: the steps that are done, followed by those that were undone.
//
// It knows nothing of what the steps change. A session has one, and one more for each group that is open.
#pragma once

#include "Common/ZozuDez/Undo/IUndoRedoOperation.h"

#include <QObject>
#include <QStringList>

namespace orv {

class CUndoRedoCacheManager;

class CUndoRedoManager : public QObject {
    Q_OBJECT

public:
    explicit CUndoRedoManager(CUndoRedoCacheManager& cache); // outlives this
    ~CUndoRedoManager() override;

    // A step that has just been done. What could be redone is dropped.
    void AddOperation(UndoOperationPtr operation);
    void StopMerging(); // the next step is one of its own

    // A step that fails changes nothing, and a longer way ends before it. Nothing to do is no failure.
    Result<> Undo() { return Step(-1); }
    Result<> Redo() { return Step(1); }
    Result<> Step(int count);
    // So many steps are done afterwards; -1 is all. Positions that don't exist are ignored.
    Result<> GoToPosition(int position);

    void ClearRedo();
    void Reset();
    [[nodiscard]] std::vector<UndoOperationPtr> TakeUndoOperations(); // oldest first; leaves it empty

    [[nodiscard]] int GetUndoCount() const { return m_position; }
    [[nodiscard]] int GetRedoCount() const { return GetCount() - m_position; }
    [[nodiscard]] int GetCount() const { return int(m_steps.size()); }
    [[nodiscard]] const IUndoRedoOperation& GetOperation(int index) const; // in the order of time

    [[nodiscard]] QString GetUndoName() const; // empty when there is none
    [[nodiscard]] QString GetRedoName() const;
    [[nodiscard]] QStringList GetUndoNames() const; // the next one first
    [[nodiscard]] QStringList GetRedoNames() const;
    [[nodiscard]] EditActions GetAllActions() const; // of what is done, oldest first

    // Names the present state: the same again after undo and redo, never the same for another state. 0 at the start.
    [[nodiscard]] uint64_t GetStateId() const;
    [[nodiscard]] std::vector<uint64_t> GetStateIds() const; // after each step that is done
    [[nodiscard]] uint64_t GetPictureId() const;             // the same before and after a selection

Q_SIGNALS:
    void Changed(); // steps, names or the position

private:
    struct Entry {
        UndoOperationPtr operation;
        uint64_t stateId = 0;
    };

    void OfferPixels();
    void Announce();

    CUndoRedoCacheManager& m_cache;
    std::vector<Entry> m_steps;
    int m_position = 0;
};

} // namespace orv
