#include "Common/Catalog/Tables/Trees/KeywordTables.h"

#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Upkeep/AcceleratorTables.h"

using enum CatalogResult;
using Rec = CDBKeywordRec;

CDBKeywordTable::CDBKeywordTable(CDBConnectionCore& core)
    : CDBTreeTable(core,
        {.name = "Keyword",
            .idField = "KW_ID",
            .fields = {{"NAME", 'C', 255}, {"PRNT_ID", 'B'}, {"ATTRIBS", 'I'}, {"IS_EXCLUDE", 'I'}},
            .tags = {{"PRID_TAG", "PRNT_ID", NotDeleted}}},
        {Column<Rec, &Rec::NAME>("NAME"), Column<Rec, &Rec::PRNT_ID>("PRNT_ID", ColumnUse::OnlyAdded),
            Column<Rec, &Rec::ATTRIBS>("ATTRIBS")})
{
}

CatalogResult CDBKeywordTable::MoveTree(int64_t id, int64_t newParentID)
{
    CATALOG_TRY(SeekID(id));
    if (Get<int64_t>("PRNT_ID") == newParentID)
        return Success;
    return MoveNodes(id, newParentID, false, [] {});
}

CatalogResult CDBKeywordTable::FindOrCreateByPath(const QString& path, bool create, bool& created, int64_t& id)
{
    created = false;
    const CDBKeywordRec model;
    int64_t reached = 0;
    CATALOG_TRY(FollowPath(path.split(u'\\', Qt::SkipEmptyParts), create ? &model : nullptr, created, reached));
    if (reached != 0)
        id = reached;
    return Success;
}

CatalogResult CDBKeywordTable::DeleteReferences(int64_t id)
{
    CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBJoinKeywordAssetTable>().DeleteOwnerLinks(id)));
    for (const auto& [type, accelerators] : Tables().AccelTables()) {
        CATALOG_TRY(IgnoreNotFound(accelerators->RemoveKeyword(id)));
    }
    return Success;
}

CDBAssetLinkTable& CDBKeywordTable::Links() const
{
    return Tables().Get<CDBJoinKeywordAssetTable>();
}

void CDBKeywordTable::Changed()
{
    Tables().NotifyChange(CatalogChange::Keywords);
}
