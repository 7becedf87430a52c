// CFolderTree: the folders of the computer as a tree: Home, each mounted volume, "Computer".
//
// Nothing is read before it is needed, and never on the window's thread: a worker lists a folder when it is opened.
// From then on the tree follows what happens on the disk.
#pragma once

#include "Common/Catalog/Folders/CFolderWatch.h"
#include "Common/Platform/Volumes.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Controls/TreeModel.h"

#include <QBasicTimer>

namespace orv {
class COptions;
}

struct FolderItem {
    DirEntryRefCountPtr entry;
    QString name = {}, icon = {}; // the entry's own when empty
    QString link = {};            // of a favourite
    bool isGone = false;          // the link leads nowhere

    [[nodiscard]] bool IsSame(const FolderItem& other) const { return entry == other.entry && link == other.link; }
};

struct FolderState {
    enum class Listing { None, Running, Done } listing = Listing::None;
    bool mayHaveFolders = true; // until a look at the disk proves that there are none
    bool isExcluded = false;    // from the catalog; only while people want to see it
};

class CFolderTree : public TreeModel<FolderItem, FolderState> {
    Q_OBJECT

public:
    CFolderTree(CDataManager& dataManager, orv::COptions& options, QObject* parent);
    ~CFolderTree() override;

    [[nodiscard]] DirEntryRefCountPtr GetEntry(const QModelIndex& index) const;
    [[nodiscard]] QString GetLink(const QModelIndex& index) const { return NodeOf(index).item.link; }
    [[nodiscard]] bool IsGone(const QModelIndex& index) const { return NodeOf(index).item.isGone; }

    // Opens the way down to the folder and hands its item to the operation, perhaps later. A new call replaces the last
    // one. Folders that the tree doesn't show are given up.
    using Operation = std::function<void(const QModelIndex&)>;
    void NavigateTo(const DirEntryRefCountPtr& folder, Operation operation);

    void LookForArrow(const DirEntryRefCountPtr& folder); // nobody watches closed ones: it may have subfolders by now
    void Refresh(const DirEntryRefCountPtr& folder);      // reads its subfolders again, where the tree shows them
    // In all trees, and what stands at their top: folders that are closed, or were opened just now, aren't watched.
    static void RefreshEverywhere(const CDirRefTable& folders);
    static void RefreshInAll(const DirEntryRefCountPtr& folder); // that no disk watches
    void RefreshTop() { List({}); }
    // What features above have at the top of all trees; asked on workers. Filled at the start.
    static inline std::function<std::vector<FolderItem>(CDataManager&)> s_listMoreRoots;
    void RefreshAll(); // also the volumes; hidden folders come or go with the list's option

    bool hasChildren(const QModelIndex& parent = {}) const override;
    bool canFetchMore(const QModelIndex& parent) const override;
    void fetchMore(const QModelIndex& parent) override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

Q_SIGNALS:
    // Folders in this one may be new or gone when the next one is sent.
    void ListingComes(const DirEntryRefCountPtr& folder);
    void ListingCame();
    void RenameWanted(const DirEntryRefCountPtr& folder, const QString& name);
    void LinkRenameWanted(const QString& link, const QString& name);

protected:
    void timerEvent(QTimerEvent* event) override;

    [[nodiscard]] virtual std::vector<FolderItem> ListRoots() const;              // what stands at the top; on a worker
    [[nodiscard]] virtual DirEntryRefCountPtr GetTopFolder() const { return {}; } // where that comes from, if anywhere
    [[nodiscard]] CDataManager& GetDataManager() const { return m_dataManager; }

private:
    void ForEachNode(const DirEntryRefCountPtr& folder, const std::function<void(Node&)>& call) const;
    void List(const DirEntryRefCountPtr& folder); // empty: what stands at the top
    void TakeListing(const DirEntryRefCountPtr& folder, const std::vector<FolderItem>& items);
    void TakeExcluded(const DirEntryRefCountPtr& folder, const CDirRefTable& excluded);
    void LookForFolders(const DirEntryRefCountPtr& folder);
    void TakeLeaves(const DirEntryRefCountPtr& folder, const CDirRefTable& leaves);
    [[nodiscard]] CDirRefTable GetListedFolders() const;
    void FollowWay();
    void OnFolderChanged(const FolderChanges& changes, bool touchesFolders);

    CDataManager& m_dataManager;
    orv::COptions& m_options;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // list folders
    DirEntryRefCountPtr m_wayTo; // while NavigateTo is on its way
    Operation m_atItsEnd;
    QBasicTimer m_rewatch;
    CFolderWatch m_watch;
    orv::CVolumeWatch m_volumeWatch;
};
