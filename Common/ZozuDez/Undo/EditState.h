// EditState: all that a step can change, at one moment. A cheap value that shares its pixels with the document.
#pragma once

#include "Common/LayerEngine/DocumentState.h"
#include "Common/ZozuDez/Undo/IUndoRedoStateCB.h"

namespace orv {

struct EditState {
    DocumentState document;
    SelectionPtr selection;
    QTransform geometry; // where the points of the picture have gone since the state was taken

    // Without what is only shown for the time being: previews, and archives that the move tool has restored.
    [[nodiscard]] static EditState Of(const IUndoRedoStateCB& session);
    void PutInto(IUndoRedoStateCB& session) &&;

    // What filters and tools work on: the selected layer's image or mask. Empty when no layer is selected.
    [[nodiscard]] EditTarget GetTarget() const;
    [[nodiscard]] CDIBAndCachedVersions GetTargetPixels() const;
};

// Null for a mask that selects nothing, and without memory.
[[nodiscard]] SelectionPtr MakeSelection(const CDIBPtr& mask);

// Guides follow a picture that is moved or stretched; when it turns or is mirrored they stay.
[[nodiscard]] std::vector<Guideline> MapGuidelines(std::vector<Guideline> guides, const QTransform& geometry);

} // namespace orv
