#include "Products/Mirell/App/EscapedText.h"

#include <optional>

using namespace Qt::StringLiterals;

namespace {

// The byte of the escape at `at`, which moves behind it. Nothing when there is no whole one.
std::optional<int> ReadEscape(const QString& text, qsizetype& at)
{
    if (at + 2 >= text.size() || text[at] != u'=')
        return {};
    bool isNumber = false;
    const int byte = QStringView(text).mid(at + 1, 2).toInt(&isNumber, 16);
    if (!isNumber)
        return {};
    at += 3;
    return byte;
}

} // namespace

QString EncodeEscapedText(const QString& text)
{
    QString encoded;
    const auto escape = [&](int byte) { encoded += u"=%1"_s.arg(byte, 2, 16, QChar(u'0')).toUpper(); };
    for (const QChar character : text) {
        const int c = character.unicode();
        if (c < 0x80 && c != u'=') {
            encoded += character;
        } else if (c < 0x80) {
            escape(c);
        } else if (c < 0x800) {
            escape(0xC0 | c >> 6);
            escape(0x80 | (c & 0x3F));
        } else {
            escape(0xE0 | c >> 12);
            escape(0x80 | (c >> 6 & 0x3F));
            escape(0x80 | (c & 0x3F));
        }
    }
    return encoded;
}

QString DecodeEscapedText(const QString& text)
{
    QString decoded;
    for (qsizetype at = 0; at < text.size();) {
        if (text[at] != u'=') {
            decoded += text[at++];
            continue;
        }
        const auto first = ReadEscape(text, at);
        if (!first)
            break;
        const int more = *first >= 0xE0 ? 2 : *first >= 0xC0 ? 1 : 0;
        int value = more == 2 ? *first & 0x0F : more == 1 ? *first & 0x1F : *first;
        for (int i = 0; i < more; ++i) {
            const auto next = ReadEscape(text, at);
            if (!next)
                return decoded;
            value = value << 6 | (*next & 0x3F);
        }
        decoded += QChar(static_cast<char16_t>(value));
    }
    return decoded;
}

QString StripRtfMarkup(const QString& text)
{
    QString plain;
    bool isEscaped = false, isControlWord = false;
    for (const QChar c : text) {
        const bool isLiteral = isEscaped && (c == u'\\' || c == u'{' || c == u'}');
        if (c == u'\\' && !isLiteral) {
            isEscaped = isControlWord = true;
            continue;
        }
        const bool endsWord = c == u' ' || c == u'{' || c == u'}';
        if (isLiteral || (!isControlWord && c != u'{' && c != u'}'))
            plain += c;
        isEscaped = false;
        if (isLiteral || endsWord)
            isControlWord = false;
    }
    return plain;
}
