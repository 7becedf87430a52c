// Reads the flattened picture of layered documents, their metadata and their thumbnail.
#include "Common/Codecs/Psd/PsdDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"
#include "Common/Codecs/CToSrgb.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace orv {

namespace {

enum Mode : uint32_t { Bits = 0, Gray = 1, Indexed = 2, Rgb = 3, Cmyk = 4, Duotone = 8, Lab = 9 };

unsigned KindOfResource(uint32_t id)
{
    switch (id) {
    case 1028:
        return kIptc;
    case 1039:
        return kIcc;
    case 1058:
        return kExif;
    case 1060:
        return kXmp;
    default:
        return 0;
    }
}

// Reads forward through one channel of the picture.
class CChannel {
public:
    CChannel(const CInput& input, uint64_t at)
        : m_input(&input)
        , m_position(at)
    {
    }

    bool Read(uint8_t* to, size_t count)
    {
        while (count > 0) {
            if (m_used == m_buffer.size()) {
                m_buffer = m_input->Read(m_position, 64 << 10);
                m_position += m_buffer.size();
                m_used = 0;
                if (m_buffer.empty())
                    return false;
            }
            const size_t part = std::min(count, m_buffer.size() - m_used);
            std::copy_n(m_buffer.data() + m_used, part, to);
            m_used += part;
            to += part;
            count -= part;
        }
        return true;
    }

