#include "Products/Mirell/Places/CFolderTree.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Platform/CloudFolders.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/CFileOperationOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"
#include "Products/Mirell/Controls/CBaseTreeCtrl.h"
#include "Products/Mirell/Controls/CCutWatch.h"
#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"

#include <QTimerEvent>

#include <unordered_set>

using namespace Qt::StringLiterals;

using Listing = FolderState::Listing;

namespace {

// Disks, cards and shares; not what the system mounts for itself.
bool IsForPeople(const orv::Volume& volume)
{
    if (volume.mountPoint.startsWith(u"/run/media/"_s))
        return true;
    for (const auto& own : {u"/"_s, u"/boot"_s, u"/dev"_s, u"/etc"_s, u"/home"_s, u"/opt"_s, u"/proc"_s, u"/root"_s,
             u"/run"_s, u"/snap"_s, u"/srv"_s, u"/sys"_s, u"/tmp"_s, u"/usr"_s, u"/var"_s})
        if (volume.mountPoint == own || (own.size() > 1 && volume.mountPoint.startsWith(own + u'/')))
            return false;
    return true;
}

QString IconOf(orv::VolumeType type)
{
    switch (type) {
    case orv::VolumeType::Removable:
        return u"sd-card"_s;
    case orv::VolumeType::Optical:
        return u"disc"_s;
    case orv::VolumeType::Remote:
        return u"hdd-network"_s;
    default:
        return u"hdd"_s;
    }
}

// As the desktop shows it elsewhere; nothing where its icon theme has none.
QIcon GetDesktopIcon(const QString& icon)
{
    static const QHash<QString, QString> names{{u"house"_s, u"user-home"_s}, {u"folder"_s, u"folder"_s},
        {u"sd-card"_s, u"drive-removable-media"_s}, {u"disc"_s, u"media-optical"_s},
        {u"hdd-network"_s, u"folder-remote"_s}, {u"hdd"_s, u"drive-harddisk"_s}, {u"camera"_s, u"camera-photo"_s},
        {u"display"_s, u"computer"_s}};
    return QIcon::fromTheme(names.value(icon));
}

// Links into a drive that doesn't answer come into `silent`, if there is one: the other folders don't wait for them.
// Until it does, only those are listed that were known before.
CDirRefTable ListSubfolders(
    CDataManager& dataManager, const DirEntryRefCountPtr& folder, bool hiddenToo, bool archivesToo, QStringList* silent)
{
    if (const auto content = folder->GetFolder();
        archivesToo || folder->IsOnUnmountedVolume() || (content && !content->IsFileSystem())) {
        CDirRefTable children;
        folder->EnumerateChildren(children);
        CDirRefTable folders = children.Filter([=](const IDirEntry& child) {
            return (hiddenToo || !child.IsHidden()) && (child.IsFolder() || (archivesToo && child.IsArchive()));
        });
        folders.SortEntries({});
        return folders;
    }
    std::vector<CDirEntryFactory::FoundFile> found;
    orv::CFolderReader reader(folder->GetPath());
    while (reader.Next()) {
        const QString name = reader.Name();
        if (!hiddenToo && IsUsuallyHidden(name))
            continue;
        const bool isLink = reader.IsLink();
        const QString path = isLink && silent ? orv::PathCombine(folder->GetPath(), name) : QString();
        bool isFolder = false;
        if (!path.isEmpty() && !orv::AnswersSoon(path)) {
            silent->append(path);
            const auto known = dataManager.GetEntryFactory().FindChildEntry(folder, name);
            isFolder = known && known->IsLink() && known->IsFolder();
        } else {
            isFolder = reader.Kind() == orv::FileKind::Folder;
        }
        if (isFolder)
            found.push_back({name, orv::FileKind::Folder, isLink});
    }
    CDirRefTable folders;
    dataManager.GetEntryFactory().AddFound(folder, found, folders);
    folders.SortEntries({});
    return folders;
}

// Links and mount points: they may not answer, though the folder in which they lie does.
CDirRefTable FindWaysToOtherDisks(const CDirRefTable& folders)
{
    const std::vector<orv::Volume> volumes = orv::GetVolumes();
    return folders.Filter([&](const IDirEntry& folder) {
        return folder.IsLink() || std::ranges::any_of(volumes, [path = folder.GetPath()](const auto& each) {
            return each.mountPoint == path;
        });
    });
}

// Looks only at folders of the same disk: networks and automatic mounts wait until a person opens them.
CDirRefTable FindLeaves(const DirEntryRefCountPtr& parent, const CDirRefTable& folders, bool hiddenToo,
    bool archivesToo, const std::stop_token& quit)
{
    CDirRefTable leaves;
    const auto volume = orv::FindVolume(parent->GetPath());
    const auto place = orv::GetFileInfo(parent->GetPath());
    if (!place || !volume || volume->type == orv::VolumeType::Remote)
        return leaves;
    for (const auto& folder : folders) {
        if (quit.stop_requested())
            break;
        const auto info = orv::GetFileInfo(folder->GetPath());
        if (info && info->device == place->device && !folder->HasChildren(archivesToo, hiddenToo))
            leaves.Add(folder);
    }
    return leaves;
}

// Asks the disk about new entries: on the watch's thread.
bool TouchesFolders(const FolderChanges& changes)
{
    const auto hasFolder = [](const CDirRefTable& entries) {
        return std::any_of(entries.begin(), entries.end(), [](const auto& entry) { return entry->IsFolder(); });
    };
    return changes.lookAgain || hasFolder(changes.added) || hasFolder(changes.removed) || hasFolder(changes.renamed);
}

std::vector<CFolderTree*> s_trees;

} // namespace

