#include "Common/Catalog/Folders/CDirEntry.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CEntryCache.h"
#include "Common/Catalog/Folders/CFileFolder.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <QMimeDatabase>

using namespace Qt::StringLiterals;

namespace {

std::atomic<uint32_t> s_lastUniqueId = 0;

} // namespace

CDirEntry::CDirEntry(CDataManager* dataManager, DirEntryRefCountPtr parent, QString name, EntryKind kind)
    : m_pDataManager(dataManager)
    , m_uniqueId(++s_lastUniqueId)
    , m_kind(kind)
    , m_formatFlags(GetFormatFlags(name))
    , m_parent(std::move(parent))
    , m_name(std::move(name))
{
}

CDirEntry::~CDirEntry() = default;

void CDirEntry::LeaveCaches()
{
    CEntryCache::Get().Remove(*this);
}

DirEntryRefCountPtr CDirEntry::Self() const
{
    return DirEntryRefCountPtr(const_cast<CDirEntry*>(this)); // somebody holds us, or nobody could ask
}

// ---- what the disk says

void CDirEntry::SetFileKind(orv::FileKind kind, bool isLink)
{
    const std::lock_guard lock(m_lock);
    if (m_known == Known::Info && m_fileKind == kind && m_isLink == isLink)
        return;
    m_fileKind = kind;
    m_known = Known::Kind;
    m_isLink = isLink;
}

bool CDirEntry::SetFileInfo(const orv::FileInfo& info)
{
    const std::lock_guard lock(m_lock);
    const bool changed
        = m_known == Known::Gone || (m_known == Known::Info && (m_size != info.size || m_modified != info.modified));
    m_fileKind = info.kind;
    m_known = Known::Info;
    m_isLink = info.isLink;
    m_isReadOnly = info.isReadOnly;
    m_isVolumeRoot = info.isMountPoint;
    m_size = info.size;
    m_modified = info.modified;
    m_created = info.created;
    m_accessed = info.accessed;
    return changed;
}

bool CDirEntry::RefreshFileInfo() const
{
    if (m_kind == EntryKind::OfflineContainer)
        return true; // no folder of the system
    const QString path = GetPath();
    if ((m_known == Known::Kind || m_known == Known::Info) && m_fileKind == orv::FileKind::Folder
        && orv::IsSilentMount(path)) { // whoever sorts the files beside a dead share by their size would wait for it
        const std::lock_guard lock(m_lock);
        m_isVolumeRoot = true;
        return true;
    }
    const auto info = orv::GetFileInfo(path);
    if (info) {
        const_cast<CDirEntry*>(this)->SetFileInfo(*info);
        return true;
    }
    const std::lock_guard lock(m_lock);
    m_known = Known::Gone;
    return false;
}

bool CDirEntry::HasFileInfo() const
{
    return m_known == Known::Info;
}

std::optional<orv::FileInfo> CDirEntry::GetLastFileInfo() const
{
    const std::lock_guard lock(m_lock);
    if (m_known != Known::Info && (m_known != Known::Gone || m_modified == orv::FileTime::None))
        return {};
    return orv::FileInfo{.kind = m_fileKind,
        .isLink = m_isLink,
        .isReadOnly = m_isReadOnly,
        .isMountPoint = m_isVolumeRoot,
        .size = m_size,
        .modified = m_modified,
        .created = m_created,
        .accessed = m_accessed};
}

void CDirEntry::EnsureFileKind() const
{
    if (m_known == Known::Nothing)
        RefreshFileInfo();
}

bool CDirEntry::Exists(bool refresh) const
{
    if (refresh)
        return RefreshFileInfo();
    EnsureFileKind();
    return m_known != Known::Gone;
}

bool CDirEntry::IsGone(LoadMode mode) const
{
    if (mode >= LoadMode::FileAndStore || (mode != LoadMode::Loaded && !HasFileInfo()))
        RefreshFileInfo();
    return m_known == Known::Gone;
}

