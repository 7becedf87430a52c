#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Backup/Engine/BackupSet.h"
#include "Products/Mirell/Maintenance/Engine/ExchangeRun.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::Str;
using Request = CDatabaseRequestManager;

namespace {

QString WithoutExtension(QString name)
{
    constexpr auto extension = ".dbin"_L1;
    return (name.endsWith(extension, Qt::CaseInsensitive) ? name.chopped(extension.size()) : name).trimmed();
}

QString DescribeFailure(const orv::Error& error)
{
    return error.code == ENOSPC || error.code == EDQUOT
        ? Str(6123, "There isn't enough free space for the export.")
        : Str(11527, "The export file can't be created. Check that you");
}

ExchangeReport ExportText(CDatabaseAccess& database, const ExportChoice& choice, const Request::Report& report)
{
    const CatalogResult result = database.Insist(Request::ExportCatalog, choice.what, report);
    return {.isDone = result == CatalogResult::Done,
        .wasCancelled = result == CatalogResult::Cancelled,
        .failure = result == CatalogResult::SystemError ? Str(11527, "The export file can't be created. Check that you")
            : result == CatalogResult::Done             ? QString()
                                                        : Str(6164, "At least one step failed. Check that there is")};
}

} // namespace

QString ExportChoice::GetPath() const
{
    const QString plain = name.trimmed();
    if (IsText())
        return orv::PathCombine(folder, plain.endsWith(u".txt"_s) ? plain : plain + u".txt"_s);
    return GetDescriptorPath(orv::PathCombine(folder, WithoutExtension(plain)));
}

UserFolderPaths GetUserFolderPaths()
{
    const auto folders = BackupSet::UserFolders::Present();
    UserFolderPaths paths{{u"MyDocuments"_s, folders.documents}, {u"Desktop"_s, folders.desktop},
        {u"Pictures"_s, folders.pictures}, {u"Videos"_s, folders.videos}, {u"Music"_s, folders.music},
        {u"Home"_s, folders.home}};
    std::erase_if(paths, [](const auto& folder) { return folder.second.isEmpty(); });
    return paths;
}

QString CheckExportTarget(const ExportChoice& choice, const QString& openCatalog)
{
    const QString name = WithoutExtension(choice.name.trimmed());
    if (name.isEmpty() || name.contains(u'/') || name.startsWith(u'.'))
        return Str(6173, "The name isn't valid. Enter another name.");
    const QString path = choice.GetPath(), catalog = path.left(path.lastIndexOf(u'.'));
    if (orv::IsBelowFolder(choice.folder, openCatalog) || orv::IsSameFile(choice.folder, openCatalog)
        || (!choice.IsText() && (catalog == openCatalog || orv::IsSameFile(catalog, openCatalog))))
        return Str(6087, "This folder belongs to the open catalog. Choose");
    const auto volume = orv::FindVolume(choice.folder);
    if (volume && volume->type == orv::VolumeType::Optical)
        return Str(6170, "A CD or DVD can't be used for the export. Choose");
    if (orv::IsFolder(choice.folder) && !orv::IsFolderWritable(choice.folder))
        return Str(11424, "Files can't be saved in this folder. Choose");
    // Only a catalog is replaced by one, never a folder of pictures.
    const bool isCatalog = CDBTableManager::LookAtVersion(catalog) != CDBConfigTable::Version::Unreadable;
    if (!choice.IsText() && orv::FileExists(catalog) && !isCatalog) {
        orv::CFolderReader reader(catalog);
        if (!orv::IsFolder(catalog) || reader.Next())
            return Str(6227, "This folder or name can't be used. Choose");
    }
    return {};
}

ExchangeReport RunExport(CDatabaseAccess& database, ExportChoice choice, const StepProgress& progress)
{
    const bool hasFiles = !choice.IsText() || (choice.what.parts & ExchangePart::Assets);
    if (hasFiles && !choice.what.isWhole && choice.what.assetIDs.IsEmpty())
        return {.failure = Str(281068, "None of the selected files is in the catalog.")};
    choice.what.userFolders = GetUserFolderPaths();
    const auto report = [&](const QString&, int percent) { return progress(0, percent / 100.0); };
    if (auto made = orv::CreateFolders(choice.folder); !made)
        return {.failure = DescribeFailure(made.error())};
    if (choice.IsText()) {
        choice.what.target = choice.GetPath();
        return ExportText(database, choice, report);
    }

    uint64_t catalog = 0, thumbnails = 0;
    const auto space = orv::GetDiskSpace(choice.folder);
    if (database.Do(Request::GetBackupSize, int32_t{BackupFlag::AllThumbnails}, catalog, thumbnails) && space
        && space->free < catalog + thumbnails)
        return {.failure = Str(6123, "There isn't enough free space for the export.")};
    const QString path = choice.GetPath();
    const QString target = path.left(path.lastIndexOf(u'.'));
    CStagedCatalog staged(target);
    if (const auto begun = staged.Begin(); !begun)
        return {.failure = DescribeFailure(begun.error())};
    choice.what.target = staged.GetPath();
    if (auto exported = ExportText(database, choice, report); !exported.isDone)
        return exported;

    QStringList faults;
    int checked = 0;
    const CatalogResult proved
        = staged.Check(faults, [&](const std::string&) { return progress(1, std::min(1.0, ++checked / 60.0)); });
    if (proved == CatalogResult::Cancelled)
        return {.wasCancelled = true};
    if (!Succeeded(proved))
        return {.failure = Str(6164, "At least one step failed. Check that there is")};
    const auto old = staged.TakePlace({.isOurs = false});
    if (!old)
        return {.failure = DescribeFailure(old.error())};
    if (!old->isEmpty())
        DropReplacedCatalog(*old, target);
    return {.isDone = true};
}
