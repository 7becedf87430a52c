// CFilterPresets: the presets and last values of one page, in the settings: a value for each.
#pragma once

#include "Common/Platform/RegistryStore.h"
#include "Common/UIControls/Presets/CPresetControl.h"

namespace orv {

class CTabFilterPage;

class CFilterPresets final : public IPresetStore {
public:
    explicit CFilterPresets(const CTabFilterPage& page); // the first time, it stores the page's own

    [[nodiscard]] QStringList GetNames() const override;
    [[nodiscard]] QString Load(const QString& name) const override;
    bool Save(const QString& name, const QString& values) override;
    bool Remove(const QString& name) override;

private:
    const CRegistryKey m_key;
};

} // namespace orv
