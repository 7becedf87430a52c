// IUndoRedoStateCB: what the steps of a history act on. It outlives them.
#pragma once

#include <memory>

namespace orv {

class CEMMultiLayerManager;
class CSelection;

// Never changed once others see it. Null when nothing is selected.
using SelectionPtr = std::shared_ptr<const CSelection>;

class IUndoRedoStateCB {
public:
    [[nodiscard]] virtual const std::shared_ptr<CEMMultiLayerManager>& GetLayerManager() const = 0;
    [[nodiscard]] virtual const SelectionPtr& GetSelection() const = 0;
    virtual void RestoreSelection(SelectionPtr selection) = 0;

protected:
    ~IUndoRedoStateCB() = default;
};

} // namespace orv
