#include "Common/Catalog/Browse/OpenCatalog.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Browse/CStagedCatalog.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using orv::Str;
using enum CatalogResult;

namespace {

QString DescribeRefusal(DescriptorState state, const QString& path)
{
    const bool isOtherVersion = state == DescriptorState::Older || state == DescriptorState::Newer;
    const QString text = state == DescriptorState::OtherProgram
        ? Str(18322, "The catalog “%1” belongs to another program")
        : isOtherVersion ? Str(18323, "The catalog “%1” was made by another version")
                         : Str(18324, "The catalog can't be opened, so nothing is");
    return text.arg(GetDescriptorPath(path));
}

QString DescribeLoss(const TableDamage& damage)
{
    if (damage.file == u"Config.dbf")
        return Str(215020, "“%1” has been made anew.").arg(damage.file);
    if (damage.file == u"Folder.dbf" || damage.file == u"FolderRoot.dbf")
        return Str(215021, "“%1” has lost folders.").arg(damage.file);
    if (damage.file.endsWith(u".fpt"))
        return Str(215022, "“%1” has lost its end, and with it some").arg(damage.file);
    if (damage.lostRows < 0)
        return Str(215023, "“%1” couldn't be read and has been made anew.").arg(damage.file);
    const QString count = orv::FormatNumberForLocale(damage.lostRows);
    return (damage.file == u"Asset.dbf" ? Str(215024, "“%1” has lost its end: ratings, keywords")
                                        : Str(215025, "“%1” has lost its last entries (%2)."))
        .arg(damage.file, count);
}

// On a disk that isn't connected, or in a home that has another path now. An empty catalog there would only hide it.
bool IsAway(const QString& path)
{
    const QString home = orv::GetKnownFolder(orv::KnownFolder::Home);
    const QString data = orv::GetKnownFolder(orv::KnownFolder::LocalData);
    const QString disk = orv::FindEmptyMountPoint(path);
    if (!disk.isEmpty() && !orv::IsBelowFolder(home, disk) && !orv::IsBelowFolder(data, disk))
        return !orv::IsFolder(path);
    if (orv::IsBelowFolder(path, data))
        return false;
    // One that was mounted by hand has left its folder, which is empty; encrypted ones lie at home. So a program that
    // can offer a new catalog begins none elsewhere unasked: whoever wants one there makes its folder first.
    if (BrowseHost().GetDefaultCatalogFolder)
        return !orv::FileExists(path);
    return !orv::IsBelowFolder(path, home) && !orv::FileExists(orv::GetParentPath(path));
}

CatalogResult OpenOrCreate(const CDatabaseAccess& database, bool& isNew)
{
    const CatalogResult result = database.Insist(CDatabaseRequestManager::ProbeConnection);
    if (result != CatalogNotFound)
        return result;
    const CatalogResult created = database.Ask(CDatabaseRequestManager::CreateCatalog);
    isNew = created == Done;
    return created == CatalogAlreadyThere ? database.Insist(CDatabaseRequestManager::ProbeConnection) : created;
}

} // namespace

CatalogOpening OpenCatalog(const CDatabaseAccess& database)
{
    const QString path = database.GetPath();
    CatalogOpening opening;
    QStringList news;
    FinishStagedCatalog(path);
    if (IsAway(path))
        return {CatalogNotFound, false, Str(215045, "The catalog “%1” isn't there.").arg(orv::ToDisplayName(path))};
    DescriptorState descriptor = CheckCatalogDescriptor(path);
    const bool isUnknown = descriptor == DescriptorState::Unreadable || descriptor == DescriptorState::FolderInUse;
    if (isUnknown && CDBTableManager::HasCurrentVersionFile(path) && RenewCatalogDescriptor(path)) {
        news << Str(215020, "“%1” has been made anew.")
                    .arg(orv::ToDisplayName(GetDescriptorPath(path).section(u'/', -1)));
        descriptor = DescriptorState::Ours;
    }
    if (descriptor != DescriptorState::Ours)
        return {CatalogNotFound, false, DescribeRefusal(descriptor, path)};

    CatalogRepairReport report;
    const bool isCut = !FindCutTables(path).empty();
    if (!isCut)
        opening.result = OpenOrCreate(database, opening.isNew);
    if (isCut || (opening.result != Done && CDBTableManager::IsDamaged(path))) {
        CConnectionManager::Get().CloseCatalog(path);
        const CatalogResult repaired = RepairCatalog(path, report);
        opening.result = Succeeded(repaired) ? OpenOrCreate(database, opening.isNew) : repaired;
        for (const TableDamage& damage : report.damage)
            news << DescribeLoss(damage);
        if (!report.copyFolder.isEmpty())
            news << Str(215026, "A copy of the catalog as it was found is").arg(orv::ToDisplayName(report.copyFolder));
    }
    if (opening.result == Done)
        opening.message
            = news.isEmpty() ? QString() : Str(215027, "The catalog was damaged.") + u'\n' + news.join(u'\n');
    else if (!report.hopelessFile.isEmpty())
        opening.message
            = Str(215028, "The catalog can't be opened, because").arg(report.hopelessFile, orv::ToDisplayName(path));
    else if (IsBusy(opening.result))
        opening.message = Str(215046, "Another program is using the catalog, so nothing is");
    else
        opening.message = DescribeRefusal(descriptor, path);
    return opening;
}
