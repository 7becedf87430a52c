// Which layer commands a menu or a button offers just now.
#pragma once

#include "Common/LayerEngine/DocumentState.h"

namespace orv {

enum class LayerCommand {
    AddLayer, // of any kind
    Duplicate,
    Rename,
    Delete,
    MergeDown,
    Flatten,
    RasterizeText,
    SplitFrequencies,
    AlignOrBlend,
    FocusStackOrHDR,
    ToggleVisibility,
    ShowOrHideAll,
    ToggleClipping,
    Effects,
    AddMask,
    MaskFromSelection,
    FillMask,
    InvertMask,
    DeleteMask,
    ToggleMask,
    CombineMaskWithSelection,
};

struct LayerCommandFacts {
    DocumentState document;
    bool isIdle = true; // no filter is open and no long work runs
    bool hasSelection = false;
    bool isPlacing = false; // a layer or the canvas is being moved or resized, and waits for Enter
};

[[nodiscard]] bool IsLayerCommandEnabled(LayerCommand command, const LayerCommandFacts& facts);

} // namespace orv
