// Reads JPEG XL pictures; of an animation the first frame. The library turns them by itself, so they always lie
// upright.
#include "Common/Codecs/Jxl/JxlDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"

#include <jxl/decode_cxx.h>
#include <jxl/resizable_parallel_runner_cxx.h>

#include <algorithm>
#include <cstring>
#include <utility>

namespace orv {

namespace {

constexpr uint64_t MaxFileSize = 1 << 30;
constexpr size_t MaxBlockSize = 64 << 20, BlockStep = 64 << 10; // they may be packed, and nothing tells their length
constexpr uint32_t MostThreads = 4;
constexpr float ScreenNits = 255;

constexpr size_t BytesOf(uint32_t format)
{
    return format == PixelCode::RGBA64 ? 8
        : format == PixelCode::BGRA32  ? 4
        : format == PixelCode::BGR24   ? 3
        : format == PixelCode::Gray16  ? 2
                                       : 1;
}

uint32_t KindOfBox(const JxlDecoder* library)
{
    JxlBoxType type{};
    JxlDecoderGetBoxType(const_cast<JxlDecoder*>(library), type, JXL_TRUE);
    return std::memcmp(type, "Exif", 4) == 0 ? ORV_BLOB_EXIF : std::memcmp(type, "xml ", 4) == 0 ? ORV_BLOB_XMP : 0;
}

// Where the library has to choose it takes linear colours, too coarse for 8 bits, and brighter ones than screens show
// would stay dark. Display P3 holds what matters.
void ChooseColours(JxlDecoder* library, bool isGrey)
{
    JxlColorEncoding colours{};
    if (JxlDecoderGetColorAsEncodedProfile(library, nullptr, JXL_COLOR_PROFILE_TARGET_ORIGINAL, &colours)
            == JXL_DEC_SUCCESS
        && colours.transfer_function != JXL_TRANSFER_FUNCTION_LINEAR
        && colours.transfer_function != JXL_TRANSFER_FUNCTION_PQ
        && colours.transfer_function != JXL_TRANSFER_FUNCTION_HLG)
        return;
    colours = {};
    colours.color_space = isGrey ? JXL_COLOR_SPACE_GRAY : JXL_COLOR_SPACE_RGB;
    colours.white_point = JXL_WHITE_POINT_D65;
    colours.primaries = JXL_PRIMARIES_P3;
    colours.transfer_function = JXL_TRANSFER_FUNCTION_SRGB;
    colours.rendering_intent = JXL_RENDERING_INTENT_RELATIVE;
    JxlDecoderSetPreferredColorProfile(library, &colours);
    JxlDecoderSetDesiredIntensityTarget(library, ScreenNits);
}

// Of the pixels as we get them. None for sRGB, as in other files without a profile.
std::vector<uint8_t> ReadProfile(const JxlDecoder* library)
{
    constexpr JxlColorProfileTarget target = JXL_COLOR_PROFILE_TARGET_DATA;
    JxlColorEncoding colours{};
    if (JxlDecoderGetColorAsEncodedProfile(library, nullptr, target, &colours) == JXL_DEC_SUCCESS
        && colours.white_point == JXL_WHITE_POINT_D65 && colours.transfer_function == JXL_TRANSFER_FUNCTION_SRGB
        && (colours.color_space == JXL_COLOR_SPACE_GRAY || colours.primaries == JXL_PRIMARIES_SRGB))
        return {};
    size_t size = 0;
    if (JxlDecoderGetICCProfileSize(library, nullptr, target, &size) != JXL_DEC_SUCCESS || size > MaxBlockSize)
        return {};
    std::vector<uint8_t> profile(size);
    const bool isThere
        = JxlDecoderGetColorAsICCProfile(library, nullptr, target, profile.data(), size) == JXL_DEC_SUCCESS;
    return isThere ? profile : std::vector<uint8_t>();
}

class CJxlDecoder : public CDecoder {
public:
    explicit CJxlDecoder(const CInput& input)
        : m_bytes(input.Read(0, input.Size(), MaxFileSize))
    {
    }

