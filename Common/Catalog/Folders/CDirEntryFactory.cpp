#include "Common/Catalog/Folders/CDirEntryFactory.h"

#include "Common/Catalog/Folders/CEntryCache.h"
#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/CArchiveHandle.h"
#include "Common/Settings/MobileSyncFolder.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"

#include <QDir>

using namespace Qt::StringLiterals;

CDirEntryFactory::CDirEntryFactory(CDataManager* dataManager)
    : m_pDataManager(dataManager)
{
    const auto root = [&](EntryKind kind) {
        DirEntryRefCountPtr entry(new CDirEntry(m_pDataManager, nullptr, {}, kind));
        static_cast<CDirEntry&>(*entry).SetFileKind(orv::FileKind::Folder, false);
        m_specialEntries[kind] = entry;
    };
    root(EntryKind::Computer);
    root(EntryKind::CatalogRoot);
    root(EntryKind::OfflineContainer);
    static_cast<CDirEntry&>(*m_specialEntries[EntryKind::OfflineContainer]).m_name = orv::GetDiscsFolder();
    root(EntryKind::PrivateFolderRoot);

    using enum orv::KnownFolder;
    const QString home = QDir::cleanPath(orv::GetKnownFolder(Home));
    const qsizetype name = home.lastIndexOf(u'/') + 1;
    const DirEntryRefCountPtr above = GetEntryForPath(home.left(name));
    { // It knows what it is: the way to a folder is shown from there.
        const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
        m_specialEntries[EntryKind::Home]
            = above && name < home.size() ? FindOrMake(above, home.mid(name), EntryKind::Home) : above;
    }
    for (const auto& [kind, folder] : {std::pair{EntryKind::Pictures, Pictures}, {EntryKind::Documents, Documents}})
        m_specialEntries[kind] = GetEntryForPath(orv::GetKnownFolder(folder));
}

CDirEntryFactory::~CDirEntryFactory() = default;

DirEntryRefCountPtr CDirEntryFactory::GetEntryForPath(const QString& path)
{
    if (!path.startsWith(u'/'))
        return {};

    const QString clean = QDir::cleanPath(path);
    std::vector<DirEntryRefCountPtr> held; // an entry that is let go under the lock would want the lock again
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    held.push_back(m_specialEntries.at(EntryKind::Computer));
    qsizetype above = 1;
    for (const EntryKind kind : {EntryKind::PrivateFolderRoot, EntryKind::OfflineContainer}) {
        const auto& root = m_specialEntries.at(kind);
        const QString& path = static_cast<const CDirEntry&>(*root).m_name; // changes under this lock only
        if (path.isEmpty() || !orv::IsBelowFolder(clean, path))
            continue;
        held.front() = root;
        above = path.size();
    }
    const bool isOffline = held.front()->GetKind() == EntryKind::OfflineContainer;
    for (const auto& name : QStringView(clean).mid(above).tokenize(u'/', Qt::SkipEmptyParts)) {
        held.push_back(FindOrMake(held.back(), name.toString()));
        // No disk can be asked about these: what looks like a file is one.
        if (auto& entry = static_cast<CDirEntry&>(*held.back());
            isOffline && entry.m_known == CDirEntry::Known::Nothing)
            entry.SetFileKind(name.size() + name.data() < clean.cend() || GetFormatFlags(name.toString()) == 0
                    ? orv::FileKind::Folder
                    : orv::FileKind::File,
                false);
    }
    return held.back();
}

void CDirEntryFactory::SetPrivatePath(const QString& path)
{
    auto& root = static_cast<CDirEntry&>(*m_specialEntries.at(EntryKind::PrivateFolderRoot));
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    const std::lock_guard own(root.m_lock);
    root.m_name = path;
}

DirEntryRefCountPtr CDirEntryFactory::GetChildEntry(const DirEntryRefCountPtr& folder, const QString& name)
{
    if (!folder || name.isEmpty() || name.contains(u'/'))
        return {};
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    return FindOrMake(folder, name);
}

DirEntryRefCountPtr CDirEntryFactory::GetSpecialEntry(EntryKind kind)
{
    if (kind == EntryKind::MobileSyncRoot) // the folder that is chosen now
        return orv::IsReceivingAllowed() ? GetEntryForPath(orv::GetMobileSyncFolder()) : DirEntryRefCountPtr();
    const auto found = m_specialEntries.find(kind);
    return found == m_specialEntries.end() ? DirEntryRefCountPtr() : found->second;
}

