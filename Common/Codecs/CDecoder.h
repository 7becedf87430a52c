// CDecoder: one encoded image, open for reading. Each format derives one.
//
// To add a format: a folder with a class like CBmpDecoder, a `const CodecReader` that names it, and one line in the
// module's list. The functions answer orv_result; they may throw, which counts as a damaged file.
#pragma once

#include "Common/Codecs/CInput.h"
#include "Common/Codecs/PixelCodes.h"

#include <functional>
#include <memory>
#include <span>

namespace orv {

using BlobSink = std::function<bool(const orv_blob&)>; // false ends the enumeration

class CDecoder {
public:
    virtual ~CDecoder() = default;

    // Only pages that exist are asked for.
    [[nodiscard]] virtual uint32_t PageCount() const { return 1; }
    virtual int GetPageInfo(uint32_t page, orv_page_info& info) = 0;

    // Metadata as the file holds it; `kinds` holds bits 1 << orv_blob_kind.
    virtual int GetBlobs(uint32_t /*page*/, uint32_t /*kinds*/, const BlobSink& /*sink*/) { return ORV_OK; }

    // A smaller picture that needs no decoding of the main one.
    virtual int GetPreview(uint32_t /*page*/, uint32_t /*wantWidth*/, uint32_t /*wantHeight*/, orv_preview& /*preview*/)
    {
        return ORV_E_MISSING;
    }

    // Tells size and format; Rows then delivers from the top, as the file stores them.
    virtual int Begin(const orv_decode& what, orv_frame& frame) = 0;
    virtual int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) = 0;
    virtual void End() { }

    uint32_t code = 0; // of the format; the reader's, unless a decoder knows better
};

struct CodecReader {
    orv_format format;
    int (*probe)(std::span<const uint8_t> head); // non-zero: these are the first bytes of such a file
    int (*open)(const CInput& input, std::unique_ptr<CDecoder>& decoder);
};

// The usual `open`: makes the decoder and lets it read what comes before the pixels.
template<typename Decoder>
int OpenDecoder(const CInput& input, std::unique_ptr<CDecoder>& decoder)
{
    auto opened = std::make_unique<Decoder>(input);
    const int result = opened->ReadHeader();
    if (result == ORV_OK)
        decoder = std::move(opened);
    return result;
}

// The table of a module that reads these formats; made once, on the first call.
template<const auto& Readers>
const orv_decoder* DecoderTable();

// Set when the module is asked for its tables.
inline const orv_host* s_host = nullptr;

// Asked before a decoder makes a buffer whose size the file tells.
inline bool FitsInMemory(uint64_t bytes)
{
    return !s_host || s_host->memory_limit == 0 || bytes <= s_host->memory_limit;
}

namespace Private {

int Probe(std::span<const CodecReader* const> readers, const uint8_t* head, size_t count, const char* name);
int Open(std::span<const CodecReader* const> readers, const orv_input* in, void** image);
const orv_decoder* MakeTable(
    std::span<const CodecReader* const> readers, decltype(orv_decoder::probe) probe, decltype(orv_decoder::open) open);

} // namespace Private

template<const auto& Readers>
const orv_decoder* DecoderTable()
{
    static const orv_decoder* const table = Private::MakeTable(
        Readers,
        [](const uint8_t* head, size_t count, const char* name) { return Private::Probe(Readers, head, count, name); },
        [](const orv_input* in, void** image) { return Private::Open(Readers, in, image); });
    return table;
}

} // namespace orv