    int ReadHeader()
    {
        const JxlDecoderPtr library = Start(JXL_DEC_BASIC_INFO | JXL_DEC_COLOR_ENCODING | JXL_DEC_BOX);
        std::vector<MetaBlock> blocks;
        MetaBlock block;            // being read, if it has a kind
        size_t room = MaxBlockSize; // for all together: a few bytes can hold many that are huge
        for (JxlDecoderStatus event = JXL_DEC_BOX; event != JXL_DEC_SUCCESS;) {
            if (block.kind && room > 0) {
                const size_t done = block.bytes.size(), step = std::min(room, BlockStep);
                block.bytes.resize(done + step);
                JxlDecoderSetBoxBuffer(library.get(), &block.bytes[done], step);
                room -= step;
            }
            event = JxlDecoderProcessInput(library.get());
            const size_t unused = JxlDecoderReleaseBoxBuffer(library.get());
            block.bytes.resize(block.bytes.size() - unused);
            room += unused;
            if (event == JXL_DEC_BASIC_INFO)
                JxlDecoderGetBasicInfo(library.get(), &m_info);
            else if (event == JXL_DEC_COLOR_ENCODING) {
                ChooseColours(library.get(), IsGrey());
                blocks.push_back({ORV_BLOB_ICC, ReadProfile(library.get())});
            } else if (event == JXL_DEC_BOX || event == JXL_DEC_SUCCESS) {
                blocks.push_back(std::exchange(block, {}));
                if (event == JXL_DEC_BOX)
                    block.kind = KindOfBox(library.get());
            } else if (event != JXL_DEC_BOX_NEED_MORE_OUTPUT || room == 0)
                break; // what follows is cut or damaged
        }
        for (MetaBlock& each : blocks)
            if (each.kind == ORV_BLOB_EXIF)
                each.bytes = UprightExif(std::move(each.bytes));
        std::erase_if(blocks, [](const MetaBlock& each) { return each.bytes.empty(); });
        m_blobs = CMetaBlobs(std::move(blocks));
        return m_info.xsize > 0 && m_info.ysize > 0 ? ORV_OK : ORV_E_DAMAGED;
    }

    int GetPageInfo(uint32_t /*page*/, orv_page_info& info) override
    {
        info.flags = IsGrey() ? 2 : 0;
        info.width = m_info.xsize;
        info.height = m_info.ysize;
        info.bits = m_info.bits_per_sample;
        info.samples = m_info.num_color_channels + (m_info.alpha_bits > 0);
        info.blobs = m_blobs.Kinds();
        return ORV_OK;
    }

