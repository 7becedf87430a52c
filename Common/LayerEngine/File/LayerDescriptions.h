// The two older forms in which a page of a layered file describes its layer. They are read, and no longer written.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QString>

#include <optional>

namespace orv {

class CEMMultiLayerManager;

// Adds the page as a layer or as a mask. False when it can't be read; the document is of no use then.
[[nodiscard]] bool ApplyLayerDescription(
    CEMMultiLayerManager& document, const QString& description, const CDIBPtr& image);

// As CEMLayer::GetKind; nothing for a page that is no layer.
[[nodiscard]] std::optional<int> ReadLayerDescriptionKind(const QString& description);

} // namespace orv
