// CScaledPixels: a layer's image or mask at the size at which it is drawn. Only what is looked at is ever scaled.
//
// It lives for one rendering: while it holds the layer's buffer, a stroke would have to copy that. Places are those of
// the rendering, in storage rows.
#pragma once

#include "Common/LayerEngine/BlankPixels.h"
#include "Common/LayerEngine/CDIBAndCachedVersions.h"
#include "Common/LayerEngine/Private/Drawing/CTileStore.h"

namespace orv {

// Pixels somewhere in a rendering.
struct PixelPiece {
    PixelFormat format = FormatNone;
    int bytesPerPixel = 0;
    QPoint origin; // where their first column and storage row lie
    uint8_t* bits = nullptr;
    size_t stride = 0;
    std::shared_ptr<void> tile; // unless they are those of a buffer, which has to stay

    [[nodiscard]] static PixelPiece Of(CDIB& buffer, QPoint origin)
    {
        return {buffer.GetPixelFormat(), buffer.GetBytesPerPixel(), origin, buffer.GetBits(), buffer.GetStride(), {}};
    }
    [[nodiscard]] uint8_t* At(int x, int y) const
    {
        return bits + size_t(y - origin.y()) * stride + ptrdiff_t(x - origin.x()) * bytesPerPixel;
    }
    explicit operator bool() const { return bits; }
};

// What stays from one rendering to the next.
struct ScaledMemory {
    uint64_t stamp = 0;
    QRect place;
    CTileStore<PixelPiece> tiles;
};

class CScaledPixels {
public:
    // Forgets the tiles of the memory that are out of date. Throws std::bad_alloc, as does GetPiece.
    CScaledPixels(const CDIBAndCachedVersions& pixels, const QRect& place, ScaledMemory& memory, bool isDraft);

    // Shown in place of these pixels, where it lies.
    void SetPreview(std::unique_ptr<CScaledPixels> preview);

    [[nodiscard]] bool IsEmpty() const { return !m_pixels; }
    [[nodiscard]] const QRect& GetPlace() const { return m_place; }
    [[nodiscard]] const QRect& GetChanged() const { return m_changed; } // since the memory was last used
    [[nodiscard]] std::optional<Blank> GetBlank() const { return m_pPreview ? std::nullopt : m_blank; }

    // Pixels that cover an area within the place. For many threads at once.
    [[nodiscard]] PixelPiece GetPiece(const QRect& area) const;

private:
    [[nodiscard]] PixelPiece GetOwnPiece(const QRect& area) const;

    CDIBPtr m_pixels;
    QRect m_place, m_changed;
    CTileStore<PixelPiece>& m_tiles;
    bool m_isDraft;
    std::optional<Blank> m_blank;
    std::unique_ptr<CScaledPixels> m_pPreview;
};

} // namespace orv
