#include "Common/RImage/View/ViewLensEffect.h"

#include "Common/PImage/Scaling.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

constexpr int64_t PixelsAtOnce = 250'000;   // take a few milliseconds with every effect
constexpr int64_t MostPixels = 100'000'000; // effects need several times their memory

CDIBPtr Limited(const CDIBPtr& pixels, int64_t most)
{
    const QSize size = LimitPixels(pixels->GetSize(), most);
    return size == pixels->GetSize() ? pixels : IP_Resize(pixels, size, ResizeKind::Average);
}

} // namespace

ViewLensEffect::ViewLensEffect(UiPort port, std::function<void()> onReady)
    : m_port(std::move(port))
    , m_onReady(std::move(onReady))
{
}

void ViewLensEffect::Stop()
{
    m_threads.QuitAll(false);
    m_isRunning = false;
}

void ViewLensEffect::SetKind(LensKind kind)
{
    if (kind == m_kind)
        return;
    Stop();
    m_kind = kind;
    m_page = {};
    if (kind == LensKind::None)
        m_result = {};
}

void ViewLensEffect::Begin(const ViewPage& page)
{
    Stop();
    m_page = m_result = {};
    if (m_kind == LensKind::None || !page.HasPixels())
        return;
    const CDIBPtr few = Limited(page.dib, PixelsAtOnce);
    TakeResult(page, ApplyLensEffect(few, m_kind));
    if (few == page.dib)
        m_page = page;
    else
        Start(page);
}

void ViewLensEffect::Start(const ViewPage& page)
{
    if (m_kind == LensKind::None || !page.HasPixels() || page.dib == m_page.dib)
        return;
    const bool isOther = m_result.nativeSize != page.nativeSize || (m_result.page != page.page && !page.isAnimated);
    if (m_result.HasPixels() && isOther) // another page, or turned
        return Begin(page);
    m_page = page;
    // The frames of an animation may come faster than the effect, which leaves some out then.
    if (m_isRunning && page.isAnimated)
        return;
    Stop();
    Run();
}

void ViewLensEffect::Run()
{
    m_isRunning = true;
    m_threads.Start(u"Quick effect"_s, [this, page = m_page, kind = m_kind, port = m_port](auto& quit) {
        const std::stop_token stop = quit.GetStopToken();
        const CDIBPtr pixels = ApplyLensEffect(
            Limited(page.dib, MostPixels), kind, [&stop](int, int) { return !stop.stop_requested(); });
        port.Post([this, page, pixels, stop] {
            if (stop.stop_requested())
                return;
            m_isRunning = false;
            TakeResult(page, pixels);
            if (m_page.dib != page.dib)
                Run();
            m_onReady();
        });
    });
}

// Without memory the one before stays.
void ViewLensEffect::TakeResult(const ViewPage& page, const CDIBPtr& pixels)
{
    if (!pixels)
        return;
    m_result = page;
    m_result.dib = pixels;
    m_result.decoded = pixels->GetRect();
}

} // namespace orv
