// Searches by words: in texts of the assets, and in the names of what they belong to.
#include "Common/Catalog/Interfaces/Search/CDBSearch.h"
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/Fields/CDBFieldSetFieldTable.h"
#include "Common/Catalog/Tables/Fields/LookupTables.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Trees/AssetLinkTables.h"
#include "Common/Catalog/Tables/Trees/CategoryTables.h"
#include "Common/Catalog/Tables/Trees/KeywordTables.h"

using enum CatalogResult;

CatalogResult CDBSearch::CollectAssetsByName(const CWordMatch& words, xbase::IdSet& assetIDs)
{
    const auto matches = [&](const QString& name) { return words.In(name); };
    if (Has(SearchFlag::WordsInFolders)) {
        CDBIDVector folderIDs;
        CATALOG_TRY(m_tables.Get<CDBFolderTable>().FindIDsByName(matches, folderIDs));
        for (const int64_t folderID : folderIDs) {
            CATALOG_TRY(m_assetTable.VisitFolder(folderID, [&] {
                assetIDs.add(m_assetTable.CurrentAssetID());
                return Success;
            }));
        }
    }
    if (m_criteria.wordsInKeywords) {
        CDBIDVector keywordIDs;
        CATALOG_TRY(m_tables.Get<CDBKeywordTable>().FindIDsByName(matches, keywordIDs));
        CATALOG_TRY(CollectKeywordAssets(keywordIDs, false, assetIDs));
    }
    if (Has(SearchFlag::WordsInCategories)) {
        CDBIDVector categoryIDs;
        CATALOG_TRY(m_tables.Get<CDBCategoryTable>().FindIDsByName(matches, categoryIDs));
        for (const int64_t categoryID : categoryIDs)
            CATALOG_TRY(m_tables.Get<CDBJoinCategoryAssetTable>().CollectAssetIDs(categoryID, assetIDs));
    }
    return Has(SearchFlag::WordsInPersons) ? CollectAssetsOfNamedPersons(words, assetIDs) : Success;
}

CatalogResult CDBSearch::CollectAssetsByItem(
    const CDBFieldSetFieldRec& field, const CWordMatch& words, xbase::IdSet& assetIDs)
{
    CollectionClass<CDBLookupListItemRec> items;
    CATALOG_TRY(m_tables.Get<CDBLookupListItemTable>().GetItemList(field.LUL_ID, items));
    for (const CDBLookupListItemRec& item : items)
        if (words.In(item.VALUE))
            CATALOG_TRY(
                m_tables.Get<CDBLookupValueItemTable>().GetAssetIDsOfItem(field.FLD_SET_ID, item.LLITEM_ID, assetIDs));
    return Success;
}

CatalogResult CDBSearch::AddWords()
{
    if (!Has(SearchFlag::Words) || m_criteria.words.isEmpty())
        return Success;
    if (!Has(SearchFlag::EveryWord))
        return AddAnyWord(m_criteria.words);
    for (const QString& word : m_criteria.words) // each may be a keyword of its own, or one stand in the caption
        CATALOG_TRY(AddAnyWord({word}));
    return Success;
}

CatalogResult CDBSearch::AddAnyWord(const QStringList& anyOf)
{
    const CWordMatch words(anyOf, Has(SearchFlag::WholeWords));
    xbase::IdSet byName;
    CATALOG_TRY(CollectAssetsByName(words, byName));

    std::vector<CDBFieldSetFieldRec> fields;
    for (const int64_t fieldID : m_criteria.wordFieldIDs) {
        const CDBFieldSetFieldRec* field = m_tables.Get<CDBFieldSetFieldTable>().Find(fieldID);
        if (!field)
            return NotFound;
        if (field->DATA_TYPE == FieldKind::MultiStringList)
            CATALOG_TRY(CollectAssetsByItem(*field, words, byName));
        else if (field->DATA_TYPE == FieldKind::String || field->DATA_TYPE == FieldKind::Memo)
            fields.push_back(*field);
        else
            return BadArgument;
    }
    if (fields.empty()) {
        Restrict(byName);
        return Success;
    }
    m_tests.push_back([this, words, fields = std::move(fields), byName = std::move(byName)](int64_t assetID) mutable {
        return byName.has(assetID) || std::ranges::any_of(fields, [&](const CDBFieldSetFieldRec& field) {
            return words.In(m_assetTable.GetText(field, assetID));
        });
    });
    return Success;
}
