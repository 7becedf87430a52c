#include "Common/Catalog/Browse/OpenCatalog.h"

#include "Common/Catalog/Browse/CatalogDescriptor.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tables/CatalogRepair.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"

using orv::Str;
using enum CatalogResult;

namespace {

QString DescribeRefusal(DescriptorState state, const QString& path)
{
    const bool isOtherVersion = state == DescriptorState::Older || state == DescriptorState::Newer;
    const QString text = state == DescriptorState::OtherProgram ? Str(18322) : isOtherVersion ? Str(18323) : Str(18324);
    return text.arg(GetDescriptorPath(path));
}

QString DescribeLoss(const TableDamage& damage)
{
    if (damage.file == u"Config.dbf")
        return Str(215020).arg(damage.file);
    if (damage.file == u"Folder.dbf")
        return Str(215021).arg(damage.file);
    if (damage.file.endsWith(u".fpt"))
        return Str(215022).arg(damage.file);
    if (damage.lostRows < 0)
        return Str(215023).arg(damage.file);
    const QString count = orv::FormatNumberForLocale(damage.lostRows);
    return (damage.file == u"Asset.dbf" ? Str(215024) : Str(215025)).arg(damage.file, count);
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
    DescriptorState descriptor = CheckCatalogDescriptor(path);
    const bool isUnknown = descriptor == DescriptorState::Unreadable || descriptor == DescriptorState::FolderInUse;
    if (isUnknown && CDBTableManager::HasCurrentVersionFile(path) && RenewCatalogDescriptor(path)) {
        news << Str(215020).arg(orv::ToDisplayName(GetDescriptorPath(path).section(u'/', -1)));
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
            news << Str(215026).arg(orv::ToDisplayName(report.copyFolder));
    }
    if (opening.result == Done)
        opening.message = news.isEmpty() ? QString() : Str(215027) + u'\n' + news.join(u'\n');
    else if (!report.hopelessFile.isEmpty())
        opening.message = Str(215028).arg(report.hopelessFile, orv::ToDisplayName(path));
    else
        opening.message = DescribeRefusal(descriptor, path);
    return opening;
}
