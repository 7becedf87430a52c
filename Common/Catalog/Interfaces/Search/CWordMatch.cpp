#include "Common/Catalog/Interfaces/Search/CWordMatch.h"

#include "Common/Catalog/Tables/FieldAccess.h"

#include <algorithm>

namespace {

QString ToUpper(const QString& text) // as the table engine does it
{
    return QString::fromStdString(UpperUtf8(text));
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
    const QStringList pieces = QString(upper).replace(u'\t', u' ').split(u' ', Qt::SkipEmptyParts);
    return Holds(m_words, every, [&](const QString& word) { return pieces.contains(word); });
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
