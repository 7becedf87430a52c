// What a window showed last is shown again at the next start.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/RegKey.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

namespace {

// "12:Lake": the name is kept, too, so that the window can say what it shows before the catalog is open.
QStringList ToTexts(const std::vector<CatalogItem>& items)
{
    QStringList texts;
    for (const CatalogItem& item : items)
        texts.append(QStringLiteral("%1:%2").arg(item.id).arg(item.name));
    return texts;
}

std::vector<CatalogItem> ToItems(const QStringList& texts)
{
    std::vector<CatalogItem> items;
    for (const QString& text : texts)
        if (const auto colon = text.indexOf(u':'); colon > 0)
            items.push_back({text.left(colon).toLongLong(), text.mid(colon + 1)});
    return items;
}

QStringList GetTexts(const orv::RegKey& key, const char* name)
{
    QStringList texts;
    static_cast<void>(key.GetMultiString(QLatin1String(name), texts));
    return texts;
}

} // namespace

// A search isn't started again by itself: its folders are shown.
void CViewFilter::SaveState() const
{
    const orv::RegKey key(orv::RegRoot::User, m_browser.GetOptions()->GetKeyPath());
    const auto set = [&](const char* name, const QStringList& texts) {
        static_cast<void>(key.SetMultiString(QLatin1String(name), texts));
    };
    const auto setNumber
        = [&](const char* name, uint32_t number) { static_cast<void>(key.SetDWORD(QLatin1String(name), number)); };
    const bool isSearch = m_state.mode == ViewFilterMode::Search;
    setNumber("ViewFilterMode", static_cast<uint32_t>(isSearch ? ViewFilterMode::Folders : m_state.mode));
    QStringList folders;
    for (const auto& folder : m_state.folders)
        folders.append(folder->GetPath());
    set("ViewFilterSavedFolder", folders);
    setNumber("ViewFilterSavedWithSubfolders", m_state.withSubfolders);
    set("ViewFilterSavedCat", ToTexts(m_state.catalog.categories));
    set("ViewFilterSavedKW", ToTexts(m_state.catalog.keywords));
    set("ViewFilterSavedCollections", ToTexts(m_state.collections));
    QStringList ratings;
    for (const int rating : m_state.catalog.ratings)
        ratings.append(QString::number(rating));
    set("ViewFilterSavedRatings", ratings);
    QStringList labels;
    for (const QString& label : m_state.catalog.labels)
        labels.append(u'=' + label); // an empty one means "no label"
    set("ViewFilterSavedLabels", labels);
    set("ViewFilterSavedSearches", m_state.catalog.savedSearches);
    setNumber("CatBrowsingType", m_state.catalog.special);
    QStringList ranges;
    for (const CalendarDateRange& range : m_state.calendarRanges)
        ranges.append(
            QStringLiteral("%1-%2").arg(static_cast<uint64_t>(range.first)).arg(static_cast<uint64_t>(range.last)));
    set("ViewFilterSavedCalDateRanges", ranges);
}

std::optional<CHistoryItem> CViewFilter::LoadState() const
{
    const orv::RegKey key(orv::RegRoot::User, m_browser.GetOptions()->GetKeyPath());
    CHistoryItem state;
    state.mode = static_cast<ViewFilterMode>(key.GetDWORD(QStringLiteral("ViewFilterMode"), 0));
    for (const QString& path : GetTexts(key, "ViewFilterSavedFolder"))
        state.folders.Add(m_browser.GetDataManager()->GetEntryForPath(path));
    state.withSubfolders = key.GetDWORD(QStringLiteral("ViewFilterSavedWithSubfolders"), 0) != 0;
    state.catalog.categories = ToItems(GetTexts(key, "ViewFilterSavedCat"));
    state.catalog.keywords = ToItems(GetTexts(key, "ViewFilterSavedKW"));
    state.collections = ToItems(GetTexts(key, "ViewFilterSavedCollections"));
    for (const QString& rating : GetTexts(key, "ViewFilterSavedRatings"))
        state.catalog.ratings.push_back(rating.toInt());
    for (const QString& label : GetTexts(key, "ViewFilterSavedLabels"))
        state.catalog.labels.append(label.mid(1));
    state.catalog.savedSearches = GetTexts(key, "ViewFilterSavedSearches");
    state.catalog.special = key.GetDWORD(QStringLiteral("CatBrowsingType"), 0);
    for (const QString& range : GetTexts(key, "ViewFilterSavedCalDateRanges"))
        state.calendarRanges.push_back({static_cast<orv::FileTime>(range.section(u'-', 0, 0).toULongLong()),
            static_cast<orv::FileTime>(range.section(u'-', 1, 1).toULongLong())});

    switch (state.mode) {
    case ViewFilterMode::Folders:
        return state.folders.IsEmpty() ? std::nullopt : std::optional(state);
    case ViewFilterMode::Catalog:
        return state.catalog.IsEmpty() ? std::nullopt : std::optional(state);
    case ViewFilterMode::Collections:
        return state.collections.empty() ? std::nullopt : std::optional(state);
    case ViewFilterMode::Calendar:
        return state.calendarRanges.empty() ? std::nullopt : std::optional(state);
    default:
        return {};
    }
}
