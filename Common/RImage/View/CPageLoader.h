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

#include <condition_variable>
#include <functional>
#include <thread>

namespace orv {

struct PageOrder {
    std::shared_ptr<Image> image; // nobody else uses it while it is decoded
    int page = 0;
    QSize box;                 // the picture is made to fit; empty: all pixels
    bool useRawPreview = true; // the camera's own rendering of RAW files
    bool animate = true;
    std::shared_ptr<CColorManager> colours; // of the screen; null: sRGB
};

class CPageLoader {
public:
    using Answer = std::function<void(const ViewPage&)>;

    // `answer` is called as long as `ui` leads to a window.
    CPageLoader(UiPort ui, Answer answer);
    CPageLoader();  // begins without a window: see HandOver
    ~CPageLoader(); // waits for the thread

    void Load(PageOrder order);
    void Stop(); // doesn't wait; no answer comes any more

    // A window takes what is there and what is still on its way, in the colours of its screen.
    void HandOver(UiPort ui, Answer answer, std::shared_ptr<CColorManager> colours);

    [[nodiscard]] bool IsBusy() const { return m_isBusy; }

private:
    class CJob;

    void Run();
    void Tell(ViewPage page, const QByteArray& profile, uint64_t number);
    [[nodiscard]] bool IsOutdated(uint64_t number) const { return m_number != number; }

    std::shared_ptr<std::atomic<uint64_t>> m_current = std::make_shared<std::atomic<uint64_t>>(0);
    std::atomic<uint64_t>& m_number = *m_current; // of the newest order; answers to older ones are dropped

    std::mutex m_lock; // guards what follows, up to the thread
    std::condition_variable m_changed;
    UiPort m_ui;
    std::shared_ptr<Answer> m_answer;               // null until there is a window; only its thread calls or changes it
    std::shared_ptr<CColorManager> m_screenColours; // of the window that took over
    ViewPage m_untold;                              // the latest, while nobody listens
    QByteArray m_untoldProfile;
    bool m_hasUntold = false;
    PageOrder m_order;
    bool m_hasOrder = false, m_ends = false;

    std::atomic<bool> m_isBusy = false;
    std::thread m_thread; // last: it uses all of the above
};

// A picture whose decoding began before a view wanted it: before the first window, or as the next one.
struct EarlyPage {
    std::shared_ptr<Image> image;
    QSize box;
    std::unique_ptr<CPageLoader> loader;
};
[[nodiscard]] EarlyPage DecodeEarly(const QString& path, PageOrder how);

} // namespace orv
