// CImporter: carries an import out. No picture is lost on the way, whatever ends it and when:
//
//  1. The import's thread reads a file once and writes it to its new place and to the second one, under names that
//     nobody takes for pictures.
//  2. Others have the disks write it out, read it back, compare, and only then give it its name. No file is replaced.
//  3. One more brings what has arrived into the catalog, describes it, turns it upright, and at last deletes the
//  original
//     if that is wanted, and if each of its copies was read back.
//
// What fails is told at the end, stays on its source, and is new for the next import.
#pragma once

#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Platform/CVerifiedCopy.h"
#include "Products/Mirell/Import/Run/CHandOver.h"
#include "Products/Mirell/Import/Run/CImportHistory.h"
#include "Products/Mirell/Import/Run/CImportPlanner.h"

#include <atomic>

class CImporter {
public:
    // `goOn`: false when the program ends. What has arrived then waits for the next import.
    CImporter(CImportSession& session, std::function<bool()> goOn);
    ~CImporter();

    void Run();

private:
    struct Travelling {
        PlannedItem plan;
        std::vector<std::unique_ptr<orv::CVerifiedCopy>> copies; // one for each move; null: all is there
        DirEntryRefCountPtr entry;         // of the picture, once it has arrived, wherever people bring it from there
        std::optional<orv::FileInfo> left; // as the import's last step left it
        bool hasRecord = false;            // of what the catalog knew of the original
        std::optional<CDBAssetRec> heard;  // the last words about the original that came along
        bool lacksWords = false;           // the catalog refuses what was said about it, as on a full disk
        bool isOurWork = true;             // nobody else has changed it since it came
        bool wasPulled = false;            // its drive or camera, before the original could go
        bool isOriginalGone = false;
        int place = 0; // among those that were copied, in the order of the source: they arrive in any order

        void CopyItsRecord();
        void CopyLastWords();
        void NoteOwnWork();
        void LookForOthersWork(); // since the import's last step. It may also have been taken away
    };
    using Item = std::shared_ptr<Travelling>;

    [[nodiscard]] bool MayGoOn() const { return m_goOn() && !m_session.IsStopRequested(); }

    void KeepBackupOutOfCatalog() const;
    QStringList FindCategories();
    void TellOfMissing(const QStringList& categories);

    void CopyAll();
    void NotePlan(const std::vector<PlannedItem>& planned);
    void CopyItem(PlannedItem plan);
    orv::Result<> Copy(const ImportMove& move, std::unique_ptr<orv::CVerifiedCopy>& copy);
    orv::Result<> CheckSpace(const ImportMove& move) const;

    void VerifyAll();
    orv::Result<> Verify(Travelling& item);
    static void TakeRecordAlong(Travelling& item);

    void FinishAll();
    void Finish(std::vector<Item> items);
    void Finish(Travelling& item, const DirEntryRefCountPtr& entry);
    void TurnUpright(Travelling& item);
    void Describe(Travelling& item, const DirEntryRefCountPtr& entry, int number);
    [[nodiscard]] bool SetDate(const Travelling& item, const DirEntryRefCountPtr& entry) const;
    [[nodiscard]] bool IsOurs(const ImportMove& move) const;
    [[nodiscard]] bool MayBeItsOwnCopy(const ImportMove& move) const;
    bool TakeLastWords(Travelling& item); // false: the catalog refuses them
    void DeleteOriginals(Travelling& item);
    void ForgetOriginals(const std::vector<Item>& items); // which were deleted

    void Fail(const ImportItem& item, const orv::Error& error);
    void WaitForCopies();

    CImportSession& m_session;
    const std::function<bool()> m_goOn;
    ImportMetadata m_metadata; // the same from the first file on
    QString m_volume;          // of the new folder
    CImportHistory m_history;

    CImportLedger m_ledger;
    CImportPlanner m_planner;

    CHandOver<Item> m_toVerify, m_toFinish;
    std::atomic<int> m_onTheirWay = 0; // copied and not yet verified
    int m_copied = 0;
    int m_described = 0;
    std::vector<Item> m_finished; // whose originals stay
};
