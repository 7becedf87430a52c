#include "Common/Codecs/CEncoder.h"

#include "Common/Codecs/Guarded.h"

#include <algorithm>

namespace orv::Private {

namespace {

struct Job {
    const CodecWriter& writer;
    std::unique_ptr<CEncoder> encoder;
};

// Goes by the file's bytes, whatever format its name says.
int SetBlobs(const orv_input& in, const orv_output& out, std::span<const orv_blob> blobs, const orv_progress* progress)
{
    std::vector<MetaBlock> blocks;
    unsigned changed = 0;
    for (const orv_blob& blob : blobs) {
        const auto* bytes = static_cast<const uint8_t*>(blob.data);
        blocks.push_back({blob.kind, {bytes, bytes + blob.size}});
        changed |= 1U << blob.kind % 32;
    }
    const ByteSource source = CInput(in).Source();
    if (changed & ~WritableKinds(source))
        return ORV_E_UNSUPPORTED;
    bool goesOn = true;
    const ByteSink sink{[&](uint64_t offset, const void* from, uint64_t count) {
        goesOn = !progress || !progress->step
            || progress->step(progress->ctx, uint32_t(offset >> 10), uint32_t(in.total >> 10));
        return goesOn ? out.write_at(out.ctx, offset, from, count) : -1;
    }};
    const int result = ResultOfWriting(WriteMetaBlocks(source, sink, blocks, changed));
    return goesOn ? result : ORV_E_CANCELLED;
}

} // namespace

const orv_encoder* MakeTable(std::span<const CodecWriter* const> writers, const orv_encoder& functions)
{
    auto* const formats = new orv_format[writers.size()]; // lives as long as the module
    std::ranges::transform(writers, formats, &CodecWriter::format);
    auto* table = new orv_encoder(functions);
    table->size = sizeof(orv_encoder);
    table->count = uint32_t(writers.size());
    table->formats = formats;
    table->page = [](void* job, const orv_page* page, const void* options, const orv_progress* progress) {
        const auto& open = *static_cast<Job*>(job);
        // A block of another size is none of ours: the defaults serve.
        if (options && static_cast<const EncodeOptions*>(options)->size != open.writer.optionsSize)
            options = nullptr;
        return Guarded<ORV_E_FAIL>(
            [&] { return open.encoder->WritePage(*page, options, progress ? *progress : orv_progress{}); });
    };
    table->copy_page = [](void* job, const orv_input* in, uint32_t page, const orv_progress* progress) {
        return Guarded<ORV_E_DAMAGED>([&] {
            return static_cast<Job*>(job)->encoder->CopyPage(CInput(*in), page, progress ? *progress : orv_progress{});
        });
    };
    table->set_blobs = [](uint32_t, const orv_input* in, const orv_output* out, uint32_t page, const orv_blob* blobs,
                           uint32_t count, const orv_progress* progress) {
        return page > 0 ? int(ORV_E_UNSUPPORTED) : Guarded<ORV_E_DAMAGED>([&] {
            return SetBlobs(*in, *out, {blobs, count}, progress);
        });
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

int PixelFormats(const CodecWriter* writer, const void* options, uint32_t* count, uint32_t* formats)
{
    if (!writer)
        return ORV_E_FORMAT;
    const bool isOurs = options && static_cast<const EncodeOptions*>(options)->size == writer->optionsSize;
    auto taken = writer->narrowFormats && isOurs ? writer->narrowFormats(options) : writer->pixelFormats;
    if (taken.empty())
        taken = writer->pixelFormats;
    std::copy_n(taken.begin(), std::min<size_t>(*count, taken.size()), formats);
    *count = uint32_t(taken.size());
    return ORV_OK;
}

int Start(const CodecWriter* writer, const orv_output* out, void** job)
{
    if (!writer || !writer->start)
        return writer ? ORV_E_MISSING : ORV_E_FORMAT;
    return Guarded<ORV_E_FAIL>([&] {
        auto opened = std::make_unique<Job>(Job{*writer, nullptr});
        const int result = writer->start(*out, opened->encoder);
        if (result == ORV_OK)
            *job = opened.release();
        return result;
    });
}

int Transform(std::span<const CodecWriter* const> writers, const orv_input& in, const orv_output& out, int code,
    const orv_progress* progress)
{
    if (code < 0 || code > int(Turning::Left))
        return ORV_E_ARGUMENT;
    int result = ORV_E_FORMAT;
    for (const CodecWriter* writer : writers)
        if (writer->transform && result == ORV_E_FORMAT)
            result = Guarded<ORV_E_FAIL>([&] {
                return writer->transform(CInput(in), out, Turning(code), progress ? *progress : orv_progress{});
            });
    return result;
}

} // namespace orv::Private

namespace orv {

orv_output OutputToMemory(std::vector<uint8_t>& bytes)
{
    const auto write = [](void* ctx, uint64_t offset, const void* from, uint64_t count) {
        auto& to = *static_cast<std::vector<uint8_t>*>(ctx);
        to.resize(std::max(to.size(), size_t(offset + count)));
        std::memcpy(to.data() + offset, from, count);
        return int64_t(count);
    };
    const auto read = [](void* ctx, uint64_t offset, void* to, uint64_t count) {
        const auto& from = *static_cast<std::vector<uint8_t>*>(ctx);
        count = offset < from.size() ? std::min<uint64_t>(count, from.size() - offset) : 0;
        std::copy_n(from.data() + (count ? offset : 0), count, static_cast<uint8_t*>(to));
        return int64_t(count);
    };
    return {sizeof(orv_output), 0, write, read, &bytes};
}

ByteSink SinkOf(const orv_output& output)
{
    return {[output](uint64_t offset, const void* from, uint64_t count) {
        return output.write_at(output.ctx, offset, from, count);
    }};
}

int ResultOfWriting(MetaResult result)
{
    return result == MetaResult::Io ? int(ORV_E_SPACE) : int(result);
}

} // namespace orv
