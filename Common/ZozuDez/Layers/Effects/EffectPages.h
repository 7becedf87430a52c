// The pages of the layer effects dialog. A change goes to the selected layer at once, and switches its effect on.
#pragma once

#include "Common/LayerEngine/CLayerEffectStack.h"

#include <QWidget>

namespace orv {

class CEditMgr;

class CLayerEffectsSettingsBase : public QWidget {
public:
    virtual void UpdateControls(const CLayerEffectStack& effects) = 0;
};

// Its accessible name is the effect's.
[[nodiscard]] CLayerEffectsSettingsBase* MakeEffectPage(CEditMgr& session, LayerEffectType type);

} // namespace orv
