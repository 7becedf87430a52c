// Reads the pictures of phones. The library turns them by itself, so they always lie upright.
#include "Common/Codecs/Heif/HeifDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"

#include <libheif/heif.h>

#include <algorithm>
#include <cstring>

namespace orv {

namespace {

constexpr uint64_t MaxFileSize = 1 << 30;

template<typename Record, auto Release>
struct Deleter {
    void operator()(Record* record) const { Release(record); }
};
using Context = std::unique_ptr<heif_context, Deleter<heif_context, heif_context_free>>;
using Handle = std::unique_ptr<heif_image_handle, Deleter<heif_image_handle, heif_image_handle_release>>;
using Picture = std::unique_ptr<heif_image, Deleter<heif_image, heif_image_release>>;
using Options = std::unique_ptr<heif_decoding_options, Deleter<heif_decoding_options, heif_decoding_options_free>>;

int ResultOf(const heif_error& error)
{
    switch (error.code) {
    case heif_error_Ok:
        return ORV_OK;
    case heif_error_Unsupported_feature:
    case heif_error_Unsupported_filetype:
        return ORV_E_UNSUPPORTED;
    case heif_error_Memory_allocation_error:
        return ORV_E_MEMORY;
    default:
        return ORV_E_DAMAGED;
    }
}

std::vector<uint8_t> ReadBlock(const heif_image_handle* image, heif_item_id id)
{
    std::vector<uint8_t> bytes(heif_image_handle_get_metadata_size(image, id));
    if (bytes.empty() || heif_image_handle_get_metadata(image, id, bytes.data()).code != heif_error_Ok)
        return {};
    return bytes;
}

CMetaBlobs ReadBlobs(const heif_image_handle* image)
{
    std::vector<MetaBlock> blocks;
    std::vector<heif_item_id> ids(size_t(heif_image_handle_get_number_of_metadata_blocks(image, nullptr)));
    heif_image_handle_get_list_of_metadata_block_IDs(image, nullptr, ids.data(), int(ids.size()));
    for (const heif_item_id id : ids) {
        const char* type = heif_image_handle_get_metadata_type(image, id);
        const char* content = heif_image_handle_get_metadata_content_type(image, id);
        if (type && std::strcmp(type, "Exif") == 0)
            blocks.push_back({ORV_BLOB_EXIF, UprightExif(ReadBlock(image, id))});
        else if (content && std::strcmp(content, "application/rdf+xml") == 0)
            blocks.push_back({ORV_BLOB_XMP, ReadBlock(image, id)});
    }
    std::vector<uint8_t> profile(heif_image_handle_get_raw_color_profile_size(image));
    if (!profile.empty() && heif_image_handle_get_raw_color_profile(image, profile.data()).code == heif_error_Ok)
        blocks.push_back({ORV_BLOB_ICC, std::move(profile)});
    std::erase_if(blocks, [](const MetaBlock& block) { return block.bytes.empty(); });
    return CMetaBlobs(std::move(blocks));
}

class CHeifDecoder : public CDecoder {
public:
    explicit CHeifDecoder(const CInput& input)
        : m_bytes(input.Read(0, input.Size(), MaxFileSize))
        , m_context(heif_context_alloc())
    {
    }

