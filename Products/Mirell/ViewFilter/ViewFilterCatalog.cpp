// What is shown follows the catalog: categories, keywords, collections and saved searches get other names or go.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/CatalogItems/CategoriesMergedUT.h"
#include "Products/Mirell/SearchRules/SavedSearch.h"
#include "Products/Mirell/SearchRules/SavedSearchUT.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/ListingNotice.h"

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

using Mergers = std::map<int64_t, int64_t>;

template<class Record, class Operation>
void LookUp(const CDatabaseAccess& database, Operation read, std::vector<CatalogItem>& items, const Mergers& mergers)
{
    std::vector<CatalogItem> known;
    for (CatalogItem item : items) {
        Record record;
        CatalogResult result = database.Insist(read, item.id, record);
        for (auto to = mergers.find(item.id); result == CatalogResult::NotFound && to != mergers.end();
             to = mergers.find(item.id)) {
            item.id = to->second;
            result = database.Insist(read, item.id, record);
        }
        if (std::ranges::find(known, item) != known.end())
            continue;
        if (result == CatalogResult::Done)
            known.push_back({item.id, record.NAME});
        else if (result != CatalogResult::NotFound) // a catalog that is busy says nothing about it
            known.push_back(item);
    }
    items = std::move(known);
}

void LookUpPeople(const CDatabaseAccess& database, std::vector<CatalogItem>& people)
{
    std::vector<CDBPersonRec> persons;
    if (people.empty() || database.Insist(Request::GetPersonList, persons) != CatalogResult::Done)
        return;
    std::erase_if(people, [&](CatalogItem& item) {
        const auto known = std::ranges::find(persons, PersonID{item.id}, &CDBPersonRec::PERSON_ID);
        if (known != persons.end())
            item.name = known->NAME;
        return known == persons.end();
    });
}

CHistoryItem LookUp(CDataManager& data, CHistoryItem state, std::map<CatalogKind, Mergers> mergers)
{
    if (const CDatabaseAccess* database = data.GetDatabase()) {
        LookUp<CDBCategoryRec>(
            *database, Request::GetCategoryInfo, state.catalog.categories, mergers[CatalogKind::Category]);
        LookUp<CDBKeywordRec>(
            *database, Request::GetKeywordInfo, state.catalog.keywords, mergers[CatalogKind::Keyword]);
        LookUpPeople(*database, state.catalog.people);
        LookUp<CDBCollectionRec>(
            *database, Request::GetCollectionInfo, state.collections, mergers[CatalogKind::Collection]);
    }
    state.catalog.savedSearches.removeIf([](const QString& name) { return !SavedSearchExists(name); });
    if (const CDirRefTable there = state.folders.Filter([](const IDirEntry& folder) { return folder.Exists(true); });
        !there.IsEmpty()) // else the list tells what has happened
        state.folders = there;
    return state;
}

} // namespace

void CViewFilter::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (const auto* news = dynamic_cast<const SavedSearchUT*>(notification))
        OnSavedSearchNews(*news);
    else if (const auto* merged = dynamic_cast<const CategoriesMergedUT*>(notification))
        OnMerged(*merged);
    else if (notification
        && (notification->code == orv::Notification::CategoriesRefresh
            || notification->code == orv::Notification::CollectionsRefresh))
        CheckShownItems();
}

void CViewFilter::OnMerged(const CategoriesMergedUT& news)
{
    Mergers& mergers = s_mergers[news.kind];
    for (const auto& [from, to] : news.ids) {
        mergers.erase(to); // it is there: no way leads in a circle
        mergers[from] = to;
    }
}

void CViewFilter::OnSavedSearchNews(const SavedSearchUT& news)
{
    const bool isShown = m_state.catalog.savedSearches.contains(news.name);
    if (news.action == SavedSearchUT::Action::Renamed) {
        const auto rename
            = [&](CHistoryItem& state) { std::ranges::replace(state.catalog.savedSearches, news.name, news.newName); };
        rename(m_state);
        m_history.Keep([&](CHistoryItem& state) {
            rename(state);
            return true;
        });
        if (isShown)
            TellNewName();
    } else if (isShown && news.action == SavedSearchUT::Action::Deleted) {
        CheckShownItems();
    } else if (isShown && news.action == SavedSearchUT::Action::SavedAs) {
        FilterAgain();
    }
}

// Also for what comes back from the history or from the last run.
void CViewFilter::CheckShownItems(IfAllGone ifAllGone)
{
    m_checkThreads.QuitAll(false);
    const bool ofCatalog = m_state.mode == ViewFilterMode::Catalog || m_state.mode == ViewFilterMode::Collections;
    const bool hasSeveral = m_state.Counts(ViewFilterMode::Folders) && m_state.folders.GetCount() > 1;
    if (!ofCatalog && !m_state.IsCombined() && !hasSeveral)
        return;
    m_checkThreads.Start(u"Check what is shown"_s,
        [=, this, port = m_port, state = m_state, mergers = s_mergers, data = m_browser.GetDataManager()](auto& quit) {
            const CReadWhileWanted reading(quit.GetStopToken());
            port.Post([this, ofCatalog, ifAllGone, now = LookUp(*data, state, mergers), stop = quit.GetStopToken()] {
                if (stop.stop_requested())
                    return;
                if (ofCatalog && now.catalog.IsEmpty() && now.collections.empty()) {
                    Apply(GetLastFolders(), Remember::No);
                    if (ifAllGone == IfAllGone::Tell)
                        ShowListingNotice(m_browser, orv::Str(123071, "What was shown is no longer in the catalog"));
                } else if (now.catalog != m_state.catalog || now.collections != m_state.collections
                    || now.folders.GetCount() != m_state.folders.GetCount()) {
                    Apply(now, Remember::No);
                } else {
                    const QString before = GetDescription();
                    m_state = now;
                    if (GetDescription() != before)
                        TellNewName();
                }
            });
        });
}
