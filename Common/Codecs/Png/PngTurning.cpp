// Turns a PNG file: its samples stay what they are, and so does every chunk that isn't about their places.
#include "Common/Codecs/CErrorExit.h"
#include "Common/Codecs/Png/PngEncoder.h"

#include <png.h>
#include <zlib.h>

#include <algorithm>
#include <functional>
#include <optional>
#include <string_view>

namespace orv {

namespace {

using Bytes = std::vector<uint8_t>;

struct Chunk {
    std::string_view name;
    std::span<const uint8_t> data;
};

std::vector<Chunk> ListChunks(const Bytes& file)
{
    std::vector<Chunk> chunks;
    for (size_t at = 8; at + 12 <= file.size() && (chunks.empty() || chunks.back().name != "IEND");) {
        const size_t size = png_get_uint_32(&file[at]);
        if (size > file.size() - at - 12)
            break;
        chunks.push_back({{reinterpret_cast<const char*>(&file[at + 4]), 4}, {&file[at + 8], size}});
        at += size + 12;
    }
    return chunks;
}

// Both directions of the library, over bytes in memory.
class CPngSamples : private CErrorExit {
public:
    CPngSamples(const Bytes& file, const orv_progress& progress)
        : m_rest(file)
        , m_progress(progress)
    {
        const auto fail = [](png_structp png, png_const_charp) { Self(png).Leave(ORV_E_DAMAGED); };
        const auto ignore = [](png_structp, png_const_charp) {};
        m_reader = png_create_read_struct(PNG_LIBPNG_VER_STRING, this, fail, ignore);
        m_writer = png_create_write_struct(PNG_LIBPNG_VER_STRING, this, fail, ignore);
        m_read = png_create_info_struct(m_reader);
        m_written = png_create_info_struct(m_writer);
    }
    ~CPngSamples()
    {
        png_destroy_read_struct(&m_reader, &m_read, nullptr);
        png_destroy_write_struct(&m_writer, &m_written);
    }
    CPngSamples(const CPngSamples&) = delete;
    CPngSamples& operator=(const CPngSamples&) = delete;

    // Into a file of its own, with nothing but the samples.
    int Turn(Turning turning)
    {
        if (!m_read || !m_written)
            return ORV_E_MEMORY;
        if (const int result = Run([this] { Read(); }))
            return result;
        m_samples = m_samples->Turned(turning);
        return Run([this] { Write(); });
    }
    Bytes turned;

private:
    static CPngSamples& Self(png_structp png) { return *static_cast<CPngSamples*>(png_get_error_ptr(png)); }

    template<typename Step>
    void ForEachRow(png_structp png, const Step& step)
    {
        for (int pass = png_set_interlace_handling(png); pass > 0; --pass)
            for (uint32_t y = 0; y < m_samples->height; ++y) {
                step(m_samples->Row(y));
                if (y % 64 == 0 && !GoesOn(m_progress, y, m_samples->height))
                    Leave(ORV_E_CANCELLED);
            }
    }

