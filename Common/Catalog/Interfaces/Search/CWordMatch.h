// CWordMatch: whether a text has the words of a search. Letter case doesn't count.
#pragma once

#include <QStringList>

class CWordMatch {
public:
    CWordMatch(QStringList words, bool everyWord, bool wholeWords);

    [[nodiscard]] bool InText(const QString& text) const;
    // In a name one whole word is enough; the others may be parts of words.
    [[nodiscard]] bool InName(const QString& name) const;

private:
    [[nodiscard]] bool HasParts(const QString& upper) const;
    [[nodiscard]] bool HasWholeWords(const QString& upper, bool every) const;

    QStringList m_words; // in capitals
    bool m_every;
    bool m_whole;
};
