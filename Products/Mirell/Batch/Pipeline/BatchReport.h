// BatchReport: what a batch run did, and its log. Every file that was skipped or failed is named with the reason.
#pragma once

#include "Products/Mirell/Shell/Broadcasts.h"

#include <QDateTime>

#include <vector>

struct BatchLogLine {
    enum class Result { Done, Notice, Skipped, Failed };
    Result result = Result::Done;
    QString source;  // whole paths
    QString step;    // "Resize"; empty: the file as a whole
    QString message; // "The picture already has this size."
    QString output = {};
    QDateTime time = QDateTime::currentDateTime();
};

struct BatchReport {
    std::vector<BatchLogLine> log; // in the order of the pictures
    FileChanges changes;           // for IManageHost::BroadcastFileChanges
    QStringList written;           // in that order too
    bool wasCancelled = false;
    QString stoppedBy; // the one message when the whole run had to end: a full disk, a lost drive

    [[nodiscard]] int Count(BatchLogLine::Result result) const
    {
        return int(std::ranges::count(log, result, &BatchLogLine::result));
    }
    [[nodiscard]] bool HasProblems() const
    {
        return !stoppedBy.isEmpty() || Count(BatchLogLine::Result::Done) < std::ssize(log);
    }
};
