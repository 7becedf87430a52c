#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Products/Mirell/SearchRules/CategoryPaths.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"

namespace {

void AddWords(CatalogQuery& query, const SavedSearch& search)
{
    query.words = search.words;
    constexpr std::pair<uint32_t, int> fields[] = {
        {SearchText::Captions, MDSF_DB_CAPTION}, {SearchText::Notes, MDSF_DB_NOTES},
        {SearchText::Labels, MDSF_DB_LABEL}, {SearchText::Keywords, MDSF_IPTC_KEYWORDS}, // of other programs
    };
    for (const auto& [option, field] : fields)
        if (search.textOptions & option)
            query.wordFields.push_back(field);
    query.wordsInKeywords = search.textOptions & SearchText::Keywords;
    constexpr std::pair<uint32_t, uint32_t> flags[] = {
        {SearchText::EveryWord, SearchFlag::EveryWord},
        {SearchText::WholeWords, SearchFlag::WholeWords},
        {SearchText::Categories, SearchFlag::WordsInCategories},
        {SearchText::FolderNames, SearchFlag::WordsInFolders},
        {SearchText::People, SearchFlag::WordsInPersons},
    };
    for (const auto& [option, flag] : flags)
        query.wordFlags |= search.textOptions & option ? flag : 0;
}

// "Picture type: Videos" finds none among pictures only: such a rule says itself what is wanted.
bool AsksForTypes(const SavedSearch& search)
{
    return std::ranges::any_of(search.rules,
        [](const CSearchProperty& rule) { return rule.GetField() == MDSF_IMAGE_TYPE && rule.CanBeAsked(); });
}

} // namespace

CatalogQuery MakeCatalogQuery(const SavedSearch& search, CDataManager& dataManager)
{
    CatalogQuery query;
    if (!search.words.isEmpty())
        AddWords(query, search);
    query.masks = search.fileMask;
    if (search.textOptions & SearchText::PicturesOnly && !AsksForTypes(search))
        query.special |= SpecialPictures;

    if (search.isLimited) {
        for (const QString& folder : search.folders)
            query.folders.Add(dataManager.GetEntryForPath(folder));
        if (!search.categories.isEmpty()) {
            const CatalogBranches categories = ReadBranches(dataManager, CatalogKind::Category);
            for (const QString& path : search.categories)
                if (const int64_t id = FindCategoryByPath(categories, path))
                    query.categories.push_back(id);
        }
        // When all its categories are gone or have new names, the rest would find far too much.
        query.findsNothing = search.hasLostFolders
            || (query.categories.empty() && (!search.categories.isEmpty() || query.folders.IsEmpty()));
        query.withSubfolders = search.withSubfolders;
        query.withSubcategories = search.withSubcategories;
    }

    if (const CMetadataHandler* fields = dataManager.GetMetadataHandler())
        for (const CSearchProperty& rule : search.rules)
            if (auto phrase = rule.CanBeAsked() ? rule.BuildPhrase(*fields) : std::nullopt)
                query.phrases.push_back(std::make_shared<CDBQueryPhraseRec>(std::move(*phrase)));
    return query;
}
