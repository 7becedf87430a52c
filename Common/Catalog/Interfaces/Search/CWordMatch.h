// CWordMatch: whether a text has one of these words. Letter case doesn't count.
#pragma once

#include <QStringList>

class CWordMatch {
public:
    CWordMatch(QStringList words, bool wholeWords);

    [[nodiscard]] bool In(const QString& text) const;

private:
    QStringList m_words; // in capitals
    bool m_whole;
};
