#include "Common/ZozuDez/View/Private/CViewFrames.h"

#include "Common/ZozuDez/View/Private/FrameImages.h"

#include <QPainter>
#include <QTimerEvent>

namespace orv {

using namespace std::chrono_literals;

namespace {

constexpr auto FrameTime = 12ms;    // what a sharp frame may take during a drag
constexpr auto StrokeTime = 40ms;   // the same for a stroke: beneath a clarity, each dab changes all that is seen
constexpr auto PanPatience = 8ms;   // then the overview stands in
constexpr auto LongPatience = 80ms; // for a stroke, and for the first frame of a picture
constexpr int DragGapMs = 200;      // changes that are closer are one drag
constexpr int RestMs = 50, OverviewRestMs = 300;
constexpr int OverviewSide = 640;
constexpr double QuickPixels = 30e6; // of all layers: so many are reduced in no time

QRectF FractionOf(const QRect& part, QSize whole)
{
    return QTransform::fromScale(1.0 / whole.width(), 1.0 / whole.height()).mapRect(QRectF(part));
}

void CopyInto(QImage& to, QPoint at, const QImage& from)
{
    const QRect area = QRect(at, from.size()) & to.rect();
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::copy_n(reinterpret_cast<const QRgb*>(from.constScanLine(y - at.y())) + area.left() - at.x(), area.width(),
            reinterpret_cast<QRgb*>(to.scanLine(y)) + area.left());
}

// Brings one of a frame's two images from its old region to the new one. Null without memory.
void Assemble(QImage& image, const QRect& before, const QRect& region, std::vector<FrameResult::Piece>& pieces,
    QImage FrameResult::Piece::*which)
{
    if (pieces.size() == 1 && (pieces.front().*which).size() == region.size()) {
        image = std::move(pieces.front().*which);
        return;
    }
    if (before != region) {
        const QImage old = std::exchange(image, MakeFrameImage(region.size()));
        CopyInto(image, before.topLeft() - region.topLeft(), old);
    }
    for (const FrameResult::Piece& piece : pieces)
        CopyInto(image, piece.at - region.topLeft(), piece.*which);
}

const QImage& Checkerboard()
{
    static const QImage s_tile = [] {
        QImage tile(256, 32, QImage::Format_RGB32); // wide: it is filled faster
        for (int y = 0; y < tile.height(); ++y)
            for (int x = 0; x < tile.width(); ++x)
                tile.setPixel(x, y, (x / 16 + y / 16) % 2 ? 0xFFC8C8C8 : 0xFF646464);
        return tile;
    }();
    return s_tile;
}

} // namespace

CViewFrames::CViewFrames(std::function<FrameSource()> getSource)
    : m_getSource(std::move(getSource))
    , m_painter([this] { QMetaObject::invokeMethod(this, &CViewFrames::OnPainterDone, Qt::QueuedConnection); })
{
}

void CViewFrames::SetColours(FrameColours colours)
{
    m_colours = std::move(colours);
    ++m_coloursVersion;
}

void CViewFrames::Drop()
{
    ++m_picture;
    m_frames = {};
    m_sight = {};
    m_overviewPixels = {};
    Q_EMIT OverviewDrawn();
}

// ---- What to draw

CViewFrames::Sight CViewFrames::SightOf(FrameKind kind) const
{
    if (kind == FrameKind::Sharp || m_sight.output.isEmpty())
        return m_sight;
    if (kind == FrameKind::Overview) // its size follows from the picture's, when it is started
        return Of(kind).made.sight;
    const QSize half = (m_sight.output + QSize(1, 1)) / 2;
    const QRect region = QTransform::fromScale(half.width(), half.height())
                             .mapRect(FractionOf(m_sight.region, m_sight.output))
                             .toAlignedRect();
    return {half, region & QRect({}, half)};
}

bool CViewFrames::IsCurrent(FrameKind kind) const
{
    const Made& made = Of(kind).made;
    return made.content == m_content && made.colours == m_coloursVersion && made.sight == SightOf(kind);
}

bool CViewFrames::WasPaintedOn(const DocumentState& document) const
{
    return std::ranges::any_of(m_stamps, [&](const auto& before) {
        const CEMLayer* layer = document.Find(document.IndexOfLayer(before.first));
        const auto isPatched = [&](EditTarget target) {
            const std::optional<QRect> change = layer->GetPixels(target).GetChangeSince(before.second[size_t(target)]);
            return change && !change->isEmpty();
        };
        return layer && (isPatched(EditTarget::Image) || isPatched(EditTarget::Mask));
    });
}

// During a zoom: the sharp frame has all that is in sight, and no coarser than a draft would be.
bool CViewFrames::CanBeStretched() const
{
    const Made& made = Of(FrameKind::Sharp).made;
    return made.content == m_content && made.colours == m_coloursVersion
        && made.sight.output.width() * 2 >= m_sight.output.width()
        && FractionOf(made.sight.region.adjusted(-1, -1, 1, 1), made.sight.output)
               .contains(FractionOf(m_sight.region, m_sight.output));
}

void CViewFrames::Order(const Sight& sight)
{
    if (m_orderedContent != m_content || m_sight.output != sight.output) {
        m_isInDrag = m_sinceChange.isValid() && m_sinceChange.elapsed() < DragGapMs;
        m_sinceChange.start();
    }
    if (m_orderedContent != m_content || m_sight != sight) {
        m_handRests.start(RestMs, Qt::PreciseTimer, this);
        m_overviewWaits.start(OverviewRestMs, this);
    }
    m_orderedContent = m_content;
    m_sight = sight;
    if (m_running && !Take(0ms))
        return;
    if (const std::chrono::milliseconds patience = StartNext(); patience > 0ms && Take(patience))
        StartNext();
}

std::chrono::milliseconds CViewFrames::StartNext()
{
    if (m_running)
        return 0ms;
    if (m_sight.region.isEmpty()) {
        if (!IsSharp())
            Start(FrameKind::Sharp, {});
        return 0ms;
    }
    if (IsSharp()) {
        const bool hasOverview = !GetOverview().isNull();
        if (!IsCurrent(FrameKind::Overview) && !(hasOverview && m_overviewWaits.isActive()))
            Start(FrameKind::Overview, m_getSource());
        return 0ms;
    }

    FrameSource source = m_getSource();
    const Made& sharp = Of(FrameKind::Sharp).made;
    const bool isPan = sharp.sight.output == m_sight.output && sharp.content == m_content;
    const bool isStroke = sharp.sight.output == m_sight.output && WasPaintedOn(source.document);
    const bool isFirst = BestFirst().empty();
    const QSize canvas = source.document.GetCanvasSize();
    const bool isLarge = double(canvas.width()) * canvas.height() * source.document.GetLayerCount() > QuickPixels;
    const bool isSlow = isStroke ? m_strokeTime > StrokeTime : !isPan && m_isInDrag && m_sharpTime > FrameTime;
    const bool wouldBeLate = isSlow && m_handRests.isActive();
    if (!wouldBeLate && !(isFirst && isLarge && !IsCurrent(FrameKind::Draft))) {
        m_pTimed = isStroke ? &m_strokeTime : isPan ? nullptr : &m_sharpTime;
        Start(FrameKind::Sharp, std::move(source));
    } else if (!IsCurrent(FrameKind::Draft) && !CanBeStretched())
        Start(FrameKind::Draft, std::move(source));
    return isFirst || (isStroke && !isSlow) ? LongPatience : isPan ? PanPatience : 0ms;
}

void CViewFrames::Start(FrameKind kind, FrameSource source)
{
    Made made{SightOf(kind), m_content, m_coloursVersion, m_picture, source.isImage};
    if (kind == FrameKind::Overview) {
        for (CEMLayer& layer : source.document.layers)
            layer.UseWholePreviews();
        const QSize canvas = source.document.GetCanvasSize();
        const QSize size
            = canvas.scaled(OverviewSide, OverviewSide, Qt::KeepAspectRatio).boundedTo(canvas).expandedTo({1, 1});
        made.sight = {size, {{}, size}};
    } else if (kind == FrameKind::Sharp) {
        m_stamps.clear();
        for (const CEMLayer& layer : source.document.layers)
            m_stamps.push_back({layer.GetId(),
                {layer.GetPixels(EditTarget::Image).GetStamp(), layer.GetPixels(EditTarget::Mask).GetStamp()}});
    }
    const Frame& frame = Of(kind);
    const bool addsToFrame = !frame.shown.isNull() && frame.made.sight.output == made.sight.output
        && frame.made.colours == made.colours && frame.made.isImage == made.isImage;
    m_running = Running{kind, made, !addsToFrame};
    m_painter.Start({kind, std::move(source), m_colours, made.sight.region.isEmpty() ? QSize() : made.sight.output,
        made.sight.region, addsToFrame ? frame.made.sight.region : QRect(), frame.made.content == made.content});
}

bool CViewFrames::Take(std::chrono::milliseconds patience)
{
    std::optional<FrameResult> result = m_painter.Take(patience);
    if (!result)
        return false;
    const auto [kind, made, isWhole] = *std::exchange(m_running, {});
    if (made.picture != m_picture)
        return true;
    // The hand had no chance yet to show that it rests.
    if (result->time > FrameTime && (made.content != m_content || (kind == FrameKind::Draft && m_isInDrag)))
        m_handRests.start(RestMs, Qt::PreciseTimer, this);

    Frame& frame = m_frames[size_t(kind)];
    const std::vector<const Frame*> before = BestFirst();
    const bool wasOnTop = !before.empty() && before.front() == &frame;
    const QRect& region = made.sight.region;
    QRect changed;
    for (const FrameResult::Piece& piece : result->pieces)
        changed |= QRect(piece.at, piece.shown.size());
    const bool isAllNew = isWhole || (result->pieces.size() == 1 && changed == region);
    const bool hasOwn = result->pieces.empty() ? !frame.own.isNull() : !result->pieces.front().own.isNull();

    if (result->hasFailed || region.isEmpty()) // it counts as drawn all the same: another try would fail too
        frame = {};
    else {
        Assemble(frame.shown, frame.made.sight.region, region, result->pieces, &FrameResult::Piece::shown);
        if (hasOwn)
            Assemble(frame.own, frame.made.sight.region, region, result->pieces, &FrameResult::Piece::own);
        else
            frame.own = {};
        frame.isOpaque = result->isOpaque && (isAllNew || frame.isOpaque);
    }
    frame.made = made;

    if (kind == FrameKind::Sharp && m_pTimed)
        *m_pTimed = result->time;
    else if (kind == FrameKind::Draft && Of(FrameKind::Sharp).made.sight.output == m_sight.output)
        m_sharpTime = std::min(m_sharpTime, result->time * 6); // the first sharp one had more to prepare
    if (kind == FrameKind::Overview) {
        m_overviewPixels = result->pixels;
        Q_EMIT OverviewDrawn();
    } else if (!wasOnTop || frame.shown.isNull())
        Q_EMIT Drawn({0, 0, 1, 1});
    else if (!changed.isEmpty())
        Q_EMIT Drawn(FractionOf(changed, made.sight.output));
    return true;
}

void CViewFrames::OnPainterDone()
{
    if (m_running && Take(0ms))
        Order(m_sight);
}

void CViewFrames::timerEvent(QTimerEvent* event)
{
    (event->timerId() == m_handRests.timerId() ? m_handRests : m_overviewWaits).stop();
    StartNext();
}

void CViewFrames::Finish()
{
    m_overviewWaits.stop();
    const auto startNext = [this] {
        m_handRests.stop();
        StartNext();
        return m_running.has_value();
    };
    while (startNext())
        Take(1s);
}

// ---- What has been drawn

std::vector<const CViewFrames::Frame*> CViewFrames::BestFirst() const
{
    std::vector<const Frame*> frames;
    for (const FrameKind kind : {FrameKind::Sharp, FrameKind::Draft})
        if (!Of(kind).shown.isNull())
            frames.push_back(&Of(kind));
    // Of two with the same content the finer, but none is finer than the sharp one of this zoom.
    const auto rank = [this](const Frame* frame) {
        const Made& made = frame->made;
        return std::tuple(made.content, made.colours, made.sight.output == m_sight.output, made.sight.output.width());
    };
    if (frames.size() == 2 && rank(frames[1]) > rank(frames[0]))
        std::swap(frames[0], frames[1]);
    if (!GetOverview().isNull()) {
        // It may be newer than what was last seen around this part.
        const Frame* overview = &Of(FrameKind::Overview);
        if (frames.size() == 2 && frames[1]->made.content < overview->made.content)
            frames.pop_back();
        frames.push_back(overview);
    }
    return frames;
}

void CViewFrames::Paint(
    QPainter& painter, const QRectF& place, const QRect& area, QSize imageSize, bool isHurried) const
{
    QRegion open(place.toRect() & area);
    for (const Frame* frame : BestFirst()) {
        const auto& [output, region] = frame->made.sight;
        const QTransform toScreen = QTransform::fromTranslate(region.x(), region.y())
            * QTransform(place.width() / output.width(), 0, 0, place.height() / output.height(), place.x(), place.y());
        const QRegion covered = open & toScreen.mapRect(QRectF(frame->shown.rect())).toRect();
        if (covered.isEmpty())
            continue;
        open -= covered;
        // Only what is needed of it: far enlarged, the whole would be beyond what a painter can count.
        const QRect part
            = toScreen.inverted().mapRect(QRectF(covered.boundingRect())).toAlignedRect().adjusted(-1, -1, 1, 1)
            & frame->shown.rect();
        const bool areSquares = output == imageSize && toScreen.m11() >= 1;
        painter.save();
        painter.setClipRegion(covered, Qt::IntersectClip);
        if (frame->isOpaque)
            painter.setCompositionMode(QPainter::CompositionMode_Source);
        else
            painter.fillRect(covered.boundingRect(), Checkerboard());
        painter.setRenderHint(
            QPainter::SmoothPixmapTransform, !areSquares && !isHurried && output != place.size().toSize());
        painter.drawImage(toScreen.mapRect(QRectF(part)), frame->shown, part);
        painter.restore();
    }
}

QColor CViewFrames::GetColourAt(QPointF fraction) const
{
    for (const Frame* frame : BestFirst()) {
        const auto& [output, region] = frame->made.sight;
        const QPoint pixel(int(fraction.x() * output.width()), int(fraction.y() * output.height()));
        if (region.contains(pixel))
            return (frame->own.isNull() ? frame->shown : frame->own).pixelColor(pixel - region.topLeft());
    }
    return {};
}

} // namespace orv
