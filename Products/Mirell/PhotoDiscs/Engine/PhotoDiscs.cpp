#include "Products/Mirell/PhotoDiscs/Engine/PhotoDiscs.h"

#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Convert/ConvertCatalog.h"
#include "Common/Catalog/Convert/ImageDatabase.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Catalog/Tables/CDBTableBase.h"
#include "Common/Platform/CTemporaryFolder.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/Utils/SpecialFolders.h"

#include <unistd.h>

using namespace Qt::StringLiterals;
using orv::Str;
using Request = CDatabaseRequestManager;

namespace {

constexpr int FilesAtOnce = 64; // between two words about the progress

bool HoldsCatalog(const QString& folder)
{
    return std::ranges::all_of(std::initializer_list<const char*>{"Config.dbf", "Asset.dbf", "Folder.dbf"},
        [&](const char* table) { return orv::FileExists(orv::PathCombine(folder, QString::fromLatin1(table))); });
}

const QString s_oldestCatalog = u"ImageDB.ddf"_s; // a file

QStringList FindCatalogs(const QString& disc)
{
    QStringList catalogs;
    for (orv::CFolderReader folder(disc); folder.Next();) {
        const QString path = orv::PathCombine(disc, folder.Name()), below = orv::PathCombine(path, s_oldestCatalog);
        if (folder.Kind() != orv::FileKind::Folder) {
            if (folder.Name().compare(s_oldestCatalog, Qt::CaseInsensitive) == 0 && IsImageDatabase(path))
                catalogs << path;
        } else if (HoldsCatalog(path)) {
            catalogs << path;
        } else if (IsImageDatabase(below)) {
            catalogs << below;
        }
    }
    std::ranges::sort(catalogs, std::greater()); // their names have the date
    return catalogs;
}

// The system's own disk lies on no shelf, and neither does a network.
bool CanLieOnShelf(const orv::Volume& volume)
{
    if (volume.type == orv::VolumeType::Optical || volume.type == orv::VolumeType::Removable)
        return true;
    return volume.type == orv::VolumeType::Local
        && std::ranges::any_of(std::initializer_list<QLatin1StringView>{"/media/"_L1, "/run/media/"_L1, "/mnt/"_L1},
            [&](QLatin1StringView place) { return volume.mountPoint.startsWith(place); });
}

// From the disc itself; its entries else come from the catalog.
bool ListDisc(CDataManager& data, const DirEntryRefCountPtr& folder, CDirRefTable& files, const std::stop_token& quit)
{
    if (HoldsCatalog(folder->GetPath()))
        return true;
    std::vector<CDirEntryFactory::FoundFile> found;
    orv::CFolderReader reader(folder->GetPath());
    while (reader.Next())
        if (const QString name = reader.Name(); !IsUsuallyHidden(name)
            && name.compare(s_oldestCatalog, Qt::CaseInsensitive) != 0 && reader.Kind() != orv::FileKind::BrokenLink
            && !(reader.IsLink() && reader.Kind() == orv::FileKind::Folder))
            found.push_back({name, reader.Kind(), false});
    CDirRefTable children;
    data.GetEntryFactory().AddFound(folder, found, children);
    bool isWhole = bool(reader.Outcome());
    for (const DirEntryRefCountPtr& child : children) {
        if (quit.stop_requested())
            return false;
        if (child->IsFolder())
            isWhole &= ListDisc(data, child, files, quit);
        else
            files.Add(child);
    }
    return isWhole;
}

bool ReadFiles(CDataManager& data, const CDirRefTable& files, const DiscProgress& progress, const std::stop_token& quit)
{
    bool isRead = true;
    for (int first = 0; first < files.GetCount() && !quit.stop_requested(); first += FilesAtOnce) {
        progress(first, files.GetCount());
        CDirRefTable part;
        for (int i = first; i < std::min(first + FilesAtOnce, files.GetCount()); ++i)
            part.Add(files[i]);
        isRead &= CBrowseAndScanManager::ScanEntries(data, part, {.readsPhotoDiscs = true}, quit);
    }
    return isRead;
}

void MarkMissing(CDataManager& data, const DirEntryRefCountPtr& disc, const CDirRefTable& files)
{
    CDirRefTable known;
    if (!CBrowseAndScanManager::BrowseEntry(disc, known, true))
        return;
    known.RemoveEntries(files);
    CDBIDVector missing;
    for (const DirEntryRefCountPtr& entry : known)
        if (const int64_t id = entry->IsFolder() ? 0 : entry->GetAssetID(LoadMode::Loaded); id != 0)
            missing.Add(id);
    CDBAssetRec mark;
    mark.ISORPHAN = TriState::Yes;
    mark.ChangedFields = AssetField::ISORPHAN;
    if (!missing.IsEmpty() && !data.GetDatabase()->ChangeAssets(missing, mark))
        qWarning("files that have gone from a photo disc aren't marked");
}

CatalogResult MergeCatalog(CDataManager& data, int64_t discID, const QString& catalog, const DiscProgress& progress,
    const std::stop_token& quit)
{
    const auto report = [&](const QString&, int percent) {
        progress(percent, 100);
        return !quit.stop_requested();
    };
    return data.GetDatabase()->Ask(Request::ImportCatalog,
        CatalogImport{.source = catalog, .flags = MergeFlag::KeepMatches, .photoDiscID = discID},
        Request::Report(report));
}

// What a disc's own catalog says waits under a disc of this number until it is compared.
QString GuestMark()
{
    return u"import %1 "_s.arg(getpid());
}

void RemoveGuest(CDataManager& data, const QString& name)
{
    CFileOpRequest remove(FileOpKind::Delete);
    remove.AddEntry(data.GetEntryForPath(CDiscFiles::GetPath(name)));
    remove.deleteForEver = true;
    if (remove.Run() != FileOpResult::Done)
        qWarning("a disc of an import stays in the catalog");
}

// False when the catalog didn't say all.
bool AddKnownFiles(const DirEntryRefCountPtr& folder, CDirRefTable& files)
{
    CDirRefTable children;
    bool isWhole = folder->EnumerateChildren(children);
    for (const DirEntryRefCountPtr& child : children)
        if (child->IsFolder())
            isWhole &= AddKnownFiles(child, files);
        else
            files.Add(child);
    return isWhole;
}

bool ListKnownFiles(CDataManager& data, const QString& discName, CDirRefTable& files)
{
    const DirEntryRefCountPtr disc = data.GetEntryForPath(CDiscFiles::GetPath(discName));
    data.ForgetRecords(disc);
    return AddKnownFiles(disc, files);
}

// Times on a disc have no fractions.
bool IsSameFile(const CDBAssetRec& one, const CDBAssetRec& other)
{
    constexpr int64_t TwoSeconds = 20'000'000;
    return one.SIZE == other.SIZE
        && std::abs(static_cast<int64_t>(one.FTMODIFIED) - static_cast<int64_t>(other.FTMODIFIED)) < TwoSeconds;
}

// What was said here stays; where nothing was, the disc's catalog is heard. False when ours doesn't take all of it.
bool CompleteFrom(CDataManager& data, const QString& guest, const QString& disc)
{
    constexpr AssetField::Mask facts = AssetField::SIZE | AssetField::FTMODIFIED;
    CDatabaseAccess& database = *data.GetDatabase();
    CDirRefTable files;
    bool isWhole = ListKnownFiles(data, guest, files);
    for (const DirEntryRefCountPtr& file : files) {
        const DirEntryRefCountPtr own
            = data.GetEntryForPath(CDiscFiles::GetPath(disc) + file->GetPath().mid(CDiscFiles::GetPath(guest).size()));
        const int64_t ownID = own->GetAssetID(LoadMode::Catalog), guestID = file->GetAssetID(LoadMode::Loaded);
        CDBAssetRec here, there;
        if (ownID == 0) {
            isWhole = MoveRecord(guestID, *own) && isWhole;
            continue;
        }
        const auto read = [&](int64_t id, CDBAssetRec& record) {
            return database.Insist(Request::GetAssetInfo, id, facts, CDBIDVector(), record) == CatalogResult::Done;
        };
        const bool isRead = read(ownID, here) && read(guestID, there);
        if (isRead && !IsSameFile(here, there))
            continue;
        there = {.FTMODIFIED = here.FTMODIFIED, .ChangedFields = AssetField::FTMODIFIED};
        isWhole = isRead && database.ChangeAssets({guestID}, there)
            && database.Insist(Request::CompleteAsset, ownID, guestID) == CatalogResult::Done && isWhole;
    }
    return isWhole;
}

QString Explain(CatalogResult result)
{
    using enum CatalogResult;
    switch (result) {
    case CatalogTooOld:
    case CatalogTooNew:
        return Str(6089, "This catalog was made by another version and can't");
    case CatalogNotFound:
    case TableMissing:
    case TableDamaged:
        return Str(6168, "This folder doesn't contain a complete catalog.");
    default:
        return Str(227706, "Not all that the disc's catalog says could be taken");
    }
}

CatalogResult ImportCatalog(CDataManager& data, const QString& name, const QString& catalog,
    const DiscProgress& progress, const std::stop_token& quit)
{
    const auto disc = CDiscFiles::Get().Find(name);
    if (!disc)
        return CatalogResult::NotFound;
    // In a folder of its own: the one on the disc can't be written, and an older one is converted first.
    const orv::CTemporaryFolder copy;
    const QString source = orv::PathCombine(copy.GetPath(), u"Catalog"_s);
    const auto goesOn = [&](double part) {
        progress(static_cast<int>(part * 100), 100);
        return !quit.stop_requested();
    };
    const auto toDone
        = [](CatalogResult conversion) { return Succeeded(conversion) ? CatalogResult::Done : conversion; };
    CatalogResult result = copy.GetPath().isEmpty() ? CatalogResult::SystemError : CatalogResult::Done;
    ConversionReport converted;
    if (!copy.GetPath().isEmpty() && !orv::IsFolder(catalog)) {
        result = toDone(ConvertDiscDatabase(catalog, disc->VOL_NAME, source, goesOn, converted));
    } else if (const OldFormat* const format = copy.GetPath().isEmpty() ? nullptr : FindOldFormat(catalog)) {
        result = toDone(ConvertCatalog(*format, catalog, source, goesOn, converted));
    } else if (!copy.GetPath().isEmpty()) {
        const bool isCopied = orv::CreateFolders(source) && orv::CopyFilesOf(catalog, source);
        result = isCopied ? CatalogResult::Done : CatalogResult::SystemError;
    }
    // A disc that was scanned before has records: the others come in beside them first.
    CDirRefTable known;
    if (result == CatalogResult::Done && !ListKnownFiles(data, name, known))
        result = CatalogResult::QueryFailed;
    if (result == CatalogResult::Done && known.IsEmpty()) {
        result = MergeCatalog(data, disc->FOLD_RT_ID, source, progress, quit);
    } else if (result == CatalogResult::Done) {
        const QString guest = MakeDiscName(name);
        if (!StorePhotoDisc(data, guest, {.label = guest, .discId = GuestMark() + guest}))
            result = CatalogResult::SystemError;
        else
            result = MergeCatalog(data, CDiscFiles::Get().Find(guest)->FOLD_RT_ID, source, progress, quit);
        if (result == CatalogResult::Done && !CompleteFrom(data, guest, name))
            result = CatalogResult::SystemError;
        RemoveGuest(data, guest);
    }
    return result;
}

} // namespace

