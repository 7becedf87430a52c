#pragma once

#include "Common/Vision/IFaceNetworks.h"

namespace orv {

// Throws when a model is missing or damaged.
[[nodiscard]] std::shared_ptr<IFaceNetworks> MakeFaceNetworks(const std::string& folder);

} // namespace orv
