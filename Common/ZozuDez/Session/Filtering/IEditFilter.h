// IEditFilter: an open filter page, as the session sees it. FilterEntry: the line by which it joins the editor.
#pragma once

#include "Common/PImage/Blend/BlendMode.h"
#include "Common/ZozuDez/Session/Filtering/FilterRun.h"

#include <optional>

namespace orv {

class IFilterCB;

struct FilterTraits {
    bool ignoresSelection = false;  // and brush, gradient, channel and blending: the result is taken as it is
    bool changesAllLayers = false;  // crop, turn, resize: all layers, masks and texts, and the selection, go along
    bool filtersSelection = false;  // the selection is its source, and its result the new selection
    bool filtersArchive = false;    // also runs on the pixels that a moved layer keeps beyond the canvas
    bool paintsInView = false;      // its tool records strokes; applying keeps them, cancelling takes them back
    bool previewsItself = false;    // the session makes no preview: a crop frame, for one, needs none
    bool allowsUndo = false;        // of the steps since it was opened
    bool showsLayerAlone = false;   // the other layers are hidden while it is open
    bool opensOtherFilters = false; // a browser: it applies nothing, and comes back when what it opened ends
    bool hasChannels = false;
};

struct NewLayerResult {
    BlendMode blendMode = BlendMode::Normal;
    int opacity = 100;
};

struct FrequencySplit {
    float radius = 50;
    bool selectsLowPass = true;
};

class IEditFilter {
public:
    virtual ~IEditFilter() = default;

    // All three may change with the page that is shown.
    [[nodiscard]] virtual QString GetFilterName() const = 0; // for people; names the step
    [[nodiscard]] virtual FilterTraits GetTraits() const { return {}; }
    [[nodiscard]] virtual FilterRun GetRun() const = 0;

    [[nodiscard]] virtual bool HasChanges() const { return true; }
    virtual void PrepareApply() { } // takes in what is still being typed or dragged

    // Applying makes something else of it than new pixels for the layer.
    [[nodiscard]] virtual std::optional<NewLayerResult> GetNewLayer() const { return {}; }
    [[nodiscard]] virtual std::optional<FrequencySplit> GetFrequencySplit() const { return {}; }

    virtual void OnApplied(bool /*staysOpen*/) { } // keep the values as the last used; start afresh
    virtual void OnPictureChanged() { }            // by undo or redo
};

struct FilterEntry {
    QStringView kind; // "EXPOSURE"; compared without regard to case
    // `variant` chooses among the kind's pages, -1 the usual one. Null when it can't be opened.
    std::unique_ptr<IEditFilter> (*create)(IFilterCB& host, int variant) = nullptr;
    // It concerns the whole picture, or the selection. Else a text layer has to become pixels first, and an adjustment
    // layer needs a mask. Null: no variant does.
    bool (*worksOnAnyLayer)(int variant) = nullptr;
};

} // namespace orv
