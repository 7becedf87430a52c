// The order of a listing: by a field, in groups, or as a person put it. A folder remembers how it was sorted; a
// category and a collection remember that they have an order of their own.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <unordered_set>

using namespace Qt::StringLiterals;
using orv::CFileListOptions;
using Manual = ListingSort::Manual;
using Request = CDatabaseRequestManager;

namespace {

// The one folder, category or collection that is shown.
struct Container {
    Manual kind = Manual::None;
    DirEntryRefCountPtr folder = {};
    int64_t id = 0;

    explicit Container(const CHistoryItem& state)
    {
        CatalogSelection others = state.catalog;
        others.categories.clear();
        if (state.mode == ViewFilterMode::Folders && state.folders.GetCount() == 1 && !state.withSubfolders) {
            kind = Manual::Folder;
            folder = state.folders[0];
        } else if (state.mode == ViewFilterMode::Catalog && state.catalog.categories.size() == 1 && others.IsEmpty()) {
            kind = Manual::Category;
            id = state.catalog.categories[0].id;
        } else if (state.mode == ViewFilterMode::Collections && state.collections.size() == 1) {
            kind = Manual::Collection;
            id = state.collections[0].id;
        }
    }

    // These wait for the catalog.
    [[nodiscard]] FolderSortOrder ReadSort(CDataManager& data) const
    {
        if (folder)
            return folder->GetFolderSortOrder();
        const CDatabaseAccess* database = data.GetDatabase();
        CDBCategoryRec category;
        CDBCollectionRec collection;
        const bool isRead = database
            && (kind == Manual::Category ? database->Do(Request::GetCategoryInfo, id, category)
                                         : database->Do(Request::GetCollectionInfo, id, collection));
        return {
            isRead && (category.ATTRIBS | collection.ATTRIBS) & HasOwnOrderAttribute ? CViewFilter::CustomOrder : -1};
    }

    bool WriteSort(CDataManager& data, FolderSortOrder sort) const
    {
        if (folder)
            return folder->SetFolderSortOrder(sort);
        const CDatabaseAccess* database = data.GetDatabase();
        const auto mark = [&](auto read, auto write, auto record) {
            if (!database || !database->Do(read, id, record))
                return false;
            record.ATTRIBS &= ~HasOwnOrderAttribute;
            record.ATTRIBS |= sort.column == CViewFilter::CustomOrder ? HasOwnOrderAttribute : 0;
            return database->Do(write, record);
        };
        return kind == Manual::Category ? mark(Request::GetCategoryInfo, Request::EditCategory, CDBCategoryRec())
                                        : mark(Request::GetCollectionInfo, Request::EditCollection, CDBCollectionRec());
    }

    bool WritePlace(IDirEntry& entry, int place) const
    {
        return kind == Manual::Category  ? entry.SetCategorySortOrder(place, id)
            : kind == Manual::Collection ? entry.SetCollectionSortOrder(place, id)
                                         : entry.SetSortOrder(place);
    }
};

} // namespace

ListingSort CViewFilter::GetSort() const
{
    ListingSort sort;
    if (m_showsCustomOrder && CanUseCustomOrder()) {
        sort.manual = Container(m_state).kind;
        return sort;
    }
    const auto options = m_browser.GetOptions()->Get<CFileListOptions>().Lock();
    if (options->sortFieldTag > CustomOrder)
        sort.field = options->sortFieldTag;
    sort.descending = options->sortReverse;
    return sort;
}

void CViewFilter::SortBy(int field, bool descending)
{
    m_sortThreads.QuitAll(false); // what it remembers comes too late now
    m_showsCustomOrder = field == CustomOrder;
    m_hasStoredOrder |= m_showsCustomOrder;
    const auto options = m_browser.GetOptions()->Get<CFileListOptions>();
    if (!m_showsCustomOrder)
        options->sortFieldTag = field;
    options->sortReverse = descending;
    if (m_showsCustomOrder || (Container(m_state).folder && options->rememberFolderSort))
        StoreSort({field, descending});
    if (m_showsCustomOrder)
        FilterAgain(); // the places that the entries know may be those of another category
    else
        RegroupListing();
}