CFolderTree::CFolderTree(CDataManager& dataManager, orv::COptions& options, QObject* parent)
    : TreeModel(parent)
    , m_dataManager(dataManager)
    , m_options(options)
    , m_watch(dataManager, [this, port = m_port](const FolderChanges& changes) {
        port.Post([this, changes, touches = TouchesFolders(changes)] { OnFolderChanged(changes, touches); });
    })
{
    s_trees.push_back(this);
    m_volumeWatch.Start([this, port = m_port](const std::vector<orv::Volume>& arrived, auto&&) {
        port.Post([this, arrived] {
            List({});
            for (const orv::Volume& volume : arrived) // its folder may stand further below, and was empty until now
                Refresh(m_dataManager.GetEntryForPath(volume.mountPoint));
        });
    });
}

CFolderTree::~CFolderTree()
{
    m_port.Close();
    m_threads.QuitAll(true);
    std::erase(s_trees, this);
}

std::vector<FolderItem> CFolderTree::ListRoots() const
{
    enum Layout { FileSystemOnly = 1, WithHome = 2, WithKnownFolders = 3 };
    const int layout = m_options.Get<orv::CBrowserOptions>()->folderTreeLayout;
    std::vector<FolderItem> roots;
    if (layout != FileSystemOnly)
        roots.push_back({m_dataManager.GetSpecialEntry(EntryKind::Home), orv::Str(124001, "Home"), u"house"_s});
    using enum orv::KnownFolder;
    for (const orv::KnownFolder known : {Desktop, Pictures, Videos, Documents, Downloads, Music})
        if (const QString path = orv::GetKnownFolder(known);
            layout == WithKnownFolders && path != QDir::homePath() && QFileInfo(path).isDir())
            roots.push_back({m_dataManager.GetEntryForPath(path)});
    if (const auto received = m_dataManager.GetSpecialEntry(EntryKind::MobileSyncRoot);
        received && m_options.Get<orv::CMirellSyncOptions>()->showOnFolderTree && received->IsFolder())
        roots.push_back({received, orv::Str(18387, "Mobile sync"), u"phone"_s});
    if (layout != FileSystemOnly)
        for (const auto& [name, path] : orv::FindCloudFolders())
            roots.push_back({m_dataManager.GetEntryForPath(path), name, u"cloud"_s});
    for (const orv::Volume& volume : orv::GetVolumes())
        if (IsForPeople(volume))
            roots.push_back({m_dataManager.GetEntryForPath(volume.mountPoint), {}, IconOf(volume.type)});
    for (const auto& [path, name, id] : CWPDDeviceManager::Get().GetStorages())
        roots.push_back({m_dataManager.GetEntryForPath(path), name, u"camera"_s});
    if (s_listMoreRoots)
        std::ranges::move(s_listMoreRoots(m_dataManager), std::back_inserter(roots));
    roots.push_back({m_dataManager.GetSpecialEntry(EntryKind::Computer), {}, u"display"_s});
    roots.push_back({m_dataManager.GetSpecialEntry(EntryKind::OfflineContainer)});
    return roots;
}

// Listing

