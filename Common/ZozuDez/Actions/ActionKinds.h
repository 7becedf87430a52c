// The table of all kinds of edits that a script can hold. ActionRows.h tells how one joins it.
#pragma once

#include "Common/ZozuDez/Actions/CEditAction.h"

#include <span>

namespace orv {

class CUndoRedoFactory;

enum class ActionFamily {
    Filter = 1, // and drawing: new pixels for a layer
    Selection = 2,
    Layer = 3,
    PixelTargetingSelection = 4,
    LuminositySelection = 5,
};

enum class ActionStepType {
    Filter = 0,
    Selection = 1,
    CommitChanges = 2,
    AddLayer = 3,
    RemoveLayer = 4,
    LayerProperty = 5,
    EditLayer = 6,
    LoadImage = 7,
    MoveLayer = 8,
    FlattenImage = 9,
    CropLargeImages = 10,
    FrequencySplit = 11,
    RasterizeLayer = 12,
    BlendLayers = 13,
};

struct ActionKind {
    enum Trait : unsigned {
        IgnoresSelection = 1, // and blending: the result is taken as it is
        AllLayers = 2,        // all layers, masks and texts, and the selection, go along
        Repeats = 4,          // while recording, one right after another of its kind and layer takes its place
        AnyLayer = 8,         // also plays where the layer that it was recorded on isn't the lowest
    };

    ActionFamily family;
    int type;            // unique within its family; 0: the family has one kind
    const char* element; // its name in scripts: never changes
    int name;            // the number of the text for people
    ActionStepType stepType;
    unsigned traits;
    std::shared_ptr<CEditAction> (*create)(const ActionKind& kind);
    uint32_t highestMajor = 1; // version that can be read

    [[nodiscard]] bool Has(Trait trait) const { return (traits & trait) != 0; }
    [[nodiscard]] std::shared_ptr<CEditAction> Create() const { return create(*this); }
};

[[nodiscard]] std::span<const ActionKind> GetActionKinds();
[[nodiscard]] const ActionKind* FindActionKind(QStringView element); // null; compared exactly
[[nodiscard]] const ActionKind* FindActionKind(ActionFamily family, int type);

// Steps of the history carry their actions from then on, until the table is cleared.
void TeachActions(CUndoRedoFactory& table);

} // namespace orv
