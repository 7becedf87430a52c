#include "Common/Faces/Engine/FaceDescriptors.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <limits>

namespace {

// A number: the count of its bytes, with the highest bit for the sign, and its amount, the lowest byte first.
void PutInteger(QByteArray& to, int64_t value)
{
    const bool isNegative = value < 0;
    auto amount = static_cast<uint64_t>(isNegative ? -value : value);
    const qsizetype start = to.size();
    to.append('\0');
    do {
        to.append(static_cast<char>(amount & 0xFF));
        amount >>= 8;
    } while (amount != 0);
    to[start] = static_cast<char>((to.size() - start - 1) | (isNegative ? 0x80 : 0));
}

bool TakeInteger(QByteArrayView& from, int64_t& value)
{
    if (from.isEmpty())
        return false;
    const auto head = static_cast<uint8_t>(from.front());
    const qsizetype size = head & 0x0F;
    if (size == 0 || size > 8 || from.size() <= size)
        return false;
    uint64_t amount = 0;
    for (qsizetype i = size; i > 0; --i)
        amount = amount << 8 | static_cast<uint8_t>(from[i]);
    value = head & 0x80 ? -static_cast<int64_t>(amount) : static_cast<int64_t>(amount);
    from = from.sliced(size + 1);
    return true;
}

constexpr int MantissaBits = std::numeric_limits<float>::digits;

} // namespace

QByteArray PackDescriptor(const FaceDescriptor& descriptor)
{
    QByteArray stored;
    PutInteger(stored, -static_cast<int64_t>(descriptor.size()));
    PutInteger(stored, -1);
    for (const float value : descriptor) {
        int exponent = 0;
        auto mantissa = static_cast<int64_t>(std::ldexp(std::frexp(value, &exponent), MantissaBits));
        exponent -= MantissaBits;
        for (int i = 0; i < 8 && (mantissa & 0xFF) == 0; ++i) {
            mantissa >>= 8;
            exponent += 8;
        }
        PutInteger(stored, mantissa);
        PutInteger(stored, exponent);
    }
    return stored;
}

std::optional<FaceDescriptor> UnpackDescriptor(const QByteArray& stored)
{
    QByteArrayView rest = stored;
    FaceDescriptor descriptor{};
    int64_t rows = 0, columns = 0;
    if (!TakeInteger(rest, rows) || !TakeInteger(rest, columns) || rows != -static_cast<int64_t>(descriptor.size())
        || columns != -1)
        return {};
    for (float& value : descriptor) {
        int64_t mantissa = 0, exponent = 0;
        constexpr int64_t Largest = 128; // beyond it stand infinity and what is no number
        if (!TakeInteger(rest, mantissa) || !TakeInteger(rest, exponent) || std::abs(exponent) > 2 * Largest)
            return {};
        value = std::ldexp(static_cast<float>(mantissa), static_cast<int>(exponent));
        if (!std::isfinite(value))
            return {};
    }
    return rest.isEmpty() ? std::optional(descriptor) : std::nullopt;
}

uint64_t HashDescriptor(const FaceDescriptor& descriptor)
{
    uint64_t hash = 0xCBF29CE484222325;
    for (const float value : descriptor) {
        char text[64];
        const auto end = std::to_chars(text, std::end(text), static_cast<double>(value), std::chars_format::fixed, 10);
        for (const char* at = text; at != end.ptr; ++at)
            hash = (hash ^ static_cast<uint8_t>(*at)) * 0x100000001B3;
    }
    return hash;
}

bool IsSameDescriptor(const FaceDescriptor& one, const FaceDescriptor& other)
{
    return std::ranges::equal(one, other, [](float a, float b) { return std::abs(a - b) <= SameValue; });
}

double GetDistance(const FaceDescriptor& one, const FaceDescriptor& other)
{
    double sum = 0;
    for (size_t i = 0; i < one.size(); ++i)
        sum += (one[i] - other[i]) * (one[i] - other[i]);
    return std::sqrt(sum);
}
