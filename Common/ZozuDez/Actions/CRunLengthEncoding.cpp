#include "Common/ZozuDez/Actions/CRunLengthEncoding.h"

#include "Common/PImage/CDIB.h"
#include "Common/PImage/CDIBFactory.h"

#include <charconv>

namespace orv::CRunLengthEncoding {

using namespace Qt::StringLiterals;

namespace {

// Printable characters that no document has to escape.
constexpr int Base = 87;
constexpr auto Digits = [] {
    std::array<char, Base> digits{};
    size_t count = 0;
    for (char character = '!'; character <= '~'; ++character)
        if (std::string_view("\"',/<>\\").find(character) == std::string_view::npos)
            digits.at(count++) = character;
    return digits;
}();
constexpr auto DigitValues = [] {
    std::array<int8_t, 128> values{};
    values.fill(-1);
    for (int digit = 0; digit < Base; ++digit)
        values.at(size_t(Digits.at(size_t(digit)))) = int8_t(digit);
    return values;
}();
constexpr int MostDigits = 5; // more than any picture needs

constexpr int64_t MostPixels = int64_t(1) << 30;
constexpr QStringView BinaryStart = u"Width=";

std::vector<uint8_t> PackedBytes(const CDIB& mask)
{
    std::vector<uint8_t> bytes(mask.GetPackedImageBytes());
    mask.CopyPackedPixelsTo(bytes.data());
    return bytes;
}

bool HasGrey(std::span<const uint8_t> bytes)
{
    return std::ranges::any_of(bytes, [](uint8_t byte) { return byte != 0 && byte != 255; });
}

void AppendBinaryRun(QByteArray& text, uint8_t value, size_t count)
{
    std::array<char, 24> number{};
    const auto end = std::to_chars(number.begin(), number.end(), count).ptr;
    text.append(number.data(), end - number.data());
    text.append(value >= 128 ? "1," : "0,");
}

void AppendGreyRun(QByteArray& text, uint8_t value, size_t count)
{
    constexpr std::string_view hex = "0123456789ABCDEF";
    text.append(hex[value >> 4]).append(hex[value & 15]);
    int width = count < Base ? 1 : count < Base * Base ? 2 : 4;
    size_t unit = 1;
    for (int digit = 1; digit < width; ++digit)
        unit *= Base;
    if (count / unit >= Base) {
        ++width;
        unit *= Base;
    }
    for (; unit > 0; unit /= Base)
        text.append(Digits[count / unit % Base]);
    text.append(',');
}

// As C reads a number: what follows the digits doesn't matter.
int64_t LeadingNumber(QStringView text)
{
    text = text.trimmed();
    qsizetype length = text.startsWith(u'+') ? 1 : 0;
    while (length < text.size() && text[length] >= u'0' && text[length] <= u'9')
        ++length;
    return text.first(length).toLongLong();
}

struct Run {
    uint8_t value;
    uint64_t count;
};

std::optional<Run> ReadBinaryRun(QStringView token)
{
    if (token.size() < 2 || token.size() > 20 || (token.back() != u'0' && token.back() != u'1'))
        return {};
    Run run{uint8_t(token.back() == u'1' ? 255 : 0), 0};
    for (const QChar character : token.chopped(1)) {
        if (character < u'0' || character > u'9')
            return {};
        run.count = run.count * 10 + uint64_t(character.unicode() - u'0');
    }
    return run;
}

std::optional<Run> ReadGreyRun(QStringView token)
{
    bool isHex = false;
    if (token.size() < 2 || token.size() > 2 + MostDigits || !token[0].isLetterOrNumber())
        return {};
    Run run{uint8_t(token.first(2).toUInt(&isHex, 16)), 0};
    for (const QChar character : token.sliced(2)) {
        const int digit = character.unicode() < DigitValues.size() ? DigitValues[character.unicode()] : -1;
        if (digit < 0)
            return {};
        run.count = run.count * Base + uint64_t(digit);
    }
    return isHex ? std::optional(run) : std::nullopt;
}

// Goes on from where the last run ended.
class CFiller {
public:
    explicit CFiller(CDIB& mask)
        : m_mask(mask)
        , m_packedStride(CDIB::GetPackedStride(mask.GetWidth(), 8))
        , m_end(m_packedStride * size_t(mask.GetHeight()))
    {
    }

    bool Add(const Run& run)
    {
        if (run.count > m_end - m_position)
            return false;
        for (size_t left = run.count; left > 0;) {
            const size_t column = m_position % m_packedStride, part = std::min(left, m_packedStride - column);
            if (const auto width = size_t(m_mask.GetWidth()); column < width)
                std::memset(m_mask.GetScanLine(int(m_position / m_packedStride)) + column, run.value,
                    std::min(part, width - column));
            m_position += part;
            left -= part;
        }
        return true;
    }

private:
    CDIB& m_mask;
    const size_t m_packedStride, m_end;
    size_t m_position = 0;
};

} // namespace

bool IsBinaryMask(const CDIBPtr& mask)
{
    return !mask || mask->GetBitCount() != 8 || !HasGrey(PackedBytes(*mask));
}

bool IsBinaryText(QStringView text)
{
    return text.startsWith(BinaryStart);
}

QString Encode(const CDIBPtr& mask)
{
    if (!mask || mask->GetBitCount() != 8)
        return {};
    const std::vector<uint8_t> bytes = PackedBytes(*mask);
    const bool isGrey = HasGrey(bytes);
    QByteArray text = QByteArray(isGrey ? "b87v1.0" : "") + "Width=" + QByteArray::number(mask->GetWidth())
        + ",Height=" + QByteArray::number(mask->GetHeight()) + ',';
    for (auto start = bytes.begin(); start != bytes.end();) {
        const auto end = std::find_if(start, bytes.end(), [&](uint8_t byte) { return byte != *start; });
        (isGrey ? AppendGreyRun : AppendBinaryRun)(text, *start, size_t(end - start));
        start = end;
    }
    return QString::fromLatin1(text);
}

CDIBPtr Decode(QStringView text)
{
    const bool isBinary = IsBinaryText(text);
    const qsizetype width = text.indexOf(u'=') + 1, afterWidth = text.indexOf(u',', width);
    const qsizetype height = text.indexOf(u'=', std::max(afterWidth, qsizetype(0))) + 1;
    const qsizetype afterHeight = text.indexOf(u',', height);
    if (width == 0 || afterWidth < 0 || height == 0 || afterHeight < 0)
        return {};
    const int64_t across = LeadingNumber(text.sliced(width, afterWidth - width));
    const int64_t down = LeadingNumber(text.sliced(height, afterHeight - height));
    if (across <= 0 || down <= 0 || across > MostPixels || down > MostPixels / across)
        return {};
    const CDIBPtr mask = CDIBFactory::GetInstance()->GetGrayDIB(int(across), int(down));
    if (!mask)
        return {};
    std::memset(mask->GetBits(), 0, mask->GetImageBytes());

    CFiller filler(*mask);
    for (QStringView rest = text.sliced(afterHeight + 1); !rest.isEmpty();) {
        const qsizetype comma = rest.indexOf(u','), length = comma < 0 ? rest.size() : comma;
        if (!isBinary && comma < 0 && length < 2)
            break;
        const std::optional<Run> run = (isBinary ? ReadBinaryRun : ReadGreyRun)(rest.first(length));
        if (!run || !filler.Add(*run))
            return {};
        rest = rest.sliced(comma < 0 ? length : length + 1);
    }
    return mask;
}

} // namespace orv::CRunLengthEncoding
