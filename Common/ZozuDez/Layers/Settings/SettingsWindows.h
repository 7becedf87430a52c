// The settings windows of all kinds of adjustment layer.
#pragma once

#include "Common/ZozuDez/Layers/Settings/CLayerPaletteAdjustmentLayerSettings.h"

namespace orv {

[[nodiscard]] SettingsWindow* MakeSettingsWindow(CEditMgr& session, AdjustmentType type); // null for no kind

// Those that are more than sliders.
void BuildCurves(SettingsWindow& window);
void BuildLowLight(SettingsWindow& window);
void BuildLevels(SettingsWindow& window);
void BuildSolidColour(SettingsWindow& window);
void BuildGradientMap(SettingsWindow& window);
void BuildWhiteBalance(SettingsWindow& window);
void BuildAdvancedColour(SettingsWindow& window);
void BuildColourTable(SettingsWindow& window);

// The tone of a colour, 0 to 255, as the window's channel sees it.
[[nodiscard]] int ToneOf(const QColor& colour, AdjustmentChannel channel);

} // namespace orv
