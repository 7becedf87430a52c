#include "Common/Codecs/Orvc/OrvcEncoder.h"

#include "Common/Codecs/Orvc/OrvcStrips.h"
#include "Common/MetadataBlocks/OrvcBlocks.h"

#include <turbojpeg.h>

#include <algorithm>
#include <array>
#include <future>

namespace orv {

namespace {

constexpr uint32_t s_pixelFormats[]{
    PixelCode::BGRA32, PixelCode::RGBA64, PixelCode::BGR24, PixelCode::Gray8, PixelCode::Gray16};
constexpr uint32_t PreviewSide = 1024;

OrvcPageHead HeadOf(const orv_page& page)
{
    const bool isGrey = page.format == PixelCode::Gray8 || page.format == PixelCode::Gray16,
               isDeep = page.format == PixelCode::RGBA64 || page.format == PixelCode::Gray16;
    return {page.width, page.height,
        isGrey                                ? 1U
            : page.format == PixelCode::BGR24 ? 3U
                                              : 4U,
        isDeep ? 16U : 8U, page.dpi_x, page.dpi_y};
}

// On white; each pixel is the average of up to nine.
std::vector<uint8_t> MakePreview(const orv_page& page)
{
    const OrvcPageHead head = HeadOf(page);
    const uint64_t longer = std::max({page.width, page.height, PreviewSide});
    const auto side
        = [&](uint64_t pixels) { return std::max<uint64_t>(1, (pixels * PreviewSide + longer / 2) / longer); };
    const uint64_t width = side(page.width), height = side(page.height), taps = longer > PreviewSide ? 3 : 1;
    const auto places = [&](uint64_t count, uint64_t from) {
        std::vector<size_t> all(count * taps);
        for (size_t i = 0; i < all.size(); ++i)
            all[i] = (2 * i + 1) * from / (2 * all.size());
        return all;
    };
    const std::vector<size_t> columns = places(width, page.width), rows = places(height, page.height);
    const size_t bytes = head.bits / 8;
    const auto order = head.channels == 1 ? std::array{0U, 0U, 0U}
        : bytes == 1                      ? std::array{2U, 1U, 0U}
                                          : std::array{1U, 3U, 5U};

    std::vector<uint8_t> small;
    std::vector<uint32_t> sums;
    for (size_t y = 0; y < rows.size(); y += taps) {
        sums.assign(width * 3, 0);
        for (const size_t row : std::span(rows).subspan(y, taps))
            for (size_t x = 0; x < columns.size(); ++x) {
                const uint8_t* pixel = static_cast<const uint8_t*>(page.pixels) + page.stride * int64_t(row)
                    + columns[x] * head.channels * bytes;
                const uint32_t alpha = head.channels == 4 ? pixel[4 * bytes - 1] : 255;
                for (size_t i = 0; i < 3; ++i)
                    sums[(taps == 1 ? x : x / 3) * 3 + i]
                        += pixel[head.channels == 1 ? bytes - 1 : order[i]] * alpha + 255 * (255 - alpha);
            }
        for (const uint32_t sum : sums)
            small.push_back(uint8_t(sum / uint32_t(255 * taps * taps)));
    }

    unsigned long size = tjBufSize(int(width), int(height), TJSAMP_420);
    std::vector<uint8_t> jpeg(size);
    uint8_t* to = jpeg.data();
    const std::unique_ptr<void, decltype(&tjDestroy)> library(tjInitCompress(), tjDestroy);
    const bool isMade = library
        && tjCompress2(library.get(), small.data(), int(width), 0, int(height), TJPF_RGB, &to, &size, TJSAMP_420, 88,
               TJFLAG_NOREALLOC)
            == 0;
    jpeg.resize(isMade ? size : 0);
    return jpeg;
}

class COrvcEncoder : public CEncoder {
public:
    explicit COrvcEncoder(const orv_output& output)
        : m_writer(SinkOf(output))
    {
    }

