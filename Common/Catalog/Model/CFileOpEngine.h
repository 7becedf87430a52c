// CFileOpEngine: runs a file operation step by step, asks the person and keeps entries and catalog in step.
//
// CFileOpEngine.cpp has the run, links, deleting and renaming; FileTransfer.cpp copying and moving;
// ContainerChanges.cpp the same for archives and other folders that aren't the system's.
#pragma once

#include "Common/Catalog/Model/CCompanions.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CFreeNames.h"
#include "Common/Catalog/Model/LinksToRenamed.h"
#include "Common/Catalog/Records/FaceRecords.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/CRunDrives.h"

#include <QMap>
#include <QSet>

#include <chrono>
#include <deque>
#include <optional>
#include <unordered_map>

class CFileOpEngine {
public:
    explicit CFileOpEngine(CFileOpRequest& request);

    FileOpResult Run();

private:
    enum class Step { Done, Skipped, Stop }; // Stop: m_result says why
    Step Stop(FileOpResult result, const QString& error = {});
    Step Stop(const orv::Error& error);
    Step CheckTarget();
    Step ConfirmReadOnly(const IDirEntry& entry);
    Step WaitForWrites(const DirEntryRefCountPtr& entry); // what people typed for it comes along
    FileOpResult RunAll(const CDirRefTable& items);
    Step RunOne(const DirEntryRefCountPtr& entry);

    // What it still comes to. Files of one stem are together: else those of other folders take the names between them.
    using Waiting = std::deque<CDirRefTable::Entries>;
    Waiting PutInOrder(const CDirRefTable& entries);
    DirEntryRefCountPtr TakeNext(Waiting& waiting, const QString& folder);
    Step CopyOrMove(const DirEntryRefCountPtr& entry, const QString& folder, QString name = {});
    // Its card may be away. Only while it is there, its related files are found: they stay when it is skipped.
    Step WaitForFile(const DirEntryRefCountPtr& entry);
    void LeaveListedRelated(const IDirEntry& entry);
    Step ConfirmLeavingCatalog(const DirEntryRefCountPtr& entry, const QString& folder);
    Step TransferFolder(const DirEntryRefCountPtr& entry, const QString& target);
    [[nodiscard]] bool WasDeleted(const IDirEntry& entry) const; // and not lost with its card or share
    bool MoveFolder(const DirEntryRefCountPtr& entry, const QString& target);
    Step TransferFile(
        const DirEntryRefCountPtr& entry, const QString& target, orv::IfThere ifThere, CCompanions& companions);
    Step FinishCompanions(CCompanions& companions);
    using Prepare = std::function<orv::Result<>()>; // the last step before a file appears under its new name
    orv::Result<> MoveContents(
        const IDirEntry& entry, const QString& target, orv::IfThere ifThere, const Prepare& prepare);
    orv::Result<> CopyContents(
        const IDirEntry& entry, const QString& target, orv::IfThere ifThere, const Prepare& prepare);
    orv::Result<> CopyLink(const QString& link, const QString& target) const;
    orv::Result<> MakeRoom(const DirEntryRefCountPtr& old); // sets m_discarded
    Step NoteArrival(
        const DirEntryRefCountPtr& entry, const QString& target, bool moved, bool existed, bool comesBack = false);
    void FollowWithEntry(const DirEntryRefCountPtr& entry, const QString& target);
    Step CopyRecord(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy);
    Step AskForName(const IDirEntry& entry, const std::vector<RelatedFile>& related, const QString& folder,
        QString& name, orv::IfThere& ifThere);

    Step Link(const DirEntryRefCountPtr& entry, const QString& folder, QString name);
    Step Delete(const DirEntryRefCountPtr& entry);
    Step Discard(const DirEntryRefCountPtr& entry); // from the disk only
    Step DeleteRelated(const std::vector<RelatedFile>& related);
    void TellOfDeleted(); // from time to time: thousands may take minutes
    Step Rename(const DirEntryRefCountPtr& entry);

