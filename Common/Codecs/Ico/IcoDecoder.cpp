// Reads icon files: each size is a page, the largest first.
#include "Common/Codecs/Ico/IcoDecoder.h"

#include "Common/Codecs/Bmp/Bitmap.h"
#include "Common/Codecs/Png/PngDecoder.h"

#include <algorithm>

namespace orv {

namespace {

// A part of the file as a file of its own: icons may hold whole PNG files.
class CPart {
public:
    CPart(const CInput& whole, uint64_t offset, uint64_t size)
        : m_whole(whole)
        , m_offset(offset)
    {
        m_input.size = sizeof m_input;
        m_input.total = std::min(size, whole.Size() - std::min(offset, whole.Size()));
        m_input.ctx = this;
        m_input.read_at = [](void* self, uint64_t at, void* to, uint64_t count) {
            const auto& part = *static_cast<const CPart*>(self);
            return int64_t(part.m_whole.ReadAt(part.m_offset + at, to, size_t(count)));
        };
    }
    CPart(const CPart&) = delete;
    CPart& operator=(const CPart&) = delete;

    [[nodiscard]] CInput Input() const { return CInput(m_input); }

private:
    CInput m_whole;
    uint64_t m_offset;
    orv_input m_input{};
};

struct Icon {
    std::unique_ptr<CPart> part;
    std::unique_ptr<CDecoder> png; // else a bitmap with a mask behind it
    Bitmap bitmap;
    uint32_t width = 0, height = 0, bits = 0;
};

class CIcoDecoder : public CDecoder {
public:
    explicit CIcoDecoder(const CInput& input)
        : m_input(input)
    {
    }

    int ReadHeader()
    {
        const auto count = m_input.Read(4, 2);
        if (count.size() < 2)
            return ORV_E_DAMAGED;
        const auto entries = m_input.Read(6, 16ULL * (count[0] | count[1] << 8));
        for (size_t at = 0; at + 16 <= entries.size(); at += 16)
            Add(Number(entries, at + 12), Number(entries, at + 8));
        std::ranges::stable_sort(
            m_icons, std::greater(), [](const Icon& icon) { return std::pair(icon.width * icon.height, icon.bits); });
        return m_icons.empty() ? ORV_E_DAMAGED : ORV_OK;
    }

    [[nodiscard]] uint32_t PageCount() const override { return uint32_t(m_icons.size()); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        info.width = m_icons[page].width;
        info.height = m_icons[page].height;
        info.bits = 8;
        info.samples = 4;
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        m_current = &m_icons[size_t(what.page)];
        m_row = 0;
        if (m_current->png) {
            orv_decode inner = what;
            inner.page = 0;
            return m_current->png->Begin(inner, frame);
        }
        frame.width = m_current->width;
        frame.height = m_current->height;
        frame.format = PixelCode::BGRA32;
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        if (!m_current)
            return ORV_E_STATE;
        if (m_current->png)
            return m_current->png->Rows(to, stride, count, done);
        for (; done < count && m_row < m_current->height; ++done, ++m_row)
            if (!ReadRow(m_row, to + stride * int64_t(done)))
                return ORV_E_DAMAGED;
        return ORV_OK;
    }

private:
    static uint32_t Number(const std::vector<uint8_t>& bytes, size_t at)
    {
        return uint32_t(bytes[at]) | uint32_t(bytes[at + 1]) << 8 | uint32_t(bytes[at + 2]) << 16
            | uint32_t(bytes[at + 3]) << 24;
    }

    void Add(uint64_t offset, uint64_t size)
    {
        Icon icon;
        icon.part = std::make_unique<CPart>(m_input, offset, size);
        const CInput input = icon.part->Input();
        if (PngReader.probe(input.Read(0, 16))) {
            orv_page_info info{};
            if (PngReader.open(input, icon.png) != ORV_OK || icon.png->GetPageInfo(0, info) != ORV_OK)
                return;
            icon.width = info.width;
            icon.height = info.height;
            icon.bits = 32;
        } else {
            // The header counts the mask as half of the height.
            if (ReadBitmapHeader(input, 0, icon.bitmap) != ORV_OK || icon.bitmap.IsRunLength()
                || icon.bitmap.height < 2)
                return;
            icon.bitmap.height /= 2;
            if (icon.bitmap.bits == 32)
                icon.bitmap.masks = {0xFF, 0xFF00, 0xFF0000, 0xFF000000};
            icon.width = icon.bitmap.width;
            icon.height = icon.bitmap.height;
            icon.bits = icon.bitmap.bits;
        }
        if (icon.width <= 4096 && icon.height <= 4096)
            m_icons.push_back(std::move(icon));
    }

    bool ReadRow(uint32_t y, uint8_t* to)
    {
        const Bitmap& bitmap = m_current->bitmap;
        const CInput input = m_current->part->Input();
        const uint32_t stored = bitmap.height - 1 - y;
        const auto row = input.Read(bitmap.pixelsAt + stored * bitmap.Stride(), bitmap.Stride());
        if (row.size() < bitmap.Stride())
            return false;
        if (bitmap.HasAlpha()) {
            bitmap.ConvertRow(row.data(), to);
            return true;
        }
        std::vector<uint8_t> colours(size_t(bitmap.width) * 3);
        bitmap.ConvertRow(row.data(), colours.data());
        const uint64_t maskStride = (uint64_t(bitmap.width) + 31) / 32 * 4;
        auto mask = input.Read(bitmap.pixelsAt + bitmap.height * bitmap.Stride() + stored * maskStride, maskStride);
        mask.resize(size_t(maskStride)); // some files leave it out: nothing is transparent
        for (uint32_t x = 0; x < bitmap.width; ++x, to += 4) {
            std::copy_n(colours.data() + size_t(x) * 3, 3, to);
            to[3] = mask[x / 8] >> (7 - x % 8) & 1 ? 0 : 255;
        }
        return true;
    }

    CInput m_input;
    std::vector<Icon> m_icons;
    Icon* m_current = nullptr; // while a decode runs
    uint32_t m_row = 0;
};

} // namespace

const CodecReader IcoReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('I', 'C', 'O', 0),
        .name = "ICO",
        .description = "Icon",
        .extensions = "ico\0cur\0",
        .colour = 0x8C8C8C,
        .blobs = 0,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) {
        return int(head.size() > 22 && head[0] == 0 && head[1] == 0 && (head[2] == 1 || head[2] == 2) && head[3] == 0
            && head[4] > 0 && head[5] == 0 && head[9] == 0);
    },
    .open = OpenDecoder<CIcoDecoder>,
};

} // namespace orv
