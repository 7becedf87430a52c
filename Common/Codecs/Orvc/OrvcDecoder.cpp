#include "Common/Codecs/Orvc/OrvcDecoder.h"

#include "Common/Codecs/CMetaBlobs.h"
#include "Common/Codecs/Orvc/OrvcStrips.h"
#include "Common/MetadataBlocks/OrvcBlocks.h"

#include <algorithm>
#include <cstring>
#include <future>

namespace orv {

namespace {

constexpr uint32_t MostPages = 4096, MostSide = 1 << 20;

class COrvcDecoder : public CDecoder {
public:
    explicit COrvcDecoder(const CInput& input)
        : m_input(input)
        , m_source(input.Source())
    {
    }

    int ReadHeader()
    {
        OrvcContents contents;
        if (const MetaResult result = ReadOrvcContents(m_source, contents); result != MetaResult::Ok)
            return int(result);
        for (const OrvcBlock& block : contents.blocks) {
            if (block.type == OrvcType::Page && block.page == m_pages.size() && block.page < MostPages)
                m_pages.push_back({block, {}, {}});
            else if (block.type == OrvcType::Strip && block.page < m_pages.size())
                m_pages[block.page].strips.push_back(block);
            else if (block.type == OrvcType::Description && block.page < m_pages.size())
                m_pages[block.page].description = block;
            else if (block.type == OrvcType::Preview)
                m_preview = block;
            for (unsigned kind = kExif; kind <= kComment; ++kind)
                m_metadata |= block.type == OrvcTypeOf(kind) ? 1U << kind : 0;
        }
        return m_pages.empty() ? ORV_E_DAMAGED : ORV_OK;
    }

    [[nodiscard]] uint32_t PageCount() const override { return uint32_t(m_pages.size()); }

    int GetPageInfo(uint32_t page, orv_page_info& info) override
    {
        const std::optional<OrvcPageHead> head = ReadPageHead(page);
        if (!head)
            return ORV_E_DAMAGED;
        info.flags = head->channels == 1 ? 2 : 0;
        info.width = head->width;
        info.height = head->height;
        info.bits = head->bits;
        info.samples = head->channels;
        info.dpi_x = head->dpiX;
        info.dpi_y = head->dpiY;
        info.blobs = (page == 0 ? m_metadata : 0) | (m_pages[page].description ? 1U << ORV_BLOB_LAYER_TEXT : 0);
        return ORV_OK;
    }

    int GetBlobs(uint32_t page, uint32_t kinds, const BlobSink& sink) override
    {
        if (page == 0 && kinds & m_metadata)
            CMetaBlobs(m_input, kinds).Send(kinds, sink);
        if (const auto& block = m_pages[page].description; block && kinds & 1U << ORV_BLOB_LAYER_TEXT) {
            std::vector<uint8_t> text;
            if (!ReadOrvcBlock(m_source, *block, OrvcLongestDescription, text))
                return ORV_E_DAMAGED;
            sink({ORV_BLOB_LAYER_TEXT, 0, text.data(), text.size()});
        }
        return ORV_OK;
    }

    int GetPreview(uint32_t page, uint32_t /*wantWidth*/, uint32_t /*wantHeight*/, orv_preview& preview) override
    {
        if (page > 0 || !m_preview || !ReadOrvcBlock(m_source, *m_preview, 8 << 20, m_previewBytes))
            return ORV_E_MISSING;
        preview.code = ORV_CODE('J', 'P', 'G', 0);
        preview.data = m_previewBytes.data();
        preview.length = m_previewBytes.size();
        return ORV_OK;
    }

    int Begin(const orv_decode& what, orv_frame& frame) override
    {
        End();
        const std::optional<OrvcPageHead> head = ReadPageHead(uint32_t(what.page));
        if (!head)
            return ORV_E_DAMAGED;
        m_head = *head;
        frame.width = m_head.width;
        frame.height = m_head.height;
        frame.format = m_head.Format();
        frame.scratch = 3 * m_head.RowBytes() * m_head.RowsOf(0) * OrvcStripsAtOnce(m_head);
        if (!FitsInMemory(frame.scratch))
            return ORV_E_MEMORY;
        m_slots.resize(OrvcStripsAtOnce(m_head)); // their memory serves page after page
        m_pPage = &m_pages[size_t(what.page)];
        return ORV_OK;
    }

