// CUndoRedoOpContainer: several steps that are undone as one.
#pragma once

#include "Common/ZozuDez/Undo/IUndoRedoOperation.h"

namespace orv {

class CUndoRedoOpContainer : public IUndoRedoOperation {
public:
    explicit CUndoRedoOpContainer(std::vector<UndoOperationPtr> oldestFirst)
        : m_children(std::move(oldestFirst))
    {
    }

    Result<> Execute(UndoDirection direction) override;
    [[nodiscard]] CacheDIBs GetCacheDIBs() const override;
    [[nodiscard]] EditActions GetActions() const override; // its own, then the children's
    [[nodiscard]] QTransform GetGeometry() const override;
    [[nodiscard]] bool KeepsPicture() const override;

private:
    std::vector<UndoOperationPtr> m_children;
};

} // namespace orv
