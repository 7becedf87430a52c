// CUndoRedoFactory: the table that makes recorded actions of the records of steps. Whoever records fills it; undo
// works the same while it is empty.
//
//     factory.Register<CUndoRedoParamLayerOpacity>(
//         [](const auto& step) { return std::make_shared<CSetLayerOpacityAction>(step.layer, step.opacity); });
#pragma once

#include "Common/ZozuDez/Undo/IUndoRedoParams.h"

#include <functional>
#include <typeindex>
#include <unordered_map>

namespace orv {

class CEditAction;

class CUndoRedoFactory {
public:
    // The first maker of a kind stays.
    template<std::derived_from<IUndoRedoParams> Record, typename Make>
    void Register(Make make)
    {
        m_makers.try_emplace(typeid(Record), [make](const IUndoRedoParams& record) -> std::shared_ptr<CEditAction> {
            return make(static_cast<const Record&>(record));
        });
    }
    void Clear() { m_makers.clear(); }

    // Null for a step that has none.
    [[nodiscard]] std::shared_ptr<CEditAction> CreateAction(const IUndoRedoParams& record) const
    {
        const auto maker = m_makers.find(typeid(record));
        return maker == m_makers.end() ? nullptr : maker->second(record);
    }

private:
    std::unordered_map<std::type_index, std::function<std::shared_ptr<CEditAction>(const IUndoRedoParams&)>> m_makers;
};

} // namespace orv
