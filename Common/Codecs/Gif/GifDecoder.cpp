// Reads GIF files. Each frame is a page that shows the whole picture as it stands at that moment.
#include "Common/Codecs/Gif/GifDecoder.h"

#include "Common/Codecs/Gif/CGifStream.h"

#include <algorithm>
#include <cstring>

namespace orv {

namespace {

constexpr uint32_t MaxFrames = 10'000;

// The picture as it grows from frame to frame.
class CCanvas {
public:
    CCanvas(const CInput& input, uint32_t width, uint32_t height)
        : m_stream(input)
        , m_width(width)
        , m_height(height)
        , m_pixels(size_t(width) * height)
    {
    }

    [[nodiscard]] uint32_t NextFrame() const { return m_next; }
    [[nodiscard]] const uint32_t* Row(uint32_t y) const { return m_pixels.data() + size_t(y) * m_width; }

    // False when the file ends within the frame; what came before that is drawn.
    bool Draw()
    {
        Dispose();
        if (!m_stream.IsOpen() || !m_stream.NextFrame(m_frame))
            return false;
        ++m_next;
        if (m_frame.disposal == DISPOSE_PREVIOUS)
            m_before = m_pixels;
        const auto colours = m_stream.Colours();
        std::vector<uint8_t> line(m_frame.width);
        // Interlaced: every eighth row, those between, and so on.
        constexpr uint32_t starts[]{0, 4, 2, 1}, steps[]{8, 8, 4, 2};
        for (int pass = 0; pass < (m_frame.interlaced ? 4 : 1); ++pass)
            for (uint32_t y = m_frame.interlaced ? starts[pass] : 0; y < m_frame.height;
                 y += m_frame.interlaced ? steps[pass] : 1) {
                if (!m_stream.ReadLine(line.data(), m_frame.width))
                    return false;
                DrawLine(y, line, colours);
            }
        return true;
    }

private:
    void DrawLine(uint32_t y, const std::vector<uint8_t>& line, const std::array<uint32_t, 256>& colours)
    {
        if (m_frame.y + y >= m_height || m_frame.x >= m_width)
            return;
        uint32_t* to = m_pixels.data() + size_t(m_frame.y + y) * m_width + m_frame.x;
        const uint32_t count = std::min(m_frame.width, m_width - m_frame.x);
        for (uint32_t x = 0; x < count; ++x)
            if (line[x] != m_frame.transparent)
                to[x] = colours[line[x]];
    }

    // What the frame before asked for.
    void Dispose()
    {
        if (m_frame.disposal == DISPOSE_PREVIOUS && !m_before.empty())
            m_pixels = m_before;
        else if (m_frame.disposal == DISPOSE_BACKGROUND && m_frame.x < m_width)
            for (uint32_t y = m_frame.y; y < std::min(m_frame.y + m_frame.height, m_height); ++y)
                std::fill_n(m_pixels.data() + size_t(y) * m_width + m_frame.x,
                    std::min(m_frame.width, m_width - m_frame.x), 0U);
    }

    CGifStream m_stream;
    uint32_t m_width, m_height;
    std::vector<uint32_t> m_pixels, m_before;
    GifFrame m_frame;
    uint32_t m_next = 0;
};

class CGifDecoder : public CDecoder {
public:
    explicit CGifDecoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader()
    {
        CGifStream stream(m_input);
        if (!stream.IsOpen())
            return ORV_E_DAMAGED;
        m_width = stream.Width();
        m_height = stream.Height();
        GifFrame frame;
        while (m_delays.size() < MaxFrames && stream.NextFrame(frame)) {
            if (m_delays.empty()) { // some files announce no size, or one that is too small for their first frame
                m_width = std::max(m_width, frame.x + frame.width);
                m_height = std::max(m_height, frame.y + frame.height);
            }
            m_delays.push_back(frame.delayMs);
        }
        m_loops = stream.Loops();
        return m_delays.empty() ? ORV_E_DAMAGED : ORV_OK;
    }

    [[nodiscard]] uint32_t PageCount() const override { return uint32_t(m_delays.size()); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        info.width = m_width;
        info.height = m_height;
        info.bits = 8;
        info.samples = 1;
        info.delay_ms = m_delays[page];
        info.loops = m_loops;
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        if (!FitsInMemory(uint64_t(m_width) * m_height * 8))
            return ORV_E_MEMORY;
        const auto page = uint32_t(what.page);
        if (!m_canvas || m_canvas->NextFrame() > page + 1) // backwards: from the start again
            m_canvas = std::make_unique<CCanvas>(m_input, m_width, m_height);
        m_whole = true;
        while (m_whole && m_canvas->NextFrame() <= page) {
            m_whole = m_canvas->Draw();
            if (what.progress.step && !what.progress.step(what.progress.ctx, m_canvas->NextFrame(), page + 1))
                return ORV_E_CANCELLED;
        }
        m_row = 0;
        frame.width = m_width;
        frame.height = m_height;
        frame.format = PixelCode::BGRA32;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        if (!m_canvas)
            return ORV_E_STATE;
        for (; done < count && m_row < m_height; ++done, ++m_row)
            std::memcpy(to + stride * int64_t(done), m_canvas->Row(m_row), size_t(m_width) * 4);
        return m_row == m_height && !m_whole ? ORV_E_DAMAGED : ORV_OK;
    }

private:
    CInput m_input;
    uint32_t m_width = 0, m_height = 0, m_loops = 1;
    std::vector<uint32_t> m_delays;    // of each frame, in milliseconds
    std::unique_ptr<CCanvas> m_canvas; // kept from page to page: they are asked for in order
    bool m_whole = true;
    uint32_t m_row = 0;
};

} // namespace

const CodecReader GifReader = {
    .format = {
        .flags = ORV_F_ANIMATED,
        .code = ORV_CODE('G', 'I', 'F', 0),
        .name = "GIF",
        .description = "Graphics Interchange Format",
        .extensions = "gif\0",
        .colour = 0xB464C8,
        .blobs = 0,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        return int(head.size() > 6 && (std::memcmp(head.data(), "GIF87a", 6) == 0 || std::memcmp(head.data(), "GIF89a", 6) == 0));
    },
    .open = OpenDecoder<CGifDecoder>,
};

} // namespace orv
