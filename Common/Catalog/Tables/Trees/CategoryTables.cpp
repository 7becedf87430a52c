#include "Common/Catalog/Tables/Trees/CategoryTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"

using enum CatalogResult;
using Root = CDBCategoryRootRec;
using Rec = CDBCategoryRec;

CDBCategoryRootTable::CDBCategoryRootTable(CDBConnectionCore& core)
    : CDBTreeRootTable(core,
        {.name = "CategoryRoot", .idField = "CAT_ROOTID", .fields = {{"NAME", 'C', 255}, {"ICON_ID", 'I'}}},
        {Column<Root, &Root::NAME>("NAME"), Column<Root, &Root::ICON_ID>("ICON_ID")})
{
}

CDBCategoryTable::CDBCategoryTable(CDBConnectionCore& core)
    : CDBTreeTable(core,
        {.name = "Category",
            .idField = "CAT_ID",
            .fields
            = {{"NAME", 'C', 255}, {"CAT_ROOTID", 'B'}, {"PRNT_ID", 'B'}, {"ATTRIBS", 'I'}, {"IS_EXCLUDE", 'I'}},
            .tags = {{"CR_ID_TAG", "CAT_ROOTID"}, {"PRID_TAG", "PRNT_ID", NotDeleted},
                {"CR_PR_TAG", TwoIDs("CAT_ROOTID", "PRNT_ID"), NotDeleted}}},
        {Column<Rec, &Rec::NAME>("NAME"), Column<Rec, &Rec::CAT_ROOTID>("CAT_ROOTID", ColumnUse::OnlyAdded),
            Column<Rec, &Rec::PRNT_ID>("PRNT_ID", ColumnUse::OnlyAdded), Column<Rec, &Rec::ATTRIBS>("ATTRIBS")})
{
}

CatalogResult CDBCategoryTable::GetTopCategory(int64_t rootID, CDBCategoryRec& category)
{
    CATALOG_TRY(SeekIn("CR_PR_TAG", PairKey(rootID, 0)));
    ReadRecord(category);
    return Success;
}

CatalogResult CDBCategoryTable::MoveTree(int64_t id, int64_t newRootID, int64_t newParentID)
{
    CATALOG_TRY(SeekID(id));
    const bool otherTree = Get<int64_t>("CAT_ROOTID") != newRootID;
    return MoveNodes(id, newParentID, otherTree, [&] { Set("CAT_ROOTID", newRootID); });
}

CatalogResult CDBCategoryTable::FindOrCreateByPath(
    const QString& path, bool create, int32_t icon, bool& created, int64_t& id)
{
    created = false;
    const QStringList names = path.split(u'\\', Qt::SkipEmptyParts);
    if (names.isEmpty())
        return BadArgument;

    CDBCategoryRootRec root{.NAME = names.front(), .ICON_ID = icon};
    CATALOG_TRY(Tables().Get<CDBCategoryRootTable>().FindOrCreate(root, create));
    const CDBCategoryRec model{.CAT_ROOTID = root.CAT_ROOTID};
    CATALOG_TRY(ObtainTop("CR_PR_TAG", root.CAT_ROOTID, root.NAME, create ? &model : nullptr, created, id));
    return FollowPath(names.mid(1), create ? &model : nullptr, created, id);
}

CatalogResult CDBCategoryTable::DeleteReferences(int64_t id)
{
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinCategoryAssetTable>().DeleteOwnerLinks(id)));
    for (const auto& [type, accelerators] : Tables().AccelTables()) {
        CATALOG_TRY(IgnoreNotFound(accelerators->RemoveCategory(id)));
    }
    return Success;
}

CDBAssetLinkTable& CDBCategoryTable::Links() const
{
    return Tables().Get<CDBJoinCategoryAssetTable>();
}

void CDBCategoryTable::Changed()
{
    Tables().NotifyChange(CatalogChange::Categories);
}
