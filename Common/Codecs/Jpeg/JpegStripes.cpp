#include "Common/Codecs/Jpeg/JpegStripes.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <condition_variable>
#include <mutex>
#include <thread>

namespace orv {

namespace {

constexpr uint64_t SmallPicture = 2'000'000; // pixels; written in a moment anyway
constexpr uint32_t SampledRows = 16;         // one row of blocks in so many tells which codes suit

using Bytes = std::vector<uint8_t>;

// Short codes for frequent symbols, none longer than 16 bits, as the format's description proposes.
JHUFF_TBL MakeCodes(std::array<uint64_t, 257> frequencies)
{
    frequencies[256] = 1; // takes the code of ones alone, which the format forbids
    std::array<int, 257> lengths{}, next;
    next.fill(-1);
    const auto takeRarest = [&](int except) {
        int rarest = -1;
        for (int i = 0; i <= 256; ++i)
            if (i != except && frequencies[size_t(i)]
                && (rarest < 0 || frequencies[size_t(i)] <= frequencies[size_t(rarest)]))
                rarest = i;
        return rarest;
    };
    for (;;) {
        int one = takeRarest(-1), other = takeRarest(one);
        if (other < 0)
            break;
        frequencies[size_t(one)] += std::exchange(frequencies[size_t(other)], 0);
        for (++lengths[size_t(one)]; next[size_t(one)] >= 0; ++lengths[size_t(one)])
            one = next[size_t(one)];
        next[size_t(one)] = other;
        for (++lengths[size_t(other)]; next[size_t(other)] >= 0; ++lengths[size_t(other)])
            other = next[size_t(other)];
    }

    std::array<int, 64> counts{};
    for (const int length : lengths)
        counts[size_t(length)] += length > 0;
    for (size_t length = counts.size() - 1; length > 16; --length)
        while (counts[length] > 0) { // two long codes give way to one that is shorter, and split a short one
            size_t shorter = length - 2;
            while (counts[shorter] == 0)
                --shorter;
            counts[length] -= 2;
            ++counts[length - 1];
            counts[shorter + 1] += 2;
            --counts[shorter];
        }
    size_t longest = 16;
    while (counts[longest] == 0)
        --longest;
    --counts[longest]; // the one of ones

    JHUFF_TBL table{};
    for (size_t length = 1; length <= 16; ++length)
        table.bits[length] = uint8_t(counts[length]);
    std::array<uint8_t, 256> symbols{};
    for (size_t i = 0; i < symbols.size(); ++i)
        symbols[i] = uint8_t(i);
    std::ranges::stable_sort(symbols, {}, [&](uint8_t symbol) { return lengths[symbol] ? lengths[symbol] : 1000; });
    std::ranges::copy(symbols, table.huffval);
    return table;
}

// The codes that suited a part of the picture, with room for the symbols that it didn't have.
JHUFF_TBL CoverAllSymbols(const JHUFF_TBL& known, bool isFirstOfBlock)
{
    std::array<uint64_t, 257> frequencies{};
    if (isFirstOfBlock)
        std::fill_n(frequencies.begin(), 12, 1);
    else {
        frequencies[0] = frequencies[0xF0] = 1;
        for (size_t zeros = 0; zeros < 16; ++zeros)
            for (size_t bits = 1; bits <= 10; ++bits)
                frequencies[zeros << 4 | bits] = 1;
    }
    size_t symbol = 0;
    for (size_t length = 1; length <= 16; ++length)
        for (int i = 0; i < known.bits[length]; ++i)
            frequencies[known.huffval[symbol++]] = uint64_t(1) << (24 - length);
    return MakeCodes(frequencies);
}

struct Codes {
    std::array<JHUFF_TBL, 2> first, others; // of brightness and colour
};

void SetCodes(jpeg_compress_struct& info, const Codes& codes)
{
    for (size_t i = 0; i < 2; ++i) {
        *info.dc_huff_tbl_ptrs[i] = codes.first[i];
        *info.ac_huff_tbl_ptrs[i] = codes.others[i];
    }
}

int FindCodes(const orv_page& page, const JpegSettings& settings, uint32_t blockRows, Codes& codes)
{
    Bytes unused;
    CJpegWriter library(OutputToMemory(unused));
    jpeg_compress_struct& info = library.info;
    return library.Run([&] {
        const uint32_t step = blockRows * SampledRows;
        ApplySettings(info, page, page.height / step * blockRows, settings);
        info.optimize_coding = TRUE;
        jpeg_start_compress(&info, TRUE);
        for (uint32_t row = 0; info.next_scanline < info.image_height; row += step)
            WriteRows(info, page, row, blockRows);
        jpeg_finish_compress(&info);
        for (size_t i = 0; i < 2; ++i) {
            codes.first[i] = CoverAllSymbols(*info.dc_huff_tbl_ptrs[i], true);
            codes.others[i] = CoverAllSymbols(*info.ac_huff_tbl_ptrs[i], false);
        }
    });
}

int EncodeStripe(
    const orv_page& page, const JpegSettings& settings, const Codes* codes, uint32_t first, uint32_t rows, Bytes& bytes)
{
    CJpegWriter library(OutputToMemory(bytes));
    jpeg_compress_struct& info = library.info;
    return library.Run([&] {
        ApplySettings(info, page, rows, settings);
        info.optimize_coding = FALSE;
        if (codes)
            SetCodes(info, *codes);
        jpeg_start_compress(&info, TRUE);
        WriteRows(info, page, first, rows);
        jpeg_finish_compress(&info);
    });
}

// The stripes as they are finished, in order.
class CStripes {
public:
    CStripes(const orv_page& page, const JpegSettings& settings, const Codes* codes, uint32_t rows)
        : m_page(page)
        , m_settings(settings)
        , m_codes(codes)
        , m_rows(rows)
        , m_stripes((page.height + rows - 1) / rows)
    {
        const size_t threads = std::min<size_t>(std::max(std::thread::hardware_concurrency(), 1U), m_stripes.size());
        try {
            for (size_t i = 0; i < threads; ++i)
                m_threads.emplace_back([this] { Work(); });
        } catch (const std::exception&) { // the system has no more threads or memory: fewer do it, too
            if (m_threads.empty())
                Work();
        }
    }
    ~CStripes()
    {
        m_next = m_stripes.size();
        for (std::thread& thread : m_threads)
            thread.join();
    }
    CStripes(const CStripes&) = delete;
    CStripes& operator=(const CStripes&) = delete;

