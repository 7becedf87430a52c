#include "Common/Catalog/Interfaces/Search/CWordMatch.h"

#include "Common/Catalog/Tables/FieldAccess.h"

#include <algorithm>

namespace {

// As the table engine does it. Some systems write letters and their accents apart.
QString ToUpper(const QString& text)
{
    return QString::fromStdString(UpperUtf8(text)).normalized(QString::NormalizationForm_C);
}

// Whatever stands around it: "Smith" is one of "Miller-Smith".
bool HasWholeWord(const QString& text, const QString& word)
{
    const auto isInWord
        = [&](qsizetype place) { return place >= 0 && place < text.size() && text[place].isLetterOrNumber(); };
    for (qsizetype place = 0; (place = text.indexOf(word, place)) >= 0; ++place)
        if (!isInWord(place - 1) && !isInWord(place + word.size()))
            return true;
    return false;
}

template<class Test>
bool Holds(const QStringList& words, bool every, Test&& test)
{
    return every ? std::ranges::all_of(words, test) : std::ranges::any_of(words, test);
}

} // namespace

CWordMatch::CWordMatch(QStringList words, bool everyWord, bool wholeWords)
    : m_words(std::move(words))
    , m_every(everyWord)
    , m_whole(wholeWords)
{
    for (QString& word : m_words)
        word = ToUpper(word);
}

bool CWordMatch::HasParts(const QString& upper) const
{
    return Holds(m_words, m_every, [&](const QString& word) { return upper.contains(word); });
}

bool CWordMatch::HasWholeWords(const QString& upper, bool every) const
{
    return Holds(m_words, every, [&](const QString& word) { return HasWholeWord(upper, word); });
}

bool CWordMatch::InText(const QString& text) const
{
    if (text.isEmpty())
        return false;
    const QString upper = ToUpper(text);
    return HasParts(upper) && (!m_whole || HasWholeWords(upper, m_every));
}

bool CWordMatch::InName(const QString& name) const
{
    const QString upper = ToUpper(name);
    return HasParts(upper) && (!m_whole || HasWholeWords(upper, false));
}
