#include "Common/PImage/Drawing/CBrushStroke.h"

#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/Fill.h"
#include "Common/PImage/Filters/Blur/CGaussianBlur.h"
#include "Common/PImage/Filters/Colour/CNegative.h"
#include "Common/PImage/Filters/Params/RepairParams.h"
#include "Common/PImage/Filters/Repair/CRepairBrush.h"
#include "Common/PImage/Filters/Selection/CMagicWandSelector.h"
#include "Common/PImage/Strokes/DrawingInstruction.h"

#include <cmath>
#include <mutex>

namespace orv {

namespace {

constexpr int TileSide = 256;

// `visit(x, count)` for each part of the columns that lies in one tile.
template<typename Visit>
void ForEachRun(int left, int end, const Visit& visit)
{
    for (int x = left, count = 0; x < end; x += count) {
        count = std::min(end - x, TileSide - x % TileSide);
        visit(x, count);
    }
}

size_t PlaceInTile(int x, int y)
{
    return size_t(y % TileSide) * TileSide + size_t(x % TileSide);
}

int64_t AreaOf(const QRect& rect)
{
    return int64_t(rect.width()) * rect.height();
}

CDIBPtr MakeNib(int width, int feathering)
{
    const int side = width + 2 * feathering;
    const CDIBPtr disc = CDIBFactory::GetInstance()->GetGrayDIB(side, side);
    if (!disc)
        return {};
    const float middle = float(side - 1) / 2, rim = float(width + 1) / 2;
    std::ignore = ParallelRows(side, 64, [&](int first, int end) {
        for (int y = first; y < end; ++y) {
            uint8_t* row = disc->GetScanLine(y);
            const float down = float(y) - middle;
            for (int x = 0; x < side; ++x) {
                const float across = float(x) - middle;
                row[x] = uint8_t(std::clamp(rim - std::sqrt(across * across + down * down), 0.F, 1.F) * 255 + 0.5F);
            }
        }
    });
    CGaussianBlurParams soft;
    soft.m_radius = float(feathering);
    return feathering > 0 ? CGaussianBlur().Apply(disc, soft) : disc;
}

// At most a diagonal step from each point to the next.
QPolygon Densified(const QPolygon& line)
{
    QPolygon dense{line.first()};
    for (const QPoint to : line) {
        const QPoint from = dense.last(), way = to - from;
        const int steps = std::max(std::abs(way.x()), std::abs(way.y()));
        for (int step = 1; step <= steps; ++step)
            dense << from + way * (double(step) / steps);
    }
    return dense;
}

} // namespace

CDIBPtr GetNib(int width, int feathering)
{
    static std::mutex s_lock; // guards the two below
    static std::pair<int, int> s_key;
    static CDIBPtr& s_nib = *new CDIBPtr; // outlives the factory
    const std::scoped_lock lock(s_lock);
    if (std::exchange(s_key, {width, feathering}) != std::pair(width, feathering) || !s_nib)
        s_nib = MakeNib(width, feathering);
    return s_nib;
}

int GetAutoSpacing(int width, int feathering)
{
    const double byEdge = std::trunc(250.0 * feathering / width),
                 bySize = (width + feathering) / std::max(width / 100.0, 3.0);
    return int(std::max({std::min(bySize, byEdge), width * 0.025 + 0.5, 1.0}));
}

int GetPressureFeathering(int width, int feathering, int pressure)
{
    return std::max(feathering, int((1 - pressure / 100.0) * 0.3 * width));
}

CBrushStroke::CBrushStroke(IPaintSurface& surface, const CAirbrushInstructions& style, BrushSurroundings surroundings)
    : m_surface(surface)
    , m_pStyle(std::static_pointer_cast<const CAirbrushInstructions>(style.Clone()))
    , m_surroundings(std::move(surroundings))
    , m_kind(BrushKind(style.ToolNumber))
    , m_rect(surface.GetRect())
{
    if (m_rect.isEmpty())
        return;
    for (CDIBPtr* picture : {&m_surroundings.selection, &m_surroundings.guide})
        if (*picture && (*picture)->GetSize() != m_rect.size())
            *picture = {};
    const bool hasOpacity = m_kind == BrushKind::Paint || m_kind == BrushKind::Eraser;
    const int percent = std::clamp(hasOpacity ? style.Level : style.Opacity, 0, 100);
    const int most = std::min(m_rect.width(), m_rect.height());
    m_flow = uint32_t(0x10101 * percent / 100);
    m_diameter = std::clamp(style.GetDiameter(m_rect.size()), 1, most);
    m_feathering = std::min(style.GetFeatherWidth(m_rect.size()), most);
    if (m_kind == BrushKind::Mask)
        m_feathering = GetPressureFeathering(m_diameter, m_feathering, percent);
    m_nib = GetNib(m_diameter, m_feathering);
    m_tiles.resize(TileIndex(m_rect.right(), m_rect.bottom()) + 1);
}

size_t CBrushStroke::TileIndex(int x, int y) const
{
    return size_t(y / TileSide) * size_t(m_rect.right() / TileSide + 1) + size_t(x / TileSide);
}

// A smart brush covers only what looks like the pixel under its middle.
CBrushStroke::Dab CBrushStroke::MakeDab(QPoint centre) const
{
    const int side = m_nib->GetWidth();
    const QRect place(centre - QPoint(side / 2, side / 2), m_nib->GetSize()), inside = place & m_rect;
    const CDIBPtr& guide = m_surroundings.guide;
    if (!guide || m_pStyle->Mode < 0 || m_pStyle->Mode >= CAirbrushInstructions::s_plainMode || inside.isEmpty())
        return {place, m_nib};

    CMagicWandSelectorParams wand;
    wand.m_seedColor
        = guide->GetPixelBGRA(std::clamp(centre.x(), 0, m_rect.right()), std::clamp(centre.y(), 0, m_rect.bottom()));
    wand.m_compareMode = WandMode(m_pStyle->Mode);
    wand.m_tolerance = m_pStyle->Rate;
    const CDIBPtr part = CutPart(guide, inside), alike = part ? CMagicWandSelector().Apply(part, wand) : part;
    for (int y = 0; alike && y < inside.height(); ++y) {
        const uint8_t* nib = PixelAt(*m_nib, inside.left() - place.left(), inside.top() - place.top() + y);
        uint8_t* row = PixelAt(*alike, 0, y);
        for (int x = 0; x < inside.width(); ++x)
            row[x] = uint8_t(row[x] * nib[x] / 255);
    }
    return {inside, alike};
}

bool CBrushStroke::Flush()
{
    if (!m_nib)
        return false;
    // Dabs that lie close together share one patch.
    const int64_t largestPatch = std::max<int64_t>(3 * AreaOf(m_nib->GetRect()), TileSide * TileSide);
    std::vector<Dab> batch;
    QRect area;
    for (; m_stamped < m_dabs.size(); ++m_stamped) {
        const Dab dab = MakeDab(m_dabs[m_stamped]);
        const QRect inside = dab.place & m_rect;
        if (inside.isEmpty())
            continue;
        if (!batch.empty() && (AreaOf(area | inside) > largestPatch || batch.size() >= 64)
            && !Stamp(std::exchange(batch, {}), std::exchange(area, {})))
            return false;
        if (!dab.nib)
            return false;
        batch.push_back(dab);
        area |= inside;
    }
    return batch.empty() || Stamp(batch, area);
}

bool CBrushStroke::PrepareTiles(const QRect& area)
{
    const bool hasEffect = IsEffectBrush(m_kind) || IsRepairBrush(m_kind);
    for (int y = area.top() / TileSide * TileSide; y <= area.bottom(); y += TileSide)
        for (int x = area.left() / TileSide * TileSide; x <= area.right(); x += TileSide) {
            Tile& tile = m_tiles[TileIndex(x, y)];
            tile.coverage.resize(size_t(TileSide) * TileSide);
            if (hasEffect && !tile.effect)
                tile.effect = MakeBrushEffect(
                    m_surface, QRect(x, y, TileSide, TileSide) & m_rect, *m_pStyle, m_surroundings.effect);
            if (hasEffect && !tile.effect)
                return false;
        }
    return true;
}

void CBrushStroke::CoverRow(const Dab& dab, int y)
{
    if (y < dab.place.top() || y > dab.place.bottom())
        return;
    const QRect inside = dab.place & m_rect;
    const uint32_t flow = m_flow;
    ForEachRun(inside.left(), inside.right() + 1, [&](int x, int count) {
        const uint8_t* nib = PixelAt(*dab.nib, x - dab.place.left(), y - dab.place.top());
        uint16_t* covered = &m_tiles[TileIndex(x, y)].coverage[PlaceInTile(x, y)];
        for (int i = 0; i < count; ++i)
            covered[i] += uint16_t(((0xFFFFU - covered[i]) * (nib[i] * flow >> 8) + 0xFFFF) >> 16);
    });
}

void CBrushStroke::PaintPatchRow(CDIB& patch, const QRect& area, int y, RowPaint paint) const
{
    const CDIBPtr& selection = m_surroundings.selection;
    ForEachRun(area.left(), area.right() + 1, [&](int x, int count) {
        const Tile& tile = m_tiles[TileIndex(x, y)];
        if (tile.effect) {
            paint.pixels = PixelAt(*tile.effect, x % TileSide, y % TileSide);
            paint.step = patch.GetBytesPerPixel();
        }
        PaintRow(patch, QPoint(x, y) - area.topLeft(), {&tile.coverage[PlaceInTile(x, y)], size_t(count)},
            selection ? PixelAt(*selection, x, y) : nullptr, paint);
    });
}

bool CBrushStroke::Stamp(std::span<const Dab> dabs, const QRect& area)
{
    const CDIBPtr patch = m_surface.GetOriginal(area);
    if (!patch || !PrepareTiles(area))
        return false;
    const bool clears = m_kind == BrushKind::Eraser && patch->HasAlpha();
    const PackedPixel colour(*patch, m_pStyle->Colour, clears ? 0 : 0xFFFF);
    const RowPaint paint{.pixels = colour.bytes.data(),
        .mode = m_kind == BrushKind::Paint ? BlendMode(m_pStyle->BlendMode) : BlendMode::Normal,
        .alpha = clears             ? AlphaChannelBlend::AlphaOnly
            : IsEffectBrush(m_kind) ? AlphaChannelBlend::KeepAlpha
                                    : AlphaChannelBlend::Over};
    std::ignore = ParallelRows(area.height(), std::max(32768 / area.width(), 1), [&](int first, int end) {
        for (int y = area.top() + first; y < area.top() + end; ++y) {
            for (const Dab& dab : dabs)
                CoverRow(dab, y);
            PaintPatchRow(*patch, area, y, paint);
        }
    });
    m_bounds |= area;
    return m_surface.Put(patch, area.topLeft());
}

CDIBPtr CBrushStroke::GetCoverage(const QRect& area) const
{
    const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(area.width(), area.height());
    if (!mask || !IP_Fill(mask, {}))
        return {};
    const QRect inside = area & m_bounds;
    for (int y = inside.top(); y <= inside.bottom(); ++y)
        ForEachRun(inside.left(), inside.right() + 1, [&](int x, int count) {
            const std::vector<uint16_t>& coverage = m_tiles[TileIndex(x, y)].coverage;
            const uint8_t* selected = m_surroundings.selection ? PixelAt(*m_surroundings.selection, x, y) : nullptr;
            uint8_t* to = PixelAt(*mask, x - area.left(), y - area.top());
            for (int i = 0; i < count && !coverage.empty(); ++i)
                to[i] = uint8_t(coverage[PlaceInTile(x + i, y)] / 257 * (selected ? selected[i] : 255) / 255);
        });
    return mask;
}

CBrushStroke::Mending CBrushStroke::PrepareMending() const
{
    const QPoint offset = GetCloneOffset(*m_pStyle, m_rect.size());
    const QRect bounds = m_bounds;
    if ((m_kind != BrushKind::Heal && m_kind != BrushKind::BlendedClone)
        || CRepairBrush::ClipRects(m_rect.size(), bounds, offset).isEmpty())
        return {};
    // The seam needs some of the picture around the stroke.
    const QRect seam = bounds.adjusted(-m_diameter, -m_diameter, m_diameter, m_diameter) & m_rect;
    const QRect area = (seam | seam.translated(offset)) & m_rect;
    CRepairBrushParams params;
    params.m_nibWidth = m_diameter;
    params.m_feathering = m_feathering;
    params.m_pImage = GetCoverage(area);
    params.m_bounds = seam.translated(-area.topLeft());
    params.m_position = offset;
    params.m_points = Densified(m_dabs).translated(-area.topLeft());
    return [=, heals = m_kind == BrushKind::Heal, source = m_surface.GetOriginal(area),
               selection = m_surroundings.selection](const Progress& progress) mutable {
        params.m_progress = progress;
        const QRect part = bounds.translated(-area.topLeft());
        const CDIBPtr mended = CutPart(!source ? source
                : heals                        ? CRepairBrush().Apply(source, params)
                                               : CBlendedCloneBrush().Apply(source, params),
            part);
        if (!mended || !selection)
            return mended;
        const CDIBPtr patch = CutPart(source, part); // the soft seam may not reach out of the selection
        const std::vector<uint16_t> full(size_t(part.width()), 0xFFFF);
        for (int y = 0; patch && y < part.height(); ++y)
            PaintRow(*patch, {0, y}, full, PixelAt(*selection, bounds.left(), bounds.top() + y),
                {.pixels = PixelAt(*mended, 0, y),
                    .step = patch->GetBytesPerPixel(),
                    .alpha = AlphaChannelBlend::AllChannels});
        return patch;
    };
}

bool DrawStroke(IPaintSurface& surface, const CAirbrushInstructions& stroke, const BrushSurroundings& surroundings,
    const Progress& progress)
{
    if (stroke.Invert) {
        const CDIBPtr all = surface.GetOriginal(surface.GetRect());
        return all && surface.Put(CNegative().Apply(all, CNegativeParams()), {});
    }
    const auto kind = BrushKind(stroke.ToolNumber);
    const bool hasPixels = (kind >= BrushKind::Paint && kind <= BrushKind::Heal) || kind == BrushKind::Eraser
        || kind == BrushKind::BlendedClone;
    if (!hasPixels)
        return false;
    CBrushStroke brush(surface, stroke, surroundings);
    for (const QPointF point : stroke.Points)
        brush.AddDab(ToStrokePixel(point, surface.GetRect().size()));
    if (!brush.Flush())
        return false;
    const CBrushStroke::Mending mend = brush.PrepareMending();
    return !mend || surface.Put(mend(progress), brush.GetBounds().topLeft());
}

} // namespace orv
