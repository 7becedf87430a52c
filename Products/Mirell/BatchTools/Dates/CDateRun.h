// CDateRun: gives files the dates that a CBatchTimeStamp computes, and each file only once.
//
// A date that was moved by an hour looks like any other. So all new ones are in a journal before the first file
// changes, and when the program is killed, its next start gives the other files theirs. One run at a time.
#pragma once

#include "Products/Mirell/BatchTools/Dates/CBatchTimeStamp.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchTurn.h"

class CDateRun {
public:
    using IsCancelled = std::function<bool()>;
    CDateRun(CDataManager& dataManager, CBatchTimeStamp& dates);

    // All on workers. Waits until no other run is at work, also none that is resumed. False: cancelled.
    bool TakeTurn(const IsCancelled& isCancelled) { return m_turn.Take(isCancelled); }

    // Takes the turn, too. `onPlanned` comes before the journal: from then on the next start sees to it.
    orv::Result<> Begin(
        const CDirRefTable& files, const IsCancelled& isCancelled, const std::function<void()>& onPlanned = [] {});
    [[nodiscard]] orv::Result<> Change(const DirEntryRefCountPtr& file) const; // several at a time
    void End();                                                                // without it, the next start goes on

    // What killed programs have left. The answer has the files that couldn't get their new dates; none: there was
    // nothing to do, or it has to wait.
    std::optional<QStringList> Resume(const IsCancelled& isCancelled);

private:
    bool ResumeJournal(const QJsonObject& journal, bool givesUp, const IsCancelled& isCancelled, QStringList& leftOut);

    CDataManager& m_dataManager;
    CBatchTimeStamp& m_dates;
    CBatchTurn m_turn;
    std::optional<CBatchJournal> m_journal;
    QHash<uint32_t, orv::Result<orv::FileTime>> m_newTimes; // by the file's id: others may rename it meanwhile
};