    int ReadHeader()
    {
        heif_context_set_maximum_image_size_limit(m_context.get(), 262'000);
        const int result = ResultOf(
            heif_context_read_from_memory_without_copy(m_context.get(), m_bytes.data(), m_bytes.size(), nullptr));
        if (result != ORV_OK)
            return result;

        // The main picture first.
        heif_item_id primary = 0;
        heif_context_get_primary_image_ID(m_context.get(), &primary);
        std::vector<heif_item_id> ids(size_t(heif_context_get_number_of_top_level_images(m_context.get())));
        heif_context_get_list_of_top_level_image_IDs(m_context.get(), ids.data(), int(ids.size()));
        std::stable_partition(ids.begin(), ids.end(), [&](heif_item_id id) { return id == primary; });
        for (const heif_item_id id : ids) {
            heif_image_handle* handle = nullptr;
            if (heif_context_get_image_handle(m_context.get(), id, &handle).code == heif_error_Ok)
                m_pages.emplace_back(handle);
        }
        if (m_pages.empty())
            return ORV_E_DAMAGED;
        m_blobs = ReadBlobs(m_pages[0].get());
        return ORV_OK;
    }

    [[nodiscard]] uint32_t PageCount() const override { return uint32_t(m_pages.size()); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        const heif_image_handle* image = m_pages[page].get();
        info.width = uint32_t(heif_image_handle_get_width(image));
        info.height = uint32_t(heif_image_handle_get_height(image));
        info.bits = BitsOf(image);
        info.samples = SamplesOf(image);
        info.blobs = page == 0 ? m_blobs.Kinds() : 0;
        return ORV_OK;
    }

    int GetBlobs(uint32_t page, uint32_t kinds, const BlobSink& sink) override
    {
        return page == 0 ? m_blobs.Send(kinds, sink) : ORV_OK;
    }

    int GetPreview(uint32_t page, uint32_t wantWidth, uint32_t wantHeight, orv_preview& preview) override
    {
        heif_item_id id = 0;
        if (heif_image_handle_get_list_of_thumbnail_IDs(m_pages[page].get(), &id, 1) != 1)
            return ORV_E_MISSING;
        heif_image_handle* handle = nullptr;
        if (heif_image_handle_get_thumbnail(m_pages[page].get(), id, &handle).code != heif_error_Ok)
            return ORV_E_MISSING;
        const Handle thumbnail(handle);
        if (uint32_t(heif_image_handle_get_width(handle)) < wantWidth
            && uint32_t(heif_image_handle_get_height(handle)) < wantHeight)
            return ORV_E_MISSING; // decoding it would be in vain
        if (const int result = Decode(handle, false, false, {}))
            return result;
        int stride = 0;
        SwapRedAndBlue();
        preview.data = heif_image_get_plane_readonly(m_picture.get(), heif_channel_interleaved, &stride);
        preview.stride = stride;
        preview.width = uint32_t(heif_image_get_width(m_picture.get(), heif_channel_interleaved));
        preview.height = uint32_t(heif_image_get_height(m_picture.get(), heif_channel_interleaved));
        preview.format = PixelCode::BGR24;
        return ORV_OK;
    }

    // Decodes at once: files announce sizes that their pictures don't have.
    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        const heif_image_handle* image = m_pages[size_t(what.page)].get();
        m_deep = what.flags & ORV_D_DEEP && heif_image_handle_get_luma_bits_per_pixel(image) > 8;
        m_alpha = heif_image_handle_has_alpha_channel(image);
        if (const int result = Decode(image, m_deep, m_alpha, what.progress))
            return result;
        if (!m_deep)
            SwapRedAndBlue();
        m_row = 0;
        frame.width = uint32_t(heif_image_get_width(m_picture.get(), heif_channel_interleaved));
        frame.height = uint32_t(heif_image_get_height(m_picture.get(), heif_channel_interleaved));
        frame.format = m_deep ? PixelCode::RGBA64 : m_alpha ? PixelCode::BGRA32 : PixelCode::BGR24;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        if (!m_picture)
            return ORV_E_STATE;
        int fromStride = 0;
        const uint8_t* pixels = heif_image_get_plane_readonly(m_picture.get(), heif_channel_interleaved, &fromStride);
        const auto width = size_t(heif_image_get_width(m_picture.get(), heif_channel_interleaved));
        const auto height = uint32_t(heif_image_get_height(m_picture.get(), heif_channel_interleaved));
        const int shift = 16 - heif_image_get_bits_per_pixel_range(m_picture.get(), heif_channel_interleaved);
        for (; done < count && m_row < height; ++done, ++m_row, to += stride) {
            const uint8_t* from = pixels + size_t(m_row) * size_t(fromStride);
            if (!m_deep) {
                std::memcpy(to, from, width * (m_alpha ? 4 : 3));
                continue;
            }
            const auto* words = reinterpret_cast<const uint16_t*>(from);
            auto* row = reinterpret_cast<uint16_t*>(to);
            for (size_t i = 0; i < width * 4; ++i)
                row[i] = uint16_t(words[i] << shift | words[i] >> (16 - 2 * shift));
        }
        return ORV_OK;
    }

