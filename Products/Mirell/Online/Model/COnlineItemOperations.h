// COnlineItemOperations: what people do with files and folders of the online storage, done at the service.
//
// The tree follows when the service has agreed, item by item; until then it shows that something is done with them. So
// nothing has to be taken back. User-interface thread only; no call waits.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Online/Model/COnlineDataTree.h"
#include "Products/Mirell/OnlineClient/COnlineStorageManager.h"

class COnlineItemOperations {
public:
    // For people, with the names of what wasn't done; empty when all was.
    using Done = std::function<void(const QString& problem)>;

    COnlineItemOperations(COnlineClientContext& client, QObject& owner);
    ~COnlineItemOperations() { m_port.Close(); }

    void CreateFolder(const QString& path, Done done);
    void RenameItem(const QString& path, const QString& name, Done done);
    void DeleteItems(const QStringList& paths, Done done);
    void SetFolderAccess(const QString& path, bool isPublic, Done done);

    // Into the folder. A file takes the place of its namesake there only when it is among `replacing`; else the service
    // refuses it. Folders that move get a free name.
    void CopyItems(const QStringList& paths, const QString& folder, const QStringList& replacing, Done done);
    void MoveItems(const QStringList& paths, const QString& folder, const QStringList& replacing, Done done);

    // A name that nothing in the folder has: "Trip", "Trip 1", "Trip 2".
    [[nodiscard]] static QString MakeUniqueName(
        const QString& folder, const QString& name, const QStringList& others = {});

private:
    struct Batch;
    using Apply = std::function<void(const QString& path, const COSAccessResults& results)>;
    void Start(const std::shared_ptr<Batch>& batch, const COSAItem& request, const QStringList& paths, Apply apply);
    void TransferFiles(const std::shared_ptr<Batch>& batch, COSAItem::Operation operation, const QStringList& files,
        const QString& folder, const QStringList& replacing, const Apply& apply);
    [[nodiscard]] std::shared_ptr<Batch> Begin(
        const QString& what, const QStringList& paths, Done done, bool touchesInside = true) const;

    COnlineClientContext& m_client;
    orv::UiPort m_port;
};
