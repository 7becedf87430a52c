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

} // namespace

CWordMatch::CWordMatch(QStringList words, bool wholeWords)
    : m_words(std::move(words))
    , m_whole(wholeWords)
{
    for (QString& word : m_words)
        word = ToUpper(word);
}

bool CWordMatch::In(const QString& text) const
{
    const QString upper = ToUpper(text);
    return std::ranges::any_of(
        m_words, [&](const QString& word) { return m_whole ? HasWholeWord(upper, word) : upper.contains(word); });
}