    void End() override { m_picture.reset(); }

private:
    static uint32_t BitsOf(const heif_image_handle* image)
    {
        return uint32_t(std::max(heif_image_handle_get_luma_bits_per_pixel(image), 8));
    }
    static uint32_t SamplesOf(const heif_image_handle* image)
    {
        return heif_image_handle_has_alpha_channel(image) ? 4 : 3;
    }

    int Decode(const heif_image_handle* image, bool deep, bool alpha, const orv_progress& progress)
    {
        // The library holds its own planes beside the pixels that we ask for.
        const auto width = uint64_t(heif_image_handle_get_width(image)),
                   height = uint64_t(heif_image_handle_get_height(image));
        if (!FitsInMemory(width * height * (deep ? 16 : 8)))
            return ORV_E_MEMORY;
        const Options options(heif_decoding_options_alloc());
        options->convert_hdr_to_8bit = !deep;
        options->progress_user_data = const_cast<orv_progress*>(&progress);
        options->on_progress = [](heif_progress_step, int done, void* user) {
            const auto& told = *static_cast<const orv_progress*>(user);
            if (told.step)
                told.step(told.ctx, uint32_t(done), uint32_t(done) + 1);
        };
        const heif_chroma chroma = deep ? heif_chroma_interleaved_RRGGBBAA_LE
            : alpha                     ? heif_chroma_interleaved_RGBA
                                        : heif_chroma_interleaved_RGB;
        heif_image* picture = nullptr;
        const int result = ResultOf(heif_decode_image(image, &picture, heif_colorspace_RGB, chroma, options.get()));
        m_picture.reset(picture);
        const bool hasPixels = picture && heif_image_get_width(picture, heif_channel_interleaved) > 0
            && heif_image_get_height(picture, heif_channel_interleaved) > 0;
        return result == ORV_OK && !hasPixels ? ORV_E_DAMAGED : result;
    }

    void SwapRedAndBlue()
    {
        int stride = 0;
        uint8_t* pixels = heif_image_get_plane(m_picture.get(), heif_channel_interleaved, &stride);
        const int width = heif_image_get_width(m_picture.get(), heif_channel_interleaved);
        const size_t pixel = size_t(heif_image_get_bits_per_pixel(m_picture.get(), heif_channel_interleaved)) / 8;
        for (int y = heif_image_get_height(m_picture.get(), heif_channel_interleaved); y-- > 0; pixels += stride)
            for (size_t x = 0; x < size_t(width); ++x)
                std::swap(pixels[x * pixel], pixels[x * pixel + 2]);
    }

    std::vector<uint8_t> m_bytes;
    Context m_context; // reads from the bytes
    std::vector<Handle> m_pages;
    CMetaBlobs m_blobs;
    Picture m_picture; // decoded
    bool m_deep = false, m_alpha = false;
    uint32_t m_row = 0;
};

} // namespace

const CodecReader HeifReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('H', 'E', 'I', 'C'),
        .name = "HEIC",
        .description = "High Efficiency Image",
        .extensions = "heic\0heif\0hif\0avif\0",
        .colour = 0x6478DC,
        .blobs = 1U << ORV_BLOB_EXIF | 1U << ORV_BLOB_XMP | 1U << ORV_BLOB_ICC,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        return int(head.size() > 12 && heif_check_filetype(head.data(), int(head.size())) == heif_filetype_yes_supported);
    },
    .open = OpenDecoder<CHeifDecoder>,
};

} // namespace orv