void CFolderTree::List(const DirEntryRefCountPtr& folder)
{
    ForEachNode(folder, [](Node& node) { node.state.listing = Listing::Running; });
    const bool hiddenToo = m_options.Get<orv::CFileListOptions>()->showHiddenFiles;
    const bool archivesToo = m_options.Get<orv::CBrowserOptions>()->showArchivesInTree;
    const bool marksExcluded = m_options.Get<orv::CFolderTreeOptions>()->folderTreeShowExcludedOverlay;
    m_threads.Start(u"Folder tree"_s, [=, this, port = m_port](orv::CThreadStore::CQuitThread& quit) {
        const CReadWhileWanted reading(quit.GetStopToken());
        const auto show = [&](const std::vector<FolderItem>& items) {
            port.Post([this, folder, items] {
                TakeListing(folder, items);
                FollowWay();
            });
        };
        const auto showFolders = [&](const CDirRefTable& found) {
            std::vector<FolderItem> items;
            for (const auto& subfolder : found)
                items.push_back({subfolder});
            show(items);
        };
        if (!folder)
            return show(ListRoots());
        if (!orv::WaitForDisk(folder->GetPath(), quit.GetStopToken()))
            return;
        m_watch.Add(folder); // before the listing: nothing slips through between the two
        QStringList silent;
        CDirRefTable folders = ListSubfolders(m_dataManager, folder, hiddenToo, archivesToo, &silent);
        showFolders(folders);
        const auto markExcluded = [&](const CDirRefTable& asked) {
            const CDirRefTable excluded = marksExcluded ? asked.Filter([](const IDirEntry& entry) {
                return !CPrivateFolderRoot::IsPrivate(entry) && entry.GetFolderKind() != FolderKind::Online
                    && entry.IsExcluded();
            })
                                                        : CDirRefTable();
            port.Post([this, folder, excluded] { TakeExcluded(folder, excluded); });
        };
        const auto markLeaves = [&](const CDirRefTable& asked) {
            const CDirRefTable leaves = FindLeaves(folder, asked, hiddenToo, archivesToo, quit.GetStopToken());
            port.Post([this, folder, leaves] { TakeLeaves(folder, leaves); });
        };
        const CDirRefTable others = FindWaysToOtherDisks(folders);
        CDirRefTable own = folders;
        own.RemoveEntries(others);
        markExcluded(own);
        markLeaves(own);
        for (const DirEntryRefCountPtr& other : others)
            if (!orv::WaitForDisk(other->GetPath(), quit.GetStopToken()))
                return;
        for (const QString& path : silent)
            if (!orv::WaitForDisk(path, quit.GetStopToken()))
                return;
        if (!silent.isEmpty()) {
            folders = ListSubfolders(m_dataManager, folder, hiddenToo, archivesToo, nullptr);
            showFolders(folders);
        }
        if (!others.IsEmpty()) {
            markExcluded(folders);
            markLeaves(others);
        }
    });
}

void CFolderTree::TakeListing(const DirEntryRefCountPtr& folder, const std::vector<FolderItem>& items)
{
    Q_EMIT ListingComes(folder);
    ForEachNode(folder, [&](Node& node) {
        if (node.state.listing == Listing::None)
            return; // stands in the tree a second time, and wasn't opened there
        node.state = {Listing::Done, !items.empty(), node.state.isExcluded};
        SetChildren(node, items);
    });
    Q_EMIT ListingCame();
    m_rewatch.start(500, this);
}

void CFolderTree::TakeExcluded(const DirEntryRefCountPtr& folder, const CDirRefTable& excluded)
{
    const std::unordered_set<DirEntryRefCountPtr> isExcluded(excluded.begin(), excluded.end());
    bool isChanged = false;
    ForEachNode(folder, [&](Node& node) {
        for (const auto& child : node.children) {
            const bool is = isExcluded.contains(child->item.entry);
            isChanged |= std::exchange(child->state.isExcluded, is) != is;
        }
    });
    if (isChanged)
        Q_EMIT layoutChanged();
}

void CFolderTree::TakeLeaves(const DirEntryRefCountPtr& folder, const CDirRefTable& leaves)
{
    if (leaves.IsEmpty())
        return;
    const std::unordered_set<DirEntryRefCountPtr> isLeaf(leaves.begin(), leaves.end());
    ForEachNode(folder, [&](Node& node) {
        for (const auto& child : node.children)
            if (child->state.listing == Listing::None && isLeaf.contains(child->item.entry))
                child->state.mayHaveFolders = false;
    });
    Q_EMIT layoutChanged(); // a view asks only then for the arrows again
}

