#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"

#include <algorithm>

using enum CatalogResult;
using Rec = CDBAssetLinkRec;

namespace {

constexpr size_t s_linksPerLock = 256; // then others may add theirs

} // namespace

CDBAssetLinkTable::CDBAssetLinkTable(CDBConnectionCore& core, const Names& names, CatalogChange::Bits change)
    : CDBRecordTable(core,
        {.name = names.table,
            .idField = "ID",
            .fields = {{names.ownerField, 'B'}, {"ASSET_ID", 'B'}, {"SORT_ORDER", 'I'}},
            .tags = {{names.ownerTag, names.ownerField, NotDeleted}, {"ASS_ID_TAG", "ASSET_ID", NotDeleted},
                {names.pairTag, TwoIDs(names.ownerField, "ASSET_ID"), NotDeleted},
                {names.deletedPairTag, TwoIDs(names.ownerField, "ASSET_ID"), "DELETED()"}}},
        {Column<Rec, &Rec::OwnerID>(names.ownerField), Column<Rec, &Rec::ASSET_ID>("ASSET_ID"),
            Column<Rec, &Rec::SORT_ORDER>("SORT_ORDER")})
    , m_ownerField(names.ownerField)
    , m_ownerTag(names.ownerTag)
    , m_pairTag(names.pairTag)
    , m_deletedPairTag(names.deletedPairTag)
    , m_change(change)
{
}

void CDBAssetLinkTable::BindFields()
{
    CDBRecordTable::BindFields();
    m_owner = &Field(m_ownerField);
    m_asset = &Field("ASSET_ID");
}

CatalogResult CDBAssetLinkTable::AppendLink(CDBAssetLinkRec& link)
{
    if (HasKey(m_pairTag, PairKey(link.OwnerID, link.ASSET_ID)))
        return AlreadyExists;
    CATALOG_TRY(Tables().Get<CDBAssetTable>().CheckIDExists(link.ASSET_ID));
    return AppendRecord(link);
}

CatalogResult CDBAssetLinkTable::AppendLinks(int64_t ownerID, const std::vector<CDBAssetLinkRec>& wanted)
{
    CATALOG_TRY(Owners().CheckIDExists(ownerID));
    for (size_t first = 0; first < wanted.size(); first += s_linksPerLock) {
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockAppend());
        const size_t end = std::min(wanted.size(), first + s_linksPerLock);
        std::vector<CDBAssetLinkRec> links;
        CatalogResult known = Success;
        for (size_t i = first; i < end && Succeeded(known); ++i) {
            const int64_t assetID = wanted[i].ASSET_ID;
            if (HasKey(m_pairTag, PairKey(ownerID, assetID))
                || std::ranges::find(links, assetID, &CDBAssetLinkRec::ASSET_ID) != links.end())
                continue;
            known = Tables().Get<CDBAssetTable>().CheckIDExists(assetID);
            if (Succeeded(known))
                links.push_back({.ASSET_ID = assetID, .OwnerID = ownerID, .SORT_ORDER = wanted[i].SORT_ORDER});
        }
        CATALOG_TRY(AppendRecords(links));
        CATALOG_TRY(known);
    }
    Tables().NotifyChange(m_change);
    return Success;
}

CatalogResult CDBAssetLinkTable::AddLinks(int64_t ownerID, const CDBIDVector& assetIDs)
{
    std::vector<CDBAssetLinkRec> links;
    for (const int64_t assetID : assetIDs)
        links.push_back({.ASSET_ID = assetID});
    return AppendLinks(ownerID, links);
}

CatalogResult CDBAssetLinkTable::CopyLinks(int64_t fromOwnerID, int64_t toOwnerID)
{
    std::vector<CDBAssetLinkRec> present;
    CATALOG_TRY(VisitRows(m_ownerTag, fromOwnerID, [&] { ReadRecord(present.emplace_back()); }));
    std::erase_if(present, [&](const CDBAssetLinkRec& link) {
        return !Succeeded(Tables().Get<CDBAssetTable>().CheckIDExists(link.ASSET_ID));
    });
    return AppendLinks(toOwnerID, present);
}

CatalogResult CDBAssetLinkTable::AddLink(CDBAssetLinkRec& link)
{
    CATALOG_TRY(Owners().CheckIDExists(link.OwnerID));
    {
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockAppend());
        CATALOG_TRY(AppendLink(link));
    }
    Tables().NotifyChange(m_change);
    return Success;
}

CatalogResult CDBAssetLinkTable::RemoveLinks(int64_t ownerID, const CDBIDVector& assetIDs)
{
    {
        const Unlocker unlocker(*this);
        for (const int64_t assetID : assetIDs) {
            const CatalogResult found = SeekIn(m_pairTag, PairKey(ownerID, assetID));
            if (found == NotFound)
                continue;
            CATALOG_TRY(found);
            CATALOG_TRY(LockRow());
            CATALOG_TRY(Map(Data().deleteRec()));
        }
    }
    Tables().NotifyChange(m_change);
    return Success;
}

CatalogResult CDBAssetLinkTable::DeleteLinksOfAssets(const CDBIDVector& assetIDs)
{
    for (const int64_t assetID : assetIDs) {
        CATALOG_TRY(IgnoreNotFound(DeleteRows("ASS_ID_TAG", assetID)));
    }
    Tables().NotifyChange(m_change);
    return Success;
}

