#include "Products/Mirell/ViewFilter/CListingOrder.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Chrome/SmallWork.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CHistoryItem.h"
#include "Products/Mirell/ViewFilter/ManualPlaces.h"

using namespace Qt::StringLiterals;
using orv::CFileListOptions;
using Manual = ListingSort::Manual;
using Request = CDatabaseRequestManager;

// What is shown

CListingOrder::Container CListingOrder::FindContainer(const CHistoryItem& shown)
{
    CatalogSelection others = shown.catalog;
    others.categories.clear();
    if (shown.mode == ViewFilterMode::Folders && shown.folders.GetCount() == 1 && !shown.withSubfolders)
        return {Manual::Folder, shown.folders[0]};
    if (shown.mode == ViewFilterMode::Catalog && shown.catalog.categories.size() == 1 && others.IsEmpty())
        return {Manual::Category, {}, shown.catalog.categories[0].id};
    if (shown.mode == ViewFilterMode::Collections && shown.collections.size() == 1)
        return {Manual::Collection, {}, shown.collections[0].id};
    return {};
}

FolderSortOrder CListingOrder::Container::ReadSort(CDataManager& data) const
{
    if (folder)
        return folder->GetFolderSortOrder();
    const CDatabaseAccess* database = data.GetDatabase();
    CDBCategoryRec category;
    CDBCollectionRec collection;
    const bool isRead = database
        && (kind == Manual::Category ? database->Insist(Request::GetCategoryInfo, id, category)
                                     : database->Insist(Request::GetCollectionInfo, id, collection))
            == CatalogResult::Done;
    return {isRead && (category.ATTRIBS | collection.ATTRIBS) & HasOwnOrderAttribute ? CustomOrder : -1};
}

bool CListingOrder::Container::WriteSort(CDataManager& data, FolderSortOrder sort) const
{
    if (folder)
        return folder->SetFolderSortOrder(sort);
    const CDatabaseAccess* database = data.GetDatabase();
    const auto mark = [&](auto read, auto write, auto record) {
        if (!database || !database->Do(read, id, record))
            return false;
        record.ATTRIBS &= ~HasOwnOrderAttribute;
        record.ATTRIBS |= sort.column == CustomOrder ? HasOwnOrderAttribute : 0;
        return database->Do(write, record);
    };
    return kind == Manual::Category ? mark(Request::GetCategoryInfo, Request::EditCategory, CDBCategoryRec())
                                    : mark(Request::GetCollectionInfo, Request::EditCollection, CDBCollectionRec());
}

bool CListingOrder::Container::WritePlace(IDirEntry& entry, int place) const
{
    if (kind == Manual::Category)
        return entry.SetCategorySortOrder(place, id);
    if (kind == Manual::Collection)
        return entry.SetCollectionSortOrder(place, id);
    return entry.SetSortOrder(place);
}

std::optional<std::vector<int>> CListingOrder::Container::ReadPlaces(
    CDataManager& data, const CDirRefTable& entries) const
{
    std::vector<int> places;
    if (folder) {
        for (const DirEntryRefCountPtr& entry : entries)
            places.push_back(entry->GetSortOrder());
        return places;
    }
    const auto known = data.GetDatabase() ? ::ReadPlaces(*data.GetDatabase(), kind, id) : std::nullopt;
    if (!known)
        return {};
    for (const DirEntryRefCountPtr& entry : entries) {
        const auto place = known->find(entry->GetAssetID(LoadMode::Catalog));
        places.push_back(place == known->end() ? 0 : place->second);
    }
    return places;
}

CListingOrder::CListingOrder(IBrowser& browser)
    : m_browser(browser)
{
}

CListingOrder::~CListingOrder()
{
    m_port.Close();
    LeaveSmallWork(m_writeThreads); // another program may hold the catalog for long
    LeaveSmallWork(m_readThreads);
}

// Sorting

ListingSort CListingOrder::Get() const
{
    ListingSort sort;
    if (m_showsCustom && CanBeCustom()) {
        sort.manual = m_container.kind;
        return sort;
    }
    const auto options = m_browser.GetOptions()->Get<CFileListOptions>().Lock();
    if (options->sortFieldTag > CustomOrder)
        sort.field = options->sortFieldTag;
    sort.descending = options->sortReverse;
    sort.archivesFirst = options->groupArchives;
    return sort;
}

