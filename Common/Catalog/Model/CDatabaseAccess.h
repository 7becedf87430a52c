// CDatabaseAccess: the open catalog of a data manager.
//
//     if (database->Do(CDatabaseRequestManager::AddKeyword, parentID, keyword)) ...
//
// Any thread may use it, but none that may not wait.
#pragma once

#include "Common/Catalog/Requests/CDatabaseRequestManager.h"
#include "Common/Platform/NamedLock.h"

#include <atomic>
#include <mutex>

class CDatabaseAccess {
public:
    explicit CDatabaseAccess(QString folder)
        : m_folder(std::move(folder))
    {
    }

    [[nodiscard]] const QString& GetPath() const { return m_folder; }

    // True when the catalog did it.
    template<class Request, class... Arguments>
    bool Do(const Request& request, Arguments&&... arguments) const
    {
        return Ask(request, std::forward<Arguments>(arguments)...) == CatalogResult::Done;
    }
    template<class Request, class... Arguments>
    CatalogResult Ask(const Request& request, Arguments&&... arguments) const
    {
        CLocalDatabase database(m_folder);
        return request(&database, std::forward<Arguments>(arguments)...);
    }

    // Asks again while others hold what is needed, for some seconds: for what must not be lost.
    template<class Request, class... Arguments>
    CatalogResult Insist(const Request& request, Arguments&&... arguments) const
    {
        return Repeat([&] { return Ask(request, arguments...); });
    }
    // The program ends: from now on all who insist have these seconds together, and not one after the other.
    static void HurryToEnd();

    // The id of the files that end so ("JPG"), added when the catalog doesn't have it; 2 for names without one.
    int64_t GetFileTypeIDByExtension(const QString& extension);

    // Images, media, documents and archives, as the extension tells.
    void LinkToAssetType(int64_t fileTypeID, const QString& extension);
    // The name of a type that was made for an extension alone.
    [[nodiscard]] static QString GetProvisionalTypeName(const QString& extension);

    // Assignments change what waits to be written into the files; the assets are marked.
    bool SetEntriesChanged(const CDBIDVector& assetIDs);
    bool SetFaceEntriesChanged(const CDBIDVector& assetIDs); // the same for what files say of faces
    // All get the changed fields of the one record.
    bool ChangeAssets(const CDBIDVector& assetIDs, const CDBAssetRec& changes);

private:
    static CatalogResult Repeat(const std::function<CatalogResult()>& ask);

    const QString m_folder;
    std::mutex m_fileTypeLock;               // guards the two below
    std::map<QString, int64_t> m_assetTypes; // by name
    std::map<QString, int64_t> m_fileTypes;  // by extension in capitals
};

// Held from looking for a name to adding it, so that two threads or programs don't both add it. May be nested.
class CAdditionLock {
public:
    explicit CAdditionLock(const CDatabaseAccess& database);
    ~CAdditionLock();

private:
    orv::CNamedMutex m_mutex;
};
