#include "Common/Catalog/Interfaces/Search/CDBSearch.h"

#include "Common/Catalog/Interfaces/Search/FileMasks.h"
#include "Common/Catalog/Interfaces/Search/PhraseFilter.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/ClockTimes.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/DefaultFields.h"
#include "Common/Catalog/Tables/Fields/FileTypeTables.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/CollectionTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"
#include "Common/Catalog/Tables/Upkeep/ActivityTables.h"
#include "Common/Utils/PathUtils.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <span>

using enum CatalogResult;

namespace {

bool HasLinksOnly(const CDBSearchCriteria& criteria)
{
    return criteria.folderIDs.IsEmpty() && criteria.categoryIDs.IsEmpty() && criteria.collectionIDs.IsEmpty()
        && criteria.keywordIDs.IsEmpty() && criteria.personIDs.IsEmpty();
}

} // namespace

CDBSearch::CDBSearch(CDBTableManager& tables, const CDBSearchCriteria& criteria)
    : m_tables(tables)
    , m_assetTable(tables.Get<CDBAssetTable>())
    , m_criteria(criteria)
{
    m_assets.all = m_folders.all = true;
}

void CDBSearch::SetCandidateAssets(const CDBIDVector& assetIDs)
{
    xbase::IdSet candidates;
    candidates.ids = assetIDs.Ids();
    Restrict(candidates);
}

bool CDBSearch::IsEmptyRequest() const
{
    using namespace SearchFlag;
    constexpr uint32_t sufficient = Uncategorized | WithoutKeywords | InNoCollection | UnnamedFaces | AutomaticFaces
        | SuggestedFaces | WaitingForEmbedding | WithMediaInfo;
    return m_criteria.masks.isNull() && HasLinksOnly(m_criteria) && m_criteria.dateRanges.empty()
        && m_criteria.phrases.empty() && m_criteria.activities.empty() && !Has(sufficient);
}

CatalogResult CDBSearch::DoSearch(const Found& use)
{
    if (IsEmptyRequest())
        return BadArgument;
    for (const auto add : {&CDBSearch::AddFolders, &CDBSearch::AddDates, &CDBSearch::AddPhrases,
             &CDBSearch::AddActivities, &CDBSearch::AddLinks, &CDBSearch::AddPersons, &CDBSearch::AddMedia,
             &CDBSearch::AddFlags, &CDBSearch::AddWords}) {
        CATALOG_TRY((this->*add)());
        if (!m_assets.all && m_assets.count() == 0)
            return Success;
    }
    AddMasks();
    return Walk(use);
}

CatalogResult CDBSearch::Walk(const Found& use)
{
    if (m_assets.all || !m_folders.all || !m_filter.empty())
        return WalkAmong(m_assets, use);
    // The first pictures are there sooner when the rows of few ids are looked up at first.
    m_assets.settle();
    size_t count = 2000;
    for (std::span<const int64_t> ids = m_assets.ids; !ids.empty(); ids = ids.subspan(count), count *= 8) {
        count = std::min(count, ids.size());
        xbase::IdSet some;
        some.ids.assign(ids.begin(), ids.begin() + static_cast<ptrdiff_t>(count));
        CATALOG_TRY(WalkAmong(some, use));
    }
    return Success;
}

CatalogResult CDBSearch::WalkAmong(xbase::IdSet& assets, const Found& use)
{
    const double rows = std::max(1U, m_assetTable.Data().recCount());
    return m_assetTable.VisitFilter(m_filter, m_subTables, assets, m_folders, [&] {
        if (m_assetTable.IsOnline())
            return Success;
        const int64_t assetID = m_assetTable.CurrentAssetID();
        for (const RowTest& test : m_tests) {
            if (!test(assetID))
                return Success;
        }
        return use(assetID, static_cast<int>(100.0 * m_assetTable.Data().recNo() / rows));
    });
}

// --- Folders, names and dates

CatalogResult CDBSearch::AddFolders()
{
    if (m_criteria.folderIDs.IsEmpty())
        return Success;
    m_folders.all = false;
    for (const int64_t folderID : m_criteria.folderIDs) {
        CDBIDVector tree{folderID};
        if (Has(SearchFlag::WithSubfolders)) {
            tree.Clear();
            CATALOG_TRY(m_tables.Get<CDBFolderTable>().GetSubtreeFolderIDs(folderID, tree));
        }
        m_folders.ids.insert(m_folders.ids.end(), tree.begin(), tree.end());
    }
    return Success;
}

void CDBSearch::AddMasks()
{
    std::vector<QString> patterns = SplitFileMasks(m_criteria.masks);
    if (patterns.empty())
        return;
    // The index of names finds those that have a piece of one.
    if (std::ranges::none_of(patterns, [](const QString& pattern) { return GetFixedPiece(pattern).isEmpty(); })) {
        std::string pieces;
        for (const QString& pattern : patterns) {
            const QString piece = QString::fromStdString(UpperUtf8(GetFixedPiece(pattern)));
            AppendCondition(pieces, fmt::format("({} $ UPPER(NAME))", QuoteForExpression(piece)), " .OR. ");
        }
        AppendCondition(m_filter, '(' + pieces + ')');
    }
    m_tests.push_back([this, patterns = std::move(patterns)](int64_t) {
        const QString name = m_assetTable.CurrentName().toLower();
        return std::ranges::any_of(patterns, [&](const QString& pattern) { return orv::WildcardMatch(name, pattern); });
    });
}