std::optional<int64_t> CDirEntry::GetFileSize(LoadMode mode) const
{
    if (IsGone(mode))
        return OfRecord<std::optional<int64_t>>(AssetField::SIZE,
            mode >= LoadMode::Loaded ? LoadMode::Loaded : LoadMode::Catalog,
            [](const CDBAssetRec& record) { return record.SIZE > 0 ? std::optional(record.SIZE) : std::nullopt; });
    const std::lock_guard lock(m_lock);
    if (m_known != Known::Info || m_fileKind == orv::FileKind::Folder)
        return {};
    return static_cast<int64_t>(m_size);
}

orv::FileTime CDirEntry::GetTime(
    orv::FileTime CDirEntry::*own, AssetField::Mask field, orv::FileTime CDBAssetRec::*stored, LoadMode mode) const
{
    if (IsGone(mode))
        return OfRecord<orv::FileTime>(field, mode >= LoadMode::Loaded ? LoadMode::Loaded : LoadMode::Catalog,
            [=](const CDBAssetRec& record) { return record.*stored; });
    const std::lock_guard lock(m_lock);
    return this->*own;
}

orv::FileTime CDirEntry::GetModifiedTime(LoadMode mode) const
{
    return GetTime(&CDirEntry::m_modified, AssetField::FTMODIFIED, &CDBAssetRec::FTMODIFIED, mode);
}

orv::FileTime CDirEntry::GetCreatedTime(LoadMode mode) const
{
    return GetTime(&CDirEntry::m_created, AssetField::FTCREATED, &CDBAssetRec::FTCREATED, mode);
}

orv::FileTime CDirEntry::GetAccessedTime(LoadMode mode) const
{
    return GetTime(&CDirEntry::m_accessed, AssetField::FTACCESSED, &CDBAssetRec::FTACCESSED, mode);
}

bool CDirEntry::IsHidden() const
{
    return IsUsuallyHidden(GetName());
}

bool CDirEntry::IsReadOnly() const
{
    if (!HasFileInfo())
        RefreshFileInfo();
    const std::lock_guard lock(m_lock);
    return m_isReadOnly;
}

bool CDirEntry::SetReadOnly(bool readOnly)
{
    if (!orv::SetReadOnly(GetPath(), readOnly))
        return false;
    {
        const std::lock_guard lock(m_lock);
        m_isReadOnly = readOnly;
    }
    const auto note = [=](CDBAssetRec& record) { record.ISREADONLY = ToTriState(readOnly); };
    if (GetAssetID(LoadMode::Catalog) != 0 && !NoteInCatalog(AssetField::ISREADONLY, note))
        qWarning("searches don't know that a file was protected, or no longer is");
    return true;
}

// ---- who it is

QString CDirEntry::GetName() const
{
    const std::lock_guard lock(m_lock);
    return m_name;
}

DirEntryRefCountPtr CDirEntry::GetParent() const
{
    const std::lock_guard lock(m_lock);
    return m_parent;
}

QString CDirEntry::GetPath() const
{
    if (m_kind == EntryKind::Computer)
        return u"/"_s;

    QStringList names;
    for (DirEntryRefCountPtr entry = Self(); entry;) {
        const auto& one = static_cast<const CDirEntry&>(*entry);
        DirEntryRefCountPtr parent;
        {
            const std::lock_guard lock(one.m_lock);
            names.prepend(one.m_name);
            parent = one.m_parent;
        }
        entry = std::move(parent);
    }
    return names.join(u'/');
}

bool CDirEntry::IsLink() const
{
    const std::lock_guard lock(m_lock);
    return m_isLink;
}

DirEntryRefCountPtr CDirEntry::GetLinkTarget(bool refresh) const
{
    {
        const std::lock_guard lock(m_lock);
        if (!m_isLink || m_fileKind == orv::FileKind::BrokenLink)
            return {};
        if (m_linkTarget && !refresh)
            return m_linkTarget;
    }
    const auto target = orv::GetRealPath(GetPath());
    if (!target)
        return {};
    DirEntryRefCountPtr entry = m_pDataManager->GetEntryForPath(*target);
    const std::lock_guard lock(m_lock);
    std::swap(m_linkTarget, entry); // the old one is let go after the lock
    return m_linkTarget;
}

// ---- what is written about it

