#include "Products/Mirell/ViewFilter/BrowseRequest.h"

#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/Shell/IFileList.h"

using orv::CFileListOptions;

namespace {

// Whether a person's pictures are those with the name, those where it is only suggested, or both.
uint32_t GetPersonLinks(orv::COptions& options)
{
    switch (options.Get<orv::CFaceDetectionSearchOptions>()->faceSearchByNameType) {
    case 0:
        return SearchFlag::ConfirmedLinks;
    case 1:
        return SearchFlag::SuggestedLinks;
    default:
        return SearchFlag::ConfirmedLinks | SearchFlag::SuggestedLinks;
    }
}

std::vector<int64_t> GetIDs(const std::vector<CatalogItem>& items)
{
    std::vector<int64_t> ids;
    for (const CatalogItem& item : items)
        ids.push_back(item.id);
    return ids;
}

// Values of one field are alternatives.
std::vector<PropertyCondition> GetConditions(const std::vector<CatalogProperty>& properties)
{
    std::vector<PropertyCondition> conditions;
    for (const CatalogProperty& property : properties) {
        auto condition = std::ranges::find(conditions, property.field, &PropertyCondition::field);
        if (condition == conditions.end())
            condition = conditions.insert(condition, {property.field, {}});
        condition->values.append(property.value);
    }
    return conditions;
}

void AddCatalogSelection(CatalogQuery& query, const CatalogSelection& selection, const orv::CCategoryTreeOptions& match)
{
    query.categories = GetIDs(selection.categories);
    query.withSubcategories = match.categoryTreeIncludeSubCategories;
    query.allCategories = match.categoryTreeMatchAll;
    query.keywords = GetIDs(selection.keywords);
    query.allKeywords = match.keywordTreeMatchAll;
    query.persons = GetIDs(selection.people);
    query.allPersons = match.peopleMatchAll;
    query.ratings = selection.ratings;
    query.labels = selection.labels;
    query.properties = GetConditions(selection.properties);
    query.special = selection.special;
}

} // namespace

CBrowseParam MakeBrowseParam(const CHistoryItem& shown, const ListingSort& sort, orv::COptions& options)
{
    CBrowseParam param;
    param.withSubfolders = shown.withSubfolders;
    param.hiddenToo = options.Get<CFileListOptions>()->showHiddenFiles;
    param.viewData = MakeViewData(sort, options);
    if (shown.ListsFolders()) {
        param.entries = shown.folders;
        return param;
    }

    CatalogQuery& query = param.query;
    const bool isSearch = shown.mode == ViewFilterMode::Search;
    // What comes first is shown at once, unless the whole is mostly there as soon.
    param.kind = isSearch || shown.IsCombined() ? CBrowseParam::Kind::Search : CBrowseParam::Kind::Query;
    if (isSearch || shown.IsCombined())
        query = shown.search;
    query.personLinks = GetPersonLinks(options);
    if (isSearch && shown.catalog.IsEmpty() && shown.collections.empty() && shown.calendarRanges.empty())
        return param;

    const auto counts = [&](ViewFilterMode part) { return !shown.IsCombined() || shown.Counts(part); };
    const auto match = options.Get<orv::CCategoryTreeOptions>().Lock();
    if (!isSearch) // and what lies below them: a folder of folders has no pictures of its own
        query.folders = shown.Counts(ViewFilterMode::Folders) ? shown.folders : CDirRefTable();
    // A search keeps its own conditions: what is selected beside it only narrows it.
    if (counts(ViewFilterMode::Catalog) && !shown.catalog.IsEmpty())
        AddCatalogSelection(query, shown.catalog, *match);
    if (counts(ViewFilterMode::Collections) && !shown.collections.empty()) {
        query.collections = GetIDs(shown.collections);
        query.allCollections = match->categoryTreeMatchAll;
    }
    if (counts(ViewFilterMode::Calendar))
        query.dates = shown.calendarRanges;
    query.dateField = options.Get<orv::CCalendarViewOptions>()->calendarTagName;
    query.onDiskToo &= shown.Counts(ViewFilterMode::Folders) && !shown.IsNarrowed(); // names don't tell the rest
    if (shown.IsCombined())
        query.findsNothing = !shown.IsNarrowed() && query.text.isEmpty();
    return param;
}

ViewDataRequest MakeViewData(const ListingSort& sort, orv::COptions& allOptions)
{
    ViewDataRequest request;
    request.sort = sort;
    request.showOverlays = true;
    const auto options = allOptions.Get<CFileListOptions>().Lock();
    // A strip and a list of names have no room for headings. The grouping comes back with the next other style.
    const bool hasGroups = !options->filmStripMode && options->flStyle != static_cast<int>(FileListStyle::List);
    request.groupProperty = hasGroups ? options->groupingFieldTag.Get() : -1;
    request.groupLevel
        = options->groupByID > 0 ? static_cast<DateGrouping>(static_cast<int>(options->groupByID)) : DateGrouping::None;
    request.groupReverse = options->groupReverse;
    for (const orv::ColumnInfo& column : options->GetColumns())
        request.properties.insert(column.tag);
    for (const auto view : {orv::ItemView::Tiles, orv::ItemView::Thumbs, orv::ItemView::InfoTips})
        for (const orv::CTilesInfo& item : options->GetItems(view))
            request.properties.insert(item.tag);
    return request;
}
