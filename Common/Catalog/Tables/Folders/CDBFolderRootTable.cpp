#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Platform/Volumes.h"

using enum CatalogResult;
using Rec = CDBFolderRootRec;

CDBFolderRootRec MakeFolderRoot(const orv::Volume& volume)
{
    CDBFolderRootRec root;
    root.NAME = orv::ToRootName(volume);
    root.SYS_PATH = volume.mountPoint;
    root.DISC_ID = volume.discId;
    root.ROOT_TYPE = orv::ToRootTypeText(volume.type);
    root.VOL_NAME = volume.label;
    root.FS_TYPE = volume.fileSystem;
    return root;
}

CDBFolderRootTable::CDBFolderRootTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "FolderRoot",
            .idField = "FOLD_RT_ID",
            .fields = {{"NAME", 'C', 1040}, {"DISC_ID", 'C', 255}, {"ROOT_TYPE", 'C', 255}, {"SYS_PATH", 'C', 1040},
                {"DB_RT_PATH", 'C', 600}, {"VOL_NAME", 'C', 64}, {"FS_TYPE", 'C', 32}, {"PNP_ID", 'C', 255}}},
        {Column<Rec, &Rec::NAME>("NAME"), Column<Rec, &Rec::DISC_ID>("DISC_ID"),
            Column<Rec, &Rec::ROOT_TYPE>("ROOT_TYPE"), Column<Rec, &Rec::SYS_PATH>("SYS_PATH"),
            {"DB_RT_PATH", [](xbase::Field4&, Rec&) {},
                [](xbase::Field4& field, const Rec& root) { WriteText(field, root.GetDBRootPath()); }, true},
            Column<Rec, &Rec::VOL_NAME>("VOL_NAME"), Column<Rec, &Rec::FS_TYPE>("FS_TYPE"),
            Column<Rec, &Rec::PNP_ID>("PNP_ID")})
{
}

CatalogResult CDBFolderRootTable::FindRoot(
    const std::function<bool(const CDBFolderRootRec&)>& test, CDBFolderRootRec& root)
{
    CDBFolderRootRec candidate;
    bool found = false;
    CATALOG_TRY(VisitAll("ID_ND_TAG", [&] {
        if (found)
            return;
        ReadRecord(candidate);
        found = test(candidate);
    }));
    if (!found)
        return NotFound;
    root = candidate;
    return Success;
}

CatalogResult CDBFolderRootTable::AddFolderRoot(CDBFolderRootRec& root, int64_t& topFolderID)
{
    {
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockAppend());
        const QString path = root.GetDBRootPath();
        CDBFolderRootRec present;
        const CatalogResult found = FindRoot(
            [&](const CDBFolderRootRec& other) {
                return other.GetDBRootPath() == path && (!path.endsWith(u'\\') || other.NAME == root.NAME);
            },
            present);
        if (found == NotFound)
            CATALOG_TRY(AppendRecord(root));
        else if (Succeeded(found))
            root = present;
        else
            return found;
    }
    return Tables().Get<CDBFolderTable>().GetRootFolderID(root.FOLD_RT_ID, topFolderID);
}

CatalogResult CDBFolderRootTable::GetRootIDsOfType(const QString& rootType, CDBIDSet& rootIDs)
{
    return VisitAll("ID_ND_TAG", [&] {
        if (Get<QString>("ROOT_TYPE") == rootType)
            rootIDs.insert(CurrentID());
    });
}

bool CDBFolderRootTable::IgnoresCase(int64_t rootID)
{
    if (!Succeeded(SeekID(rootID)))
        return false;
    static const QStringList s_fileSystems{"vfat", "exfat", "cifs", "smb3", "fat", "fat32"};
    return s_fileSystems.contains(Get<QString>("FS_TYPE"), Qt::CaseInsensitive);
}