CatalogResult CDBSearch::AddDates()
{
    if (m_criteria.dateRanges.empty())
        return Success;
    const CDBFieldSetFieldRec* field = m_tables.Get<CDBFieldSetFieldTable>().Find(m_criteria.dateFieldID);
    if (!field)
        return NotFound;
    if (field->DATA_TYPE != FieldKind::DateTime)
        return BadArgument;
    std::string filter;
    for (const CDBDateRangeRec& range : m_criteria.dateRanges)
        AppendCondition(filter,
            DateTimeRangeFilter(
                field->COL_NAME, ClockToStored(field->COL_NAME, range.from), ClockToStored(field->COL_NAME, range.to)),
            " .OR. ");
    if (!filter.empty())
        AppendCondition(m_filter, '(' + filter + ')');
    return Success;
}

// --- Phrases

CatalogResult CDBSearch::AddPhrases()
{
    for (const CDBQueryPhraseRec& phrase : m_criteria.phrases)
        CATALOG_TRY(AddPhrase(phrase));
    return Success;
}

CatalogResult CDBSearch::AddPhrase(const CDBQueryPhraseRec& phrase)
{
    const int64_t fieldID = QString::fromStdString(phrase.FieldName).trimmed().toLongLong();
    const CDBFieldSetFieldRec* field
        = fieldID ? m_tables.Get<CDBFieldSetFieldTable>().Find(fieldID) : FindNamedField(phrase.FieldName);
    if (!field)
        return fieldID ? NotFound : BadArgument;
    if (field->COL_NAME == "KEYWORDS")
        return AddKeywordPhrase(phrase);
    if (field->COL_NAME == "ASST_TP_ID")
        return AddAssetTypePhrase(phrase);
    if (field->FS_TABL_ID == FieldNotStored)
        return BadPhrase;
    if (IsMultiValue(field->DATA_TYPE))
        return AddItemPhrase(phrase, fieldID);

    std::string column = field->COL_NAME;
    if (field->FS_TABL_ID != FieldInAsset) {
        const CDBSubTableBase* table = m_assetTable.GetSubTable(field->FS_TABL_ID);
        if (!table)
            return NoTable;
        m_subTables.insert(field->FS_TABL_ID);
        column = table->Name() + "->" + column;
    }
    std::string filter;
    CATALOG_TRY(MakePhraseFilter(phrase, field->DATA_TYPE, field->SIZE, column, filter));
    AppendCondition(m_filter, filter);
    return Success;
}

CatalogResult CDBSearch::AddKeywordPhrase(const CDBQueryPhraseRec& phrase)
{
    std::string filter;
    CATALOG_TRY(MakePhraseFilter(phrase, FieldKind::String, 260, "NAME", filter));
    CDBIDVector keywordIDs;
    CATALOG_TRY(m_tables.Get<CDBKeywordTable>().FindIDs(filter, keywordIDs));
    xbase::IdSet assetIDs;
    CATALOG_TRY(CollectKeywordAssets(keywordIDs, false, assetIDs));
    Restrict(assetIDs);
    return Success;
}

// An asset has a file type, and that belongs to asset types.
CatalogResult CDBSearch::AddAssetTypePhrase(const CDBQueryPhraseRec& phrase)
{
    std::string filter;
    CATALOG_TRY(MakePhraseFilter(phrase, FieldKind::ID, 0, "ASST_TP_ID", filter));
    CDBIDSet fileTypeIDs;
    CATALOG_TRY(m_tables.Get<CDBJoinAssetTypeFileTypeTable>().FindFileTypes(filter, fileTypeIDs));
    std::string types;
    for (const int64_t id : fileTypeIDs)
        AppendCondition(types, fmt::format("FILE_TP_ID = {}", id), " .OR. ");
    xbase::IdSet nothing;
    if (types.empty())
        Restrict(nothing);
    else
        AppendCondition(m_filter, '(' + types + ')');
    return Success;
}

CatalogResult CDBSearch::AddItemPhrase(const CDBQueryPhraseRec& phrase, int64_t fieldID)
{
    CItemPhrase items;
    CATALOG_TRY(ReadItemPhrase(phrase, items));
    xbase::IdSet any;
    for (const int64_t itemID : items.itemIDs) {
        xbase::IdSet assetIDs;
        CATALOG_TRY(m_tables.Get<CDBLookupValueItemTable>().GetAssetIDsOfItem(fieldID, itemID, assetIDs));
        if (items.every)
            Restrict(assetIDs);
        else
            any.unite(assetIDs);
    }
    if (!items.every)
        Restrict(any);
    return Success;
}

// --- Links

