// IViewTabManager: the place where the picture is shown, as the session and the filter pages see it.
//
// The document needs no call from here: the view draws it anew whenever it says that it has changed.
#pragma once

#include "Common/PImage/CDIBPtr.h"

#include <QRect>
#include <QTransform>

namespace orv {

enum class ViewTab {
    Original, // as it was opened
    Current,  // the document; while a filter is open, without its previews
    Preview,  // with it
};

struct EditViewport {
    QRect visible;    // pixels of the picture, from the top left; empty while nothing is shown
    double scale = 1; // pixels of the screen for one of the picture

    bool operator==(const EditViewport&) const = default;
};

// A preview that isn't one of a layer: a picture of another shape, or a selection as greys.
struct ViewImage {
    CDIBPtr pixels; // reduced, but whole; empty: the Preview tab shows the document again
    QSize size;     // that they stand for
};

class IViewTabManager {
public:
    // Whenever the answer changes, the view calls CFilterPreview::OnViewportChanged.
    [[nodiscard]] virtual EditViewport GetViewport() const = 0;
    [[nodiscard]] virtual QSize GetScreenSize() const = 0; // in the screen's own pixels

    virtual void SelectTab(ViewTab tab) = 0;
    virtual void SetViewImage(const ViewImage& image) = 0;
    virtual void ShowFullScreen(const CDIBPtr& picture) = 0;

    // The points of the picture have moved, as by a crop or its undo: what was in sight should stay there.
    virtual void KeepViewPosition(const QTransform& geometry) = 0;

protected:
    ~IViewTabManager() = default;
};

} // namespace orv