DirEntryRefCountPtr CDirEntryFactory::FindChildEntry(const DirEntryRefCountPtr& folder, const QString& name) const
{
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    return DirEntryRefCountPtr(CEntryCache::Get().Find(folder.Get(), name));
}

CDirRefTable CDirEntryFactory::FindEntriesBelow(const DirEntryRefCountPtr& folder) const
{
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    return CDirRefTable(CEntryCache::Get().FindBelow(folder.Get()));
}

DirEntryRefCountPtr CDirEntryFactory::FindOrMake(const DirEntryRefCountPtr& folder, const QString& name, EntryKind kind)
{
    if (CDirEntry* const known = CEntryCache::Get().Find(folder.Get(), name))
        return DirEntryRefCountPtr(known);

    auto* const entry = new CDirEntry(m_pDataManager, folder, name, kind);
    CEntryCache::Get().Insert(*entry);
    return DirEntryRefCountPtr(entry);
}

void CDirEntryFactory::AddFound(
    const DirEntryRefCountPtr& folder, std::span<const FoundFile> files, CDirRefTable& entries)
{
    const int first = entries.GetCount();
    {
        const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
        for (const FoundFile& file : files)
            entries.Add(FindOrMake(folder, file.name));
    }
    bool hasArchive = false;
    for (size_t i = 0; i < files.size(); ++i) {
        auto& entry = static_cast<CDirEntry&>(*entries[first + static_cast<int>(i)]);
        entry.SetFileKind(files[i].kind, files[i].isLink);
        hasArchive = hasArchive || (entry.m_formatFlags & FormatArchive && files[i].kind == orv::FileKind::File);
    }
    if (hasArchive)
        orv::CArchiveHandle::Expect();
}

bool CDirEntryFactory::RenameEntry(const DirEntryRefCountPtr& entry, const QString& newPath)
{
    const QString clean = QDir::cleanPath(newPath);
    const qsizetype slash = clean.lastIndexOf(u'/');
    const DirEntryRefCountPtr folder = GetEntryForPath(slash > 0 ? clean.left(slash) : u"/"_s);
    const QString name = clean.mid(slash + 1);
    if (!entry || !folder || name.isEmpty())
        return false;

    auto& renamed = static_cast<CDirEntry&>(*entry);
    DirEntryRefCountPtr oldParent; // let go after the lock
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    CEntryCache& cache = CEntryCache::Get();
    if (CDirEntry* const replaced = cache.Find(folder.Get(), name); replaced && replaced != &renamed)
        cache.Remove(*replaced);
    cache.Remove(renamed);
    {
        const std::lock_guard own(renamed.m_lock);
        oldParent = std::exchange(renamed.m_parent, folder);
        renamed.m_name = name;
        renamed.m_formatFlags = GetFormatFlags(name);
    }
    cache.Insert(renamed);
    return true;
}

void CDirEntryFactory::ExchangeNames(const std::vector<std::pair<DirEntryRefCountPtr, QString>>& newNames)
{
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    CEntryCache& cache = CEntryCache::Get();
    for (const auto& [entry, name] : newNames)
        cache.Remove(static_cast<CDirEntry&>(*entry));
    for (const auto& [entry, name] : newNames) {
        auto& renamed = static_cast<CDirEntry&>(*entry);
        {
            const std::lock_guard own(renamed.m_lock);
            renamed.m_name = name;
            renamed.m_formatFlags = GetFormatFlags(name);
        }
        if (CDirEntry* const replaced = cache.Find(renamed.m_parent.Get(), name))
            cache.Remove(*replaced);
        cache.Insert(renamed);
    }
}

void CDirEntryFactory::RemoveEntry(const DirEntryRefCountPtr& entry)
{
    if (!entry || !entry->GetParent())
        return;
    auto& removed = static_cast<CDirEntry&>(*entry);
    const std::lock_guard lock(DirEntryRefCountPtr::EntryLock());
    CEntryCache::Get().Remove(removed);
    const std::lock_guard own(removed.m_lock);
    removed.m_known = CDirEntry::Known::Gone;
}
