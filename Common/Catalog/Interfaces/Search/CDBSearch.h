// CDBSearch: finds the assets that a CDBSearchCriteria describes.
//
// Whatever stands in small tables or link tables (categories, keywords, people, activities) becomes a set of asset
// ids, smallest first. The rest is one walk over the asset table that touches only these assets, and answers while it
// walks: who shows the first hundred doesn't wait for the last.
#pragma once

#include "Common/Catalog/Interfaces/Search/CWordMatch.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Catalog/Records/FieldRecords.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/XBase/IdSet.h"

#include <functional>
#include <optional>
#include <set>

class CDBAssetLinkTable;
class CDBAssetTable;

class CDBSearch {
public:
    CDBSearch(CDBTableManager& tables, const CDBSearchCriteria& criteria);

    void SetCandidateAssets(const CDBIDVector& assetIDs); // no others can be found

    // Calls `use` for each asset found, with its row as the current one, in the order of the ids. BadArgument when
    // nothing is asked. `percent` tells how much of the table is behind.
    using Found = std::function<CatalogResult(int64_t assetID, int percent)>;
    CatalogResult DoSearch(const Found& use);

private:
    using RowTest = std::function<bool(int64_t assetID)>;

    [[nodiscard]] bool Has(uint32_t flag) const { return (m_criteria.flags & flag) != 0; }
    [[nodiscard]] bool IsEmptyRequest() const;
    void Restrict(xbase::IdSet& assets) { m_assets.intersect(assets); }

    // Each adds its conditions to m_assets, m_filter or m_tests.
    CatalogResult AddFolders();
    CatalogResult AddPhrases();
    CatalogResult AddPhrase(const CDBQueryPhraseRec& phrase);
    CatalogResult AddKeywordPhrase(const CDBQueryPhraseRec& phrase);
    CatalogResult AddAssetTypePhrase(const CDBQueryPhraseRec& phrase);
    CatalogResult AddItemPhrase(const CDBQueryPhraseRec& phrase, int64_t fieldID);
    CatalogResult AddDates();
    CatalogResult AddActivities();
    CatalogResult AddLinks();
    CatalogResult AddFaces();
    CatalogResult AddPersons();
    CatalogResult AddMedia();
    CatalogResult AddFlags();
    CatalogResult AddWords();
    CatalogResult AddAnyWord(const QStringList& anyOf);
    void AddMasks();

    template<class Expand>
    CatalogResult CollectLinked(
        CDBAssetLinkTable& links, const CDBIDVector& ownerIDs, bool every, Expand&& expand, xbase::IdSet& assetIDs);
    CatalogResult CollectKeywordAssets(const CDBIDVector& keywordIDs, bool every, xbase::IdSet& assetIDs);
    CatalogResult CollectPersonAssets(int64_t personID, xbase::IdSet& assetIDs);
    CatalogResult CollectAssetsByName(const CWordMatch& words, xbase::IdSet& assetIDs);
    CatalogResult CollectAssetsByItem(
        const CDBFieldSetFieldRec& field, const CWordMatch& words, xbase::IdSet& assetIDs);
    CatalogResult CollectAssetsOfNamedPersons(const CWordMatch& words, xbase::IdSet& assetIDs);
    CatalogResult Walk(const Found& use);
    CatalogResult WalkAmong(xbase::IdSet& assets, const Found& use);

    CDBTableManager& m_tables;
    CDBAssetTable& m_assetTable;
    const CDBSearchCriteria& m_criteria;

    xbase::IdSet m_assets;         // what the answer can hold; everything at first
    xbase::IdSet m_folders;        // in which they may lie
    std::string m_filter;          // of the rows, for the table engine
    std::set<int64_t> m_subTables; // that the filter names
    std::vector<RowTest> m_tests;  // of the current row
};
