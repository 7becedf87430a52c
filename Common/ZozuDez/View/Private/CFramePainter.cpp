#include "Common/ZozuDez/View/Private/CFramePainter.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Colour/CColorManager.h"
#include "Common/ZozuDez/View/Private/FrameImages.h"

#include <QRegion>

namespace orv {

namespace {

bool IsOpaque(const QRgb* row, int count)
{
    QRgb all = ~0U;
    for (int x = 0; x < count; ++x)
        all &= row[x];
    return qAlpha(all) == 255;
}

void ShowColours(QRgb* row, int count, const FrameColours& colours, const CColorTransform* transform)
{
    if (colours.isGrey)
        std::transform(row, row + count, row, [](QRgb pixel) {
            const int grey = qGray(pixel);
            return qRgba(grey, grey, grey, qAlpha(pixel));
        });
    colours.tones.Apply(reinterpret_cast<uint8_t*>(row), count);
    if (transform)
        transform->Apply(reinterpret_cast<uint8_t*>(row), count);
}

// `part` counts from the top left of the pixels. False without memory.
bool AddPiece(FrameResult& result, const CDIB& pixels, const QRect& part, QPoint at, const FrameColours& colours)
{
    const auto transform = colours.manager ? colours.manager->GetTransform(colours.profile) : nullptr;
    const bool isChanged = transform || colours.isGrey || !colours.tones.IsNeutral();
    FrameResult::Piece piece{at, MakeFrameImage(part.size()), isChanged ? MakeFrameImage(part.size()) : QImage()};
    if (piece.shown.isNull() || (isChanged && piece.own.isNull()))
        return false;

    const int width = part.width();
    auto* const shown = reinterpret_cast<QRgb*>(piece.shown.bits());
    auto* const own = reinterpret_cast<QRgb*>(piece.own.bits());
    std::atomic<bool> isOpaque = true;
    (void)ParallelRows(part.height(), std::max(30'000 / width, 1), [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            const auto* from
                = reinterpret_cast<const QRgb*>(pixels.GetScanLine(pixels.GetHeight() - 1 - part.top() - y))
                + part.left();
            QRgb* const to = shown + ptrdiff_t(y) * width;
            std::copy_n(from, width, to);
            if (isChanged) {
                std::transform(
                    from, from + width, own + ptrdiff_t(y) * width, [](QRgb pixel) { return qPremultiply(pixel); });
                ShowColours(to, width, colours, transform.get());
            }
            if (!IsOpaque(from, width)) {
                isOpaque = false;
                for (int x = 0; x < width; ++x)
                    to[x] = qPremultiply((to[x] & RGB_MASK) | (from[x] & ~RGB_MASK));
            }
        }
    });
    result.isOpaque &= isOpaque;
    result.pieces.push_back(std::move(piece));
    return true;
}

} // namespace

CFramePainter::CFramePainter(std::function<void()> onDone)
    : m_onDone(std::move(onDone))
    , m_thread([this](const std::stop_token& stop) { Work(stop); })
{
}

CFramePainter::~CFramePainter() = default;

void CFramePainter::Start(FrameJob job)
{
    const std::lock_guard guard(m_lock);
    m_job = std::move(job);
    m_changed.notify_all();
}

std::optional<FrameResult> CFramePainter::Take(std::chrono::milliseconds patience)
{
    std::unique_lock guard(m_lock);
    m_changed.wait_for(guard, patience, [this] { return m_result.has_value(); });
    return std::exchange(m_result, {});
}

void CFramePainter::Work(const std::stop_token& stop)
{
    std::unique_lock guard(m_lock);
    while (m_changed.wait(guard, stop, [this] { return m_job.has_value(); })) {
        FrameJob job = *std::exchange(m_job, {});
        guard.unlock();
        FrameResult result = Paint(std::move(job));
        guard.lock();
        m_result = std::move(result);
        m_changed.notify_all();
        guard.unlock();
        m_onDone();
        guard.lock();
    }
}

FrameResult CFramePainter::Paint(FrameJob job)
{
    if (job.output.isEmpty()) { // nothing is shown any more
        for (auto* renderers : {&m_renderers, &m_overviewRenderers})
            for (CEMLayerRenderer& renderer : *renderers)
                renderer.ReleaseViewCaches();
        ReleaseSpareFrameImages();
        return {};
    }
    const auto start = std::chrono::steady_clock::now();
    const bool isOverview = job.kind == FrameKind::Overview;
    CEMLayerRenderer& renderer = (isOverview ? m_overviewRenderers : m_renderers)[job.source.isImage];
    renderer.SetShowPreviews(job.source.showsPreviews);
    const ViewFrame frame = renderer.RenderViewRegion(std::exchange(job.source.document, {}), job.output, job.region,
        job.kind == FrameKind::Sharp ? ViewQuality::Sharp : ViewQuality::Draft);

    FrameResult result{.hasFailed = !frame.pixels};
    const QRegion wanted = QRegion(job.region) - job.known + (job.isSameContent ? QRect() : frame.changed & job.region);
    for (const QRect& part : wanted)
        result.hasFailed = result.hasFailed
            || !AddPiece(result, *frame.pixels, part.translated(-job.region.topLeft()), part.topLeft(), job.colours);
    if (isOverview && frame.pixels)
        result.pixels = CDIBFactory::GetInstance()->Clone(frame.pixels);
    result.time = std::chrono::steady_clock::now() - start;
    return result;
}

} // namespace orv