void RemoveInterruptedImports(CDataManager& data)
{
    CDBFolderRootList roots;
    const CDatabaseAccess* const database = data.GetDatabase();
    if (!database || !database->Do(Request::GetFolderRootList, roots))
        return;
    for (const CDBFolderRootRec& root : roots)
        if (root.ROOT_TYPE == PhotoDiscRootType && root.DISC_ID.startsWith(u"import ") // no disc has such a number
            && !root.DISC_ID.startsWith(GuestMark()))
            RemoveGuest(data, root.NAME);
}

std::vector<FoundDisc> FindDiscsInDrives()
{
    std::vector<FoundDisc> discs;
    for (const orv::Volume& volume : orv::GetVolumes()) {
        if (!CanLieOnShelf(volume))
            continue;
        const auto known = CDiscFiles::Get().Find(volume);
        discs.push_back(
            {volume, CDiscFiles::GetLabel(volume), known ? known->NAME : QString(), FindCatalogs(volume.mountPoint)});
    }
    std::ranges::stable_partition(
        discs, [](const FoundDisc& disc) { return disc.volume.type == orv::VolumeType::Optical; });
    return discs;
}

QString MakeDiscName(const QString& label)
{
    QString name = orv::ToDisplayName(label).replace(u'/', u' ').simplified();
    while (name.startsWith(u'.'))
        name.remove(0, 1);
    if (name.isEmpty())
        name = Str(227707, "Photo disc");
    return orv::MakeUniqueName(name, u' ', [](const QString& one) { return !CDiscFiles::Get().Find(one); });
}

