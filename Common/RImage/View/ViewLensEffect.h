// ViewLensEffect: the page of a view as a quick effect shows it. The page itself stays as it is.
//
// It belongs to the thread of the windows; the pixels are made on one of its own.
#pragma once

#include "Common/PImage/Filters/Looks/LensEffects.h"
#include "Common/RImage/View/ViewPage.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QImage>

#include <functional>

namespace orv {

class ViewLensEffect {
public:
    // `onReady` comes through the port whenever there is a new result.
    ViewLensEffect(UiPort port, std::function<void()> onReady);
    ~ViewLensEffect() { Stop(); }

    void SetKind(LensKind kind); // Start or Begin follows; without an effect there is no result
    [[nodiscard]] LensKind GetKind() const { return m_kind; }

    void Begin(const ViewPage& page); // of another picture: there is a result at once, perhaps a coarse one
    void Start(const ViewPage& page); // other pixels of the same picture; the result stays until theirs is ready
    // What there is of a page that is still being decoded. False: it isn't needed, since a result shows all of it.
    bool Grow(const ViewPage& page);

    [[nodiscard]] const ViewPage& GetResult() const { return m_result; }

private:
    void Stop();
    void Run();
    void TakeResult(const ViewPage& page, const CDIBPtr& pixels);

    LensKind m_kind = LensKind::None;
    ViewPage m_page; // the newest
    ViewPage m_result;
    bool m_isRunning = false;

    // While the page grows
    CDIBPtr m_growing;
    QImage m_few;    // the same, small
    QRect m_reduced; // what of it is there

    UiPort m_port;
    std::function<void()> m_onReady;
    CThreadStore m_threads;
};

} // namespace orv