    // One row of packed bytes; what a damaged one has too much is dropped.
    bool ReadPacked(uint8_t* to, size_t count, size_t packedSize)
    {
        m_packed.resize(packedSize);
        if (!Read(m_packed.data(), packedSize))
            return false;
        size_t done = 0;
        for (size_t at = 0; at < packedSize && done < count;) {
            const auto head = int8_t(m_packed[at++]);
            if (head >= 0) {
                const size_t length = std::min({size_t(head) + 1, count - done, packedSize - at});
                std::copy_n(m_packed.data() + at, length, to + done);
                at += size_t(head) + 1;
                done += length;
            } else if (head != -128 && at < packedSize) {
                const size_t length = std::min(size_t(1 - head), count - done);
                std::fill_n(to + done, length, m_packed[at++]);
                done += length;
            }
        }
        std::fill_n(to + done, count - done, uint8_t(0));
        return true;
    }

private:
    const CInput* m_input;
    uint64_t m_position;
    std::vector<uint8_t> m_buffer, m_packed;
    size_t m_used = 0;
};

class CPsdDecoder : public CDecoder {
public:
    explicit CPsdDecoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader()
    {
        const uint32_t version = Number(4, 2);
        m_isLarge = version == 2;
        m_channels = Number(12, 2);
        m_height = Number(14, 4);
        m_width = Number(18, 4);
        m_depth = Number(22, 2);
        m_mode = Mode(Number(24, 2));
        if (version < 1 || version > 2 || m_width == 0 || m_height == 0 || m_channels == 0 || m_channels > 56)
            return ORV_E_DAMAGED;
        if ((m_depth != 8 && m_depth != 16 && !(m_depth == 1 && m_mode == Bits)) || ColourChannels() == 0
            || m_channels < ColourChannels())
            return ORV_E_UNSUPPORTED;

        uint64_t at = 26;
        m_colours = m_input.Read(at + 4, Number(at, 4));
        at += 4 + Number(at, 4);
        const uint64_t resources = at + 4;
        at += 4 + Number(at, 4);
        ReadResources(resources, at);
        const uint64_t layers = m_isLarge ? uint64_t(Number(at, 4)) << 32 | Number(at + 4, 4) : Number(at, 4);
        m_pixelsAt = at + (m_isLarge ? 8 : 4) + layers;
        m_hasAlpha
            = m_channels > ColourChannels() && (m_mode == Rgb || m_mode == Gray) && IsTransparent(m_pixelsAt - layers);
        return m_pixelsAt < m_input.Size() ? ORV_OK : ORV_E_DAMAGED;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.width = m_width;
        info.height = m_height;
        info.bits = m_depth;
        info.samples = ColourChannels() + m_hasAlpha;
        info.blobs = m_blobs.Kinds();
        info.dpi_x = m_dpiX;
        info.dpi_y = m_dpiY;
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override { return m_blobs.Send(kinds, sink); }

    int GetPreview(uint32_t /*page*/, uint32_t /*wantWidth*/, uint32_t /*wantHeight*/, orv_preview& preview) override
    {
        if (m_thumbnailSize <= 28)
            return ORV_E_MISSING;
        preview.code = ORV_CODE('J', 'P', 'G', 0);
        preview.width = Number(m_thumbnailAt + 4, 4);
        preview.height = Number(m_thumbnailAt + 8, 4);
        preview.offset = m_thumbnailAt + 28;
        preview.length = m_thumbnailSize - 28;
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override;
    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override;

private:
    [[nodiscard]] uint32_t Number(uint64_t at, size_t count) const
    {
        uint32_t value = 0;
        for (const uint8_t byte : m_input.Read(at, count))
            value = value << 8 | byte;
        return value;
    }

    [[nodiscard]] uint32_t ColourChannels() const
    {
        switch (m_mode) {
        case Bits:
        case Gray:
        case Indexed:
        case Duotone:
            return 1;
        case Rgb:
        case Lab:
            return 3;
        case Cmyk:
            return 4;
        default:
            return 0;
        }
    }

    // Else further channels are saved selections. The count of layers is negative then, wherever it stands.
    [[nodiscard]] bool IsTransparent(uint64_t at) const
    {
        const uint64_t wide = m_isLarge ? 4 : 0; // the upper half of a length
        if (at + wide + 6 > m_pixelsAt)
            return false;
        if (Number(at + wide, 4) != 0)
            return Number(at + wide + 4, 2) & 0x8000;
        at += wide + 4;
        for (at += 4 + Number(at, 4); at + 12 <= std::min(m_pixelsAt, m_input.Size());
             at += 12 + (uint64_t(Number(at + 8, 4)) + 3) / 4 * 4) {
            if (Number(at + 4, 4) == ORV_CODE('6', '1', 't', 'M')) // "Mt16"
                return true;
            if (Number(at + 4, 4) == ORV_CODE('6', '1', 'r', 'L')) // "Lr16", the layers of 16 bits
                return Number(at + 12 + wide, 2) & 0x8000;
        }
        return false;
    }

    void ReadResources(uint64_t at, uint64_t end)
    {
        std::vector<MetaBlock> blocks;
        end = std::min(end, m_input.Size()); // the length may be made up
        while (at + 12 <= end) {
            const uint32_t id = Number(at + 4, 2);
            const uint32_t name = (Number(at + 6, 1) + 2) / 2 * 2;
            const uint32_t size = Number(at + 6 + name, 4);
            const uint64_t body = at + 10 + name;
            const unsigned kind = KindOfResource(id);
            if (kind && size > 0)
                blocks.push_back({kind, m_input.Read(body, size)});
            if (id == 1005 && size >= 16) { // in 65536ths, whatever unit it is shown in
                m_dpiX = (Number(body, 4) + 0x8000ULL) >> 16;
                m_dpiY = (Number(body + 8, 4) + 0x8000ULL) >> 16;
            }
            if (id == 1036) {
                m_thumbnailAt = body;
                m_thumbnailSize = size;
            }
            at = body + (uint64_t(size) + 1) / 2 * 2;
        }
        m_blobs = CMetaBlobs(std::move(blocks));
        if (m_mode == Cmyk || m_mode == Lab) {
            const auto profile = m_blobs.Find(ORV_BLOB_ICC);
            m_inks.emplace(m_mode == Lab ? InkColours::Lab : InkColours::CmykInverted, profile);
            m_blobs.Remove(ORV_BLOB_ICC);
        }
    }

    void Assemble(uint8_t* to) const;

    CInput m_input;
    CMetaBlobs m_blobs;
    bool m_isLarge = false, m_hasAlpha = false;
    uint32_t m_channels = 0, m_width = 0, m_height = 0, m_depth = 8, m_dpiX = 0, m_dpiY = 0;
    Mode m_mode = Rgb;
    std::vector<uint8_t> m_colours; // three planes of 256
    uint64_t m_thumbnailAt = 0, m_thumbnailSize = 0, m_pixelsAt = 0;
    std::optional<CToSrgb> m_inks;

    std::vector<CChannel> m_readers;            // while a decode runs
    std::vector<uint32_t> m_packedSizes;        // of all rows of all channels; empty: not packed
    std::vector<std::vector<uint8_t>> m_planes; // the current row
    uint32_t m_row = 0;
};

int CPsdDecoder::Begin(const orv_decode& /*what*/, orv_frame& frame)
{
    const uint32_t packing = Number(m_pixelsAt, 2);
    if (packing > 1)
        return ORV_E_UNSUPPORTED;
    const uint64_t rowBytes = (uint64_t(m_width) * m_depth + 7) / 8;
    m_readers.clear();
    m_packedSizes.clear();
    uint64_t at = m_pixelsAt + 2;
    if (packing == 1) {
        const size_t width = m_isLarge ? 4 : 2;
        const auto sizes = m_input.Read(at, uint64_t(m_channels) * m_height * width);
        if (sizes.size() < uint64_t(m_channels) * m_height * width)
            return ORV_E_DAMAGED;
        for (size_t i = 0; i < sizes.size(); i += width) {
            uint32_t size = 0;
            for (size_t byte = 0; byte < width; ++byte)
                size = size << 8 | sizes[i + byte];
            if (size > 2 * rowBytes + 128)
                return ORV_E_DAMAGED;
            m_packedSizes.push_back(size);
        }
        at += sizes.size();
    }
    for (uint32_t channel = 0; channel < ColourChannels() + m_hasAlpha; ++channel) {
        m_readers.emplace_back(m_input, at);
        if (packing == 0)
            at += rowBytes * m_height;
        else
            for (uint32_t row = 0; row < m_height; ++row)
                at += m_packedSizes[size_t(channel) * m_height + row];
    }
    m_planes.assign(m_readers.size(), std::vector<uint8_t>(size_t(rowBytes)));
    m_row = 0;
    frame.width = m_width;
    frame.height = m_height;
    frame.format = m_hasAlpha                        ? PixelCode::BGRA32
        : ColourChannels() == 1 && m_mode != Indexed ? PixelCode::Gray8
                                                     : PixelCode::BGR24;
    return ORV_OK;
}

int CPsdDecoder::Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done)
{
    for (; done < count && m_row < m_height; ++done, ++m_row) {
        for (size_t channel = 0; channel < m_readers.size(); ++channel) {
            auto& plane = m_planes[channel];
            const bool whole = m_packedSizes.empty()
                ? m_readers[channel].Read(plane.data(), plane.size())
                : m_readers[channel].ReadPacked(plane.data(), plane.size(), m_packedSizes[channel * m_height + m_row]);
            if (!whole)
                return ORV_E_DAMAGED;
        }
        Assemble(to + stride * int64_t(done));
    }
    return ORV_OK;
}

void CPsdDecoder::Assemble(uint8_t* to) const
{
    const size_t step = m_depth == 16 ? 2 : 1; // the high bytes
    const auto sample = [&](size_t channel, uint32_t x) { return m_planes[channel][x * step]; };
    if (m_inks) {
        const size_t inks = m_planes.size();
        std::vector<uint8_t> row(size_t(m_width) * inks);
        for (uint32_t x = 0; x < m_width; ++x)
            for (size_t ink = 0; ink < inks; ++ink)
                row[x * inks + ink] = sample(ink, x);
        return m_inks->ConvertRow(row.data(), to, m_width);
    }
    for (uint32_t x = 0; x < m_width; ++x)
        if (m_hasAlpha) { // the colours are stored as they look on white
            const int alpha = sample(m_planes.size() - 1, x);
            for (const size_t channel : {2, 1, 0}) {
                const int onWhite = sample(m_mode == Gray ? 0 : channel, x);
                *to++ = uint8_t(alpha == 0 ? onWhite : std::max(255 - ((255 - onWhite) * 255 + alpha / 2) / alpha, 0));
            }
            *to++ = uint8_t(alpha);
        } else if (m_mode == Bits)
            *to++ = m_planes[0][x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
        else if (m_mode == Indexed)
            for (const size_t plane : {2, 1, 0}) {
                const size_t at = plane * 256 + sample(0, x);
                *to++ = at < m_colours.size() ? m_colours[at] : 0;
            }
        else if (m_planes.size() == 1)
            *to++ = sample(0, x);
        else
            for (const size_t channel : {2, 1, 0})
                *to++ = sample(channel, x);
}

} // namespace

const CodecReader PsdReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('P', 'S', 'D', 0),
        .name = "PSD",
        .description = "Layered document",
        .extensions = "psd\0psb\0",
        .colour = 0x3C64B4,
        .blobs = AllPictureBlobs & ~(1U << ORV_BLOB_TEXT),
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) { return int(head.size() > 26 && std::memcmp(head.data(), "8BPS", 4) == 0); },
    .open = OpenDecoder<CPsdDecoder>,
};

} // namespace orv
