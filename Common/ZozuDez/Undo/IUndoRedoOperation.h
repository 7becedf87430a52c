// IUndoRedoOperation: one step of a history, which can be taken back and done again.
//
// An operation needs no other: it holds what the document lacks, and Execute exchanges the two. So a history starts
// without a copy of anything, and no pixels are kept twice. CUndoRedoOpDocument serves nearly every step.
#pragma once

#include "Common/ZozuDez/Undo/CUndoRedoCacheDIB.h"
#include "Common/ZozuDez/Undo/IUndoRedoParams.h"

#include <QTransform>

#include <typeindex>

namespace orv {

class CEditAction;

enum class UndoDirection { Undo, Redo };

using EditActions = std::vector<std::shared_ptr<CEditAction>>;

class IUndoRedoOperation {
public:
    virtual ~IUndoRedoOperation() = default;

    // All or nothing. Undo and redo alternate, beginning with undo.
    virtual Result<> Execute(UndoDirection direction) = 0;

    // The pixels that it holds just now.
    [[nodiscard]] virtual CacheDIBs GetCacheDIBs() const { return {}; }
    [[nodiscard]] virtual EditActions GetActions() const;

    // Where points of the picture went by this step: the view follows, so that the picture stays in place.
    [[nodiscard]] virtual QTransform GetGeometry() const { return {}; }

    // It means something only while its group is open, like the strokes on a filter's brush mask.
    [[nodiscard]] virtual bool EndsWithGroup() const { return false; }

    // Takes name, layer and the readiness to merge from the record.
    void Describe(const IUndoRedoParams& record, std::shared_ptr<CEditAction> action);
    [[nodiscard]] const QString& GetName() const { return m_name; }
    [[nodiscard]] int GetLayerIndex() const { return m_layer; }
    [[nodiscard]] virtual bool KeepsPicture() const { return m_keepsPicture; }

    // True: this one now covers both steps, with the name and action of the later one.
    bool MergeWith(IUndoRedoOperation& next);
    void StopMerging() { m_mergeKey.reset(); }

protected:
    // Asked only when the records agree.
    virtual bool Absorb(IUndoRedoOperation& /*next*/) { return false; }

private:
    QString m_name;
    int m_layer = -1;
    bool m_keepsPicture = false;
    std::optional<std::pair<std::type_index, int>> m_mergeKey;
    std::shared_ptr<CEditAction> m_action;
};

using UndoOperationPtr = std::unique_ptr<IUndoRedoOperation>;

} // namespace orv
