// CCatalogAnswers: whether the catalog answered all that a piece of work has asked it.
//
// A picture without keywords looks like one whose keywords can't be read just now. Whoever writes down what pictures
// say, or goes by what they don't say, looks here afterwards:
//
//     const CCatalogAnswers answers;
//     const QString text = Describe(picture);
//     if (!answers.AreComplete()) ...
//
// Counts what the same thread has asked meanwhile.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

class CCatalogAnswers {
public:
    [[nodiscard]] bool AreComplete() const { return s_missing == m_before; }
    void Forgive() const { s_missing = m_before; } // nobody needs what was missing

    static void Note(CatalogResult result); // of a request that isn't tried again
    static void NoteMissing() { ++s_missing; }

private:
    static thread_local int s_missing;
    const int m_before = s_missing;
};
