#include "Common/XBase/Private/Checksum.h"

#include "Common/XBase/Private/Layout.h"

#include <immintrin.h>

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

uint32_t AddBytes(uint32_t sum, const uint8_t* at, size_t length)
{
    for (; length >= 8; length -= 8, at += 8) {
        const uint64_t eight = Load<uint64_t>(at) ^ sum;
        sum = 0;
        for (size_t i = 0; i < 8; ++i)
            sum ^= s_tables[7 - i][eight >> (8 * i) & 255];
    }
    for (; length > 0; --length)
        sum = (sum >> 8) ^ s_tables[0][(sum ^ *at++) & 255];
    return sum;
}

[[gnu::target("pclmul")]] __m128i Fold(__m128i earlier, __m128i powers, __m128i later)
{
    return _mm_clmulepi64_si128(earlier, powers, 0x00) ^ _mm_clmulepi64_si128(earlier, powers, 0x11) ^ later;
}

// Folds the bytes into the last sixteen, which then have the checksum of all. The length is a multiple of that.
[[gnu::target("pclmul")]] uint32_t AddBlocks(uint32_t sum, const uint8_t* at, size_t length)
{
    const __m128i powers = _mm_set_epi64x(0x0'CCAA'009E, 0x1'7519'97D0); // x^96 and x^160, modulo the polynomial
    __m128i folded = _mm_xor_si128(Load<__m128i>(at), _mm_cvtsi32_si128(static_cast<int>(sum)));
    size_t done = sizeof folded;
    if (length >= 64) { // four side by side, so that no multiplication waits for the one before
        const __m128i farPowers = _mm_set_epi64x(0x1'C6E4'1596, 0x1'5444'2BD4); // x^480 and x^544
        __m128i lanes[] = {folded, Load<__m128i>(at + 16), Load<__m128i>(at + 32), Load<__m128i>(at + 48)};
        for (done = sizeof lanes; done + sizeof lanes <= length; done += sizeof lanes)
            for (size_t i = 0; i < 4; ++i)
                lanes[i] = Fold(lanes[i], farPowers, Load<__m128i>(at + done + i * sizeof folded));
        folded = Fold(Fold(Fold(lanes[0], powers, lanes[1]), powers, lanes[2]), powers, lanes[3]);
    }
    for (; done < length; done += sizeof folded)
        folded = Fold(folded, powers, Load<__m128i>(at + done));
    return AddBytes(0, reinterpret_cast<const uint8_t*>(&folded), sizeof folded);
}

} // namespace

uint32_t Checksum(const void* bytes, size_t length, uint32_t before)
{
    const auto* at = static_cast<const uint8_t*>(bytes);
    const size_t inBlocks = __builtin_cpu_supports("pclmul") ? length / 16 * 16 : 0;
    const uint32_t sum = inBlocks > 0 ? AddBlocks(~before, at, inBlocks) : ~before;
    return ~AddBytes(sum, at + inBlocks, length - inBlocks);
}

} // namespace xbase::Private