    int GetBlobs(uint32_t /*page*/, uint32_t kinds, const BlobSink& sink) override { return m_blobs.Send(kinds, sink); }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        const bool isDeep = m_info.bits_per_sample > 8 && what.flags & ORV_D_DEEP, hasAlpha = m_info.alpha_bits > 0,
                   isGrey = IsGrey() && !hasAlpha;
        m_format = isDeep ? (isGrey ? PixelCode::Gray16 : PixelCode::RGBA64)
            : isGrey      ? PixelCode::Gray8
            : hasAlpha    ? PixelCode::BGRA32
                          : PixelCode::BGR24;
        frame.flags = 1;
        frame.width = m_info.xsize;
        frame.height = m_info.ysize;
        frame.format = m_format;
        frame.scratch = uint64_t(m_info.xsize) * m_info.ysize * (3 + m_info.num_extra_channels) * sizeof(float);
        return FitsInMemory(frame.scratch) ? ORV_OK : ORV_E_MEMORY;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t /*count*/, uint32_t& done) override
    {
        m_to = to;
        m_stride = stride;
        const bool isDeep = m_format == PixelCode::RGBA64 || m_format == PixelCode::Gray16;
        const JxlPixelFormat format{uint32_t(BytesOf(m_format) / (isDeep ? 2 : 1)),
            isDeep ? JXL_TYPE_UINT16 : JXL_TYPE_UINT8, JXL_LITTLE_ENDIAN, 0};
        const JxlResizableParallelRunnerPtr threads = JxlResizableParallelRunnerMake(nullptr);
        JxlResizableParallelRunnerSetThreads(
            threads.get(), std::min(MostThreads, JxlResizableParallelRunnerSuggestThreads(m_info.xsize, m_info.ysize)));
        const JxlDecoderPtr library = Start(JXL_DEC_COLOR_ENCODING | JXL_DEC_FULL_IMAGE);
        JxlDecoderSetParallelRunner(library.get(), JxlResizableParallelRunner, threads.get());
        JxlDecoderStatus event = JxlDecoderProcessInput(library.get());
        if (event == JXL_DEC_COLOR_ENCODING) {
            ChooseColours(library.get(), IsGrey());
            event = JxlDecoderProcessInput(library.get());
        }
        if (event == JXL_DEC_NEED_IMAGE_OUT_BUFFER
            && JxlDecoderSetImageOutCallback(library.get(), &format, TakePixels, this) == JXL_DEC_SUCCESS)
            event = JxlDecoderProcessInput(library.get());
        if (event == JXL_DEC_FULL_IMAGE || JxlDecoderFlushImage(library.get()) == JXL_DEC_SUCCESS)
            done = m_info.ysize; // of a cut file, coarse where it ends
        return event == JXL_DEC_FULL_IMAGE ? ORV_OK : ORV_E_DAMAGED;
    }

private:
    [[nodiscard]] bool IsGrey() const { return m_info.num_color_channels == 1; }

    [[nodiscard]] JxlDecoderPtr Start(int events) const
    {
        JxlDecoderPtr library = JxlDecoderMake(nullptr);
        if (!library)
            throw std::bad_alloc();
        JxlDecoderSubscribeEvents(library.get(), events);
        JxlDecoderSetDecompressBoxes(library.get(), JXL_TRUE);
        JxlDecoderSetUnpremultiplyAlpha(library.get(), JXL_TRUE);
        JxlDecoderSetInput(library.get(), m_bytes.data(), m_bytes.size());
        JxlDecoderCloseInput(library.get());
        return library;
    }

    // Several threads bring pieces of rows.
    static void TakePixels(void* user, size_t x, size_t y, size_t count, const void* pixels)
    {
        const auto& self = *static_cast<const CJxlDecoder*>(user);
        const size_t bytes = BytesOf(self.m_format);
        uint8_t* const to = self.m_to + int64_t(y) * self.m_stride + x * bytes;
        std::memcpy(to, pixels, count * bytes);
        if (self.m_format == PixelCode::BGR24 || self.m_format == PixelCode::BGRA32)
            for (size_t i = 0; i < count; ++i)
                std::swap(to[i * bytes], to[i * bytes + 2]);
    }

    std::vector<uint8_t> m_bytes;
    JxlBasicInfo m_info{};
    CMetaBlobs m_blobs;

    uint32_t m_format = 0; // of the decode that runs
    uint8_t* m_to = nullptr;
    int64_t m_stride = 0;
};

} // namespace

const CodecReader JxlReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('J', 'X', 'L', 0),
        .name = "JPEG XL",
        .description = "JPEG XL",
        .extensions = "jxl\0",
        .colour = 0x508CB4,
        .blobs = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_XMP | 1U << ORV_BLOB_ICC,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        const JxlSignature kind = JxlSignatureCheck(head.data(), head.size());
        return int(head.size() > 12 && (kind == JXL_SIG_CODESTREAM || kind == JXL_SIG_CONTAINER));
    },
    .open = OpenDecoder<CJxlDecoder>,
};

} // namespace orv
