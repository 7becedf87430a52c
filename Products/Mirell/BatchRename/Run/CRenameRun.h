// CRenameRun: carries out a RenamePlan, all of it or nothing.
//
// The plan lies in the catalog's folder until it is done. So a program that is killed finishes it at its next start, or
// goes on taking it back when a person had cancelled it. When a drive was taken away, that is when the drive is back.
// Records and windows follow each file.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/BatchRename/Run/RenamePlan.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"

#include <functional>

class CDataManager;

class CRenameRun {
public:
    explicit CRenameRun(CDataManager& dataManager); // opens the catalog: on a worker

    // The progress gets the steps done, and stops by answering false. After a failure or ECANCELED every file has its
    // old name again; `failedAt` is where it was.
    orv::Result<> Run(RenamePlan plan, const std::function<bool(int done)>& progress = {});
    [[nodiscard]] const RenameStep& GetFailedStep() const { return m_failedAt; }
    // Not even the old names could be given back: a later start does it.
    [[nodiscard]] bool IsLeftUnfinished() const { return m_journal.IsThere(); }

    // What killed programs have left. A step that can't be done any more is left out.
    struct Resumed {
        int files = 0;
        bool wasTakenBack = false;
        QStringList leftOut; // names that these files have now
    };
    [[nodiscard]] bool HasUnfinished() const { return !m_journal.FindAll().isEmpty(); }
    std::optional<Resumed> Resume();

private:
    enum class Direction { Forward, Back };
    std::optional<Resumed> ResumeJournal(const QString& path);
    orv::Result<> Note(size_t stage, Direction direction);
    orv::Result<> Do(RenameStage::Kind kind, const RenameStep& step, Direction direction);
    void MendRecord(const RenameStep& step);
    orv::Result<> TakeBack(size_t stage, size_t done, std::vector<RenameStep>* leftOut = nullptr);
    [[nodiscard]] bool IsOurs(const QString& path) const;
    void BringCompanionsBackTo(const std::vector<RenameStep>& leftOut);

    CDataManager& m_dataManager;
    CBatchJournal m_journal; // of m_plan
    RenamePlan m_plan;
    orv::FileTime m_begun = orv::FileTime::None;
    RenameStep m_failedAt;
};