    int Rows(uint8_t* to, int64_t stride, uint32_t count, uint32_t& done) override
    {
        if (!m_pPage)
            return ORV_E_STATE;
        for (; done < count && m_row < m_head.height; ++done, ++m_row, to += stride) {
            const uint32_t strip = m_row / OrvcStripRows;
            Slot& slot = m_slots[strip % m_slots.size()];
            while (m_started < std::min<size_t>(strip + m_slots.size(), m_head.StripCount()))
                Start(m_started++);
            if (slot.work.valid())
                slot.isWhole = slot.work.get();
            if (!slot.isWhole)
                return ORV_E_DAMAGED;
            std::memcpy(to, slot.strip.pixels.Get() + m_row % OrvcStripRows * m_head.RowBytes(), m_head.RowBytes());
        }
        return ORV_OK;
    }

    void End() override
    {
        for (Slot& slot : m_slots)
            slot.work = {};
        m_pPage = nullptr;
        m_row = m_started = 0;
    }

private:
    struct Page {
        OrvcBlock head;
        std::optional<OrvcBlock> description;
        std::vector<OrvcBlock> strips;
    };
    struct Slot {
        OrvcStrip strip;
        bool isWhole = false;
        std::future<bool> work; // last: it is waited for before the strip goes
    };

    [[nodiscard]] std::optional<OrvcPageHead> ReadPageHead(uint32_t page) const
    {
        std::vector<uint8_t> bytes;
        OrvcPageHead head{};
        if (!ReadOrvcBlock(m_source, m_pages[page].head, 4096, bytes) || bytes.size() < sizeof head)
            return {};
        std::memcpy(&head, bytes.data(), sizeof head);
        const bool isSane = head.Format() && head.width - 1 < MostSide && head.height - 1 < MostSide;
        return isSane ? std::optional(head) : std::nullopt;
    }

    void Start(uint32_t strip)
    {
        Slot& slot = m_slots[strip % m_slots.size()];
        slot.isWhole = false;
        const uint64_t limit = m_head.RowBytes() * m_head.RowsOf(strip) * 9 / 8 + 4096;
        if (strip >= m_pPage->strips.size() || m_pPage->strips[strip].length > limit)
            return;
        const OrvcBlock& block = m_pPage->strips[strip];
        slot.strip.stored.resize(block.length);
        if (m_input.ReadAt(block.offset, slot.strip.stored.data(), block.length) == block.length)
            slot.work = std::async(m_slots.size() > 1 ? std::launch::async : std::launch::deferred,
                [&slot, head = m_head, strip, sum = block.checksum] {
                    return OrvcChecksum(slot.strip.stored) == sum && slot.strip.Unpack(head, strip);
                });
    }

    CInput m_input;
    ByteSource m_source;
    std::vector<Page> m_pages;
    std::optional<OrvcBlock> m_preview;
    std::vector<uint8_t> m_previewBytes;
    uint32_t m_metadata = 0; // kinds, as bits

    const Page* m_pPage = nullptr; // that is being decoded
    OrvcPageHead m_head{};
    uint32_t m_row = 0, m_started = 0;
    std::vector<Slot> m_slots; // the strips from that of m_row on
};

} // namespace

const CodecReader OrvcReader = {
    .format = {
        .flags = 0,
        .code = ORV_CODE('O', 'R', 'V', 'C'),
        .name = "ORVC",
        .description = "Picture with layers",
        .extensions = "orvc\0",
        .colour = -1,
        .blobs = AllPictureBlobs | 1U << ORV_BLOB_LAYER_TEXT,
        .native_blobs = 0,
    },
    .probe = [](std::span<const uint8_t> head) { return int(head.size() >= 16 && std::memcmp(head.data(), "ORVC", 4) == 0); },
    .open = OpenDecoder<COrvcDecoder>,
};

} // namespace orv
