#include "Common/Platform/FileName.h"

#include "Common/Base/Utf8.h"

#include <algorithm>

namespace orv {

namespace {

constexpr char32_t s_escape = 0xF700; // + the byte

bool IsEscape(char32_t code)
{
    return code >= s_escape && code <= s_escape + 0xFF;
}

bool EndsName(std::string_view bytes, size_t next)
{
    return next == bytes.size() || bytes[next] == '/';
}

} // namespace

std::string ToFileBytes(QStringView path)
{
    std::string bytes = path.toUtf8().toStdString();
    if (bytes.find('\xEF') == std::string::npos) // the first byte of every escape
        return bytes;

    std::string result;
    result.reserve(bytes.size());
    const std::string_view text = bytes;
    for (size_t at = 0; at < text.size();) {
        const Utf8Letter letter = DecodeUtf8(text.substr(at));
        if (IsEscape(letter.code))
            result += static_cast<char>(letter.code - s_escape);
        else
            result += text.substr(at, letter.length);
        at += letter.length;
    }
    return result;
}

QString FromFileBytes(std::string_view bytes)
{
    std::string text;
    text.reserve(bytes.size());
    for (size_t at = 0; at < bytes.size();) {
        const Utf8Letter letter = DecodeUtf8(bytes.substr(at));
        const bool lastBlank = letter.code == ' ' && EndsName(bytes, at + 1);
        if (letter.length != 0 && letter.code != '\\' && !lastBlank && !IsEscape(letter.code)) {
            text += bytes.substr(at, letter.length);
            at += letter.length;
            continue;
        }
        // A real letter from the escapes' range is escaped too, byte by byte: otherwise two names became one.
        for (const size_t end = at + std::max<size_t>(letter.length, 1); at < end; ++at)
            AppendUtf8(text, s_escape + static_cast<unsigned char>(bytes[at]));
    }
    return QString::fromStdString(text);
}

QString ToDisplayName(const QString& path)
{
    if (std::ranges::all_of(path, [](QChar letter) { return letter >= u' ' && letter <= u'~'; }))
        return path; // typing into a list asks all its names
    QString name = QString::fromStdString(ToFileBytes(path));
    std::ranges::replace_if(
        name, [](QChar letter) { return letter.category() == QChar::Other_Control; }, QChar::ReplacementCharacter);
    return name;
}

QString ToStoredPath(QString path)
{
    return path.replace(u'/', u'\\');
}

QString FromStoredPath(QString path)
{
    return path.replace(u'\\', u'/');
}

} // namespace orv
