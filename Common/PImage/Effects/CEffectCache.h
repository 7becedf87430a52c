// CEffectCache: what effects have learnt about the whole of their input, kept while only their settings change.
//
// Whoever draws the same input again and again holds one and hands it to each new effect; when the input's pixels
// change it takes a new one, or calls Clear. One rendering at a time uses it.
#pragma once

#include "Common/PImage/Effects/CPlane.h"

#include <map>
#include <string_view>

namespace orv {

class CEffectCache {
public:
    void Clear() { m_entries.clear(); }

    // The planes called `name` (a literal), if they were made for this `image` with these `settings`; else what `make`
    // answers, which takes their place. No planes means that the work was stopped.
    [[nodiscard]] Planes Get(
        std::string_view name, const QRect& image, std::vector<float> settings, const std::function<Planes()>& make);

private:
    struct Entry {
        QRect image;
        std::vector<float> settings;
        Planes planes;
    };
    std::map<std::string_view, Entry> m_entries;
};

} // namespace orv
