// COnlineStorageManager: browses and organises the online storage. Files travel by COnlineTransferManager.
//
//     client.GetStorage().CreateOnlineFolder(path, [port = m_port](const COSAccessResults& results) {
//         port.Post([this, done = results.status == OnlineStatus::Succeeded] { ... });
//     });
//
// Any thread may ask, and never waits. Each call answers the number of its request, or 0 when nobody is signed in or a
// path belongs to no item of the account; then no callback comes. Otherwise it comes exactly once, on a worker. Up to
// ten requests run at a time; small pictures come last. Paths are those of the program (OnlineText.h).
#pragma once

#include "Products/Mirell/OnlineClient/COSAccessResults.h"

#include <QStringList>

#include <chrono>
#include <functional>
#include <memory>

class COnlineClientContext;

// One request. Which fields count depends on the operation; the calls below fill them.
struct COSAItem {
    enum class Operation : int { // the numbers of the protocol
        GetAssetsAndSubFolders = 204,
        GetAssetsOnly = 205,
        GetSubFoldersOnly = 206,
        GetMultiAssetsMiniOriginals = 207,
        GetAssetLargePreview = 208,
        CopyMultiOnlineAssets = 209,
        MoveMultiOnlineAssets = 210,
        DeleteMultiOnlineAssets = 211,
        RenameOnlineAsset = 212,
        CopyOnlineFolder = 213,
        MoveOnlineFolder = 214,
        DeleteOnlineFolder = 215,
        RenameOnlineFolder = 216,
        CreateOnlineFolder = 217,
        SetFolderPublic = 218,
        Ping = 219,
        MoveMultiOnlineFolders = 220,
        DeleteMultiOnlineFolders = 221,
    };
    Operation operation{};
    QStringList paths{};    // the items, of which all are files or all are folders
    QString target{};       // the folder that they go to, or the new path of the one that is renamed
    QStringList newNames{}; // of folders that move, one for each
    bool overwrite = false;
    bool isPublic = false;
};

class COnlineStorageManager {
public:
    using Callback = std::function<void(const COSAccessResults&)>;
    using Operation = COSAItem::Operation;

    explicit COnlineStorageManager(COnlineClientContext& context);
    ~COnlineStorageManager();
    COnlineStorageManager(const COnlineStorageManager&) = delete;
    COnlineStorageManager& operator=(const COnlineStorageManager&) = delete;

    uint32_t GetAssetsAndSubFolders(const QString& folder, Callback done)
    {
        return Post({Operation::GetAssetsAndSubFolders, {folder}}, std::move(done));
    }
    uint32_t GetAssetsOnly(const QString& folder, Callback done)
    {
        return Post({Operation::GetAssetsOnly, {folder}}, std::move(done));
    }
    uint32_t GetSubFoldersOnly(const QString& folder, Callback done)
    {
        return Post({Operation::GetSubFoldersOnly, {folder}}, std::move(done));
    }
    uint32_t GetMultiAssetsMiniOriginals(const QStringList& assets, Callback done)
    {
        return Post({Operation::GetMultiAssetsMiniOriginals, assets}, std::move(done));
    }
    uint32_t GetAssetLargePreview(const QString& asset, Callback done)
    {
        return Post({Operation::GetAssetLargePreview, {asset}}, std::move(done));
    }
    uint32_t CopyMultiOnlineAssets(const QStringList& assets, const QString& folder, bool overwrite, Callback done)
    {
        return Post({Operation::CopyMultiOnlineAssets, assets, folder, {}, overwrite}, std::move(done));
    }
    uint32_t MoveMultiOnlineAssets(const QStringList& assets, const QString& folder, bool overwrite, Callback done)
    {
        return Post({Operation::MoveMultiOnlineAssets, assets, folder, {}, overwrite}, std::move(done));
    }
    uint32_t DeleteMultiOnlineAssets(const QStringList& assets, Callback done)
    {
        return Post({Operation::DeleteMultiOnlineAssets, assets}, std::move(done));
    }
    uint32_t RenameOnlineAsset(const QString& asset, const QString& newPath, Callback done)
    {
        return Post({Operation::RenameOnlineAsset, {asset}, newPath}, std::move(done));
    }
    uint32_t CopyOnlineFolder(const QString& folder, const QString& target, bool overwrite, Callback done)
    {
        return Post({Operation::CopyOnlineFolder, {folder}, target, {}, overwrite}, std::move(done));
    }
    uint32_t MoveOnlineFolder(
        const QString& folder, const QString& target, const QString& newName, bool overwrite, Callback done)
    {
        return Post({Operation::MoveOnlineFolder, {folder}, target, {newName}, overwrite}, std::move(done));
    }
    uint32_t DeleteOnlineFolder(const QString& folder, Callback done)
    {
        return Post({Operation::DeleteOnlineFolder, {folder}}, std::move(done));
    }
    uint32_t RenameOnlineFolder(const QString& folder, const QString& newPath, Callback done)
    {
        return Post({Operation::RenameOnlineFolder, {folder}, newPath}, std::move(done));
    }
    uint32_t CreateOnlineFolder(const QString& folder, Callback done)
    {
        return Post({Operation::CreateOnlineFolder, {folder}}, std::move(done));
    }
    uint32_t SetFolderPublic(const QString& folder, bool isPublic, Callback done)
    {
        return Post({Operation::SetFolderPublic, {folder}, {}, {}, false, isPublic}, std::move(done));
    }
    // Succeeds when the service answers, whatever it says.
    uint32_t Ping(Callback done, std::chrono::milliseconds timeout)
    {
        return Post({Operation::Ping}, std::move(done), timeout);
    }
    uint32_t MoveMultiOnlineFolders(
        const QStringList& folders, const QString& target, const QStringList& newNames, bool overwrite, Callback done)
    {
        return Post({Operation::MoveMultiOnlineFolders, folders, target, newNames, overwrite}, std::move(done));
    }
    uint32_t DeleteMultiOnlineFolders(const QStringList& folders, Callback done)
    {
        return Post({Operation::DeleteMultiOnlineFolders, folders}, std::move(done));
    }

    // The time-out is how long the service may be silent; 0: that of the client.
    uint32_t Post(COSAItem item, Callback done, std::chrono::milliseconds timeout = {});

    // Its callback comes soon, and says Cancelled, even when the service has done the work meanwhile. False when it has
    // ended already.
    bool CancelRequest(uint32_t requestId);
    void LoseConnection(); // nobody answers any more: what waits for an answer fails
    void Stop();           // cancels what runs, waits for its callbacks, and takes nothing any more

private:
    struct Private;
    const std::unique_ptr<Private> m_d;
};
