// BatchProfileStore: the profiles that people have named, a file for each; for a CPresetControl, which edits them as
// texts.
#pragma once

#include "Common/UIControls/Presets/CPresetControl.h"

class BatchProfileStore final : public IPresetStore {
public:
    [[nodiscard]] QStringList GetNames() const override;
    [[nodiscard]] QString Load(const QString& name) const override;
    bool Save(const QString& name, const QString& values) override;
    bool Remove(const QString& name) override; // into the trash
};