QString CDirEntry::GetDisplayName() const
{
    switch (m_kind) {
    case EntryKind::Computer:
        return orv::Str(18402, "Computer");
    case EntryKind::OfflineContainer:
        return orv::Str(18106, "Offline discs");
    case EntryKind::PrivateFolderRoot:
        return orv::Str(18222, "Private folder");
    default:
        if (m_formatFlags & FormatArchive)
            if (const DirEntryRefCountPtr parent = GetParent();
                parent && parent->GetKind() == EntryKind::PrivateFolderRoot)
                return parent->GetDisplayName(); // an archive that people know nothing of
        return orv::ToDisplayName(GetName());
    }
}

QString CDirEntry::GetDisplayPath() const
{
    if (m_kind == EntryKind::OfflineContainer || m_kind == EntryKind::PrivateFolderRoot)
        return GetDisplayName();
    const QString path = GetPath();
    if (orv::IsBelowFolder(path, CPrivateFolderRoot::GetDataFolder()))
        return orv::PathCombine(orv::Str(18222, "Private folder"), // people know nothing of the archives behind it
            orv::ToDisplayName(path.mid(CPrivateFolderRoot::GetDataFolder().size()).section(u'/', 3)));
    for (const QString& place : {orv::GetCamerasFolder(), orv::GetOnlineFolder(), orv::GetDiscsFolder()})
        if (orv::IsBelowFolder(path, place))
            return orv::ToDisplayName(path.mid(place.size() + 1)); // "EOS 5D/DCIM"
    return orv::ToDisplayName(path);
}

QString CDirEntry::GetLocationText() const
{
    const DirEntryRefCountPtr parent = GetParent();
    return parent ? parent->GetDisplayName() : QString();
}

QString CDirEntry::GetTypeName() const
{
    static std::mutex lock; // guards the names; the mime database takes 20 us for each question
    static QHash<QString, QString> names;
    const QString name = GetName();
    const qsizetype dot = name.lastIndexOf(u'.');
    const QString extension = IsFolder() ? u"/"_s : dot > 0 ? name.mid(dot).toLower() : QString();
    const std::lock_guard guard(lock);
    QString& type = names[extension];
    if (type.isNull())
        type = DescribeMimeType(IsFolder()
                ? QMimeDatabase().mimeTypeForName(u"inode/directory"_s)
                : QMimeDatabase().mimeTypeForFile(u"x"_s + extension, QMimeDatabase::MatchExtension));
    return type;
}

QString CDirEntry::GetFileSizeText(LoadMode mode) const
{
    const auto size = GetFileSize(mode);
    return size ? orv::FormatNumberForLocale((*size + 1023) / 1024) + u' ' + orv::Str(18232, "KB") : QString();
}

QString CDirEntry::GetIconName() const
{
    switch (m_kind) {
    case EntryKind::Computer:
        return u"pc-display"_s;
    case EntryKind::Home:
        return u"house"_s;
    case EntryKind::OfflineContainer:
        return u"disc"_s;
    case EntryKind::PrivateFolderRoot:
        return u"lock"_s;
    default:
        break;
    }
    if (const DirEntryRefCountPtr parent = GetParent(); parent && parent->GetKind() == EntryKind::OfflineContainer)
        return CPhotoDisc::IsPhotoDiscRoot(*this) ? u"disc"_s : u"hdd"_s;
    if (IsFolder())
        return IsVolumeRoot() ? u"hdd"_s : IsLink() ? u"folder-symlink"_s : u"folder"_s;

    const uint16_t flags = m_formatFlags;
    return flags & FormatImage   ? u"file-earmark-image"_s
        : flags & FormatVideo    ? u"file-earmark-play"_s
        : flags & FormatAudio    ? u"file-earmark-music"_s
        : flags & FormatArchive  ? u"file-earmark-zip"_s
        : flags & FormatDocument ? u"file-earmark-text"_s
                                 : u"file-earmark"_s;
}

// ---- what kind of thing it is

bool CDirEntry::IsFolder() const
{
    EnsureFileKind();
    return m_fileKind == orv::FileKind::Folder;
}