void CViewFilter::GroupBy(int field, DateGrouping level, bool descending)
{
    {
        const auto options = m_browser.GetOptions()->Get<CFileListOptions>().Lock();
        options->groupingFieldTag = field;
        options->groupByID = level == DateGrouping::None ? 0 : static_cast<int>(level);
        options->groupReverse = descending;
    }
    RegroupListing();
}

// What is remembered

// The browse doesn't wait for the answer: mostly it changes nothing, and it is there before the listing.
void CViewFilter::RecallSort()
{
    m_sortThreads.QuitAll(false);
    m_showsCustomOrder = m_hasStoredOrder = false;
    const Container container(m_state);
    if (container.kind == Manual::None)
        return;
    m_sortThreads.Start(
        u"Recall the order"_s, [this, port = m_port, container, data = m_browser.GetDataManager()](auto& quit) {
            port.Post([this, stored = container.ReadSort(*data), stop = quit.GetStopToken()] {
                if (!stop.stop_requested())
                    TakeStoredSort(stored);
            });
        });
}

void CViewFilter::TakeStoredSort(FolderSortOrder stored)
{
    const auto options = m_browser.GetOptions()->Get<CFileListOptions>();
    const ListingSort shown = GetSort();
    if (stored.column == CustomOrder) {
        m_showsCustomOrder = m_hasStoredOrder = true;
    } else if (!Container(m_state).folder || !options->rememberFolderSort) {
        return;
    } else if (stored.column < 0) {
        StoreSort({shown.field, shown.descending});
        return;
    } else if (stored.column == shown.field && stored.reversed == shown.descending) {
        return;
    } else {
        options->sortFieldTag = stored.column;
        options->sortReverse = stored.reversed;
    }
    m_keepsPlace = false;
    Browse(false);
}

void CViewFilter::StoreSort(FolderSortOrder sort)
{
    if (const Container container(m_state); container.kind != Manual::None)
        m_orderThreads.Start(
            u"Keep the order"_s, [this, port = m_port, container, sort, data = m_browser.GetDataManager()](auto&) {
                // A folder that is kept out of the catalog has no memory, and only the person's own order is missed.
                if (!container.WriteSort(*data, sort) && sort.column == CustomOrder)
                    port.Post([this] { TellOrderIsLost(); });
            });
}

void CViewFilter::TellOrderIsLost()
{
    m_browser.GetFrameWnd()->StatusBar()->ShowNotice(orv::Str(215040, "The order can't be kept: the catalog didn't"));
}

// The order that a person makes

bool CViewFilter::CanUseCustomOrder() const
{
    return m_browser.GetOptions()->Get<CFileListOptions>()->groupingFieldTag == -1
        && Container(m_state).kind != Manual::None;
}

void CViewFilter::MoveEntries(const CDirRefTable& entries, int place)
{
    const CDirRefTable before = m_groups->GetAllEntries();
    const std::unordered_set<DirEntryRefCountPtr> moved(entries.begin(), entries.end());
    CDirRefTable order;
    for (int i = 0; i <= before.GetCount(); ++i) {
        if (i == place)
            order.AppendTable(entries);
        if (i < before.GetCount() && !moved.contains(before[i]))
            order.Add(before[i]);
    }
    auto groups = std::make_shared<CGroupTable>();
    groups->AddEntries(order);
    m_keepsPlace = true;
    TakeListing(std::move(groups));
    Q_EMIT ListingChanged();

    m_orderThreads.Start(u"Keep the order"_s, [this, port = m_port, order, container = Container(m_state)](auto&) {
        bool isKept = true;
        for (int i = 0; i < order.GetCount(); ++i)
            isKept = container.WritePlace(*order[i], i + 1) && isKept;
        if (!isKept)
            port.Post([this] { TellOrderIsLost(); });
    });
}

void CViewFilter::ResetCustomOrder()
{
    m_showsCustomOrder = m_hasStoredOrder = false;
    StoreSort({});
    m_orderThreads.Start(u"Forget the order"_s,
        [this, port = m_port, entries = m_groups->GetUniqueEntries(), container = Container(m_state)](auto&) {
            bool isKept = true;
            for (const auto& entry : entries)
                isKept = container.WritePlace(*entry, -1) && isKept;
            if (!isKept)
                port.Post([this] { TellOrderIsLost(); });
        });
    RegroupListing();
}
