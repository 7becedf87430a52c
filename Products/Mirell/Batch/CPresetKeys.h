// CPresetKeys: keys that run a batch preset on what is selected in a Manage window. The presets' manager keeps them.
#pragma once

#include "Common/Presets/CORVPreset.h"
#include "Products/Mirell/Shell/IManageFeature.h"

class CPresetKeys final : public IManageFeature {
public:
    explicit CPresetKeys(IManageHost& host);

    void OfferKeys(CORVKeyboardCustomize& page) override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void Read();
    void Set(const orv::PresetPtr& preset, const QKeySequence& keys);

    IManageHost& m_host;
    std::unique_ptr<QMenu> m_presets; // never shown: its items are those that the keys trigger
};
