#include "Common/RImage/View/ViewLensEffect.h"

#include "Common/PImage/Pixels/PictureDraw.h"
#include "Common/PImage/Scaling.h"
#include "Common/PImage/ToQImage.h"

#include <QRegion>

#include <algorithm>
#include <cstring>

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

// Fills the picture around this part of it.
void RepeatEdges(QImage& picture, const QRect& part)
{
    const size_t stride = size_t(picture.bytesPerLine());
    const auto row = [pixels = picture.bits(), stride](int y) { return pixels + size_t(y) * stride; };
    for (int y = part.top(); y <= part.bottom(); ++y) {
        auto* const pixels = reinterpret_cast<QRgb*>(row(y));
        std::fill_n(pixels, part.left(), pixels[part.left()]);
        std::fill(pixels + part.right() + 1, pixels + picture.width(), pixels[part.right()]);
    }
    for (int y = 0; y < picture.height(); ++y)
        if (y < part.top() || y > part.bottom())
            std::memcpy(row(y), row(std::clamp(y, part.top(), part.bottom())), stride);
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
    m_growing.Reset();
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
    if (m_growing) {
        Grow(page); // its last rows
        m_growing.Reset();
    }
    m_page = page;
    // The frames of an animation may come faster than the effect, which leaves some out then.
    if (m_isRunning && page.isAnimated)
        return;
    Stop();
    Run();
}

// Only new rows are made small, so that even the largest page takes a few milliseconds each time.
bool ViewLensEffect::Grow(const ViewPage& page)
{
    if (m_kind == LensKind::None || !page.HasPixels() || (m_result.HasPixels() && !m_growing))
        return false;
    const QSize all = page.dib->GetSize(), few = LimitPixels(all, PixelsAtOnce);
    if (std::exchange(m_growing, page.dib) != page.dib) {
        m_few = QImage(few, QImage::Format_RGB32);
        m_reduced = {};
    }
    // Without the pixels that are there in part.
    const auto first
        = [](int from, int length, int fewer) { return int((int64_t(from) * fewer + length - 1) / length); };
    const auto end = [](int to, int length, int fewer) { return int(int64_t(to) * fewer / length); };
    const QRect there = page.decoded;
    const QPoint topLeft(first(there.left(), all.width(), few.width()), first(there.top(), all.height(), few.height()));
    const QRect known(topLeft,
        QPoint(end(there.right() + 1, all.width(), few.width()), end(there.bottom() + 1, all.height(), few.height()))
            - QPoint(1, 1));
    if (known.isEmpty() || m_few.isNull())
        return true;
    for (const QRect& part : QRegion(known) - m_reduced)
        DrawPicture(*page.dib, m_few.rect(), m_few, part, Enlarging::Smooth);
    m_reduced = known;
    RepeatEdges(m_few, known); // an effect that looks at the whole picture shall not see a black one
    const CDIBPtr pixels = ApplyLensEffect(FromQImage(m_few), m_kind);
    TakeResult(page, pixels);
    if (pixels)
        m_result.decoded = known;
    return true;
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