    void Read()
    {
        png_set_read_fn(m_reader, nullptr, [](png_structp png, png_bytep to, size_t count) {
            auto& rest = Self(png).m_rest;
            if (count > rest.size())
                Self(png).Leave(ORV_E_DAMAGED);
            std::copy_n(rest.begin(), count, to);
            rest = rest.subspan(count);
        });
        png_set_keep_unknown_chunks(m_reader, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
        png_read_info(m_reader, m_read);
        m_samples.emplace(png_get_image_width(m_reader, m_read), png_get_image_height(m_reader, m_read),
            png_get_bit_depth(m_reader, m_read) * png_get_channels(m_reader, m_read));
        ForEachRow(m_reader, [this](uint8_t* row) { png_read_row(m_reader, row, nullptr); });
    }

    void Write()
    {
        png_set_write_fn(
            m_writer, nullptr,
            [](png_structp png, png_bytep from, size_t count) {
                Bytes& to = Self(png).turned;
                to.insert(to.end(), from, from + count);
            },
            [](png_structp) {});
        if (m_samples->bitsPerPixel > 8) { // photographs, as the encoder packs them: the library's choice is far slower
            png_set_compression_level(m_writer, 1);
            png_set_filter(m_writer, 0, PNG_FILTER_SUB);
        }
        png_set_compression_buffer_size(m_writer, 256 << 10);
        png_set_check_for_invalid_index(m_writer, 0);
        png_set_IHDR(m_writer, m_written, m_samples->width, m_samples->height, png_get_bit_depth(m_reader, m_read),
            png_get_color_type(m_reader, m_read), png_get_interlace_type(m_reader, m_read), 0, 0);
        png_colorp palette = nullptr;
        if (int colours = 0; png_get_PLTE(m_reader, m_read, &palette, &colours))
            png_set_PLTE(m_writer, m_written, palette, colours);
        png_write_info(m_writer, m_written);
        ForEachRow(m_writer, [this](uint8_t* row) { png_write_row(m_writer, row); });
        png_write_end(m_writer, nullptr);
    }

    std::span<const uint8_t> m_rest;
    orv_progress m_progress;
    png_structp m_reader, m_writer;
    png_infop m_read, m_written;
    std::optional<Samples> m_samples;
};

bool WriteChunk(CWriter& writer, const Chunk& chunk)
{
    Bytes bytes(4);
    png_save_uint_32(bytes.data(), uint32_t(chunk.data.size()));
    bytes.insert(bytes.end(), chunk.name.begin(), chunk.name.end());
    bytes.insert(bytes.end(), chunk.data.begin(), chunk.data.end());
    const auto sum = uint32_t(crc32_z(0, &bytes[4], bytes.size() - 4));
    bytes.resize(bytes.size() + 4);
    png_save_uint_32(&bytes[bytes.size() - 4], sum);
    return writer.Write(bytes.data(), bytes.size());
}

} // namespace

int TurnPng(const CInput& input, const orv_output& output, Turning turning, const orv_progress& progress)
{
    if (const Bytes head = input.Read(0, 8); head.size() < 8 || png_sig_cmp(head.data(), 0, 8) != 0)
        return ORV_E_FORMAT;
    const Bytes file = input.Read(0, input.Size(), 2U << 30);
    const std::vector<Chunk> old = ListChunks(file);
    if (old.empty() || old.back().name != "IEND")
        return ORV_E_DAMAGED;
    if (std::ranges::find(old, "acTL", &Chunk::name) != old.end())
        return ORV_E_UNSUPPORTED; // the further frames of an animation
    CPngSamples samples(file, progress);
    if (const int result = samples.Turn(turning))
        return result;

    std::vector<Chunk> fresh = ListChunks(samples.turned), chunks;
    Bytes resolution;
    for (const Chunk& chunk : old)
        if (chunk.name == "IHDR" || chunk.name == "IDAT") {
            std::ranges::copy_if(fresh, std::back_inserter(chunks), [&](auto& one) { return one.name == chunk.name; });
            std::erase_if(fresh, [&](const Chunk& one) { return one.name == chunk.name; });
        } else if (chunk.name == "pHYs" && chunk.data.size() == 9 && SwapsSides(turning) && resolution.empty()) {
            resolution.assign(chunk.data.begin(), chunk.data.end());
            std::swap_ranges(&resolution[0], &resolution[4], &resolution[4]);
            chunks.push_back({chunk.name, resolution});
        } else if (chunk.name != "iDOT") { // it says where rows lie among the old bytes
            chunks.push_back(chunk);
        }
    CWriter writer(output);
    return writer.Write(file.data(), 8) && std::ranges::all_of(chunks, std::bind_front(WriteChunk, std::ref(writer)))
        ? ORV_OK
        : ORV_E_SPACE;
}

} // namespace orv
