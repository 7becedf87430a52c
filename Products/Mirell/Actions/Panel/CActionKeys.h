// CActionKeys: keys that play an action, in one window. They are kept with the action's options.
#pragma once

#include "Products/Mirell/Actions/CActionScriptManager.h"
#include "Products/Mirell/Chrome/CNamedKeys.h"

class CActionKeys final : public CNamedKeys {
public:
    CActionKeys(CModeFrameWnd& frame, std::function<void(const ActionPtr& action)> play);

private:
    [[nodiscard]] QStringList GetNames() const override;
    [[nodiscard]] Keys Load() const override;
    bool Save(const QString& name, const QKeySequence& keys) override;
    void Run(const QString& name) override;

    const std::function<void(const ActionPtr&)> m_play;
};