bool StorePhotoDisc(CDataManager& data, const QString& name, const orv::Volume& volume)
{
    CDatabaseAccess* const database = data.GetDatabase();
    if (!database)
        return false;
    CDBFolderRootRec root = CDiscFiles::Get().Find(name).value_or(CDBFolderRootRec());
    root.NAME = root.SYS_PATH = name;
    root.ROOT_TYPE = PhotoDiscRootType;
    root.DISC_ID = volume.discId;
    root.VOL_NAME = CDiscFiles::GetLabel(volume);
    root.FS_TYPE = volume.fileSystem;
    int64_t topFolder = 0;
    const CatalogResult stored = root.FOLD_RT_ID != 0 ? database->Insist(Request::EditFolderRoot, root)
                                                      : database->Insist(Request::AddFolderRoot, root, topFolder);
    CDiscFiles::Get().Update(*database);
    return stored == CatalogResult::Done;
}

DiscReport ScanPhotoDisc(
    CDataManager& data, const QString& name, const DiscProgress& progress, const std::stop_token& quit)
{
    DiscReport report;
    const DirEntryRefCountPtr disc = data.GetEntryForPath(CDiscFiles::GetPath(name));
    data.ForgetRecords(disc);
    CDirRefTable files;
    const bool isWhole = ListDisc(data, disc, files, quit);
    report.files = files.GetCount();
    const bool isRead = ReadFiles(data, files, progress, quit) && isWhole;
    report.wasCancelled = quit.stop_requested();
    if (report.wasCancelled)
        return report;
    if (isWhole)
        MarkMissing(data, disc, files);
    if (!isRead)
        report.failure = Str(227708, "Some files of “%1” couldn't be read.").arg(orv::ToDisplayName(name));
    return report;
}

