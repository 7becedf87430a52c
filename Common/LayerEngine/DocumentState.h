// DocumentState: all that a layered document is at one moment. A cheap value, like its layers.
#pragma once

#include "Common/LayerEngine/CEMLayer.h"

#include <vector>

namespace orv {

struct Guideline {
    bool isHorizontal = false;
    int position = 0; // pixels from the top or the left

    bool operator==(const Guideline&) const = default;
};

struct DocumentState {
    std::vector<CEMLayer> layers;         // from the bottom up
    QSize canvasSize{0, 0};               // empty: it follows from the layers
    PixelFormat pixelFormat = FormatNone; // of the picture that the document came from
    EditTarget editTarget = EditTarget::Image;
    std::vector<Guideline> guidelines;
    std::optional<CameraSettings> cameraSettings; // of that picture
    bool canvasFromFirstLayer = false;            // else it is what all layers cover

    [[nodiscard]] int GetLayerCount() const { return int(layers.size()); }
    [[nodiscard]] const CEMLayer* Find(int index) const; // null outside of the stack
    [[nodiscard]] CEMLayer* Find(int index);
    [[nodiscard]] int IndexOfLayer(uint64_t id) const; // -1 when it isn't there
    [[nodiscard]] int GetSelectedLayerIndex() const;   // the topmost of the selected; -1
    [[nodiscard]] QSize GetCanvasSize() const;
    [[nodiscard]] QSize ComputeCanvasSize() const;
    [[nodiscard]] bool HasLayerWith16BitChannels() const;

    // Clipped layers belong to the layer below their run, unless that is an adjustment.
    [[nodiscard]] int GetClippedLayerCount(int base) const;
    [[nodiscard]] bool IsClippingBase(int index) const { return GetClippedLayerCount(index) > 0; }

    // The document looks exactly like the image of its selected layer.
    [[nodiscard]] bool IsEquivalentToSelectedImage() const;

    bool operator==(const DocumentState&) const = default;
};

} // namespace orv
