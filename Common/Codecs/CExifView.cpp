#include "Common/Codecs/CExifView.h"

#include "Common/MetadataBlocks/ExifTags.h"

namespace orv {

CExifView::CExifView(std::span<const uint8_t> block)
    : m_block(block)
{
    if (block.size() < 8 || block[0] != block[1] || (block[0] != 'I' && block[0] != 'M'))
        return;
    m_bigEndian = block[0] == 'M';
    m_valid = Number(2, 2) == 42;
}

uint32_t CExifView::Number(uint64_t offset, int bytes) const
{
    if (offset + uint64_t(bytes) > m_block.size())
        return 0;
    uint32_t value = 0;
    for (int i = 0; i < bytes; ++i)
        value |= uint32_t(m_block[offset + uint64_t(i)]) << 8 * (m_bigEndian ? bytes - 1 - i : i);
    return value;
}

std::optional<uint32_t> CExifView::Find(int directory, uint16_t tag) const
{
    if (!m_valid)
        return {};
    uint64_t at = Number(4, 4);
    for (; directory > 0 && at; --directory)
        at = Number(at + 2 + 12 * uint64_t(Number(at, 2)), 4);
    if (!at)
        return {};
    const uint32_t count = Number(at, 2);
    for (uint64_t entry = at + 2; entry < at + 2 + 12 * uint64_t(count); entry += 12)
        if (Number(entry, 2) == tag) {
            const uint32_t type = Number(entry + 2, 2);
            if (Number(entry + 4, 4) == 1 && (type == 3 || type == 4))
                return Number(entry + 8, type == 3 ? 2 : 4);
            return {};
        }
    return {};
}

uint32_t CExifView::Orientation() const
{
    const uint32_t value = Find(0, ExifTag::Orientation).value_or(1);
    return value >= 1 && value <= 8 ? value : 1;
}

} // namespace orv
