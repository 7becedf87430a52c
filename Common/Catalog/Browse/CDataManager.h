// CDataManager: the way to one open catalog and to every directory entry.
//
// The catalog is opened by the first question that needs it, never on the window's thread; folders can be
// browsed without one. Everything may be called from any thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <atomic>
#include <mutex>

class CCatalogWriter;
class CCategoryHelper;
class CCollectionHelper;
class CDatabaseAccess;
class CDirEntryFactory;
class CKeywordHelper;
class CFolderRoots;
class CMetadataFieldDefn;
class CMetadataHandler;
class COriginalsController;

struct DataManagerInit {
    QString catalogPath; // folder of the catalog, beside its descriptor; empty: browse without one
};

class CDataManager {
public:
    explicit CDataManager(DataManagerInit init);
    ~CDataManager(); // every entry handle must have been let go
    CDataManager(const CDataManager&) = delete;
    CDataManager& operator=(const CDataManager&) = delete;

    [[nodiscard]] const QString& GetCatalogPath() const { return m_init.catalogPath; }
    bool ConnectCatalog(); // may take long: a damaged catalog is repaired. False: GetConnectError says why
    [[nodiscard]] bool IsConnected() const;
    [[nodiscard]] QString GetConnectError() const;

    // Null without a catalog.
    CDatabaseAccess* GetDatabase();
    CFolderRoots* GetFolderRoots();
    CMetadataHandler* GetMetadataHandler();
    CCategoryHelper* GetCategoryHelper();
    CCollectionHelper* GetCollectionHelper();
    CKeywordHelper* GetKeywordHelper();
    CCatalogWriter* GetCatalogWriter();

    COriginalsController& GetOriginalsController() { return *m_pOriginals; }

    // As the open catalog has it, else the built-in one. Never waits.
    const CMetadataFieldDefn& GetFieldDefinition(int field) const;

    // One item is one entry as long as anybody holds it. Empty when the path can't be one.
    DirEntryRefCountPtr GetEntryForPath(const QString& path);
    DirEntryRefCountPtr GetEntryForFolderId(int64_t folderId);
    DirEntryRefCountPtr GetSpecialEntry(EntryKind kind);
    CDirEntryFactory& GetEntryFactory() { return *m_pEntryFactory; }

    // After a file or folder was moved, renamed or deleted on disk: its entry and its catalog record follow. What a
    // record says of a file that was replaced is forgotten.
    void EntryRenamed(const DirEntryRefCountPtr& entry, const QString& newPath);
    void RemoveEntry(const DirEntryRefCountPtr& entry, bool fromCatalogToo);

private:
    struct Helpers; // made with the connection
    Helpers* GetHelpers();
    [[nodiscard]] bool OpenOrCreate(bool& isNew) const;
    void MoveRecord(const DirEntryRefCountPtr& entry, int64_t id);

    const DataManagerInit m_init;
    const std::unique_ptr<CDirEntryFactory> m_pEntryFactory;
    const std::unique_ptr<COriginalsController> m_pOriginals;

    std::atomic<Helpers*> m_pReady = nullptr;
    std::atomic<CDatabaseAccess*> m_pConnected = nullptr; // once everything can be used
    mutable std::recursive_mutex m_lock;                  // guards the opening, and the rest
    std::unique_ptr<CDatabaseAccess> m_pDatabase;
    QString m_connectError;
    std::unique_ptr<Helpers> m_pHelpers; // use the database
};
