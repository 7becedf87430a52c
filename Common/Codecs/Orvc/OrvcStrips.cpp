#include "Common/Codecs/Orvc/OrvcStrips.h"

#include "Common/Codecs/PixelCodes.h"

#include <sys/mman.h>
#include <zstd.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <thread>

namespace orv {

namespace {

enum class Packing : uint32_t { OneValue = 0, Planes = 1 };
struct StripHead {
    uint32_t firstRow;
    Packing packing;
};

// Files have red first; in memory, only deep pixels have.
template<typename Sample, int Channels>
constexpr int InMemory(int channel)
{
    return Channels >= 3 && sizeof(Sample) == 1 && channel < 3 ? 2 - channel : channel;
}

constexpr bool IsRedOrBlue(int channel, int channels)
{
    return channels >= 3 && (channel == 0 || channel == 2);
}

template<typename Sample, int Channels>
void SplitRow(
    const Sample* __restrict row, uint8_t* __restrict planes, size_t planeSize, size_t width, Sample* __restrict line)
{
#pragma unroll
    for (int channel = 0; channel < Channels; ++channel) {
        line[0] = 0;
        for (size_t x = 0; x < width; ++x)
            line[x + 1] = Sample(row[x * Channels + InMemory<Sample, Channels>(channel)]
                - (IsRedOrBlue(channel, Channels) ? row[x * Channels + 1] : 0));
        for (size_t byte = 0; byte < sizeof(Sample); ++byte, planes += planeSize)
            for (size_t x = 0; x < width; ++x)
                planes[x] = uint8_t(Sample(line[x + 1] - line[x]) >> 8 * byte);
    }
}

template<typename Sample, int Channels>
void JoinRow(const uint8_t* __restrict planes, size_t planeSize, Sample* __restrict row, size_t width)
{
    for (size_t x = 0; x < width; ++x) { // the steps from pixel to pixel
        const auto step = [&](int channel) {
            const uint8_t* low = planes + size_t(channel) * sizeof(Sample) * planeSize + x;
            return sizeof(Sample) == 1 ? *low : *low | low[planeSize] << 8;
        };
#pragma unroll
        for (int channel = 0; channel < Channels; ++channel)
            row[x * Channels + InMemory<Sample, Channels>(channel)]
                = Sample(step(channel) + (IsRedOrBlue(channel, Channels) ? step(1) : 0));
    }
    if constexpr (Channels == 4) {
        using Pixel = Sample __attribute__((ext_vector_type(4)));
        Pixel sum = 0, step = 0;
        for (size_t x = 0; x < width; ++x) {
            std::memcpy(&step, row + x * 4, sizeof step);
            sum += step;
            std::memcpy(row + x * 4, &sum, sizeof sum);
        }
    } else {
        std::array<Sample, Channels> sums{};
        for (size_t x = 0; x < width; ++x)
            for (size_t channel = 0; channel < Channels; ++channel)
                row[x * Channels + channel] = sums[channel] += row[x * Channels + channel];
    }
}

template<typename Body>
void WithLayout(const OrvcPageHead& page, const Body& body)
{
    switch (page.Format()) {
    case PixelCode::Gray8:
        return body.template operator()<uint8_t, 1>();
    case PixelCode::Gray16:
        return body.template operator()<uint16_t, 1>();
    case PixelCode::BGR24:
        return body.template operator()<uint8_t, 3>();
    case PixelCode::BGRA32:
        return body.template operator()<uint8_t, 4>();
    default:
        return body.template operator()<uint16_t, 4>();
    }
}

// Between the order of the file and that of memory, either way.
void SwapRedAndBlue(const OrvcPageHead& page, uint8_t* pixel)
{
    if (page.bits == 8 && page.channels >= 3)
        std::swap(pixel[0], pixel[2]);
}

} // namespace

uint8_t* CStripMemory::Reserve(size_t bytes)
{
    constexpr size_t hugePage = 2 << 20;
    if (bytes <= m_size)
        return m_memory.get();
    const size_t step = bytes < hugePage / 2 ? 1 : hugePage, size = (bytes + step - 1) / step * step;
    m_size = 0;
    m_memory.reset(static_cast<uint8_t*>(step == 1 ? std::malloc(size) : std::aligned_alloc(step, size)));
    if (!m_memory)
        throw std::bad_alloc();
    if (step == hugePage)
        madvise(m_memory.get(), size, MADV_HUGEPAGE);
    m_size = size;
    return m_memory.get();
}

uint32_t OrvcPageHead::Format() const
{
    if (bits == 8)
        return channels == 1 ? PixelCode::Gray8
            : channels == 3  ? PixelCode::BGR24
            : channels == 4  ? PixelCode::BGRA32
                             : 0;
    return bits != 16 ? 0 : channels == 1 ? PixelCode::Gray16 : channels == 4 ? PixelCode::RGBA64 : 0;
}

uint32_t OrvcPageHead::RowsOf(uint32_t strip) const
{
    return std::min(OrvcStripRows, height - strip * OrvcStripRows);
}

size_t OrvcStripsAtOnce(const OrvcPageHead& page)
{
    const size_t affordable = (size_t(64) << 20) / (page.RowBytes() * OrvcStripRows);
    return std::max<size_t>(1, std::min<size_t>({affordable, std::thread::hardware_concurrency(), page.StripCount()}));
}

bool OrvcStrip::Pack(const OrvcPageHead& page, uint32_t strip, const uint8_t* top, int64_t stride)
{
    const size_t rows = page.RowsOf(strip), rowBytes = page.RowBytes(), pixelBytes = rowBytes / page.width;
    const auto rowAt = [&](size_t y) { return top + stride * int64_t(strip * OrvcStripRows + y); };
    bool isOneValue = std::memcmp(rowAt(0), rowAt(0) + pixelBytes, rowBytes - pixelBytes) == 0;
    for (size_t y = 1; y < rows && isOneValue; ++y)
        isOneValue = std::memcmp(rowAt(0), rowAt(y), rowBytes) == 0;

    const StripHead head{strip * OrvcStripRows, isOneValue ? Packing::OneValue : Packing::Planes};
    stored.resize(sizeof head);
    std::memcpy(stored.data(), &head, sizeof head);
    if (isOneValue) {
        stored.insert(stored.end(), rowAt(0), rowAt(0) + pixelBytes);
        SwapRedAndBlue(page, &stored[sizeof head]);
        return true;
    }

    uint8_t* split = planes.Reserve(rows * rowBytes);
    WithLayout(page, [&]<typename Sample, int Channels> {
        std::vector<Sample> line(page.width + 1);
        for (size_t y = 0; y < rows; ++y)
            SplitRow<Sample, Channels>(reinterpret_cast<const Sample*>(rowAt(y)), &split[y * page.width],
                rows * page.width, page.width, line.data());
    });
    const size_t room = ZSTD_compressBound(rows * rowBytes);
    uint8_t* packed = pixels.Reserve(room);
    const size_t size = ZSTD_compress(packed, room, split, rows * rowBytes, 1);
    if (!ZSTD_isError(size))
        stored.insert(stored.end(), packed, packed + size);
    return !ZSTD_isError(size);
}

bool OrvcStrip::Unpack(const OrvcPageHead& page, uint32_t strip)
{
    const size_t rows = page.RowsOf(strip), rowBytes = page.RowBytes(), pixelBytes = rowBytes / page.width;
    StripHead head{};
    if (stored.size() <= sizeof head)
        return false;
    std::memcpy(&head, stored.data(), sizeof head);
    const std::span data = std::span(stored).subspan(sizeof head);
    if (head.firstRow != strip * OrvcStripRows)
        return false;
    uint8_t* to = pixels.Reserve(rows * rowBytes);

    if (head.packing == Packing::OneValue && data.size() == pixelBytes) {
        SwapRedAndBlue(page, data.data());
        std::ranges::copy(data, to);
        for (size_t filled = pixelBytes; filled < rows * rowBytes; filled *= 2)
            std::memcpy(&to[filled], to, std::min(filled, rows * rowBytes - filled));
        return true;
    }
    uint8_t* split = planes.Reserve(rows * rowBytes);
    if (head.packing != Packing::Planes
        || ZSTD_decompress(split, rows * rowBytes, data.data(), data.size()) != rows * rowBytes)
        return false;
    WithLayout(page, [&]<typename Sample, int Channels> {
        for (size_t y = 0; y < rows; ++y)
            JoinRow<Sample, Channels>(
                &split[y * page.width], rows * page.width, reinterpret_cast<Sample*>(&to[y * rowBytes]), page.width);
    });
    return true;
}

} // namespace orv
