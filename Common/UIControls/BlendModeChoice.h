// The blend modes as people read and choose them.
#pragma once

#include "Common/PImage/Blend/BlendMode.h"

class QComboBox;

[[nodiscard]] QString GetBlendModeDisplayName(orv::BlendMode mode); // empty for those that nobody chooses

// The place of an entry is the number of its mode.
[[nodiscard]] QComboBox* MakeBlendModeChoice();
