// CPathAnalyzer: whether a file can be written at a place, before the long work on it begins. Any thread.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

class CPathAnalyzer {
public:
    explicit CPathAnalyzer(QString file)
        : m_file(std::move(file))
    {
    }

    // A sentence for people; empty when nothing is in the way.
    [[nodiscard]] QString FindProblem(uint64_t neededBytes = 0) const;
    // The same for a failure that came while it was written.
    [[nodiscard]] QString Explain(const orv::Error& error) const;

private:
    const QString m_file;
};
