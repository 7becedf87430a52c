// CPageLoader: decodes pages for a view on a thread of its own.
//
// A new order replaces the one before, which stops within 50 ms. Answers come on the thread of the windows: first the
// page's facts, then its pixels as they grow, at last the complete page. The frames of an animation come when it is
// their time, round after round.
#pragma once

#include "Common/PImage/Colour/CColorManager.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/View/ViewPage.h"
#include "Common/Threads/UiPort.h"

#include <functional>
#include <memory>

namespace orv {

struct PageOrder {
    std::shared_ptr<Image> image; // nobody else uses it while it is decoded
    int page = 0;
    QSize box;                 // the picture is made to fit; empty: all pixels
    bool useRawPreview = true; // the camera's own rendering of RAW files
    bool animate = true;
    std::shared_ptr<CColorManager> colours; // of the screen; null: sRGB
    int turnDegrees = 0;                    // full quarters, clockwise; box and answers are those of the turned picture
};

class CPageLoader {
public:
    using Answer = std::function<void(const ViewPage&)>;

    // `answer` is called as long as `ui` leads to a window.
    CPageLoader(UiPort ui, Answer answer);
    CPageLoader();  // begins without a window: see HandOver
    ~CPageLoader(); // waits for the thread, unless its disk is silent
    CPageLoader(const CPageLoader&) = delete;
    CPageLoader& operator=(const CPageLoader&) = delete;

    void Load(PageOrder order);
    void Stop(); // doesn't wait; no answer comes any more

    // A window takes what is there and what is still on its way, in the colours of its screen.
    void HandOver(UiPort ui, Answer answer, std::shared_ptr<CColorManager> colours);

    [[nodiscard]] bool IsBusy() const;

private:
    class CWorker;
    std::shared_ptr<CWorker> m_worker; // owns its thread and all that this uses
};

// A picture whose decoding began before a view wanted it: before the first window, or as the next one.
struct EarlyPage {
    std::shared_ptr<Image> image;
    QSize box;
    std::unique_ptr<CPageLoader> loader;
};
[[nodiscard]] EarlyPage DecodeEarly(const QString& path, PageOrder how);

} // namespace orv