void CListingOrder::Set(int field, bool descending)
{
    m_readThreads.QuitAll(false); // what it remembers comes too late now
    m_showsCustom = field == CustomOrder;
    m_hasCustom |= m_showsCustom;
    const auto options = m_browser.GetOptions()->Get<CFileListOptions>();
    if (!m_showsCustom) { // all that has no order of its own stays sorted as it was
        options->sortFieldTag = field;
        options->sortReverse = descending;
    }
    if (m_showsCustom || (m_container.folder && options->rememberFolderSort))
        Store({field, descending});
}

// What is remembered

// The browse doesn't wait for the answer: mostly it changes nothing, and it is there before the listing.
void CListingOrder::Recall(const CHistoryItem& shown)
{
    m_readThreads.QuitAll(false);
    m_showsCustom = m_hasCustom = false;
    m_container = FindContainer(shown);
    if (m_container.kind == Manual::None)
        return;
    m_readThreads.Start(u"Recall the order"_s,
        [this, port = m_port, container = m_container, data = m_browser.GetDataManager(), written = m_lastWritten](
            auto& quit) {
            if (written.valid()) // one may come back at once
                written.wait();
            const CReadWhileWanted reading(quit.GetStopToken());
            const CCatalogAnswers answers;
            const FolderSortOrder stored = container.ReadSort(*data);
            if (!answers.AreComplete()) // it may have one, which the order of now would replace
                return;
            port.Post([this, stored, stop = quit.GetStopToken()] {
                if (!stop.stop_requested())
                    TakeStored(stored);
            });
        });
}

void CListingOrder::TakeStored(FolderSortOrder stored)
{
    const auto options = m_browser.GetOptions()->Get<CFileListOptions>();
    const ListingSort shown = Get();
    if (stored.column == CustomOrder) {
        m_showsCustom = m_hasCustom = true;
    } else if (!m_container.folder || !options->rememberFolderSort) {
        return;
    } else if (stored.column < 0) {
        Store({shown.field, shown.descending});
        return;
    } else if (stored.column == shown.field && stored.reversed == shown.descending) {
        return;
    } else {
        options->sortFieldTag = stored.column;
        options->sortReverse = stored.reversed;
    }
    Q_EMIT Recalled();
}

void CListingOrder::Store(FolderSortOrder sort)
{
    if (m_container.kind == Manual::None)
        return;
    WriteInTurn([this, port = m_port, container = m_container, sort, data = m_browser.GetDataManager()] {
        // A folder that is kept out of the catalog has no memory, and only the person's own order is missed.
        if (!container.WriteSort(*data, sort) && sort.column == CustomOrder)
            port.Post([this] { TellOrderIsLost(); });
    });
}

// Of two that are written together, some entries would keep the older place.
void CListingOrder::WriteInTurn(const std::function<void()>& write)
{
    const auto written = std::make_shared<std::promise<void>>();
    const std::shared_future<void> earlier = std::exchange(m_lastWritten, written->get_future().share());
    m_writeThreads.Start(u"Keep the order"_s, [=](auto&) {
        if (earlier.valid())
            earlier.wait();
        write();
        written->set_value();
    });
}

void CListingOrder::TellOrderIsLost()
{
    m_browser.GetFrameWnd()->StatusBar()->ShowNotice(orv::Str(215040, "The order can't be kept: the catalog didn't"));
}

// The order that a person makes

bool CListingOrder::CanBeCustom() const
{
    return m_container.kind != Manual::None && m_browser.GetOptions()->Get<CFileListOptions>()->groupingFieldTag == -1;
}

void CListingOrder::KeepPlaces(const CDirRefTable& order)
{
    WritePlaces([order, data = m_browser.GetDataManager()](const Container& container) {
        const auto places = container.ReadPlaces(*data, order);
        bool isKept = places.has_value();
        for (const auto& [index, place] : places ? FindPlaceChanges(*places) : std::vector<PlaceChange>())
            isKept = container.WritePlace(*order[index], place) && isKept;
        return isKept;
    });
}

void CListingOrder::ForgetPlaces(const CDirRefTable& entries)
{
    m_showsCustom = m_hasCustom = false;
    Store({});
    WritePlaces([entries](const Container& container) {
        bool isKept = true;
        for (const DirEntryRefCountPtr& entry : entries)
            isKept = container.WritePlace(*entry, -1) && isKept;
        return isKept;
    });
}

void CListingOrder::WritePlaces(const std::function<bool(const Container&)>& write)
{
    WriteInTurn([=, this, port = m_port, container = m_container] {
        port.Post([this, isKept = write(container)] {
            if (!isKept)
                TellOrderIsLost();
            Q_EMIT PlacesWritten();
        });
    });
}
