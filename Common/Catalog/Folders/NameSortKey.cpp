#include "Common/Catalog/Folders/NameSortKey.h"

#include <atomic>
#include <utility>

namespace {

std::atomic s_comparesNumbers = true;

bool IsNumber(char16_t letter)
{
    return letter >= u'0' && letter <= u'9' && s_comparesNumbers;
}

// Of the letters that Unicode doesn't take apart: Łódź stands among the names with L, not after Z.
QString WithoutStrokes(QString letters) // in small ones
{
    constexpr std::pair<char16_t, QStringView> plain[]
        = {{u'ł', u"l"}, {u'ø', u"o"}, {u'đ', u"d"}, {u'ħ', u"h"}, {u'æ', u"ae"}, {u'œ', u"oe"}};
    for (const auto& [letter, base] : plain)
        letters.replace(QChar(letter), base.toString());
    return letters;
}

void AppendPlain(QStringView name, std::u16string& key)
{
    for (const char16_t *at = name.utf16(), *end = at + name.size(); at != end;) {
        if (!IsNumber(*at)) {
            key += *at >= u'A' && *at <= u'Z' ? static_cast<char16_t>(*at + (u'a' - u'A')) : *at;
            ++at;
            continue;
        }
        while (at != end && *at == u'0')
            ++at;
        const char16_t* const number = at;
        while (at != end && IsNumber(*at))
            ++at;
        key += u'0'; // numbers stand where digits stand; among them the longer one is the greater one
        key += static_cast<char16_t>(at - number + 1);
        key.append(number, at);
    }
}

} // namespace

void CompareNumbersInNames(bool on)
{
    s_comparesNumbers = on;
}

void AppendNameSortKey(const QString& name, std::u16string& key)
{
    if (std::all_of(name.begin(), name.end(), [](QChar letter) { return letter.unicode() < 128; })) {
        AppendPlain(name, key);
        return;
    }
    QString base = name.normalized(QString::NormalizationForm_KD);
    base.removeIf([](QChar letter) { return letter.category() == QChar::Mark_NonSpacing; });
    AppendPlain(WithoutStrokes(base.toCaseFolded()), key);
}
