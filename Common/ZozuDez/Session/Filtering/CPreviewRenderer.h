// CPreviewRenderer: makes the previews of one open filter, on the worker. One thread at a time.
//
// It keeps the last source, since filters know their intermediate pictures by it, and the last result, so that a brush
// stroke or another opacity costs only the blending.
#pragma once

#include "Common/ZozuDez/Session/Filtering/FilterJob.h"
#include "Common/ZozuDez/Session/IViewTabManager.h"

namespace orv {

struct PreviewArea {
    QSize renderSize;
    QRect visible; // of that size: what has to be right
    QRect region;  // what the filter has to see for it
};

struct PreviewRequest {
    EditState state;
    FilterJob job;
    EditViewport viewport;
    uint64_t valuesVersion = 0; // the same as long as the filter's values are

    // It can't be shown in the place of a layer's pixels.
    [[nodiscard]] bool IsOwnPicture() const;
    [[nodiscard]] PreviewArea GetArea(int coarseness = 1) const;
};

struct PreviewResult {
    enum Kind { OfLayer, OwnPicture, Thumbnail };

    Kind kind = OfLayer;
    CDIBPtr pixels;
    QRect covers; // real pixels
    uint64_t layerId = 0;
    EditTarget target = EditTarget::Image;
    bool isSharp = true;
};

class CPreviewRenderer {
public:
    // A coarse picture if the sharp one would be late, the sharp one and, when that shows a part, a thumbnail of the
    // whole layer for navigator and histogram: as far as it gets.
    void Render(
        const PreviewRequest& request, const Progress& progress, const std::function<void(PreviewResult)>& show);

    // The document with the filter, if there is one, flattened. `size` is that of the canvas before.
    [[nodiscard]] CDIBPtr RenderWhole(const PreviewRequest& request, QSize size, const Progress& progress);

private:
    struct Kept {
        uint64_t stamp = 0;
        QSize renderSize;
        QRect region;
        CDIBPtr source;
        std::pair<uint64_t, ChannelMode> values;
        CDIBPtr rendered;

        [[nodiscard]] bool IsOf(const PreviewRequest& request, const PreviewArea& area) const;
        [[nodiscard]] bool IsRendered(const PreviewRequest& request, const PreviewArea& area) const;
    };
    struct Reduced {
        DocumentState real, copy;
    };

    [[nodiscard]] PreviewResult RenderPass(const PreviewRequest& request, int coarseness, const Progress& progress);
    [[nodiscard]] static CDIBPtr RenderPart(
        const PreviewRequest& request, const PreviewArea& area, Kept& kept, const Progress& progress);
    [[nodiscard]] int ChooseCoarseness(const PreviewRequest& request) const;

    Kept m_sharp, m_coarse, m_thumbnail;
    std::vector<Reduced> m_reduced; // the last two
    double m_msPerMegapixel = 10;   // as last measured
};

} // namespace orv
