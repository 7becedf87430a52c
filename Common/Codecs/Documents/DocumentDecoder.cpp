// Shows the pages of documents. They are drawn at any size; what LibreOffice reads is made a PDF file first.
#include "Common/Codecs/Documents/DocumentDecoder.h"

#include "Common/Codecs/Documents/ConvertedDocuments.h"

#include <poppler/cpp/poppler-document.h>
#include <poppler/cpp/poppler-page-renderer.h>
#include <poppler/cpp/poppler-page.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <string_view>

namespace orv {

namespace {

constexpr uint64_t s_largestPdf = 1 << 30;
constexpr double s_pointsPerInch = 72, s_dotsPerInch = 150;
constexpr double s_longestSide = 20'000;

class CPdfDecoder : public CDecoder {
public:
    explicit CPdfDecoder(const CInput& input)
        : CPdfDecoder(input.Read(0, input.Size(), s_largestPdf))
    {
    }

    int ReadHeader()
    {
        if (!m_document || m_document->pages() < 1)
            return ORV_E_DAMAGED;
        return m_document->is_locked() ? ORV_E_UNSUPPORTED : ORV_OK; // it has a password
    }

    uint32_t PageCount() const override { return uint32_t(m_document->pages()); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        const auto shown = GetPage(page);
        if (!shown)
            return ORV_E_DAMAGED;
        const auto [width, height] = GetSize(*shown);
        info.flags = 0x10;
        info.width = width;
        info.height = height;
        info.bits = 8;
        info.samples = 3;
        info.dpi_x = info.dpi_y = uint32_t(s_dotsPerInch);
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        m_page = GetPage(uint32_t(what.page));
        if (!m_page)
            return ORV_E_DAMAGED;
        m_size = GetSize(*m_page);
        if (what.want_width && what.want_height)
            m_size = {what.want_width, what.want_height};
        frame.flags = 1;
        frame.width = m_size.width;
        frame.height = m_size.height;
        frame.format = PixelCode::BGR24;
        frame.scratch = uint64_t(m_size.width) * m_size.height * 3;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t /*count*/, uint32_t& done) override
    {
        poppler::page_renderer renderer;
        renderer.set_image_format(poppler::image::format_bgr24);
        renderer.set_render_hints(poppler::page_renderer::antialiasing | poppler::page_renderer::text_antialiasing);
        const Size native = GetSize(*m_page);
        const poppler::image drawn = renderer.render_page(m_page.get(), s_dotsPerInch * m_size.width / native.width,
            s_dotsPerInch * m_size.height / native.height, 0, 0, int(m_size.width), int(m_size.height));
        if (!drawn.is_valid() || drawn.width() < int(m_size.width) || drawn.height() < int(m_size.height))
            return ORV_E_DAMAGED;
        for (uint32_t y = 0; y < m_size.height; ++y)
            std::memcpy(to + stride * int64_t(y), drawn.const_data() + int64_t(drawn.bytes_per_row()) * y,
                size_t(m_size.width) * 3);
        done = m_size.height;
        return ORV_OK;
    }

protected:
    explicit CPdfDecoder(std::vector<uint8_t> pdf)
        : m_bytes(std::move(pdf))
    {
        if (!m_bytes.empty())
            m_document.reset(poppler::document::load_from_raw_data(
                reinterpret_cast<const char*>(m_bytes.data()), int(m_bytes.size())));
    }

private:
    struct Size {
        uint32_t width = 0, height = 0;
    };

    [[nodiscard]] std::unique_ptr<poppler::page> GetPage(uint32_t page) const
    {
        return std::unique_ptr<poppler::page>(m_document->create_page(int(page)));
    }

    static Size GetSize(const poppler::page& page)
    {
        const poppler::rectf box = page.page_rect();
        double width = std::abs(box.width()), height = std::abs(box.height());
        const auto turned = page.orientation();
        if (turned == poppler::page::landscape || turned == poppler::page::seascape)
            std::swap(width, height);
        const double scale = std::min(s_dotsPerInch / s_pointsPerInch, s_longestSide / std::max({width, height, 1.0}));
        return {
            std::max(1U, uint32_t(std::lround(width * scale))), std::max(1U, uint32_t(std::lround(height * scale)))};
    }

    std::vector<uint8_t> m_bytes; // the library reads them when it draws
    std::unique_ptr<poppler::document> m_document;
    std::unique_ptr<poppler::page> m_page;
    Size m_size;
};

class COfficeDecoder : public CPdfDecoder {
public:
    explicit COfficeDecoder(const CInput& input)
        : CPdfDecoder(ReadAsPdf(input))
    {
    }
};

constexpr CodecReader MakeOfficeReader(uint32_t code, const char* name, const char* description, const char* extensions)
{
    return {
        .format = {.flags = ORV_F_DOCUMENT,
            .code = code,
            .name = name,
            .description = description,
            .extensions = extensions,
            .colour = 0x6B8FB5,
            .blobs = 0,
            .native_blobs = 0},
        .probe = [](std::span<const uint8_t>) { return 0; }, // all of them are ZIP or compound files
        .open = OpenDecoder<COfficeDecoder>,
    };
}

} // namespace

const CodecReader PdfReader = {
    .format = {.flags = ORV_F_DOCUMENT,
        .code = ORV_CODE('P', 'D', 'F', 0),
        .name = "PDF",
        .description = "Portable Document Format",
        .extensions = "pdf\0",
        .colour = 0xB5584F,
        .blobs = 0,
        .native_blobs = 0},
    .probe =
        [](std::span<const uint8_t> head) {
            const std::string_view text(reinterpret_cast<const char*>(head.data()), head.size());
            return int(text.substr(0, 1024).find("%PDF-") != text.npos);
        },
    .open = OpenDecoder<CPdfDecoder>,
};

const CodecReader TextDocumentReader
    = MakeOfficeReader(ORV_CODE('D', 'O', 'C', 0), "DOC", "Text document", "docx\0doc\0");
const CodecReader SpreadsheetReader
    = MakeOfficeReader(ORV_CODE('X', 'L', 'S', 0), "XLS", "Spreadsheet", "xlsx\0xls\0xlsb\0");
const CodecReader PresentationReader
    = MakeOfficeReader(ORV_CODE('P', 'P', 'T', 0), "PPT", "Presentation", "pptx\0ppt\0pps\0ppsx\0");
const CodecReader RtfReader = MakeOfficeReader(ORV_CODE('R', 'T', 'F', 0), "RTF", "Rich Text Format", "rtf\0");

} // namespace orv
