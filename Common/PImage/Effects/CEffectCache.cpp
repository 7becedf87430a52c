#include "Common/PImage/Effects/CEffectCache.h"

namespace orv {

Planes CEffectCache::Get(
    std::string_view name, const QRect& image, std::vector<float> settings, const std::function<Planes()>& make)
{
    Entry& entry = m_entries[name];
    if (entry.planes.empty() || entry.image != image || entry.settings != settings) {
        entry.planes.clear(); // its memory is free for the new ones
        entry = {image, std::move(settings), make()};
    }
    return entry.planes;
}

} // namespace orv