void CFolderTree::Refresh(const DirEntryRefCountPtr& folder)
{
    bool isListed = false;
    ForEachNode(folder, [&](Node& node) { isListed |= node.state.listing != Listing::None; });
    if (isListed)
        List(folder);
    LookForFolders(folder);
}

void CFolderTree::LookForFolders(const DirEntryRefCountPtr& folder)
{
    bool isClosed = false;
    ForEachNode(folder, [&](Node& node) { isClosed |= node.state.listing == Listing::None; });
    if (!isClosed)
        return;
    const bool hiddenToo = m_options.Get<orv::CFileListOptions>()->showHiddenFiles;
    const bool archivesToo = m_options.Get<orv::CBrowserOptions>()->showArchivesInTree;
    m_threads.Start(u"Folder tree"_s, [=, this, port = m_port](orv::CThreadStore::CQuitThread& quit) {
        const CReadWhileWanted reading(quit.GetStopToken());
        if (!orv::WaitForDisk(folder->GetPath(), quit.GetStopToken()))
            return;
        const auto content = folder->GetFolder();
        const DirEntryRefCountPtr parent = folder->GetParent();
        const bool isLeaf = content && !content->IsFileSystem() ? !folder->HasChildren(archivesToo, hiddenToo)
                                                                : parent
                && !FindLeaves(parent, CDirRefTable({folder}), hiddenToo, archivesToo, quit.GetStopToken()).IsEmpty();
        port.Post([this, folder, isLeaf] {
            bool isChanged = false;
            ForEachNode(folder, [&](Node& node) {
                if (node.state.listing == Listing::None)
                    isChanged |= std::exchange(node.state.mayHaveFolders, !isLeaf) == isLeaf;
            });
            if (isChanged)
                Q_EMIT layoutChanged();
        });
    });
}

void CFolderTree::LookForArrow(const DirEntryRefCountPtr& folder)
{
    bool hasNone = false;
    ForEachNode(folder, [&](Node& node) { hasNone |= !node.state.mayHaveFolders; });
    if (hasNone)
        LookForFolders(folder);
}

void CFolderTree::RefreshInAll(const DirEntryRefCountPtr& folder)
{
    for (CFolderTree* tree : s_trees)
        tree->Refresh(folder);
}

void CFolderTree::RefreshEverywhere(const CDirRefTable& folders)
{
    for (CFolderTree* tree : s_trees) {
        tree->RefreshTop();
        for (const DirEntryRefCountPtr& folder : folders)
            tree->Refresh(folder);
    }
}

void CFolderTree::RefreshAll()
{
    List({});
    for (const auto& folder : GetListedFolders())
        List(folder);
}

CDirRefTable CFolderTree::GetListedFolders() const
{
    CDirRefTable folders;
    const std::function<void(const Node&)> collect = [&](const Node& node) {
        if (node.state.listing != Listing::None)
            folders.Add(node.item.entry);
        for (const auto& child : node.children)
            collect(*child);
    };
    collect(Top());
    folders.Add(GetTopFolder());
    return folders;
}

// News from the disk

void CFolderTree::OnFolderChanged(const FolderChanges& changes, bool touchesFolders)
{
    if (changes.folder == GetTopFolder())
        List({});
    else if (changes.isGone)
        Refresh(changes.folder->GetParent());
    else if (touchesFolders)
        Refresh(changes.folder);
}

void CFolderTree::timerEvent(QTimerEvent* event)
{
    if (event->timerId() != m_rewatch.timerId()) {
        TreeModel::timerEvent(event);
        return;
    }
    m_rewatch.stop();
    m_watch.WatchSoon(GetListedFolders());
}

// The way to a folder

void CFolderTree::NavigateTo(const DirEntryRefCountPtr& folder, Operation operation)
{
    m_wayTo = folder;
    m_atItsEnd = std::move(operation);
    FollowWay();
}