    [[nodiscard]] size_t Count() const { return m_stripes.size(); }

    int Wait(size_t index, const orv_progress& progress, Bytes& bytes)
    {
        Stripe& stripe = m_stripes[index];
        std::unique_lock lock(m_lock);
        while (!m_finished.wait_for(lock, std::chrono::milliseconds(20), [&] { return stripe.isDone; }))
            if (progress.step && !progress.step(progress.ctx, uint32_t(index), uint32_t(m_stripes.size())))
                return ORV_E_CANCELLED;
        bytes = std::move(stripe.bytes);
        return stripe.result;
    }

private:
    struct Stripe {
        Bytes bytes;
        int result = ORV_OK;
        bool isDone = false;
    };

    void Work()
    {
        for (size_t i = m_next++; i < m_stripes.size(); i = m_next++) {
            const auto first = uint32_t(i) * m_rows;
            Bytes bytes;
            int result = ORV_E_MEMORY;
            try {
                result
                    = EncodeStripe(m_page, m_settings, m_codes, first, std::min(m_rows, m_page.height - first), bytes);
            } catch (const std::bad_alloc&) { // an exception must not leave the thread
            }
            const std::lock_guard guard(m_lock);
            m_stripes[i] = {std::move(bytes), result, true};
            m_finished.notify_all();
        }
    }

    const orv_page& m_page;
    const JpegSettings& m_settings;
    const Codes* m_codes; // null: the usual ones
    uint32_t m_rows;
    std::atomic<size_t> m_next = 0;