DiscReport ImportPhotoDisc(CDataManager& data, const QString& name, const QStringList& catalogs,
    const DiscProgress& progress, const std::stop_token& quit)
{
    CatalogResult result = CatalogResult::Done;
    for (const QString& catalog : catalogs)
        if (result == CatalogResult::Done && !quit.stop_requested())
            result = ImportCatalog(data, name, catalog, progress, quit);
    // A picture that nobody had looked at before it was burned is on the disc, and in none of its catalogs.
    CDirRefTable files, known;
    bool isRead = true;
    if (result == CatalogResult::Done) {
        const bool isWhole = ListDisc(data, data.GetEntryForPath(CDiscFiles::GetPath(name)), files, quit);
        static_cast<void>(ListKnownFiles(data, name, known)); // what it doesn't say is read again
        files.RemoveEntries(known);
        isRead = ReadFiles(data, files, progress, quit) && isWhole;
    }
    known.RemoveAll();
    static_cast<void>(ListKnownFiles(data, name, known));
    DiscReport report{.files = known.GetCount(), .wasCancelled = quit.stop_requested()};
    if (!isRead && !report.wasCancelled)
        report.failure = Str(227708, "Some files of “%1” couldn't be read.").arg(orv::ToDisplayName(name));
    if (result != CatalogResult::Done && !report.wasCancelled)
        report.failure = Explain(result);
    return report;
}
