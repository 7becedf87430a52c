#include "Common/Metadata/Private/Text.h"

#include "Common/Base/CodePages.h"

#include <QStringDecoder>

#include <algorithm>
#include <array>

namespace orv {

QString ReadForeignText(const QByteArray& bytes)
{
    // The decoder keeps an unfinished letter at the end to itself. Fields of a fixed length cut letters of UTF-8 that
    // way; but where it would be the only foreign one, it is the é of "José" in a code page.
    QStringDecoder decoder(QStringConverter::Utf8);
    QString text = decoder(bytes);
    const auto isForeign = [](QChar letter) { return letter.unicode() >= 0x80; };
    if (!decoder.hasError() && (bytes.isValidUtf8() || std::ranges::any_of(text, isForeign)))
        return text;

    QStringDecoder local(GetCodePages().windows, QStringConverter::Flag::Stateless);
    if (local.isValid()) {
        text = local(bytes);
        if (!local.hasError() && !text.contains(QChar::ReplacementCharacter))
            return text;
    }

    // Where Windows-1252 differs from Latin-1.
    constexpr std::array<char16_t, 32> letters{0x20AC, 0x81, 0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6,
        0x2030, 0x0160, 0x2039, 0x0152, 0x8D, 0x017D, 0x8F, 0x90, 0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013,
        0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D, 0x017E, 0x0178};
    text = QString::fromLatin1(bytes);
    for (QChar& letter : text)
        if (letter.unicode() >= 0x80 && letter.unicode() < 0xA0)
            letter = QChar(letters[letter.unicode() - 0x80]);
    return text;
}

} // namespace orv
