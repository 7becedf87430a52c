// What the pane keeps of the document. It holds no pixels: as long as anybody did, each dab of a brush would copy
// its whole layer.
#pragma once

#include "Common/LayerEngine/DocumentState.h"

namespace orv {

struct LayerFacts {
    uint64_t id = 0;
    QString name;
    LayerProperties properties;
    QSize size;
    QTransform transform;
    std::array<uint64_t, 2> stamps{}; // of the pixels, by EditTarget

    [[nodiscard]] bool HasMask() const { return stamps[size_t(EditTarget::Mask)] != 0; }
    [[nodiscard]] bool HasPicture() const { return !properties.text && !properties.adjustment; }
    bool operator==(const LayerFacts&) const = default;
};

struct StackFacts {
    StackFacts() = default;
    explicit StackFacts(const DocumentState& document);

    std::vector<LayerFacts> layers; // from the bottom up
    std::vector<int> selected;      // likewise
    EditTarget target = EditTarget::Image;

    [[nodiscard]] int GetCount() const { return int(layers.size()); }
    [[nodiscard]] int GetCurrentIndex() const { return selected.empty() ? -1 : selected.back(); }
    [[nodiscard]] const LayerFacts* GetCurrent() const { return selected.empty() ? nullptr : &layers[selected.back()]; }
    [[nodiscard]] bool IsSelected(int index) const { return std::ranges::binary_search(selected, index); }
    [[nodiscard]] int IndexOf(uint64_t id) const; // -1 when it isn't there
};

} // namespace orv
