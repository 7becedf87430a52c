#include "Common/Codecs/CInput.h"

#include <algorithm>
#include <cstring>

namespace orv {

size_t CInput::ReadAt(uint64_t offset, void* to, size_t count) const
{
    if (offset >= Size() || count == 0)
        return 0;
    count = size_t(std::min<uint64_t>(count, Size() - offset));
    if (m_input->data) {
        std::memcpy(to, m_input->data + offset, count);
        return count;
    }
    size_t done = 0;
    while (done < count) {
        const int64_t got
            = m_input->read_at(m_input->ctx, offset + done, static_cast<uint8_t*>(to) + done, count - done);
        if (got <= 0)
            break;
        done += size_t(got);
    }
    return done;
}

std::vector<uint8_t> CInput::Read(uint64_t offset, uint64_t count, uint64_t limit) const
{
    if (offset >= Size() || count > limit)
        return {};
    std::vector<uint8_t> bytes(size_t(std::min(count, Size() - offset)));
    bytes.resize(ReadAt(offset, bytes.data(), bytes.size()));
    return bytes;
}

ByteSource CInput::Source() const
{
    return {[input = *this](
                uint64_t offset, void* to, uint64_t count) { return int64_t(input.ReadAt(offset, to, size_t(count))); },
        Size()};
}

} // namespace orv
