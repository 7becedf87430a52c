// CMetadataRun: has files say what a CBatchSetMetadata wants, and each of them only once.
//
// Nobody sees whether "* in summer" is in a caption already. So all new values are in a journal before the first file
// changes, and when the program is killed, its next start gives the other files theirs. One run at a time.
#pragma once

#include "Products/Mirell/BatchTools/Metadata/CApplyContext.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchJournal.h"
#include "Products/Mirell/FileOperations/Unfinished/CBatchTurn.h"

class CMetadataRun {
public:
    using IsCancelled = std::function<bool()>;
    explicit CMetadataRun(CDataManager& dataManager);

    // All on workers. Waits until no other run is at work, also none that is resumed. False: cancelled.
    bool TakeTurn(const IsCancelled& isCancelled) { return m_turn.Take(isCancelled); }

    // `onPlanned` comes before the journal: from then on the next start sees to it.
    void Begin(
        const CDirRefTable& files, const CBatchSetMetadata& settings, const IsCancelled& isCancelled,
        const std::function<void()>& onPlanned = [] {});
    // The file's place among them. What went wrong, in sentences for people. Several at a time.
    [[nodiscard]] QStringList Change(const DirEntryRefCountPtr& file, int index);
    void End(); // without it, the next start goes on
    [[nodiscard]] bool HasNewCategories() const { return m_categories && m_categories->HasAdded(); }

    // What killed programs have left. The answer has the files that others have changed meanwhile, or that refuse;
    // none: there was nothing to do, or it has to wait.
    std::optional<QStringList> Resume(const IsCancelled& isCancelled);

private:
    struct Planned {
        QJsonArray file; // as it was then
        std::vector<PlannedEdit> edits;
        QStringList problems;
    };
    [[nodiscard]] Planned Plan(const DirEntryRefCountPtr& file, int index);
    void Note(const CDirRefTable& files);
    bool ResumeJournal(const QJsonObject& journal, bool givesUp, const IsCancelled& isCancelled, QStringList& leftOut);

    CDataManager& m_dataManager;
    CBatchTurn m_turn;
    std::optional<CBatchJournal> m_journal;
    const CBatchSetMetadata* m_settings = nullptr;
    std::optional<CCategoryFinder> m_categories;
    std::vector<Planned> m_planned; // of each file
};