// The assets with one of the owners, or with every one. `expand` gives all ids that count as this owner.
template<class Expand>
CatalogResult CDBSearch::CollectLinked(
    CDBAssetLinkTable& links, const CDBIDVector& ownerIDs, bool every, Expand&& expand, xbase::IdSet& assetIDs)
{
    assetIDs.all = every; // of which the owners take away
    for (const int64_t ownerID : ownerIDs) {
        CDBIDVector nodes;
        CATALOG_TRY(expand(ownerID, nodes));
        xbase::IdSet ofOwner;
        for (const int64_t node : nodes)
            CATALOG_TRY(links.CollectAssetIDs(node, ofOwner));
        if (every)
            assetIDs.intersect(ofOwner);
        else
            assetIDs.unite(ofOwner);
    }
    return Success;
}

CatalogResult CDBSearch::CollectKeywordAssets(const CDBIDVector& keywordIDs, bool every, xbase::IdSet& assetIDs)
{
    auto& keywords = m_tables.Get<CDBKeywordTable>();
    return CollectLinked(
        m_tables.Get<CDBJoinKeywordAssetTable>(), keywordIDs, every,
        [&](int64_t id, CDBIDVector& nodes) { return keywords.GetSubtreeIDs(id, nodes); }, assetIDs);
}

CatalogResult CDBSearch::AddLinks()
{
    using namespace SearchFlag;
    const auto addNodes = [&](auto& nodes, CDBAssetLinkTable& links, const CDBIDVector& ids, bool withSubtree,
                              bool every, uint32_t none) {
        if (ids.IsEmpty()) {
            if (Has(none))
                m_tests.push_back([&links](int64_t assetID) { return !links.HasLinksForAsset(assetID); });
            return Success;
        }
        xbase::IdSet assetIDs;
        CATALOG_TRY(CollectLinked(
            links, ids, every,
            [&](int64_t id, CDBIDVector& ownIDs) {
                if (withSubtree)
                    return nodes.GetSubtreeIDs(id, ownIDs);
                ownIDs.Add(id);
                return Success;
            },
            assetIDs));
        Restrict(assetIDs);
        return Success;
    };
    // A keyword always stands for those below it, too.
    CATALOG_TRY(addNodes(m_tables.Get<CDBKeywordTable>(), m_tables.Get<CDBJoinKeywordAssetTable>(),
        m_criteria.keywordIDs, true, Has(EveryKeyword), WithoutKeywords));
    CATALOG_TRY(addNodes(m_tables.Get<CDBCategoryTable>(), m_tables.Get<CDBJoinCategoryAssetTable>(),
        m_criteria.categoryIDs, Has(WithSubcategories), Has(EveryCategory), Uncategorized));
    return addNodes(m_tables.Get<CDBCollectionTable>(), m_tables.Get<CDBCollectionAssetTable>(),
        m_criteria.collectionIDs, Has(WithSubcollections), Has(EveryCollection), InNoCollection);
}

CatalogResult CDBSearch::AddActivities()
{
    if (m_criteria.activities.empty())
        return Success;
    xbase::IdSet assetIDs;
    for (const CDBActivityQueryRec& query : m_criteria.activities) {
        const bool december = query.month == 12;
        const FileTime from = ToFileTime({query.year, query.month, 1});
        const FileTime to = ToFileTime({query.year + december, december ? 1 : query.month + 1, 1});
        CATALOG_TRY(m_tables.Get<CDBJoinActivityAssetTable>().CollectAssetIDs(query.activityID, from, to, assetIDs));
    }
    Restrict(assetIDs);
    return Success;
}

// --- What is true of single assets

CatalogResult CDBSearch::AddFlags()
{
    using namespace SearchFlag;
    if (Has(SkipFolders))
        AppendCondition(m_filter, fmt::format("FILE_TP_ID <> {}", FolderItemType));
    if (Has(Untagged))
        AppendCondition(m_filter, "TAGGED <> 1");
    if (Has(WaitingForEmbedding))
        AppendCondition(m_filter, "(ORVDBUPOFF = 1 .OR. FACEEBDPD = 1)");
    if (Has(Tagged)) {
        xbase::IdSet assetIDs;
        CATALOG_TRY(m_assetTable.VisitTagged([&] {
            assetIDs.add(m_assetTable.CurrentAssetID());
            return Success;
        }));
        Restrict(assetIDs);
    }
    if (Has(WithThumbnail)) {
        CDBThumbTable* thumbnails = m_tables.GetThumbTable(1);
        if (!thumbnails)
            return NoTable;
        m_tests.push_back([thumbnails](int64_t assetID) { return thumbnails->HasImage(assetID); });
    }
    return Success;
}

CatalogResult CDBSearch::AddMedia()
{
    if (!Has(SearchFlag::WithMediaInfo))
        return Success;
    CDBSubTableBase* media = m_assetTable.GetSubTable(static_cast<int64_t>(FieldTable::AssetMedia));
    if (!media)
        return NotFound;
    m_subTables.insert(media->TableID());
    AppendCondition(m_filter, "(UPPER(AssetMedia->COL00150)+'|' <> \"|\")");
    return Success;
}
