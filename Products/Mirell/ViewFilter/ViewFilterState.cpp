// What a window showed last is shown again at the next start.
//
// Each list is one binary value, with another that tells its count or its size.
// Of the catalog's items only the ids are kept; CheckShownItems asks for their names.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/ItemId.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/SearchRules/CStoredBytes.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

using namespace Qt::StringLiterals;

namespace {

struct StoredList {
    const char *name, *count, *size; // the last two may be missing
};
constexpr StoredList s_folders{"Folder", "FolderCount", "FolderPIDLArraySize"};
constexpr StoredList s_categories{"Cat", "CatCount", nullptr};
constexpr StoredList s_keywords{"KW", "KWCount", nullptr};
constexpr StoredList s_people{"People", "PeopleCount", nullptr};
constexpr StoredList s_collections{"Collections", "CollectionsCount", nullptr};
constexpr StoredList s_ratings{"Ratings", "RatingsCount", nullptr};
constexpr StoredList s_labels{"Labels", nullptr, "LabelsSize"};
constexpr StoredList s_searches{"Searches", nullptr, "SearchesSize"};
constexpr StoredList s_properties{"Metadata", nullptr, "MetadataSize"};
constexpr StoredList s_dates{"CalDateRanges", "CalDateRangesCount", nullptr};

// The bits of "CatBrowsingType".
constexpr uint32_t s_hasRatings = 0x4, s_hasProperties = 0x10, s_hasLabels = 0x40, s_hasKeywords = 0x80,
                   s_hasPeople = 0x200;
constexpr std::pair<uint32_t, uint32_t> s_specialBits[] = {
    {SpecialImageWell, 0x1},
    {SpecialUncategorized, 0x2},
    {SpecialTagged, 0x8},
    {SpecialEmbedPending, 0x20},
    {SpecialNoKeywords, 0x100},
    {SpecialUnnamedFaces, 0x4000},
    {SpecialAutomaticFaces, 0x8000},
    {SpecialSuggestedFaces, 0x10000},
    {SpecialVideos, 0x20000},
};

QString ValueName(const char* name)
{
    return "ViewFilterSaved"_L1 + QLatin1StringView(name);
}

void Write(CStoredBytes& out, const CatalogItem& item)
{
    out << static_cast<qint64>(item.id);
}
void Read(CStoredBytes& in, CatalogItem& item)
{
    qint64 id = 0;
    in >> id;
    item.id = id;
}

void Write(CStoredBytes& out, int number)
{
    out << number;
}
void Read(CStoredBytes& in, int& number)
{
    in >> number;
}

void Write(CStoredBytes& out, const QString& text)
{
    const QByteArray bytes = text.toUtf8();
    out.writeBytes(bytes.constData(), static_cast<uint>(bytes.size())); // behind their number
}
void Read(CStoredBytes& in, QString& text)
{
    QByteArray bytes;
    in >> bytes;
    text = QString::fromUtf8(bytes);
}

void Write(CStoredBytes& out, const CatalogProperty& property)
{
    Write(out, property.field);
    Write(out, property.value);
    Write(out, property.name);
}
void Read(CStoredBytes& in, CatalogProperty& property)
{
    Read(in, property.field);
    Read(in, property.value);
    Read(in, property.name);
}

void Write(CStoredBytes& out, const CalendarDateRange& range)
{
    out.WriteDate(range.first);
    out.WriteDate(range.last);
}
void Read(CStoredBytes& in, CalendarDateRange& range)
{
    range.first = in.ReadDate();
    range.last = in.ReadDate();
}

template<class Items>
void Save(const orv::RegKey& key, const StoredList& list, const Items& items)
{
    QByteArray bytes;
    CStoredBytes out(&bytes);
    for (const auto& item : items)
        Write(out, item);
    key.SetBinary(ValueName(list.name), bytes); // also an empty one: the folder of before may be private now
    if (list.count)
        key.SetDWORD(ValueName(list.count), static_cast<uint32_t>(items.size()));
    if (list.size)
        key.SetDWORD(ValueName(list.size), static_cast<uint32_t>(bytes.size()));
}

// As far as the value holds whole items.
template<class Items>
void Load(const orv::RegKey& key, const StoredList& list, Items& items)
{
    QByteArray bytes = key.QueryValue(ValueName(list.name)).value_or(QByteArray());
    if (list.size)
        bytes.truncate(key.GetDWORD(ValueName(list.size), 0));
    CStoredBytes in(std::as_const(bytes));
    for (uint32_t left = list.count ? key.GetDWORD(ValueName(list.count), 0) : UINT32_MAX; left > 0; --left) {
        typename Items::value_type item{};
        Read(in, item);
        if (in.status() != QDataStream::Ok)
            return;
        items.push_back(item);
    }
}

uint32_t GetBrowsingType(const CatalogSelection& selection)
{
    uint32_t type = (selection.ratings.empty() ? 0 : s_hasRatings) | (selection.labels.empty() ? 0 : s_hasLabels)
        | (selection.keywords.empty() ? 0 : s_hasKeywords) | (selection.people.empty() ? 0 : s_hasPeople)
        | (selection.properties.empty() ? 0 : s_hasProperties);
    for (const auto& [special, stored] : s_specialBits)
        type |= selection.special & special ? stored : 0;
    return type;
}

} // namespace

