// CDataManager: the way to one open catalog and to every directory entry.
//
// The catalog is opened by the first question that needs it, never on the window's thread; folders can be
// browsed without one. Everything may be called from any thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Records/CatalogResult.h"

#include <atomic>
#include <mutex>
#include <optional>

class CCategoryHelper;
class CCollectionHelper;
class CDatabaseAccess;
class CDirEntryFactory;
class CKeywordHelper;
class CFolderRoots;
class CMetadataHandler;

struct DataManagerInit {
    QString catalogPath; // folder of the catalog; empty: browse without one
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

    // One item is one entry as long as anybody holds it. Empty when the path can't be one.
    DirEntryRefCountPtr GetEntryForPath(const QString& path);
    DirEntryRefCountPtr GetEntryForFolderId(int64_t folderId);
    DirEntryRefCountPtr GetSpecialEntry(EntryKind kind);
    CDirEntryFactory& GetEntryFactory() { return *m_pEntryFactory; }

    // After a file was moved, renamed or deleted on disk: entries and catalog follow, windows are told.
    void EntryRenamed(const DirEntryRefCountPtr& entry, const QString& newPath);
    void RemoveEntry(const DirEntryRefCountPtr& entry, bool fromCatalogToo);

private:
    const DataManagerInit m_init;
    const std::unique_ptr<CDirEntryFactory> m_pEntryFactory;

    std::atomic<CDatabaseAccess*> m_pConnected = nullptr; // once it is open
    mutable std::recursive_mutex m_lock;                  // guards the opening, and the rest
    std::unique_ptr<CDatabaseAccess> m_pDatabase;
    std::unique_ptr<CFolderRoots> m_pFolderRoots; // uses the database
    std::optional<CatalogResult> m_failure;
};