    int WritePage(const orv_page& page, const void* /*options*/, const orv_progress& progress) override
    {
        for (const orv_blob& blob : std::span(page.blobs, page.blob_count))
            if (blob.kind == ORV_BLOB_LAYER_TEXT && blob.size > OrvcLongestDescription) // it would never open again
                return ORV_E_UNSUPPORTED;
        const OrvcPageHead head = HeadOf(page);
        if (head.Format() != page.format || page.width == 0 || page.height == 0)
            return ORV_E_ARGUMENT;
        const size_t atOnce = OrvcStripsAtOnce(head);
        m_strips.resize(std::max(m_strips.size(), atOnce));
        std::vector<std::future<std::optional<uint32_t>>> checksums(atOnce);
        const auto start = [&](uint32_t number) {
            checksums[number % atOnce]
                = std::async(std::launch::async, [&, number, &strip = m_strips[number % atOnce]] {
                      const bool isPacked
                          = strip.Pack(head, number, static_cast<const uint8_t*>(page.pixels), page.stride);
                      return isPacked ? std::optional(OrvcChecksum(strip.stored)) : std::nullopt;
                  });
        };
        for (uint32_t number = 0; number < atOnce; ++number)
            start(number);

        WriteWhatComesFirst(page, head);
        for (uint32_t number = 0; number < head.StripCount(); ++number) {
            const std::optional<uint32_t> checksum = checksums[number % atOnce].get();
            if (!checksum)
                return ORV_E_MEMORY;
            if (!m_writer.Add(OrvcType::Strip, m_pages, m_strips[number % atOnce].stored, *checksum))
                return ORV_E_SPACE;
            if (progress.step && !progress.step(progress.ctx, number + 1, head.StripCount()))
                return ORV_E_CANCELLED;
            if (number + atOnce < head.StripCount())
                start(uint32_t(number + atOnce));
        }
        ++m_pages;
        return ORV_OK;
    }

    int Finish() override { return m_writer.Finish() ? ORV_OK : ORV_E_SPACE; }

private:
    // A failure shows with the first strip.
    void WriteWhatComesFirst(const orv_page& page, const OrvcPageHead& head)
    {
        const std::span blobs(page.blobs, page.blob_count);
        const auto bytesOf
            = [](const orv_blob& blob) { return std::span(static_cast<const uint8_t*>(blob.data), blob.size); };
        if (m_pages == 0) {
            m_writer.Add(OrvcType::Preview, 0, MakePreview(page));
            for (const orv_blob& blob : blobs)
                if (const std::optional<OrvcType> type = OrvcTypeOf(blob.kind))
                    m_writer.Add(*type, 0, bytesOf(blob));
        }
        m_writer.Add(OrvcType::Page, m_pages, {reinterpret_cast<const uint8_t*>(&head), sizeof head});
        for (const orv_blob& blob : blobs)
            if (blob.kind == ORV_BLOB_LAYER_TEXT)
                m_writer.Add(OrvcType::Description, m_pages, bytesOf(blob));
    }

    COrvcWriter m_writer;
    uint32_t m_pages = 0;
    std::vector<OrvcStrip> m_strips;
};

} // namespace

const CodecWriter OrvcWriter = {
    .format = {
        .flags = ORV_F_MULTIPAGE | ORV_F_LAYERS,
        .code = ORV_CODE('O', 'R', 'V', 'C'),
        .name = "ORVC",
        .description = "Picture with layers",
        .extensions = "orvc\0",
        .colour = -1,
        .blobs = AllWrittenBlobs,
        .native_blobs = AllWrittenBlobs,
    },
    .options = {},
    .pixelFormats = s_pixelFormats,
    .optionsSize = 0,
    .start = [](const orv_output& out, std::unique_ptr<CEncoder>& encoder) {
        encoder = std::make_unique<COrvcEncoder>(out);
        return int(ORV_OK);
    },
};

} // namespace orv
