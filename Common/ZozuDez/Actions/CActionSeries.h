// CActionSeries: the actions of one step of the history that does several things at once. It is only handed to the
// recorder, which makes a step of each.
#pragma once

#include "Common/ZozuDez/Actions/CEditAction.h"

#include <algorithm>

namespace orv {

class CActionSeries final : public CEditAction {
public:
    using Actions = std::vector<std::shared_ptr<CEditAction>>;

    // Null for none. `missing` names a part of the step that can't be recorded.
    [[nodiscard]] static std::shared_ptr<CEditAction> Of(Actions actions, const QString& missing = {})
    {
        if (actions.size() == 1 && missing.isEmpty())
            return actions.front();
        return actions.empty() ? nullptr : std::make_shared<CActionSeries>(std::move(actions), missing);
    }
    CActionSeries(Actions actions, QString missing)
        : CEditAction(actions.front()->GetKind())
        , m_actions(std::move(actions))
        , m_missing(std::move(missing))
    {
    }

    [[nodiscard]] const Actions& GetActions() const { return m_actions; }
    [[nodiscard]] const QString& GetMissing() const { return m_missing; }
    [[nodiscard]] ActionLayers GetLayers() const override { return m_actions.front()->GetLayers(); }
    [[nodiscard]] bool Execute(CMirellActionStepState& state) const override
    {
        return std::ranges::all_of(m_actions, [&](const auto& action) { return action->Execute(state); });
    }

private:
    [[nodiscard]] bool SaveValues(const Writer& /*to*/) const override { return false; }
    [[nodiscard]] bool LoadValues(const Reader& /*from*/) override { return false; }

    const Actions m_actions;
    const QString m_missing;
};

} // namespace orv
