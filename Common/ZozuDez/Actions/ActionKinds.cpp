#include "Common/ZozuDez/Actions/ActionKinds.h"

#include "Common/ZozuDez/Actions/ActionRows.h"

namespace orv {

std::span<const ActionKind> GetActionKinds()
{
    static const std::vector<ActionKind> s_kinds = [] {
        std::vector<ActionKind> all;
        for (const auto rows :
            {GetFilterRows, GetPageRows, GetColourRows, GetAdditionRows, GetAreaRows, GetPlugInRows, GetDrawingRows,
                GetSelectionRows, GetLayerRows, GetMaskRows, GetContentRows, GetEffectRows, GetCombineRows})
            std::ranges::copy(rows(), std::back_inserter(all));
        return all;
    }();
    return s_kinds;
}

const ActionKind* FindActionKind(QStringView element)
{
    const auto kinds = GetActionKinds();
    const auto found = std::ranges::find_if(
        kinds, [&](const ActionKind& kind) { return element == QLatin1StringView(kind.element); });
    return found == kinds.end() ? nullptr : &*found;
}

const ActionKind* FindActionKind(ActionFamily family, int type)
{
    const auto kinds = GetActionKinds();
    const auto found = std::ranges::find_if(
        kinds, [&](const ActionKind& kind) { return kind.family == family && kind.type == type; });
    return found == kinds.end() ? nullptr : &*found;
}

void TeachActions(CUndoRedoFactory& table)
{
    for (const auto teach : {TeachFilterActions, TeachAdditionActions, TeachAreaActions, TeachSelectionActions,
             TeachLayerActions, TeachMaskActions, TeachContentActions, TeachEffectActions, TeachCombineActions})
        teach(table);
}

} // namespace orv
