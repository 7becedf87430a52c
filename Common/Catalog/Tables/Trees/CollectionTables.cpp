#include "Common/Catalog/Tables/Trees/CollectionTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"

using enum CatalogResult;
using Root = CDBCollectionRootRec;
using Rec = CDBCollectionRec;
using Rule = CDBCollectionQueryRec;

CDBCollectionRootTable::CDBCollectionRootTable(CDBConnectionCore& core)
    : CDBTreeRootTable(core, {.name = "CollectionRoot", .idField = "CLR_ROOTID", .fields = {{"NAME", 'C', 255}}},
        {Column<Root, &Root::NAME>("NAME")})
{
}

CDBCollectionTable::CDBCollectionTable(CDBConnectionCore& core)
    : CDBTreeTable(core,
        {.name = "Collection",
            .idField = "COL_ID",
            .fields = {{"NAME", 'C', 255}, {"CLR_ROOTID", 'B'}, {"PRNT_ID", 'B'}, {"ATTRIBS", 'I'}, {"IS_EXCLUDE", 'I'},
                {"ICON_ID", 'I'}},
            .tags = {{"COL_ID_TAG", "CLR_ROOTID"}, {"PRID_TAG", "PRNT_ID", NotDeleted},
                {"COL_PR_TAG", TwoIDs("CLR_ROOTID", "PRNT_ID"), NotDeleted}}},
        {Column<Rec, &Rec::NAME>("NAME"), Column<Rec, &Rec::CLR_ROOTID>("CLR_ROOTID", ColumnUse::OnlyAdded),
            Column<Rec, &Rec::PRNT_ID>("PRNT_ID", ColumnUse::OnlyAdded), Column<Rec, &Rec::ATTRIBS>("ATTRIBS"),
            Column<Rec, &Rec::ICON_ID>("ICON_ID")})
{
}

CatalogResult CDBCollectionTable::GetTopCollection(int64_t rootID, CDBCollectionRec& collection)
{
    CATALOG_TRY(SeekIn("COL_PR_TAG", PairKey(rootID, 0)));
    ReadRecord(collection);
    return Success;
}

CatalogResult CDBCollectionTable::MoveTree(int64_t id, int64_t newRootID, int64_t newParentID)
{
    CATALOG_TRY(SeekID(id));
    const bool otherTree = Get<int64_t>("CLR_ROOTID") != newRootID;
    return MoveNodes(id, newParentID, otherTree, [&] { Set("CLR_ROOTID", newRootID); });
}

CatalogResult CDBCollectionTable::FindOrCreateByPath(
    const QString& path, bool create, int32_t icon, bool& created, int64_t& id)
{
    created = false;
    const QStringList names = path.split(u'\\', Qt::SkipEmptyParts);
    if (names.isEmpty())
        return BadArgument;
    CDBCollectionRootRec root{.NAME = names.front()};
    CATALOG_TRY(Tables().Get<CDBCollectionRootTable>().FindOrCreate(root, create));
    CDBCollectionRec model{.CLR_ROOTID = root.CLR_ROOTID, .ICON_ID = icon};
    CATALOG_TRY(ObtainTop("COL_PR_TAG", root.CLR_ROOTID, root.NAME, create ? &model : nullptr, created, id));
    model.ICON_ID = -1;
    return FollowPath(names.mid(1), create ? &model : nullptr, created, id);
}

CatalogResult CDBCollectionTable::DeleteReferences(int64_t id)
{
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBCollectionAssetTable>().DeleteOwnerLinks(id)));
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBCollectionQueryTable>().DeleteRecordsOfCollection(id)));
    return Success;
}

CDBAssetLinkTable& CDBCollectionTable::Links() const
{
    return Tables().Get<CDBCollectionAssetTable>();
}

void CDBCollectionTable::Changed()
{
    Tables().NotifyChange(CatalogChange::Collections);
}

CDBCollectionQueryTable::CDBCollectionQueryTable(CDBConnectionCore& core)
    : CDBRecordTable(core,
        {.name = "CollectionQuery",
            .idField = "ID",
            .fields = {{"COL_ID", 'B'}, {"CQY_OP", 'I'}, {"CQY_FIELD", 'C', 255}, {"CQY_VALUE", 'C', 255},
                {"CQY_TS1", '7'}, {"CQY_TS2", '7'}},
            .tags = {{"CL_ID_TAG", "COL_ID", NotDeleted}}},
        {Column<Rule, &Rule::COL_ID>("COL_ID"), Column<Rule, &Rule::Operator>("CQY_OP"),
            Column<Rule, &Rule::FieldName>("CQY_FIELD"), Column<Rule, &Rule::ValueText>("CQY_VALUE"),
            Column<Rule, &Rule::FirstDate>("CQY_TS1"), Column<Rule, &Rule::SecondDate>("CQY_TS2")})
{
}

CatalogResult CDBCollectionQueryTable::AddRecord(CDBCollectionQueryRec& rule)
{
    CATALOG_TRY(Tables().Get<CDBCollectionTable>().CheckIDExists(rule.COL_ID));
    if (rule.ValueText.toUtf8().size() > Field("CQY_VALUE").len()
        || std::ssize(rule.FieldName) > Field("CQY_FIELD").len())
        return FieldTooLong; // cut short it would be another rule
    CATALOG_TRY(CDBRecordTable::AddRecord(rule));
    Tables().NotifyChange(CatalogChange::CollectionRules);
    return Success;
}

CatalogResult CDBCollectionQueryTable::GetRecordsOfCollection(int64_t collectionID, Records& rules)
{
    return VisitRows("CL_ID_TAG", collectionID, [&] { AddCurrentTo(rules); });
}

CatalogResult CDBCollectionQueryTable::DeleteRecordsOfCollection(int64_t collectionID)
{
    CATALOG_TRY(DeleteRows("CL_ID_TAG", collectionID));
    Tables().NotifyChange(CatalogChange::CollectionRules);
    return Success;
}
