// CRenameRun: carries out a RenamePlan, all of it or nothing.
//
// The plan lies in the catalog's folder until it is done. So a program that is killed finishes it at its next start, or
// goes on taking it back when a person had cancelled it. Records and windows follow each file.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/BatchRename/Run/RenamePlan.h"

#include <functional>

class CDataManager;

class CRenameRun {
public:
    explicit CRenameRun(CDataManager& dataManager); // opens the catalog: on a worker

    // The progress gets the steps done, and stops by answering false. After a failure or ECANCELED every file has its
    // old name again; `failedAt` is where it was.
    orv::Result<> Run(RenamePlan plan, const std::function<bool(int done)>& progress = {});
    [[nodiscard]] const RenameStep& GetFailedStep() const { return m_failedAt; }

    // What a killed program has left. A step that can't be done any more is left out.
    struct Resumed {
        int files = 0;
        bool wasTakenBack = false;
        QStringList leftOut; // names that these files have now
    };
    [[nodiscard]] bool HasUnfinished() const;
    std::optional<Resumed> Resume();

private:
    enum class Direction { Forward, Back };
    orv::Result<> Note(size_t stage, Direction direction);
    orv::Result<> Do(RenameStage::Kind kind, const RenameStep& step, Direction direction);
    void MendRecord(const RenameStep& step);
    orv::Result<> TakeBack(size_t stage, size_t done);
    void End();

    CDataManager& m_dataManager;
    const QString m_journal;
    RenamePlan m_plan;
    RenameStep m_failedAt;
};
