// CTurnRun: turns pictures themselves, and each of them only once.
//
// A turned picture looks like any other. So a journal tells what each is to get and how its file was, before the first
// one changes. When the program is killed, its next start turns those whose files are as they were. One run at a time.
#pragma once

#include "Products/Mirell/BatchTools/Turning/CBatchRotate.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"

class CTurnRun {
public:
    using IsCancelled = std::function<bool()>;
    explicit CTurnRun(CDataManager& dataManager); // opens the catalog: all of this on workers

    // For who is about to choose: what a killed program has left may still be going on. False: cancelled.
    static bool WaitForOthers(const IsCancelled& isCancelled);

    [[nodiscard]] BatchReport Run(const CBatchRotate& turning, const BatchJob& job, IBatchHost& host);

    struct Resumed {
        CDirRefTable pictures; // of whole runs
        QStringList leftOut;
    };
    std::optional<Resumed> Resume(const IsCancelled& isCancelled); // none: there was nothing to do, or it has to wait

private:
    bool ResumeJournal(const QJsonObject& journal, bool givesUp, const IsCancelled& isCancelled, CDirRefTable& all,
        QStringList& leftOut);

    CDataManager& m_dataManager;
    CBatchJournal m_journal;
};
