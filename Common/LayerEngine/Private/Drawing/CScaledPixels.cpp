#include "Common/LayerEngine/Private/Drawing/CScaledPixels.h"

#include "Common/LayerEngine/Private/Drawing/TileMemory.h"
#include "Common/LayerEngine/Private/Reduce.h"
#include "Common/PImage/CDIBFactory.h"
#include "Common/PImage/Convert.h"

#include <cstring>

namespace orv {

namespace {

CDIBPtr Needed(CDIBPtr dib)
{
    if (!dib)
        throw std::bad_alloc();
    return dib;
}

PixelPiece MakePiece(const CDIB& like, const QRect& area)
{
    const size_t stride = size_t(area.width()) * size_t(like.GetBytesPerPixel());
    const std::shared_ptr<void> tile = AllocateTile(stride * size_t(area.height()));
    return {like.GetPixelFormat(), like.GetBytesPerPixel(), area.topLeft(), static_cast<uint8_t*>(tile.get()), stride,
        tile};
}

void CopyArea(const PixelPiece& from, const PixelPiece& to, const QRect& area)
{
    for (int y = area.top(); y <= area.bottom(); ++y)
        std::memcpy(to.At(area.left(), y), from.At(area.left(), y), size_t(area.width() * to.bytesPerPixel));
}

} // namespace

CScaledPixels::CScaledPixels(
    const CDIBAndCachedVersions& pixels, const QRect& place, ScaledMemory& memory, bool isDraft)
    : m_pixels(pixels.GetVersion())
    , m_place(m_pixels ? place : QRect())
    , m_tiles(memory.tiles)
    , m_isDraft(isDraft)
    , m_blank(WhichBlank(m_pixels))
{
    if (m_pixels && !CanReduce(*m_pixels))
        m_pixels = Needed(IP_ConvertPixelFormat(m_pixels, FormatBGRA32));

    const std::optional<QRect> patched = memory.place == m_place ? pixels.GetChangeSince(memory.stamp) : std::nullopt;
    if (!patched)
        m_changed = memory.place | m_place;
    else if (!patched->isEmpty()) {
        const double scaleX = double(place.width()) / m_pixels->GetWidth();
        const double scaleY = double(place.height()) / m_pixels->GetHeight();
        const QTransform toPlace(scaleX, 0, 0, -scaleY, place.x(), place.y() + place.height());
        m_changed = toPlace.mapRect(QRectF(*patched)).toAlignedRect() & place;
    }
    m_tiles.Drop(m_changed);
    memory.stamp = pixels.GetStamp();
    memory.place = m_place;
}

void CScaledPixels::SetPreview(std::unique_ptr<CScaledPixels> preview)
{
    m_changed |= preview->GetChanged();
    if (!preview->IsEmpty())
        m_pPreview = std::move(preview);
}

PixelPiece CScaledPixels::GetOwnPiece(const QRect& area) const
{
    if (m_place.size() == m_pixels->GetSize())
        return PixelPiece::Of(*m_pixels, m_place.topLeft());
    const std::vector<QRect> tiles = TilesOf(area);
    const PixelPiece joined = tiles.size() > 1 ? MakePiece(*m_pixels, area) : PixelPiece();
    for (const QRect& tile : tiles) {
        const QRect part = tile & m_place;
        const PixelPiece piece = m_tiles.Get(tile, [&] {
            const PixelPiece made = MakePiece(*m_pixels, part);
            ReducePart(
                *m_pixels, m_place.size(), part.translated(-m_place.topLeft()), m_isDraft, made.bits, made.stride);
            return made;
        });
        if (!joined)
            return piece;
        CopyArea(piece, joined, part & area);
    }
    return joined;
}

PixelPiece CScaledPixels::GetPiece(const QRect& area) const
{
    const QRect previewed = m_pPreview ? m_pPreview->m_place & area : QRect();
    if (previewed.isEmpty())
        return GetOwnPiece(area);
    const PixelPiece preview = m_pPreview->GetOwnPiece(previewed);
    if (previewed == area)
        return preview;

    CDIBPtr part = Needed(
        CDIBFactory::GetInstance()->GetSimilarDIB(*m_pPreview->m_pixels, previewed.width(), previewed.height()));
    CopyArea(preview, PixelPiece::Of(*part, previewed.topLeft()), previewed);
    part = Needed(IP_ConvertPixelFormat(part, m_pixels->GetPixelFormat()));
    const PixelPiece joined = MakePiece(*m_pixels, area);
    CopyArea(GetOwnPiece(area), joined, area);
    CopyArea(PixelPiece::Of(*part, previewed.topLeft()), joined, previewed);
    return joined;
}

} // namespace orv
