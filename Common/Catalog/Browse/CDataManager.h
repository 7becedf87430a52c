// CDataManager: the way to one open catalog and to every directory entry.
//
// The catalog is opened by the first question that needs it, never on the window's thread; folders can be
// browsed without one. Everything may be called from any thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <atomic>
#include <chrono>
#include <mutex>

class CCatalogWriter;
class CCategoryHelper;
class CCollectionHelper;
class CDatabaseAccess;
class CDevelopOutputController;
class CDirEntryFactory;
class CKeywordHelper;
class CFolderRoots;
class CMetadataFieldDefn;
class CMetadataHandler;
class COriginalsController;
class IFaceWork;

struct DataManagerInit {
    QString catalogPath; // folder of the catalog, beside its descriptor; empty: browse without one
};

class CDataManager {
public:
    explicit CDataManager(DataManagerInit init);
    ~CDataManager(); // every entry handle must have been let go
    CDataManager(const CDataManager&) = delete;
    CDataManager& operator=(const CDataManager&) = delete;

    [[nodiscard]] QString GetCatalogPath() const;
    bool ConnectCatalog(); // may take long: a damaged catalog is repaired. False: GetConnectError says why
    [[nodiscard]] bool IsConnected() const;
    [[nodiscard]] QString GetConnectError() const; // of an open catalog: what a repair couldn't save
    // When the catalog was refused: begins a new one in the host's folder, and tells the host. The old one is left
    // alone.
    bool CreateDefaultCatalog();

    // Null without a catalog.
    CDatabaseAccess* GetDatabase();
    CFolderRoots* GetFolderRoots();
    CMetadataHandler* GetMetadataHandler();
    CCategoryHelper* GetCategoryHelper();
    CCollectionHelper* GetCollectionHelper();
    CKeywordHelper* GetKeywordHelper();
    CCatalogWriter* GetCatalogWriter();

    COriginalsController& GetOriginalsController() { return *m_pOriginals; }
    CDevelopOutputController& GetDevelopOutputController() { return *m_pDevelopOutput; }

    // Who looks for faces in what is scanned; null: nobody.
    void SetFaceWork(std::shared_ptr<IFaceWork> work);
    [[nodiscard]] std::shared_ptr<IFaceWork> GetFaceWork() const;

    // As the open catalog has it, else the built-in one. Never waits.
    const CMetadataFieldDefn& GetFieldDefinition(int field) const;

    // One item is one entry as long as anybody holds it. Empty when the path can't be one.
    DirEntryRefCountPtr GetEntryForPath(const QString& path);
    // Folders of the catalog. Those on volumes that aren't mounted lie below the offline container.
    DirEntryRefCountPtr GetEntryForFolderId(int64_t folderId);
    DirEntryRefCountPtr GetEntryForPlace(int64_t rootId, const QString& storedPath);
    DirEntryRefCountPtr GetSpecialEntry(EntryKind kind);
    CDirEntryFactory& GetEntryFactory() { return *m_pEntryFactory; }

    // After a file or folder was moved, renamed or deleted on disk: its entry and its catalog record follow. What a
    // record says of a file that was replaced is forgotten.
    enum class RenamedBy { Us, Others }; // of others we hear late: a scan may have been at the new place already
    void EntryRenamed(const DirEntryRefCountPtr& entry, const QString& newPath, RenamedBy who = RenamedBy::Us);
    void RemoveEntry(const DirEntryRefCountPtr& entry, bool fromCatalogToo);
    void ForgetRecords(const DirEntryRefCountPtr& folder); // of it and all below it: they ask the catalog again

private:
    struct Helpers; // made with the connection
    Helpers* GetHelpers();
    int64_t FindFolderRecord(int64_t rootID, const QString& storedPath); // 0: there is none
    void MoveFolderRecord(const DirEntryRefCountPtr& folder, int64_t id, RenamedBy who);

    const std::unique_ptr<CDirEntryFactory> m_pEntryFactory;
    const std::unique_ptr<COriginalsController> m_pOriginals;
    const std::unique_ptr<CDevelopOutputController> m_pDevelopOutput;

    std::atomic<Helpers*> m_pReady = nullptr;
    std::atomic<CDatabaseAccess*> m_pConnected = nullptr; // once everything can be used
    std::recursive_mutex m_opening;                       // guards the three below
    std::unique_ptr<CDatabaseAccess> m_pDatabase;
    std::unique_ptr<Helpers> m_pHelpers; // use the database
    std::chrono::steady_clock::time_point m_nextAttempt{};

    mutable std::mutex m_lock; // guards what follows; the window's thread may take it
    QString m_catalogPath, m_connectError;
    std::shared_ptr<IFaceWork> m_faceWork;
};
