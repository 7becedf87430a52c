// The C side of CDecoder: sizes of records, and no exception across the border.
#include "Common/Codecs/CDecoder.h"

#include "Common/Codecs/FormatFamily.h"
#include "Common/Codecs/Guarded.h"

#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

namespace orv::Private {

namespace {

// Fills a record for a caller who may know fewer or more fields than we do.
template<typename Record, typename Body>
int Answer(Record* out, const Body& body)
{
    Record record{};
    record.size = sizeof record;
    const int result = Guarded<ORV_E_DAMAGED>([&] { return body(record); });
    const uint32_t size = std::min<uint32_t>(out->size, sizeof record);
    std::memcpy(out, &record, size);
    out->size = size;
    return result;
}

CDecoder& Decoder(void* image)
{
    return *static_cast<CDecoder*>(image);
}

bool HasPage(void* image, uint32_t page)
{
    return page < Decoder(image).PageCount();
}

// What holds for the first page stands for the image.
int DescribeImage(CDecoder& decoder, orv_image_info& info)
{
    orv_page_info first{};
    const int result = decoder.GetPageInfo(0, first);
    info.pages = decoder.PageCount();
    info.flags = info.pages > 1 ? 1 : 0;
    info.code = decoder.code;
    info.width = first.width;
    info.height = first.height;
    info.bits = first.bits;
    info.samples = first.samples;
    info.blobs = first.blobs;
    return result;
}

constexpr size_t HeadSize = 4096;

} // namespace

int Probe(std::span<const CodecReader* const> readers, const uint8_t* head, size_t count, const char* name)
{
    int best = 0;
    for (const CodecReader* reader : readers) {
        if (Guarded<ORV_E_DAMAGED>([&] { return reader->probe({head, count}) ? 1 : 0; }) == 1)
            return 2;
        if (HasExtension(name, reader->format.extensions))
            best = 1;
    }
    return best;
}

int Open(std::span<const CodecReader* const> readers, const orv_input* in, void** image)
{
    *image = nullptr;
    const CInput input(*in);
    uint8_t head[HeadSize];
    const std::span<const uint8_t> start(head, input.ReadAt(0, head, sizeof head));

    // What the bytes say comes before what the name says.
    const CodecReader* chosen = nullptr;
    for (const CodecReader* reader : readers)
        if (Guarded<ORV_E_DAMAGED>([&] { return reader->probe(start) ? 1 : 0; }) == 1) {
            chosen = reader;
            break;
        }
    for (const CodecReader* reader : readers)
        if (!chosen && HasExtension(in->name, reader->format.extensions))
            chosen = reader;
    if (!chosen)
        return ORV_E_FORMAT;

    return Guarded<ORV_E_DAMAGED>([&] {
        std::unique_ptr<CDecoder> decoder;
        const int result = chosen->open(input, decoder);
        if (result != ORV_OK)
            return result;
        if (decoder->code == 0)
            decoder->code = chosen->format.code;
        *image = decoder.release();
        return int(ORV_OK);
    });
}

const orv_decoder* MakeTable(
    std::span<const CodecReader* const> readers, decltype(orv_decoder::probe) probe, decltype(orv_decoder::open) open)
{
    auto* const formats = new orv_format[readers.size()]; // lives as long as the module
    std::ranges::transform(readers, formats, &CodecReader::format);

    return new orv_decoder{
        .size = sizeof(orv_decoder),
        .count = uint32_t(readers.size()),
        .formats = formats,
        .probe = probe,
        .open = open,
        .close = [](void* image) { delete &Decoder(image); },
        .image_info =
            [](void* image, orv_image_info* out) {
                return Answer(out, [&](orv_image_info& info) { return DescribeImage(Decoder(image), info); });
            },
        .page_info =
            [](void* image, uint32_t page, orv_page_info* out) {
                return Answer(out, [&](orv_page_info& info) {
                    info.orientation = 1;
                    return HasPage(image, page) ? Decoder(image).GetPageInfo(page, info) : int(ORV_E_NO_PAGE);
                });
            },
        .blobs =
            [](void* image, uint32_t page, uint32_t kinds, orv_blob_sink sink, void* ctx) {
                return Guarded<ORV_E_DAMAGED>([&] {
                    return HasPage(image, page) ? Decoder(image).GetBlobs(
                               page, kinds, [&](const orv_blob& blob) { return sink(ctx, &blob) != 0; })
                                                : int(ORV_E_NO_PAGE);
                });
            },
        .preview =
            [](void* image, uint32_t page, uint32_t wantWidth, uint32_t wantHeight, orv_preview* out) {
                return Answer(out, [&](orv_preview& preview) {
                    preview.orientation = 1;
                    return HasPage(image, page) ? Decoder(image).GetPreview(page, wantWidth, wantHeight, preview)
                                                : int(ORV_E_NO_PAGE);
                });
            },
        .begin =
            [](void* image, const orv_decode* what, orv_frame* out) {
                orv_decode order{};
                std::memcpy(&order, what, std::min<size_t>(what->size, sizeof order));
                return Answer(out, [&](orv_frame& frame) {
                    frame.reduction = -1;
                    return order.page >= 0 && HasPage(image, uint32_t(order.page)) ? Decoder(image).Begin(order, frame)
                                                                                   : int(ORV_E_NO_PAGE);
                });
            },
        .rows =
            [](void* image, void* to, int64_t stride, uint32_t count, uint32_t* done) {
                *done = 0;
                return Guarded<ORV_E_DAMAGED>(
                    [&] { return Decoder(image).Rows(static_cast<uint8_t*>(to), stride, count, *done); });
            },
        .end =
            [](void* image) {
                Guarded<ORV_E_DAMAGED>([&] {
                    Decoder(image).End();
                    return 0;
                });
            },
        .error_text = nullptr,
    };
}

} // namespace orv::Private
