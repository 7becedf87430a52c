// Gives made-up files to one module, the way the helper process does: everything that a program asks of a picture.
// See run.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/orv_plugin.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <vector>

namespace {

constexpr uint64_t MemoryLimit = 64 << 20, PixelLimit = 1 << 22; // small: many files a second
constexpr uint32_t MaxPages = 4, RowsAtOnce = 100;

int64_t ReadAt(void* ctx, uint64_t offset, void* to, uint64_t count)
{
    const auto& input = *static_cast<const orv_input*>(ctx);
    if (offset >= input.total)
        return 0;
    count = std::min(count, input.total - offset);
    std::memcpy(to, static_cast<const uint8_t*>(input.ctx) + offset, count);
    return int64_t(count);
}

size_t BytesPerPixel(uint32_t format)
{
    return format == 48 ? 8 : format == 296 ? 4 : format == 40 ? 3 : format == 80 || format == 37 ? 2 : 1;
}

void Decode(const orv_decoder& decoder, void* image, int page, uint32_t flags, uint32_t want)
{
    orv_decode order{};
    order.size = sizeof order;
    order.page = page;
    order.flags = flags;
    order.want_width = order.want_height = want;
    orv_frame frame{};
    frame.size = sizeof frame;
    if (decoder.begin(image, &order, &frame) != ORV_OK)
        return;
    const uint64_t stride = uint64_t(frame.width) * BytesPerPixel(frame.format);
    if (stride * frame.height + frame.scratch <= MemoryLimit) {
        // A block of its own, so that a byte written too far is noticed.
        const uint32_t count = frame.flags & 1 ? frame.height : RowsAtOnce;
        std::vector<uint8_t> rows(stride * count);
        uint32_t done = 0;
        for (uint32_t row = 0; row < frame.height; row += done)
            if (decoder.rows(image, rows.data(), int64_t(stride), std::min(count, frame.height - row), &done) != ORV_OK
                || done == 0)
                break;
    }
    decoder.end(image);
}

int TakeBlob(void* sum, const orv_blob* blob)
{
    for (uint64_t i = 0; i < blob->size; ++i) // every byte has to be there
        *static_cast<unsigned*>(sum) += static_cast<const uint8_t*>(blob->data)[i];
    return 1;
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const orv_host host{sizeof(orv_host), ORV_API, [](int, const char*) {}, MemoryLimit, PixelLimit};
    static const auto* decoder = static_cast<const orv_decoder*>(orv_plugin_query(ORV_API, ORV_DECODER, &host));

    // By read_at: so the bounds of the file are checked by ourselves, not by the block it lies in.
    orv_input whole{};
    whole.total = size;
    whole.ctx = const_cast<uint8_t*>(data);
    orv_input input{};
    input.size = sizeof input;
    input.name = "";
    input.total = size;
    input.read_at = ReadAt;
    input.ctx = &whole;

    decoder->probe(data, std::min<size_t>(size, 4096), "");
    void* image = nullptr;
    if (decoder->open(&input, &image) != ORV_OK)
        return 0;
    orv_image_info info{};
    info.size = sizeof info;
    unsigned sum = 0;
    if (decoder->image_info(image, &info) == ORV_OK)
        for (uint32_t page = 0; page < std::min(std::max(info.pages, 1U), MaxPages); ++page) {
            orv_page_info pageInfo{};
            pageInfo.size = sizeof pageInfo;
            if (decoder->page_info(image, page, &pageInfo) != ORV_OK)
                break;
            if (uint64_t(pageInfo.width) * pageInfo.height > host.pixel_limit)
                break;
            decoder->blobs(image, page, ~0U, TakeBlob, &sum);
            orv_preview preview{};
            preview.size = sizeof preview;
            decoder->preview(image, page, 160, 160, &preview);
            Decode(*decoder, image, int(page), ORV_D_ALPHA | (page % 2 ? ORV_D_DEEP : 0), page % 2 ? 0 : 64);
            Decode(*decoder, image, int(page), ORV_D_DEEP, 0);
        }
    decoder->close(image);
    return 0;
}