// A link's own name counts when it tells anything: that needs no look at the disk.
bool CDirEntry::HasFormat(uint16_t flag) const
{
    const uint16_t flags = m_formatFlags;
    if (flags != 0)
        return flags & flag;
    std::unique_lock lock(m_lock);
    const DirEntryRefCountPtr target = m_linkTarget;
    lock.unlock();
    return target && GetFormatFlags(target->GetName()) & flag;
}

bool CDirEntry::IsImage() const
{
    if (!HasFormat(FormatImage | FormatDocument)) // whose pages are pictures
        return false;
    EnsureFileKind();
    return m_fileKind != orv::FileKind::Folder && m_fileKind != orv::FileKind::Other; // a pipe would never answer
}

bool CDirEntry::IsRaw() const
{
    return HasFormat(FormatRaw);
}

bool CDirEntry::IsVideo() const
{
    if (!HasFormat(FormatVideo))
        return false;
    return m_fileKind != orv::FileKind::Folder && m_fileKind != orv::FileKind::Other;
}

bool CDirEntry::IsAudio() const
{
    return HasFormat(FormatAudio);
}

bool CDirEntry::IsDocumentFormat() const
{
    return HasFormat(FormatDocument);
}

bool CDirEntry::IsAnimatedFormat() const
{
    return HasFormat(FormatAnimated);
}

bool CDirEntry::IsArchive() const
{
    return HasFormat(FormatArchive) && !IsFolder();
}

bool CDirEntry::IsXmpFile() const
{
    return GetName().endsWith(u".xmp"_s, Qt::CaseInsensitive);
}

bool CDirEntry::CanSave() const
{
    return HasFormat(FormatCanSave) && !IsRaw();
}

bool CDirEntry::IsVolumeRoot() const
{
    const std::lock_guard lock(m_lock);
    return m_isVolumeRoot;
}

bool CDirEntry::IsOnUnmountedVolume() const
{
    for (DirEntryRefCountPtr entry = Self(); entry; entry = entry->GetParent())
        if (entry->GetKind() == EntryKind::OfflineContainer)
            return true;
    return false;
}

// ---- what it does as a folder

std::shared_ptr<CVirtualFolder> CDirEntry::GetFolder() const
{
    if (!IsFolder() && !IsArchive())
        return {};
    std::unique_lock lock(m_lock);
    if (m_pFolder)
        return m_pFolder;
    lock.unlock();
    auto folder = MakeFolder(*this);
    lock.lock();
    if (!m_pFolder)
        m_pFolder = std::move(folder);
    return m_pFolder;
}

FolderKind CDirEntry::GetFolderKind() const
{
    const auto folder = GetFolder();
    return folder ? folder->GetKind() : FolderKind::None;
}

bool CDirEntry::EnumerateChildren(CDirRefTable& children, const ListingProgress& progress, QString* error) const
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        const auto folder = entry.GetFolder();
        return folder && folder->EnumerateEntries(entry.Self(), children, progress, error);
    });
}

bool CDirEntry::HasChildren(bool archivesToo, bool hiddenToo) const
{
    const auto folder = GetFolder();
    return folder && folder->HasChildren(*this, archivesToo, hiddenToo);
}

bool CDirEntry::CanCreateFiles(QString* error) const
{
    const auto folder = GetFolder();
    return folder && folder->CanCreateFiles(*this, error);
}

bool CDirEntry::CanCreateFolders(QString* error) const
{
    const auto folder = GetFolder();
    return folder && folder->CanCreateFolders(*this, error);
}

DirEntryRefCountPtr CDirEntry::CreateFolder(const QString& name, QString* error)
{
    const auto folder = GetFolder();
    return folder ? folder->CreateFolder(Self(), name, error) : DirEntryRefCountPtr();
}

bool CDirEntry::IsDropTarget() const
{
    const auto folder = GetFolder();
    return folder && folder->IsDropTarget();
}

EntryCapabilities CDirEntry::GetCapabilities() const
{
    const DirEntryRefCountPtr parent = GetParent();
    const auto folder = parent ? parent->GetFolder() : nullptr;
    return folder ? folder->GetCapabilities(*this) : EntryCapabilities();
}
