// CDIBAndCachedVersions: a picture, and the smaller and flatter versions of it that are asked for again and again.
//
// A cheap value: copies share the pixels and the versions. Any number of threads may read one. The buffers that it
// hands out are shared too and must not be written to; Change and WritePatch are the ways to change pixels.
#pragma once

#include "Common/PImage/CDIB.h"

#include <functional>
#include <memory>
#include <optional>

namespace orv {

enum class PixelDepth { Full, Low }; // Low: 8 bits a channel will do

class CDIBAndCachedVersions {
public:
    CDIBAndCachedVersions() = default;
    explicit CDIBAndCachedVersions(CDIBPtr master);

    void SetImage(CDIBPtr master) { *this = CDIBAndCachedVersions(std::move(master)); }
    [[nodiscard]] bool IsEmpty() const { return !m_pShared; }
    [[nodiscard]] QSize GetSize() const; // 0 x 0 when empty

    [[nodiscard]] CDIBPtr GetVersion(PixelDepth depth = PixelDepth::Full) const;
    // The two sizes that were asked for last are kept.
    [[nodiscard]] CDIBPtr GetScaled(QSize size, PixelDepth depth = PixelDepth::Full) const;
    // A part of the scaled version, counted from the top left.
    [[nodiscard]] CDIBPtr GetRect(QSize size, const QRect& part, PixelDepth depth = PixelDepth::Full) const;
    [[nodiscard]] CDIBPtr GetThumbnail(int longerSide) const;

    // Calls `change` with pixels that nobody else holds, to change some in this area, or none and return false. Pixels
    // that others hold too are copied first. False without memory.
    bool Change(const QRect& area, const std::function<bool(const CDIBPtr& pixels)>& change);
    // Replaces all channels of the pixels under the patch, which has the picture's format; `at` counts from the top
    // left.
    bool WritePatch(const CDIBPtr& patch, QPoint at);

    // Another number for all other pixels that this program has seen; 0 when empty.
    [[nodiscard]] uint64_t GetStamp() const;
    // Where patches changed the picture since it had that stamp. Nothing when that isn't known.
    [[nodiscard]] std::optional<QRect> GetChangeSince(uint64_t stamp) const;

    bool operator==(const CDIBAndCachedVersions& other) const { return GetStamp() == other.GetStamp(); }

private:
    struct Shared;
    std::shared_ptr<Shared> m_pShared;
};

} // namespace orv
