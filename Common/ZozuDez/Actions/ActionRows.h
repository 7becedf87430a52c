// The parts of the table of kinds, and of what makes actions of the steps in Edit. A new part joins both in
// ActionKinds.cpp.
#pragma once

#include "Common/ZozuDez/Actions/ActionKinds.h"
#include "Common/ZozuDez/Undo/CUndoRedoFactory.h"
#include "Common/ZozuDez/Undo/UndoRecords.h"

namespace orv {

using ActionRows = std::span<const ActionKind>;

[[nodiscard]] ActionRows GetSelectionRows();
[[nodiscard]] ActionRows GetLayerRows();
[[nodiscard]] ActionRows GetMaskRows();
[[nodiscard]] ActionRows GetContentRows();
[[nodiscard]] ActionRows GetEffectRows();
[[nodiscard]] ActionRows GetCombineRows();
[[nodiscard]] ActionRows GetFilterRows();
[[nodiscard]] ActionRows GetPageRows();
[[nodiscard]] ActionRows GetColourRows();
[[nodiscard]] ActionRows GetAdditionRows();
[[nodiscard]] ActionRows GetAreaRows();
[[nodiscard]] ActionRows GetPlugInRows();
[[nodiscard]] ActionRows GetDrawingRows();

void TeachSelectionActions(CUndoRedoFactory& table);
void TeachLayerActions(CUndoRedoFactory& table);
void TeachMaskActions(CUndoRedoFactory& table);
void TeachContentActions(CUndoRedoFactory& table);
void TeachEffectActions(CUndoRedoFactory& table);
void TeachCombineActions(CUndoRedoFactory& table);
void TeachFilterActions(CUndoRedoFactory& table);
void TeachAdditionActions(CUndoRedoFactory& table);
void TeachAreaActions(CUndoRedoFactory& table);

// For steps that are made of others.
[[nodiscard]] std::shared_ptr<CEditAction> ActionOfDeletedLayers(const std::vector<int>& layers);
[[nodiscard]] std::shared_ptr<CEditAction> ActionOfDrawing(const CUndoRedoParamChangeDIB& step);

// For rows.
template<std::derived_from<CEditAction> Action>
std::shared_ptr<CEditAction> MakeAction(const ActionKind& kind)
{
    return std::make_shared<Action>(kind);
}

// A new action of a class that has one row.
template<std::derived_from<CEditAction> Action>
[[nodiscard]] std::shared_ptr<Action> NewAction()
{
    static const ActionKind& s_kind
        = *std::ranges::find(GetActionKinds(), &MakeAction<Action>, [](const ActionKind& kind) { return kind.create; });
    return std::make_shared<Action>(s_kind);
}

// For steps on one layer. `fill` takes the values from the record.
template<typename Record, typename Action>
void TeachLayer(CUndoRedoFactory& table, void (*fill)(Action& action, const Record& step) = nullptr)
{
    table.Register<Record>([fill](const Record& step) {
        const std::shared_ptr<Action> action = NewAction<Action>();
        action->SetTarget(step.layer);
        if (fill)
            fill(*action, step);
        return action;
    });
}

} // namespace orv
