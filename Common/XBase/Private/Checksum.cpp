#include "Common/XBase/Private/Checksum.h"

#include "Common/XBase/Private/Layout.h"

#include <array>

namespace xbase::Private {

namespace {

// s_tables[n][b]: the checksum of byte b with n zero bytes behind it, so eight bytes are done at a time.
constexpr auto s_tables = [] {
    std::array<std::array<uint32_t, 256>, 8> tables{};
    for (uint32_t b = 0; b < 256; ++b) {
        uint32_t sum = b;
        for (int bit = 0; bit < 8; ++bit)
            sum = (sum >> 1) ^ (sum & 1 ? 0xEDB88320 : 0);
        tables[0][b] = sum;
    }
    for (size_t n = 1; n < 8; ++n)
        for (size_t b = 0; b < 256; ++b)
            tables[n][b] = (tables[n - 1][b] >> 8) ^ tables[0][tables[n - 1][b] & 255];
    return tables;
}();

} // namespace

uint32_t Checksum(const void* bytes, size_t length, uint32_t before)
{
    const auto* at = static_cast<const uint8_t*>(bytes);
    uint32_t sum = ~before;
    for (; length >= 8; length -= 8, at += 8) {
        const uint64_t eight = Load<uint64_t>(at) ^ sum;
        sum = 0;
        for (size_t i = 0; i < 8; ++i)
            sum ^= s_tables[7 - i][eight >> (8 * i) & 255];
    }
    for (; length > 0; --length)
        sum = (sum >> 8) ^ s_tables[0][(sum ^ *at++) & 255];
    return ~sum;
}

} // namespace xbase::Private
