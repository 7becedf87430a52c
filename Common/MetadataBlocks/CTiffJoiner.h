// CTiffJoiner: makes a TIFF file of pages of other TIFF files, with their pixels' bytes and their tags unchanged.
#pragma once

#include "Common/MetadataBlocks/MetadataBlocks.h"

namespace orv {

class CTiffJoiner {
public:
    explicit CTiffJoiner(ByteSink sink)
        : m_sink(std::move(sink))
    {
    }

    // Upright, and stored like the page's own but for their size and their strips.
    struct NewPixels {
        uint32_t width = 0, height = 0, rowsPerStrip = 0;
        std::vector<std::vector<uint8_t>> strips;
        bool areSidesSwapped = false;
    };

    struct Wishes {
        std::function<bool(uint64_t done, uint64_t total)> progress = {}; // false stops
        uint32_t noteOffset = 0;           // where the maker note's own pointers expect it; 0: where it lies
        const NewPixels* pixels = nullptr; // Unsupported for a page with layers, which would not follow
        // Gets the page's orientation mark, and answers the one that it shall have.
        std::function<uint16_t(uint32_t)> orientation = {};
    };

    // Pages count as decoders count them: reduced copies belong to the page before them and go along. The first page
    // decides the byte order. Unsupported, with nothing written, for a page of the other order and for kinds that
    // can't be taken apart (BigTIFF, the first way to hold JPEG data): these have to be encoded anew.
    MetaResult AddPage(const ByteSource& source, uint32_t page, const Wishes& wishes);

private:
    ByteSink m_sink;
    bool m_big = false;
    uint64_t m_end = 0;  // 0: no header yet
    uint64_t m_link = 4; // the pointer that leads to the next directory
};

} // namespace orv
