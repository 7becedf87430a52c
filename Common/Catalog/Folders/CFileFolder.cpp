#include "Common/Catalog/Folders/CFileFolder.h"

#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CArchiveFolder.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Folders/COfflineFolder.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <cerrno>
#include <cstring>

using namespace Qt::StringLiterals;

namespace {

// Few enough that a listing stops at once, enough that the entry lock is rarely taken.
constexpr size_t BatchSize = 512;

void Explain(QString* error, const orv::Error& why)
{
    if (error)
        *error = why.code > 0 ? QString::fromLocal8Bit(std::strerror(why.code)) : QString::fromStdString(why.message);
}

std::vector<FolderMaker>& Makers()
{
    static std::vector<FolderMaker> makers;
    return makers;
}

// The drive to which the entry leads, if that doesn't answer. Files lie on the drive of their folder, so only folders
// are asked: there may be thousands of links.
QString FindSilentPlace(const QString& link, const orv::CFolderReader& reader)
{
    const QString target = orv::ReadLink(link).value_or(link), above = orv::GetParentPath(target);
    if (!above.isEmpty() && orv::IsSilent(above))
        return above;
    return reader.Kind() == orv::FileKind::Folder && orv::IsSilent(target) ? target : QString();
}

} // namespace

void AddFolderMaker(FolderMaker maker)
{
    Makers().push_back(std::move(maker));
}

std::shared_ptr<CVirtualFolder> MakeFolder(const IDirEntry& entry)
{
    for (const FolderMaker& maker : Makers())
        if (auto folder = maker(entry))
            return folder;
    if (entry.GetKind() == EntryKind::CatalogRoot)
        return std::make_shared<CRootFolder>(entry.GetDataManager());
    if (entry.GetKind() == EntryKind::OfflineContainer)
        return std::make_shared<COfflineContainer>(entry.GetDataManager());
    if (entry.IsOnUnmountedVolume()) {
        if (CDiscFiles::Get().Find(CDiscFiles::GetDiscName(entry.GetPath())))
            return std::make_shared<CPhotoDisc>(entry.GetDataManager());
        return std::make_shared<COfflineFolder>(entry.GetDataManager());
    }
    if (entry.GetKind() == EntryKind::PrivateFolderRoot)
        return std::make_shared<CPrivateFolderRoot>(entry.GetDataManager());
    if (entry.IsArchive() || orv::CArchives::Get().Has(entry.GetPath()))
        return std::make_shared<CArchiveFolder>(entry.GetDataManager(),
            CPrivateFolderRoot::IsPrivate(entry) ? FolderKind::PrivateArchive : FolderKind::Archive);
    return std::make_shared<CFileFolder>(entry.GetDataManager());
}

bool CFileFolder::EnumerateEntries(
    const DirEntryRefCountPtr& folder, CDirRefTable& children, const ListingProgress& progress, QString* error)
{
    return EnumerateAnswering(folder, children, progress, error, nullptr);
}

bool CFileFolder::EnumerateAnswering(const DirEntryRefCountPtr& folder, CDirRefTable& children,
    const ListingProgress& progress, QString* error, QStringList* silent)
{
    CDirEntryFactory& factory = m_pDataManager->GetEntryFactory();
    std::vector<CDirEntryFactory::FoundFile> found;
    found.reserve(BatchSize);

    const QString path = folder->GetPath();
    orv::CFolderReader reader(path);
    while (reader.Next()) {
        const bool isLink = reader.IsLink();
        if (isLink && silent)
            if (const QString place = FindSilentPlace(orv::PathCombine(path, reader.Name()), reader);
                !place.isEmpty()) {
                silent->append(place);
                continue;
            }
        found.push_back({reader.Name(), reader.Kind(), isLink});
        if (found.size() < BatchSize)
            continue;
        factory.AddFound(folder, found, children);
        found.clear();
        if (progress && !progress(children))
            return false;
    }
    factory.AddFound(folder, found, children);
    if (const auto& outcome = reader.Outcome(); !outcome) {
        Explain(error, outcome.error());
        return false;
    }
    return !progress || progress(children);
}

bool CFileFolder::HasChildren(const IDirEntry& folder, bool archivesToo, bool hiddenToo)
{
    orv::CFolderReader reader(folder.GetPath());
    while (reader.Next()) {
        const QString name = reader.Name();
        if (!hiddenToo && IsUsuallyHidden(name))
            continue;
        if (reader.Kind() == orv::FileKind::Folder || (archivesToo && GetFormatFlags(name) & FormatArchive))
            return true;
    }
    return false;
}

bool CFileFolder::CanCreateFiles(const IDirEntry& folder, QString* error)
{
    if (orv::IsFolderWritable(folder.GetPath()))
        return true;
    if (error)
        *error = QString::fromLocal8Bit(std::strerror(errno));
    return false;
}

bool CFileFolder::CanCreateFolders(const IDirEntry& folder, QString* error)
{
    return CanCreateFiles(folder, error);
}

DirEntryRefCountPtr CFileFolder::CreateFolder(const DirEntryRefCountPtr& folder, const QString& name, QString* error)
{
    const QString path = orv::PathCombine(folder->GetPath(), name);
    if (orv::FileExists(path)) {
        if (error)
            *error = QString::fromLocal8Bit(std::strerror(EEXIST));
        return {};
    }
    if (const auto made = orv::CreateFolders(path); !made) {
        Explain(error, made.error());
        return {};
    }
    return m_pDataManager->GetEntryFactory().GetChildEntry(folder, name);
}

EntryCapabilities CFileFolder::GetCapabilities(const IDirEntry& child) const
{
    // What the system will refuse is told by the operation: asking for each file would cost a look at the disk.
    const bool mayMove = !child.IsVolumeRoot();
    return {.canDelete = mayMove, .canRename = mayMove, .canMove = mayMove, .canCopy = true, .isFileSystem = true};
}

bool CFileFolder::IsExcluded(const IDirEntry& folder)
{
    const auto isOn = [](const std::function<bool()>& setting) { return !setting || setting(); };
    const orv::VolumeType type = GetVolumeType(folder);
    return (type == orv::VolumeType::Removable && isOn(BrowseHost().IsRemovableExcluded))
        || (type == orv::VolumeType::Optical && isOn(BrowseHost().IsOpticalExcluded))
        || CPrivateFolderRoot::IsPrivate(folder) || CVirtualFolder::IsExcluded(folder);
}

bool CRootFolder::EnumerateEntries(const DirEntryRefCountPtr&, CDirRefTable& children, const ListingProgress&, QString*)
{
    for (const EntryKind kind :
        {EntryKind::Home, EntryKind::Pictures, EntryKind::Documents, EntryKind::Computer, EntryKind::OfflineContainer})
        children.Add(m_pDataManager->GetSpecialEntry(kind));
    return true;
}