// A search isn't started again by itself: the folders that were shown before it come back.
void CViewFilter::SaveState() const
{
    const CHistoryItem state = m_state.mode == ViewFilterMode::Search ? GetLastFolders() : m_state;
    QStringList folders;
    for (const auto& folder : state.folders)
        if (!CPrivateFolderRoot::IsPrivate(*folder)) // whose names nobody finds here
            folders.append(QString::fromLatin1(orv::ItemId::FromPath(folder->GetPath()).Url()));

    const orv::RegKey key(orv::RegRoot::User, m_browser.GetOptions()->GetKeyPath());
    const int mode = static_cast<int>(state.mode) | (state.IsCombined() ? state.parts : 0);
    key.SetDWORD(u"ViewFilterMode"_s, static_cast<uint32_t>(mode));
    Save(key, s_folders, folders);
    key.SetDWORD(ValueName("WithSubfolders"), state.withSubfolders);
    key.SetDWORD(u"CatBrowsingType"_s, GetBrowsingType(state.catalog));
    Save(key, s_categories, state.catalog.categories);
    Save(key, s_keywords, state.catalog.keywords);
    Save(key, s_people, state.catalog.people);
    Save(key, s_ratings, state.catalog.ratings);
    Save(key, s_labels, state.catalog.labels);
    Save(key, s_properties, state.catalog.properties);
    Save(key, s_searches, state.catalog.savedSearches);
    Save(key, s_collections, state.collections);
    Save(key, s_dates, state.calendarRanges);
}

// Only what the stored mode asks for: the lists of others may be left from an earlier run.
std::optional<CHistoryItem> CViewFilter::LoadState() const
{
    const orv::RegKey key(orv::RegRoot::User, m_browser.GetOptions()->GetKeyPath());
    CHistoryItem state;
    const int mode = static_cast<int>(key.GetDWORD(u"ViewFilterMode"_s, 1));
    const bool isCombined = mode & static_cast<int>(ViewFilterMode::Combined);
    const auto has = [=](ViewFilterMode part) { return isCombined || mode == static_cast<int>(part); };
    state.mode = isCombined ? ViewFilterMode::Combined : static_cast<ViewFilterMode>(mode);
    if (isCombined)
        state.parts = mode & CHistoryItem::AllParts;

    if (has(ViewFilterMode::Folders)) {
        QStringList folders;
        Load(key, s_folders, folders);
        for (const QString& url : folders)
            if (const auto folder = orv::ItemId::FromUrl(url.toLatin1()); folder.IsPath())
                state.folders.Add(m_browser.GetDataManager()->GetEntryForPath(folder.Path()));
        state.withSubfolders = key.GetDWORD(ValueName("WithSubfolders"), 0) != 0;
    }
    if (has(ViewFilterMode::Catalog)) {
        for (const auto& [special, stored] : s_specialBits)
            state.catalog.special |= key.GetDWORD(u"CatBrowsingType"_s, 0) & stored ? special : 0;
        Load(key, s_categories, state.catalog.categories);
        Load(key, s_keywords, state.catalog.keywords);
        Load(key, s_people, state.catalog.people);
        Load(key, s_ratings, state.catalog.ratings);
        std::erase_if(state.catalog.ratings, [](int rating) { return rating < 0 || rating > 5; });
        Load(key, s_labels, state.catalog.labels);
        Load(key, s_properties, state.catalog.properties);
        Load(key, s_searches, state.catalog.savedSearches);
    }
    if (has(ViewFilterMode::Collections))
        Load(key, s_collections, state.collections);
    if (has(ViewFilterMode::Calendar))
        Load(key, s_dates, state.calendarRanges);

    const bool showsNothing = state.folders.IsEmpty() && state.catalog.IsEmpty() && state.collections.empty()
        && state.calendarRanges.empty();
    return showsNothing ? std::nullopt : std::optional(state);
}
