// Reads the plain samples that scanning and developing programs hand on: P5 is grey, P6 colour; P2 and P3 are the same
// as text.
#include "Common/Codecs/Pnm/PnmDecoder.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <string_view>

namespace orv {

namespace {

bool IsPnm(std::span<const uint8_t> head)
{
    return head.size() > 8 && head[0] == 'P' && std::string_view("2356").find(char(head[1])) != std::string_view::npos
        && std::isspace(head[2]);
}

// Passes over blanks and comments.
uint32_t NextNumber(const std::vector<uint8_t>& text, size_t& at)
{
    for (; at < text.size() && !std::isdigit(text[at]); ++at)
        if (text[at] == '#')
            while (at + 1 < text.size() && text[at] != '\n')
                ++at;
    uint32_t number = 0;
    for (; at < text.size() && std::isdigit(text[at]); ++at)
        number = std::min(number * 10 + (text[at] - '0'), 1'000'000U);
    return number;
}

class CPnmDecoder : public CDecoder {
public:
    explicit CPnmDecoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader()
    {
        const auto head = m_input.Read(0, 4096);
        if (!IsPnm(head))
            return ORV_E_UNSUPPORTED;
        m_isText = head[1] < '5';
        m_samples = head[1] == '3' || head[1] == '6' ? 3 : 1;
        size_t at = 2;
        for (uint32_t* const number : {&m_width, &m_height, &m_most})
            *number = NextNumber(head, at);
        m_pixelsAt = at + 1;
        return m_width == 0 || m_height == 0 || m_most == 0 || m_most > 0xFFFF ? ORV_E_DAMAGED : ORV_OK;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.flags = m_samples == 1 ? 2 : 0;
        info.width = m_width;
        info.height = m_height;
        info.bits = m_most > 0xFF ? 16 : 8;
        info.samples = m_samples;
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        if (m_isText) {
            if (!FitsInMemory(m_input.Size()))
                return ORV_E_MEMORY;
            m_text = m_input.Read(m_pixelsAt, m_input.Size(), UINT64_MAX);
            m_textAt = 0;
        }
        m_row = 0;
        m_isDeep = m_most > 0xFF && what.flags & ORV_D_DEEP;
        frame.width = m_width;
        frame.height = m_height;
        frame.format = m_isDeep ? (m_samples == 1 ? PixelCode::Gray16 : PixelCode::RGBA64)
            : m_samples == 1    ? PixelCode::Gray8
                                : PixelCode::BGR24;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        const size_t bytes = size_t(m_width) * m_samples * (m_most > 0xFF ? 2 : 1);
        for (count = std::min(count, m_height - m_row); done < count; ++done, ++m_row) {
            const auto row
                = m_isText ? NextRowOfText(bytes) : m_input.Read(m_pixelsAt + uint64_t(m_row) * bytes, bytes);
            if (row.size() < bytes)
                return ORV_E_DAMAGED; // cut
            ConvertRow(row.data(), to + stride * int64_t(done));
        }
        return ORV_OK;
    }

    void End() override { m_text = {}; }

private:
    // In bytes, as the other kinds have it.
    std::vector<uint8_t> NextRowOfText(size_t bytes)
    {
        std::vector<uint8_t> row;
        while (row.size() < bytes && m_textAt < m_text.size()) {
            const uint32_t value = std::min(NextNumber(m_text, m_textAt), m_most);
            if (m_most > 0xFF)
                row.push_back(uint8_t(value >> 8));
            row.push_back(uint8_t(value));
        }
        return row;
    }

    void ConvertRow(const uint8_t* from, uint8_t* to) const
    {
        const auto put = [&to](uint16_t value) {
            std::memcpy(to, &value, sizeof value);
            to += sizeof value;
        };
        const uint32_t range = m_isDeep ? 0xFFFF : 0xFF;
        for (uint32_t x = 0; x < m_width; ++x) {
            uint32_t pixel[3]{};
            for (uint32_t i = 0; i < m_samples; ++i) {
                uint32_t value = *from++;
                if (m_most > 0xFF)
                    value = value << 8 | *from++;
                pixel[i] = (std::min(value, m_most) * range + m_most / 2) / m_most;
            }
            if (m_isDeep) {
                for (uint32_t i = 0; i < m_samples; ++i)
                    put(uint16_t(pixel[i]));
                if (m_samples == 3)
                    put(0xFFFF);
            } else {
                for (uint32_t i = m_samples; i > 0; --i) // blue first
                    *to++ = uint8_t(pixel[i - 1]);
            }
        }
    }

    CInput m_input;
    uint32_t m_width = 0, m_height = 0, m_most = 0, m_samples = 0; // the third: of one sample
    uint64_t m_pixelsAt = 0;
    std::vector<uint8_t> m_text;
    size_t m_textAt = 0;
    uint32_t m_row = 0;
    bool m_isText = false, m_isDeep = false;
};

} // namespace

const CodecReader PnmReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('P', 'P', 'M', 0),
        .name = "PPM",
        .description = "Portable Pixmap",
        .extensions = "ppm\0pgm\0",
        .colour = 0x8C8C8C,
        .blobs = 0,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) { return int(IsPnm(head)); },
    .open = OpenDecoder<CPnmDecoder>,
};

} // namespace orv
