// IOnlineStorage: the folders and files of the account, and their transfers. The account makes it at its first sign-in,
// and keeps it until the address changes.
//
// User-interface thread only. No call waits for the service; what was asked for comes later, on that thread.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Online/Model/OnlineTransfers.h"

#include <functional>
#include <memory>

class COnlineAccountInfo;
class QWidget;

struct OnlineFolder {
    uint32_t id = 0;   // 0: the root
    QString path = {}; // "Holiday/Rome"; empty: the root
};

// Pictures travel as they are, or as JPEG files of one of three sizes. The numbers are stored.
enum class UploadType { Original = 2, Large = 3, Medium = 4, Small = 5 };

enum class OnlineLeave { SignOut, Close, NewAddress, Expired };

class IOnlineStorage {
public:
    virtual ~IOnlineStorage() = default;

    // Somebody has signed in: their queues are read, and folders are listed anew.
    virtual void OnSignedIn() = 0;
    // Asks about transfers that run. False: the person wants to stay.
    [[nodiscard]] virtual bool MayEnd(OnlineLeave why, QWidget* owner) = 0;
    // They are paused, and their queue is kept for this person at this address. `then` comes once nothing runs any
    // more, and soon in any case; when the program closes, before this returns.
    virtual void End(OnlineLeave why, std::function<void()> then) = 0;

    // Once after each sign-in, when there are any. False: it isn't known yet.
    virtual bool OfferPausedTransfers(QWidget* owner) = 0;
    [[nodiscard]] virtual IOnlineTransfers& Transfers() = 0;

    [[nodiscard]] virtual OnlineFolder GetCurrentFolder() const = 0;
    virtual void OpenFolder(const QString& path) = 0;
    virtual void ReadAgain(const std::vector<uint32_t>& folderIds) = 0; // none: what is shown
    // Or why they can't be read, as a sentence for people.
    virtual void ListFolders(const QString& path, std::function<void(orv::Result<std::vector<OnlineFolder>>)> then) = 0;
    // Into a folder that is made when it is missing. `then` gets the numbers of the transfers as soon as they stand in
    // the queue of uploads; none: it was refused, and the person was told.
    virtual void Upload(const CDirRefTable& files, const QString& folder, UploadType type,
        std::function<void(std::vector<uint32_t>)> then)
        = 0;
};

// Filled by the Join function of whoever implements it. Without one, there are only the service's pages.
inline std::function<std::unique_ptr<IOnlineStorage>(COnlineAccountInfo&)> s_makeOnlineStorage;