// Goes as far as folders are listed. What is missing is listed, and the end of that comes here again.
void CFolderTree::FollowWay()
{
    if (!m_wayTo || Top().state.listing != Listing::Done)
        return;
    const auto childOf = [](const Node& node, const DirEntryRefCountPtr& entry) {
        const auto child
            = std::ranges::find_if(node.children, [&](const auto& each) { return each->item.entry == entry; });
        return child == node.children.end() ? nullptr : child->get();
    };

    // Up to the nearest folder that stands at the top, then down again.
    std::vector<DirEntryRefCountPtr> way;
    Node* node = nullptr;
    for (DirEntryRefCountPtr entry = m_wayTo; entry && !node; entry = GetShownParent(*entry)) {
        node = childOf(Top(), entry);
        if (!node)
            way.push_back(entry);
    }
    for (; node && !way.empty(); way.pop_back()) {
        if (node->state.listing == Listing::None)
            List(node->item.entry);
        if (node->state.listing != Listing::Done)
            return;
        node = childOf(*node, way.back());
    }
    m_wayTo = {};
    if (const Operation operation = std::exchange(m_atItsEnd, {}); node && operation)
        operation(IndexOf(*node));
}

// The model

DirEntryRefCountPtr CFolderTree::GetEntry(const QModelIndex& index) const
{
    return index.isValid() ? NodeOf(index).item.entry : DirEntryRefCountPtr();
}

void CFolderTree::ForEachNode(const DirEntryRefCountPtr& folder, const std::function<void(Node&)>& call) const
{
    const std::function<void(Node&)> visit = [&](Node& node) {
        if (node.item.entry == folder)
            call(node);
        else
            for (size_t i = 0; i < node.children.size(); ++i)
                visit(*node.children[i]);
    };
    visit(Top());
}

bool CFolderTree::hasChildren(const QModelIndex& parent) const
{
    return NodeOf(parent).state.mayHaveFolders && !IsGone(parent);
}

bool CFolderTree::canFetchMore(const QModelIndex& parent) const
{
    return NodeOf(parent).state.listing == Listing::None;
}

void CFolderTree::fetchMore(const QModelIndex& parent)
{
    List(NodeOf(parent).item.entry);
}

QVariant CFolderTree::data(const QModelIndex& index, int role) const
{
    const FolderItem& item = NodeOf(index).item;
    switch (role) {
    case Qt::DisplayRole:
        return item.name.isEmpty() ? item.entry->GetDisplayName() : item.name;
    case Qt::EditRole:
        return item.link.isEmpty() ? item.entry->GetName() : item.name;
    case Qt::DecorationRole: {
        if (CCutWatch::Get().IsCut(item.entry)) // the selected row has no dimmed text
            return ThemeIcon(u"scissors"_s, CheckedIcon::Plain);
        if (NodeOf(index).state.isExcluded)
            return ThemeIcon(u"slash-circle"_s, CheckedIcon::Plain);
        const QString icon = item.icon.isEmpty() ? item.entry->GetIconName() : item.icon;
        if (const QIcon own
            = m_options.Get<orv::CBrowserOptions>()->showLegacyFolderTreeIcons ? GetDesktopIcon(icon) : QIcon();
            !own.isNull())
            return own;
        return icon == u"folder"_s ? FolderIcon() : ThemeIcon(icon, CheckedIcon::Plain);
    }
    case Qt::ForegroundRole:
        return item.isGone || CCutWatch::Get().IsCut(item.entry) ? Look::Off() : QVariant();
    case Qt::ToolTipRole:
        return item.isGone
            ? orv::Str(120144, "The folder of this favourite is gone: %1").arg(item.entry->GetDisplayPath())
            : NodeOf(index).state.isExcluded
            ? item.entry->GetDisplayPath() + u'\n' + orv::Str(122100, "Kept out of the catalog")
            : item.entry->GetDisplayPath();
    case TreeKeyRole:
        return item.entry->GetPath();
    default:
        return {};
    }
}

bool CFolderTree::setData(const QModelIndex& index, const QVariant& value, int role)
{
    if (role != Qt::EditRole || value == data(index, role))
        return false;
    if (GetLink(index).isEmpty())
        Q_EMIT RenameWanted(GetEntry(index), value.toString());
    else
        Q_EMIT LinkRenameWanted(GetLink(index), value.toString());
    return false; // the new name comes from the disk
}

Qt::ItemFlags CFolderTree::flags(const QModelIndex& index) const
{
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled | Qt::ItemIsDropEnabled;
    const Node& node = NodeOf(index);
    if (!node.item.link.isEmpty()
        || (index.isValid() && node.parent != &Top() && node.item.entry->GetCapabilities().canRename))
        flags |= Qt::ItemIsEditable;
    return flags;
}
