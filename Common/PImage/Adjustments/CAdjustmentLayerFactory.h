// CAdjustmentLayerFactory: new settings, with their defaults, for a number or an element of a file.
#pragma once

#include "Common/PImage/Adjustments/CAdjustmentLayerSettings.h"

namespace orv {

// A row of the one table of kinds.
struct AdjustmentKindInfo {
    enum class DepthBelow { Passes, Needed, Hidden, NeededAndHidden };

    AdjustmentType type;
    std::shared_ptr<CAdjustmentLayerSettings> (*create)();
    QStringView element;
    int nameText;
    DepthBelow depthBelow = DepthBelow::Passes;
    int version = 1; // that is written, and the highest that is read
};

class CAdjustmentLayerFactory {
public:
    // Null for what names no kind.
    [[nodiscard]] static std::shared_ptr<CAdjustmentLayerSettings> CreateByType(AdjustmentType type);
    [[nodiscard]] static std::shared_ptr<CAdjustmentLayerSettings> CreateByName(QStringView element);

    // The settings that a kind's element holds; null when it is of no kind, of a newer version, or damaged.
    [[nodiscard]] static std::shared_ptr<CAdjustmentLayerSettings> CreateFromXML(const CXMLNode& element);

    [[nodiscard]] static std::span<const AdjustmentKindInfo> Kinds();
    [[nodiscard]] static const AdjustmentKindInfo* Find(AdjustmentType type);
};

} // namespace orv