CatalogResult CDBAssetLinkTable::DeleteAssetLinks(int64_t assetID)
{
    CATALOG_TRY(DeleteRows("ASS_ID_TAG", assetID));
    Tables().NotifyChange(m_change);
    return Success;
}

CatalogResult CDBAssetLinkTable::DeleteOwnerLinks(int64_t ownerID)
{
    CATALOG_TRY(DeleteRows(m_ownerTag, ownerID));
    Tables().NotifyChange(m_change);
    return Success;
}

CatalogResult CDBAssetLinkTable::GetSortOrder(int64_t ownerID, int64_t assetID, int32_t& sortOrder)
{
    CATALOG_TRY(SeekIn(m_pairTag, PairKey(ownerID, assetID)));
    sortOrder = Get<int32_t>("SORT_ORDER");
    return Success;
}

CatalogResult CDBAssetLinkTable::SetSortOrder(int64_t ownerID, int64_t assetID, int32_t sortOrder)
{
    CATALOG_TRY(SeekIn(m_pairTag, PairKey(ownerID, assetID)));
    {
        const Unlocker unlocker(*this);
        CATALOG_TRY(LockRow());
        Set("SORT_ORDER", sortOrder);
        CATALOG_TRY(WriteRow());
    }
    Tables().NotifyChange(m_change);
    return Success;
}

CatalogResult CDBAssetLinkTable::GetOwnerLinks(int64_t ownerID, Records& links)
{
    return VisitRows(m_ownerTag, ownerID, [&] { AddCurrentTo(links); });
}

CatalogResult CDBAssetLinkTable::GetAssetLinks(int64_t assetID, Records& links)
{
    return VisitRows("ASS_ID_TAG", assetID, [&] { AddCurrentTo(links); });
}

CatalogResult CDBAssetLinkTable::GetOwnerAssetIDs(int64_t ownerID, CDBIDVector& assetIDs)
{
    std::vector<std::pair<int32_t, int64_t>> sorted;
    CATALOG_TRY(
        VisitRows(m_ownerTag, ownerID, [&] { sorted.emplace_back(Get<int32_t>("SORT_ORDER"), m_asset->asLong()); }));
    std::stable_sort(sorted.begin(), sorted.end(), [](const auto& a, const auto& b) { return a.first < b.first; });
    for (const auto& [order, id] : sorted)
        assetIDs.Add(id);
    return Success;
}

bool CDBAssetLinkTable::LacksLinksOf(CDBAssetLinkTable& source, int64_t sourceAssetID, int64_t assetID)
{
    Records links;
    return Succeeded(source.GetAssetLinks(sourceAssetID, links))
        && std::any_of(links.begin(), links.end(), [&](const CDBAssetLinkRec& link) {
               const int64_t ownerID = Owners().GetMergedID(link.OwnerID);
               return ownerID > 0 && !HasKey(m_pairTag, PairKey(ownerID, assetID));
           });
}

CatalogResult CDBAssetLinkTable::CollectAssetIDs(int64_t ownerID, xbase::IdSet& assetIDs)
{
    return Map(Tag(m_pairTag)->numbersBehind(IDKey(ownerID), assetIDs.ids));
}

CatalogResult CDBAssetLinkTable::GetStatusList(const CDBIDVector& assetIDs, std::map<int64_t, LinkStatus>& status)
{
    std::map<int64_t, size_t> count;
    for (const int64_t assetID : CDBIDSet(assetIDs.begin(), assetIDs.end()))
        CATALOG_TRY(VisitRows("ASS_ID_TAG", assetID, [&] { ++count[m_owner->asLong()]; }));
    for (const auto& [ownerID, assets] : count)
        status[ownerID] = assets == assetIDs.GetCount() ? LinkStatus::All : LinkStatus::Some;
    return Success;
}

CDBJoinCategoryAssetTable::CDBJoinCategoryAssetTable(CDBConnectionCore& core)
    : CDBAssetLinkTable(
        core, {"JoinCategoryAsset", "CAT_ID", "CAT_ID_TAG", "CAJ_TAG", "CAJDELTAG"}, CatalogChange::CategoryLinks)
{
}

CDBTableBase& CDBJoinCategoryAssetTable::Owners() const
{
    return Tables().Get<CDBCategoryTable>();
}

CDBCollectionAssetTable::CDBCollectionAssetTable(CDBConnectionCore& core)
    : CDBAssetLinkTable(
        core, {"CollectionAsset", "COL_ID", "CL_ID_TAG", "CL_TAG", "CL_DEL_TAG"}, CatalogChange::CollectionLinks)
{
}

CDBTableBase& CDBCollectionAssetTable::Owners() const
{
    return Tables().Get<CDBCollectionTable>();
}

CDBJoinKeywordAssetTable::CDBJoinKeywordAssetTable(CDBConnectionCore& core)
    : CDBAssetLinkTable(
        core, {"JoinKeywordAsset", "KW_ID", "KEY_ID_TAG", "KAJ_TAG", "KAJDELTAG"}, CatalogChange::KeywordLinks)
{
}

CDBTableBase& CDBJoinKeywordAssetTable::Owners() const
{
    return Tables().Get<CDBKeywordTable>();
}