    // In an archive, the private folder or a device, where the changes of one command are done in one go.
    struct Gathered {
        struct File {
            DirEntryRefCountPtr entry;
            QString name;      // below the target folder
            QString target{};  // its path, once it is there
            QByteArray work{}; // what people said about it, as the private folder has it
        };
        std::vector<orv::ContainedChange> changes;
        std::vector<File> files;
        std::vector<File> shared; // with pictures that may stay
        QSet<QString> names;      // that they take
        QSet<QString> replaced;   // of these: other files had them
    };
    [[nodiscard]] static bool IsContained(const IDirEntry& entry);
    Step ChangeContainer(const DirEntryRefCountPtr& folder, const std::vector<orv::ContainedChange>& changes);
    Step Gather(const DirEntryRefCountPtr& entry, QString name, Gathered& gathered);
    // Done: no other picture's sidecar there would be overwritten.
    Step FindHarmlessName(const DirEntryRefCountPtr& entry, const std::vector<RelatedFile>& related, QString& name,
        const Gathered& gathered);
    FileOpResult PutIntoContainer();
    orv::Result<> KeepWork(std::span<Gathered::File> files);
    orv::Result<> LeaveCatalogAndDisk(Gathered::File& file);
    Step BringWorkBack(const DirEntryRefCountPtr& secret, const DirEntryRefCountPtr& copy);
    [[nodiscard]] static bool IsNeededWithout(const CDirRefTable& leaving, const QString& related);
    FileOpResult LeaveAfterMove(const CDirRefTable& tops, const Gathered& gathered);
    FileOpResult TakeSkippedBack(const Gathered& gathered);
    static bool DeleteEmptyTree(const QString& folder);
    static void KeepOccupiedFolders(CDirRefTable& leaving); // with what others have put there, or has been skipped
    FileOpResult RemoveFromContainers(const CDirRefTable& entries);
    Step ConfirmLoss(const DirEntryRefCountPtr& entry);
    FileOpResult DeleteContained(const CDirRefTable& entries);
    Step RenameContained(const DirEntryRefCountPtr& entry);

    // Its drive was taken away. An empty folder may be seen in its place, where files would be hidden later.
    [[nodiscard]] bool HasLostTarget() const;
    // Until it works, or the person gives up.
    Step Try(const std::function<orv::Result<>()>& attempt);
    FileOpAnswer Ask(FileOpContext::State state, const orv::Error& error = {});
    bool Report(uint64_t done, uint64_t total); // false: cancelled

    [[nodiscard]] bool HasOneItem() const { return m_request.m_items.GetCount() == 1; }
    [[nodiscard]] static bool IsGoodName(const QString& name);

    CFileOpRequest& m_request;
    CDataManager* m_pDataManager = nullptr;
    FileOpContext m_context;
    CRunDrives m_drives; // those of the target folder, of folders that are gone through, and of what is deleted
    FileOpResult m_result = FileOpResult::Done;
    bool m_forEver = false;        // of the picture in work, and so of its related files
    Step m_discarded = Step::Done; // how the last making of room ended: the person has been asked then
    bool m_leavesCatalog = false;  // the person has agreed: once is enough
    std::chrono::steady_clock::time_point m_told = std::chrono::steady_clock::now();
    CFreeNames m_freeNames;
    CMovingLinks m_links;
    std::optional<QMap<QByteArray, QByteArray>> m_work;      // of the private folder's pictures, by their contents
    std::vector<QByteArray> m_workDone;                      // what the catalog has again
    std::map<int64_t, DB_FaceTable_FaceID> m_portraits;      // of persons: the faces that have lent them
    CDirRefTable m_leaving;                                  // moved out of archives: they go when all is copied
    std::unordered_map<DirEntryRefCountPtr, Step> m_related; // those that shared their picture's fate already
};
