// Reads SVG drawings: decoded at any size. What they refer to outside of themselves isn't loaded.
#include "Common/Codecs/Svg/SvgDecoder.h"

#include <librsvg/rsvg.h>

#include <algorithm>
#include <cmath>
#include <string_view>

namespace orv {

namespace {

constexpr uint64_t MaxFileSize = 64 << 20;
constexpr double MaxSide = 32'000; // of the painting library

class CSvgDecoder : public CDecoder {
public:
    explicit CSvgDecoder(const CInput& input)
    {
        const std::vector<uint8_t> bytes = input.Read(0, input.Size(), MaxFileSize);
        // Without the place of the file the library finds nothing beside it.
        m_handle.reset(bytes.empty() ? nullptr : rsvg_handle_new_from_data(bytes.data(), bytes.size(), nullptr));
    }

    int ReadHeader()
    {
        if (!m_handle)
            return ORV_E_DAMAGED;
        rsvg_handle_set_dpi(m_handle.get(), 96);
        if (!rsvg_handle_get_intrinsic_size_in_pixels(m_handle.get(), &m_width, &m_height)) {
            gboolean hasBox = FALSE;
            RsvgRectangle box{};
            rsvg_handle_get_intrinsic_dimensions(m_handle.get(), nullptr, nullptr, nullptr, nullptr, &hasBox, &box);
            m_width = hasBox ? box.width : 512;
            m_height = hasBox ? box.height : 512;
        }
        const double scale = std::min(1.0, MaxSide / std::max(m_width, m_height));
        m_width = std::ceil(m_width * scale);
        m_height = std::ceil(m_height * scale);
        return m_width >= 1 && m_height >= 1 ? ORV_OK : ORV_E_DAMAGED;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.flags = 0x10;
        info.width = uint32_t(m_width);
        info.height = uint32_t(m_height);
        info.bits = 8;
        info.samples = 4;
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        m_size = {what.want_width ? what.want_width : uint32_t(m_width),
            what.want_height ? what.want_height : uint32_t(m_height)};
        frame.flags = 1;
        frame.width = m_size[0];
        frame.height = m_size[1];
        frame.format = PixelCode::BGRA32;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t /*count*/, uint32_t& done) override
    {
        std::fill_n(to, stride * int64_t(m_size[1]), uint8_t(0));
        const std::unique_ptr<cairo_surface_t, decltype(&cairo_surface_destroy)> surface(
            cairo_image_surface_create_for_data(to, CAIRO_FORMAT_ARGB32, int(m_size[0]), int(m_size[1]), int(stride)),
            cairo_surface_destroy);
        const std::unique_ptr<cairo_t, decltype(&cairo_destroy)> painter(cairo_create(surface.get()), cairo_destroy);
        const RsvgRectangle area{0, 0, double(m_size[0]), double(m_size[1])};
        const bool drawn = rsvg_handle_render_document(m_handle.get(), painter.get(), &area, nullptr);
        cairo_surface_flush(surface.get());
        for (uint32_t y = 0; y < m_size[1]; ++y)
            MakeStraight(to + stride * int64_t(y), m_size[0]);
        done = m_size[1];
        return drawn ? ORV_OK : ORV_E_DAMAGED;
    }

private:
    struct Release {
        void operator()(RsvgHandle* handle) const { g_object_unref(handle); }
    };

    // The painting library multiplies colours with their alpha.
    static void MakeStraight(uint8_t* row, uint32_t pixels)
    {
        for (uint32_t x = 0; x < pixels; ++x, row += 4)
            for (int channel = 0; channel < 3 && row[3] != 0 && row[3] != 255; ++channel)
                row[channel] = uint8_t(std::min((row[channel] * 255 + row[3] / 2) / row[3], 255));
    }

    std::unique_ptr<RsvgHandle, Release> m_handle;
    double m_width = 0, m_height = 0;
    std::array<uint32_t, 2> m_size{};
};

} // namespace

const CodecReader SvgReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('S', 'V', 'G', 0),
        .name = "SVG",
        .description = "Scalable Vector Graphics",
        .extensions = "svg\0svgz\0",
        .colour = 0xD2A03C,
        .blobs = 0,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        const std::string_view text(reinterpret_cast<const char*>(head.data()), head.size());
        return int(text.find("<svg") != text.npos && text.find('<') < 64);
    },
    .open = OpenDecoder<CSvgDecoder>,
};

} // namespace orv
