#include "Common/Utils/FontRecord.h"

#include <QtEndian>

#include <cmath>

namespace orv {

namespace {

constexpr int NameAt = 28;

} // namespace

QByteArray FontRecord::ToBytes() const
{
    constexpr char DefaultCharacters = 1, Smooth = 4, Roman = 16;
    QByteArray bytes(Size, '\0');
    qToLittleEndian(int32_t(height), bytes.data());
    qToLittleEndian(int32_t(weight), bytes.data() + 16);
    bytes[20] = isItalic;
    bytes[21] = isUnderlined;
    bytes[22] = isStruckOut;
    bytes[23] = DefaultCharacters;
    bytes[26] = Smooth;
    bytes[27] = Roman;
    const QString name = family.left(MostLetters);
    for (qsizetype i = 0; i < name.size(); ++i)
        qToLittleEndian(name[i].unicode(), bytes.data() + NameAt + i * 2);
    return bytes;
}

FontRecord FontRecord::FromBytes(QByteArrayView bytes)
{
    FontRecord font{.weight = 0};
    if (bytes.size() < Size)
        return font;
    font.height = qFromLittleEndian<int32_t>(bytes.data());
    font.weight = std::clamp(qFromLittleEndian<int32_t>(bytes.data() + 16), 1, 1000);
    font.isItalic = bytes[20];
    font.isUnderlined = bytes[21];
    font.isStruckOut = bytes[22];
    for (int at = NameAt; at < Size; at += 2)
        if (const char16_t letter = qFromLittleEndian<char16_t>(bytes.data() + at))
            font.family += QChar(letter);
        else
            break;
    return font;
}

FontRecord FontRecord::Of(const QFont& font)
{
    const double points = font.pointSizeF() > 0 ? font.pointSizeF() : font.pixelSize() * 0.75;
    return {-int(std::lround(points * 96 / 72)), font.weight(), font.italic(), font.underline(), font.strikeOut(),
        font.family()};
}

QFont FontRecord::ToFont() const
{
    QFont font;
    font.setPointSizeF(height ? std::clamp(std::abs(height), 1, 2000) * 0.75 : 18);
    if (family.isEmpty())
        return font;
    font.setFamily(family);
    font.setWeight(QFont::Weight(std::clamp(weight, 1, 1000)));
    font.setItalic(isItalic);
    font.setUnderline(isUnderlined);
    font.setStrikeOut(isStruckOut);
    return font;
}

} // namespace orv
