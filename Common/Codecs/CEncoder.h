// CEncoder: one file that is being written. Each format derives one.
//
// An encoder writes pixels only. Metadata blocks are put into the finished file by the program, with the same code for
// all formats (Common/MetadataBlocks); only with ORV_F_LAYERS, whose files are too large to copy, it writes them
// itself.
#pragma once

#include "Common/Codecs/CDecoder.h"
#include "Common/Codecs/Samples.h"

#include <cstring>
#include <utility>

namespace orv {

class CEncoder {
public:
    virtual ~CEncoder() = default;

    // `options`: the block of the format, its size checked; never null for a format that has one.
    virtual int WritePage(const orv_page& page, const void* options, const orv_progress& progress) = 0;
    // For formats with ORV_F_COPIES_PAGES.
    virtual int CopyPage(const CInput& /*input*/, uint32_t /*page*/, const orv_progress&) { return ORV_E_MISSING; }
    virtual int Finish() { return ORV_OK; }
};

// What MetadataBlocks writes into JPEG, PNG, WebP and TIFF files.
constexpr uint32_t AllWrittenBlobs
    = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_IPTC | 1U << ORV_BLOB_XMP | 1U << ORV_BLOB_ICC | 1U << ORV_BLOB_TEXT;

struct CodecWriter {
    orv_format format;
    std::span<const orv_option> options;    // fields of the block, for forms and checks
    std::span<const uint32_t> pixelFormats; // that it takes, the best first
    uint32_t optionsSize;                   // 0: none
    int (*start)(const orv_output& out, std::unique_ptr<CEncoder>& encoder); // null with ORV_F_METADATA_ONLY
    // Lossless turning; ORV_E_FORMAT for a file of another format.
    int (*transform)(const CInput& input, const orv_output& output, Turning, const orv_progress&) = nullptr;
    std::span<const uint32_t> (*narrowFormats)(const void* options) = nullptr; // when options allow fewer; empty: all
};

// A format whose pixels we can't write, listed for the metadata that can be changed.
constexpr CodecWriter MetadataWriter(const orv_format& read, uint32_t blobs, uint32_t nativeBlobs)
{
    return {{ORV_F_METADATA_ONLY, read.code, read.name, read.description, read.extensions, -1, blobs, nativeBlobs}, {},
        {}, 0, nullptr};
}

[[nodiscard]] orv_output OutputToMemory(std::vector<uint8_t>& bytes);
[[nodiscard]] ByteSink SinkOf(const orv_output& output);
[[nodiscard]] int ResultOfWriting(MetaResult result);

// Of a page with a palette, whose format is 128 + its bits: 1, 4 or 8. 0 for others.
[[nodiscard]] inline uint32_t PaletteBits(const orv_page& page)
{
    return page.format > 128 && page.format <= 136 ? page.format - 128 : 0;
}
[[nodiscard]] inline bool IsBlackAndWhite(const orv_page& page) // 0 is black, 1 white
{
    return page.format == PixelCode::Palette1 && page.palette[0] == 0xFF000000 && page.palette[1] == 0xFFFFFFFF;
}

// The head of every options block.
struct EncodeOptions {
    uint32_t size, flags;
};

// Reads a block that may come from outside; numbers out of range and missing fields get their defaults.
template<typename Options>
Options ReadOptions(const void* block, std::span<const orv_option> fields)
{
    Options options{};
    auto* bytes = reinterpret_cast<uint8_t*>(&options);
    for (const orv_option& field : fields)
        std::memcpy(bytes + field.offset, &field.fallback, 4);
    if (block)
        for (const orv_option& field : fields) {
            int32_t value = 0;
            std::memcpy(&value, static_cast<const uint8_t*>(block) + field.offset, 4);
            if (value >= field.low && value <= field.high)
                std::memcpy(bytes + field.offset, &value, 4);
        }
    return options;
}

// Appends to the output of an encoder.
class CWriter {
public:
    explicit CWriter(const orv_output& output)
        : m_output(output)
    {
    }

    // False when the disk is full; the encoder gives up then.
    bool Write(const void* from, size_t count)
    {
        if (m_output.write_at(m_output.ctx, m_position, from, count) != int64_t(count))
            return false;
        m_position += count;
        return true;
    }

private:
    orv_output m_output;
    uint64_t m_position = 0;
};

template<const auto& Writers>
const orv_encoder* EncoderTable();

namespace Private {

const orv_encoder* MakeTable(std::span<const CodecWriter* const> writers, const orv_encoder& functions);
const CodecWriter* Find(std::span<const CodecWriter* const> writers, uint32_t code);
int DefaultOptions(const CodecWriter* writer, void* options);
int PixelFormats(const CodecWriter* writer, const void* options, uint32_t* count, uint32_t* formats);
int Start(const CodecWriter* writer, const orv_output* out, void** job);
int Transform(std::span<const CodecWriter* const> writers, const orv_input& in, const orv_output& out, int code,
    const orv_progress* progress);

} // namespace Private

template<const auto& Writers>
const orv_encoder* EncoderTable()
{
    static const orv_encoder* const table = [] {
        orv_encoder functions{};
        functions.options_size = [](uint32_t code) {
            const CodecWriter* writer = Private::Find(Writers, code);
            return writer ? writer->optionsSize : 0;
        };
        functions.options_default = [](uint32_t code, void* options) {
            return Private::DefaultOptions(Private::Find(Writers, code), options);
        };
        functions.options = [](uint32_t code, uint32_t* count) -> const orv_option* {
            const CodecWriter* writer = Private::Find(Writers, code);
            *count = writer ? uint32_t(writer->options.size()) : 0;
            return writer ? writer->options.data() : nullptr;
        };
        functions.pixel_formats = [](uint32_t code, const void* options, uint32_t* count, uint32_t* formats) {
            return Private::PixelFormats(Private::Find(Writers, code), options, count, formats);
        };
        functions.start = [](uint32_t code, const orv_output* out, uint32_t, void** job) {
            return Private::Start(Private::Find(Writers, code), out, job);
        };
        functions.transform = [](const orv_input* in, const orv_output* out, int code, const orv_progress* progress,
                                  char*, size_t) { return Private::Transform(Writers, *in, *out, code, progress); };
        return Private::MakeTable(Writers, functions);
    }();
    return table;
}

} // namespace orv