    std::mutex m_lock; // guards the stripes
    std::condition_variable m_finished;
    std::vector<Stripe> m_stripes;
    std::vector<std::thread> m_threads; // last: they use all of the above
};

// Where the pixels of a file begin, and where its height stands.
struct Layout {
    explicit Layout(const Bytes& file)
    {
        for (size_t at = 2; at + 4 < file.size();) {
            const size_t end = at + 2 + (size_t(file[at + 2]) << 8 | file[at + 3]);
            if (file[at + 1] == 0xC0)
                heightAt = at + 5;
            if (file[at + 1] == 0xDA) {
                scanAt = at;
                pixelsAt = end;
                return;
            }
            at = end;
        }
    }
    size_t heightAt = 0, scanAt = 0, pixelsAt = 0;
};

constexpr size_t EndMark = 2;

} // namespace

void ApplySettings(jpeg_compress_struct& info, const orv_page& page, uint32_t height, const JpegSettings& settings)
{
    const bool gray = page.format == PixelCode::Gray8;
    info.image_width = page.width;
    info.image_height = height;
    info.input_components = gray ? 1 : 3;
    info.in_color_space = gray ? JCS_GRAYSCALE : JCS_EXT_BGR;
    jpeg_set_defaults(&info);
    jpeg_set_quality(&info, settings.quality, TRUE);
    info.optimize_coding = settings.smaller;
    info.dct_method = JDCT_ISLOW;
    if (!gray) {
        info.comp_info[0].h_samp_factor = settings.sampling == 0 ? 1 : 2;
        info.comp_info[0].v_samp_factor = settings.sampling == 2 ? 2 : 1;
    }
    if (page.dpi_x && page.dpi_y) {
        info.density_unit = 1;
        info.X_density = uint16_t(page.dpi_x);
        info.Y_density = uint16_t(page.dpi_y);
    }
}

void WriteRows(jpeg_compress_struct& info, const orv_page& page, uint32_t first, uint32_t count)
{
    const uint32_t end = std::min(info.next_scanline + count, info.image_height);
    for (uint32_t row = first; info.next_scanline < end; ++row) {
        auto* pixels = const_cast<uint8_t*>(static_cast<const uint8_t*>(page.pixels) + page.stride * int64_t(row));
        jpeg_write_scanlines(&info, &pixels, 1);
    }
}

bool IsWorthStripes(const orv_page& page)
{
    return uint64_t(page.width) * page.height > SmallPicture && page.height > 1000;
}

int WriteInStripes(
    const orv_page& page, const JpegSettings& settings, const orv_output& output, const orv_progress& progress)
{
    const bool gray = page.format == PixelCode::Gray8;
    const uint32_t blockRows = !gray && settings.sampling == 2 ? 16 : 8;
    const uint32_t blockColumns = !gray && settings.sampling != 0 ? 16 : 8;
    const uint32_t blocksAcross = (page.width + blockColumns - 1) / blockColumns;
    Codes codes;
    if (settings.smaller)
        if (const int result = FindCodes(page, settings, blockRows, codes))
            return result;

    // Short enough for all cores to end at the same time, and for the 16 bits in which the file tells their length.
    const uint32_t blocksDown = std::clamp(page.height / blockRows / 32, 1U, std::max(65535 / blocksAcross, 1U));
    CStripes stripes(page, settings, settings.smaller ? &codes : nullptr, blocksDown * blockRows);
    CWriter writer(output);
    for (size_t i = 0; i < stripes.Count(); ++i) {
        Bytes bytes;
        if (const int result = stripes.Wait(i, progress, bytes))
            return result;
        const Layout layout(bytes);
        if (i == 0) {
            bytes[layout.heightAt] = uint8_t(page.height >> 8);
            bytes[layout.heightAt + 1] = uint8_t(page.height);
            const uint32_t length = blocksDown * blocksAcross;
            const std::array<uint8_t, 6> interval{0xFF, 0xDD, 0, 4, uint8_t(length >> 8), uint8_t(length)};
            if (!writer.Write(bytes.data(), layout.scanAt) || !writer.Write(interval.data(), interval.size())
                || !writer.Write(&bytes[layout.scanAt], layout.pixelsAt - layout.scanAt))
                return ORV_E_SPACE;
        }
        const bool isLast = i + 1 == stripes.Count();
        const std::array<uint8_t, 2> mark{0xFF, uint8_t(isLast ? 0xD9 : 0xD0 + i % 8)};
        if (!writer.Write(&bytes[layout.pixelsAt], bytes.size() - layout.pixelsAt - EndMark)
            || !writer.Write(mark.data(), mark.size()))
            return ORV_E_SPACE;
    }
    return ORV_OK;
}

} // namespace orv
