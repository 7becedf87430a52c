// Gives made-up files to one module, the way the helper process does: everything that a program asks of a picture.
// See run.
#define ORV_PLUGIN_BUILD
#include "Common/Codecs/orv_plugin.h"

#include <zlib.h>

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
        const uint32_t count = frame.flags & 1 ? frame.height : std::min(frame.height, RowsAtOnce);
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

// The jobs that make a new file of an old one.
void Rewrite(const orv_encoder& encoder, const orv_input& input)
{
    orv_output output{};
    output.size = sizeof output;
    output.write_at = [](void*, uint64_t offset, const void* from, uint64_t count) -> int64_t {
        const orv_blob bytes{0, 0, from, std::min<uint64_t>(count, 4096)};
        unsigned sum = 0;
        return TakeBlob(&sum, &bytes) && offset + count <= MemoryLimit ? int64_t(count) : -1;
    };
    // A maker note in it makes TIFF files be laid out anew.
    constexpr uint8_t exif[]{
        'I', 'I', 42, 0, 8, 0, 0, 0, 1, 0, 0x7C, 0x92, 7, 0, 6, 0, 0, 0, 26, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6};
    const orv_blob blobs[]{{ORV_BLOB_EXIF, 0, exif, sizeof exif}, {ORV_BLOB_XMP, 0, "<x/>", 4},
        {ORV_BLOB_ICC, 0, "", 0}, {ORV_BLOB_IPTC, 0, "\x1C\2\5\0\1a", 6}};
    encoder.set_blobs(0, &input, &output, 0, blobs, 3 + input.total % 2, nullptr);

    void* job = nullptr;
    if (encoder.start(ORV_CODE('T', 'I', 'F', 'F'), &output, 0, &job) != ORV_OK)
        return;
    for (uint32_t page = 0; page < 2; ++page)
        encoder.copy_page(job, &input, page, nullptr);
    encoder.finish(job, 0);
}

// Else no change to a layered file would get past its check sums. Its index is left to be rebuilt.
void MendChecksums(std::vector<uint8_t>& file)
{
    uint64_t length = 0;
    for (size_t head = 16; head + 20 <= file.size() && std::memcmp(&file[head], "INDX", 4) != 0; head += 20 + length) {
        std::memcpy(&length, &file[head + 8], 8);
        if (length > file.size() - head - 20)
            return;
        const auto sum = uint32_t(crc32_z(0, file.data() + head + 20, length));
        std::memcpy(&file[head + 16], &sum, 4);
    }
    file.pop_back();
}

// The first byte chooses the maker.
void ReadNote(const orv_makernotes& notes, const uint8_t* data, size_t size)
{
    constexpr const char* makers[]{
        "Canon", "CASIO", "OLYMPUS", "NIKON", "FUJIFILM", "Minolta", "PENTAX", "SONY", "Panasonic", "SAMSUNG", "EPSON"};
    if (size < 2)
        return;
    const orv_note note{sizeof(orv_note), 8U | uint32_t(data[0] >> 7) << 31, data + 1, size - 1,
        makers[data[0] % 128 % std::size(makers)], "X1", 0, nullptr};
    notes.decode(
        &note, [](void*, const orv_note_value*) { return 1; }, nullptr);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size)
{
    static const orv_host host{sizeof(orv_host), ORV_API, [](int, const char*) {}, MemoryLimit, PixelLimit};
    static const auto* decoder = static_cast<const orv_decoder*>(orv_plugin_query(ORV_API, ORV_DECODER, &host));
    static const auto* encoder = static_cast<const orv_encoder*>(orv_plugin_query(ORV_API, ORV_ENCODER, &host));
    static const auto* notes = static_cast<const orv_makernotes*>(orv_plugin_query(ORV_API, ORV_MAKERNOTES, &host));
    if (notes)
        ReadNote(*notes, data, size);
    if (!decoder)
        return 0;

    std::vector<uint8_t> mended;
    if (size > 16 && std::memcmp(data, "ORVC", 4) == 0 && data[8] % 2 == 0) {
        MendChecksums(mended = {data, data + size});
        data = mended.data();
        size = mended.size();
    }

    // By read_at: so the bounds of the file are checked by ourselves, not by the block it lies in.
    orv_input whole{};
    whole.total = size;
    whole.ctx = const_cast<uint8_t*>(data);
    orv_input input{};
    input.size = sizeof input;
    input.name = "a.tga"; // the one kind that its bytes don't tell
    input.total = size;
    input.read_at = ReadAt;
    input.ctx = &whole;

    if (encoder)
        Rewrite(*encoder, input);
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
