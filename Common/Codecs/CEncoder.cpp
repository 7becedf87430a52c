#include "Common/Codecs/CEncoder.h"

#include "Common/Codecs/Guarded.h"

#include <algorithm>

namespace orv::Private {

namespace {

struct Job {
    const CodecWriter& writer;
    std::unique_ptr<CEncoder> encoder;
};

} // namespace

const orv_encoder* MakeTable(std::span<const CodecWriter* const> writers, const orv_encoder& functions)
{
    auto* const formats = new std::vector<orv_format>; // lives as long as the module
    for (const CodecWriter* writer : writers)
        formats->push_back(writer->format);
    auto* table = new orv_encoder(functions);
    table->size = sizeof(orv_encoder);
    table->count = uint32_t(formats->size());
    table->formats = formats->data();
    table->page = [](void* job, const orv_page* page, const void* options, const orv_progress* progress) {
        const auto& open = *static_cast<Job*>(job);
        // A block of another size is none of ours: the defaults serve.
        if (options && static_cast<const EncodeOptions*>(options)->size != open.writer.optionsSize)
            options = nullptr;
        return Guarded<ORV_E_FAIL>(
            [&] { return open.encoder->WritePage(*page, options, progress ? *progress : orv_progress{}); });
    };
    table->finish = [](void* job, int abort) {
        const std::unique_ptr<Job> open(static_cast<Job*>(job));
        return abort ? ORV_OK : Guarded<ORV_E_FAIL>([&] { return open->encoder->Finish(); });
    };
    return table;
}

const CodecWriter* Find(std::span<const CodecWriter* const> writers, uint32_t code)
{
    const auto found = std::ranges::find(writers, code, [](const CodecWriter* writer) { return writer->format.code; });
    return found == writers.end() ? nullptr : *found;
}

int DefaultOptions(const CodecWriter* writer, void* options)
{
    if (!writer || writer->optionsSize == 0)
        return ORV_E_MISSING;
    std::memset(options, 0, writer->optionsSize);
    static_cast<EncodeOptions*>(options)->size = writer->optionsSize;
    for (const orv_option& field : writer->options)
        std::memcpy(static_cast<uint8_t*>(options) + field.offset, &field.fallback, 4);
    return ORV_OK;
}

int PixelFormats(const CodecWriter* writer, uint32_t* count, uint32_t* formats)
{
    if (!writer)
        return ORV_E_FORMAT;
    const uint32_t room = *count;
    *count = uint32_t(writer->pixelFormats.size());
    std::copy_n(writer->pixelFormats.begin(), std::min(room, *count), formats);
    return ORV_OK;
}

int Start(const CodecWriter* writer, const orv_output* out, void** job)
{
    if (!writer)
        return ORV_E_FORMAT;
    return Guarded<ORV_E_FAIL>([&] {
        auto opened = std::make_unique<Job>(Job{*writer, nullptr});
        const int result = writer->start(*out, opened->encoder);
        if (result == ORV_OK)
            *job = opened.release();
        return result;
    });
}

} // namespace orv::Private
