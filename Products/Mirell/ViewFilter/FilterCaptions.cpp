#include "Products/Mirell/ViewFilter/FilterCaptions.h"

#include "Common/Settings/CCategoryTreeOptions.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CommandActions.h"
#include "Products/Mirell/Controls/CColorLabelMapper.h"
#include "Products/Mirell/Shell/Commands.h"

#include <QLocale>
#include <QRegularExpression>

using orv::Str;
using orv::TextId;

namespace {

constexpr qsizetype s_mostNames = 3; // more than that are only counted

// Several of a kind.
constexpr int s_folders = 815, s_dates = 813, s_ratings = 829, s_categories = 814;
constexpr int s_labels = TextId(22346, "labels"), s_keywords = TextId(22618, "keywords");
constexpr int s_people = TextId(31160, "people"), s_searches = TextId(123006, "searches");
constexpr int s_properties = TextId(12110, "properties"), s_collections = TextId(23449, "collections");

enum class Match { Any, All };

// "2 keywords: Lake and Snow"; a single one is just named.
QString List(const QStringList& names, int plural, Match match)
{
    if (names.size() <= 1)
        return names.value(0);
    const QString head = QStringLiteral("%1 %2").arg(names.size()).arg(Str(plural));
    if (names.size() > s_mostNames)
        return match == Match::All ? QStringLiteral("%1 %2").arg(Str(811, "All"), head) : head;
    const QString joiner = Str(match == Match::All ? TextId(1320, "and") : TextId(1321, "or"));
    return QStringLiteral("%1: %2 %3 %4").arg(head, names.mid(0, names.size() - 1).join(u", "), joiner, names.last());
}

QString Join(QStringList parts)
{
    parts.removeAll(QString());
    return parts.join(QStringLiteral(" %1 ").arg(Str(1322, "and")));
}

QStringList Names(const std::vector<CatalogItem>& items)
{
    QStringList names;
    for (const CatalogItem& item : items)
        names.append(item.name);
    return names;
}

constexpr struct {
    uint32_t bit;
    int text;
} s_special[] = {
    {SpecialImageWell, TextId(1398, "All pictures")},
    {SpecialVideos, TextId(41029, "Videos")},
    {SpecialEmbedPending, TextId(21702, "Data to embed")},
    {SpecialUncategorized, TextId(1399, "No category")},
    {SpecialNoKeywords, TextId(22809, "No keywords")},
    {SpecialTagged, 155},
    {SpecialUnnamedFaces, TextId(32248, "Unnamed faces")},
    {SpecialAutomaticFaces, TextId(32262, "Automatically named faces")},
    {SpecialSuggestedFaces, TextId(32660, "Suggested names")},
};

QString NameOfRating(int rating)
{
    return rating == 0 ? Str(1397, "Not rated") : CommandName(Cmd::RateNone + rating);
}

QString NameOfLabel(const QString& label)
{
    return label.isEmpty() ? Str(22352, "No label") : label;
}

QString DescribeCatalog(const CatalogSelection& selection, const orv::CCategoryTreeOptions& match)
{
    QStringList parts;
    for (const auto& [bit, text] : s_special)
        if (selection.special & bit)
            parts.append(Str(text));

    QStringList ratings;
    for (const int rating : std::set(selection.ratings.begin(), selection.ratings.end()))
        ratings.append(NameOfRating(rating));
    parts.append(List(ratings, s_ratings, Match::Any));
    QStringList labels;
    for (const QString& label : selection.labels)
        labels.append(NameOfLabel(label));
    parts.append(List(labels, s_labels, Match::Any));

    parts.append(List(Names(selection.keywords), s_keywords, match.keywordTreeMatchAll ? Match::All : Match::Any));
    parts.append(List(Names(selection.categories), s_categories, match.categoryTreeMatchAll ? Match::All : Match::Any));
    parts.append(List(Names(selection.people), s_people, match.peopleMatchAll ? Match::All : Match::Any));
    QStringList properties;
    for (const CatalogProperty& property : selection.properties)
        properties.append(property.name);
    parts.append(List(properties, s_properties, Match::Any));
    parts.append(
        List(selection.savedSearches, s_searches, match.categoryTreeSavedSearchesMatchAll ? Match::All : Match::Any));
    return Join(parts);
}

QString DescribeCollections(const CHistoryItem& state, const orv::CCategoryTreeOptions& match)
{
    return List(Names(state.collections), s_collections, match.categoryTreeMatchAll ? Match::All : Match::Any);
}

QString DescribeFolders(const CHistoryItem& state)
{
    QStringList names;
    for (const auto& folder : state.folders)
        names.append(folder->GetDisplayName());
    return List(names, s_folders, Match::Any);
}

QString DescribeDates(const CHistoryItem& state, orv::COptions& options)
{
    QStringList names;
    for (const CalendarDateRange& range : state.calendarRanges)
        names.append(DescribeDateRange(range, Uses24Hours(options)));
    return List(names, s_dates, Match::Any);
}

QString DescribeCombined(const CHistoryItem& state, const orv::CCategoryTreeOptions& match, orv::COptions& options)
{
    const auto ifCounts
        = [&](ViewFilterMode part, const QString& text) { return state.Counts(part) ? text : QString(); };
    const QString text = Join({ifCounts(ViewFilterMode::Folders, DescribeFolders(state)),
        ifCounts(ViewFilterMode::Catalog, DescribeCatalog(state.catalog, match)),
        ifCounts(ViewFilterMode::Collections, DescribeCollections(state, match)),
        ifCounts(ViewFilterMode::Calendar, DescribeDates(state, options)), state.search.text});
    return text.isEmpty() ? Str(816, "Nothing is selected.") : text;
}

int64_t IdOf(const CatalogItem& item)
{
    return item.id;
}
int64_t IdOf(int rating)
{
    return rating;
}
int64_t IdOf(const QString& label)
{
    return label.isEmpty() ? 0 : 1; // its name tells the rest
}
int64_t IdOf(const auto& /*hasNone*/)
{
    return 0;
}

} // namespace

bool Uses24Hours(orv::COptions& options)
{
    return options.Get<orv::CCalendarViewOptions>()->calendarUse24HourClock
        || !QLocale().timeFormat(QLocale::ShortFormat).contains(u'a', Qt::CaseInsensitive); // as in "h:mm AP"
}

QString DescribeDateRange(const CalendarDateRange& range, bool uses24Hours)
{
    const QDateTime first = orv::ToQDateTime(range.first).toUTC(), last = orv::ToQDateTime(range.last).toUTC();
    const QDate from = first.date(), to = last.date();
    const QLocale locale;
    const auto span
        = [](const QString& a, const QString& b) { return a == b ? a : QStringLiteral("%1 – %2").arg(a, b); };

    const bool wholeDays = first.time().hour() == 0 && last.time().hour() == 23;
    const bool wholeMonths = wholeDays && from.day() == 1 && to.day() == to.daysInMonth();
    if (wholeMonths && from.month() == 1 && to.month() == 12)
        return span(QString::number(from.year()), QString::number(to.year()));
    if (wholeMonths)
        return span(
            locale.toString(from, QStringLiteral("MMMM yyyy")), locale.toString(to, QStringLiteral("MMMM yyyy")));
    static const QRegularExpression s_weekday(QStringLiteral("^dddd[\\s,]*|[\\s,]*dddd$"));
    const QString day = locale.dateFormat(QLocale::LongFormat).remove(s_weekday);
    if (wholeDays)
        return span(locale.toString(from, day), locale.toString(to, day));
    const QString hour = uses24Hours ? QStringLiteral("HH:mm") : QStringLiteral("h:mm AP");
    const QString moment = day + QStringLiteral(", ") + hour;
    return span(locale.toString(first, moment), locale.toString(last, from == to ? hour : moment));
}

QString DescribeFilter(const CHistoryItem& state, orv::COptions& options)
{
    const auto match = options.Get<orv::CCategoryTreeOptions>().Lock();
    QStringList names;
    switch (state.mode) {
    case ViewFilterMode::Folders:
        return DescribeFolders(state);
    case ViewFilterMode::Catalog:
        return DescribeCatalog(state.catalog, *match);
    case ViewFilterMode::Collections:
        return DescribeCollections(state, *match);
    case ViewFilterMode::Calendar:
        return DescribeDates(state, options);
    case ViewFilterMode::Combined:
        return DescribeCombined(state, *match, options);
    case ViewFilterMode::Search:
        names = {state.searchText, state.search.text};
        names.removeAll(QString());
        return names.isEmpty() ? Str(1255, "Search results")
                               : QStringLiteral("%1: %2").arg(Str(1255, "Search results"), names.join(u", "));
    }
    return {};
}

QString DescribeEmptyList(const CHistoryItem& state, orv::COptions& options)
{
    const int viewBy = options.Get<orv::CFileListOptions>()->viewByRating;
    if (const QString shown = DescribeViewBy(static_cast<ViewBy>(viewBy)); !shown.isEmpty())
        return Str(208, "There are no files to show for “%1”").arg(shown);
    switch (state.mode) {
    case ViewFilterMode::Folders:
        return Str(1329, "This folder has no files to show.");
    case ViewFilterMode::Catalog:
        return Str(!state.catalog.savedSearches.isEmpty() ? TextId(1336, "No files were found.")
                : !state.catalog.properties.empty()       ? TextId(204, "No files have this property.")
                                                          : TextId(1330, "No files match the selected categories"));
    case ViewFilterMode::Calendar:
        return Str(1331, "There are no files with these dates.");
    case ViewFilterMode::Search:
        return Str(1336, "No files were found.");
    case ViewFilterMode::Collections:
        return Str(1319, "There are no files to show.");
    case ViewFilterMode::Combined:
        return DescribeFilter(state, options) == Str(816, "Nothing is selected.")
            ? Str(816, "Nothing is selected.")
            : Str(1332, "No files match the selected folders, categories and dates.");
    }
    return {};
}

std::vector<FilterPart> SplitFilter(const CHistoryItem& state, orv::COptions& options)
{
    using enum ViewFilterMode;
    std::vector<FilterPart> parts;
    const auto add = [&](const QString& text, ViewFilterMode of, int kind) -> FilterPart& {
        return parts.emplace_back(
            FilterPart{text, of, kind, !state.IsCombined() || state.Counts(of), {}, state, state});
    };
    const auto addEach = [&](ViewFilterMode of, int kind, CatalogKind itemKind, auto listOf, auto name) {
        const auto& list = listOf(state);
        for (auto item = list.begin(); item != list.end(); ++item) {
            FilterPart& part = add(name(*item), of, kind);
            part.item = {.kind = itemKind, .id = IdOf(*item), .name = part.text};
            auto& rest = listOf(part.without);
            rest.erase(rest.begin() + (item - list.begin()));
            listOf(part.alone) = {*item};
        }
    };
    const auto itsName = [](const auto& item) { return item.name; };
    if (state.IsCombined())
        for (const DirEntryRefCountPtr& folder : state.folders) {
            FilterPart& part = add(folder->GetDisplayName(), Folders, s_folders);
            part.without.folders.RemoveIf([&](const auto& other) { return other == folder; });
            part.alone.folders = CDirRefTable({folder});
        }
    addEach(
        Catalog, s_categories, CatalogKind::Category, [](auto& of) -> auto& { return of.catalog.categories; }, itsName);
    addEach(
        Catalog, s_keywords, CatalogKind::Keyword, [](auto& of) -> auto& { return of.catalog.keywords; }, itsName);
    addEach(
        Catalog, s_people, CatalogKind::Person, [](auto& of) -> auto& { return of.catalog.people; }, itsName);
    addEach(
        Collections, s_collections, CatalogKind::Collection, [](auto& of) -> auto& { return of.collections; }, itsName);
    addEach(
        Catalog, s_ratings, CatalogKind::Rating, [](auto& of) -> auto& { return of.catalog.ratings; }, NameOfRating);
    addEach(
        Catalog, s_labels, CatalogKind::Label, [](auto& of) -> auto& { return of.catalog.labels; }, NameOfLabel);
    addEach(
        Catalog, s_properties, CatalogKind::Field, [](auto& of) -> auto& { return of.catalog.properties; }, itsName);
    addEach(
        Catalog, s_searches, CatalogKind::SavedSearch, [](auto& of) -> auto& { return of.catalog.savedSearches; },
        std::identity());
    addEach(
        Calendar, s_dates, CatalogKind::Heading, [](auto& of) -> auto& { return of.calendarRanges; },
        [uses24Hours = Uses24Hours(options)](
            const CalendarDateRange& range) { return DescribeDateRange(range, uses24Hours); });
    for (const auto& [bit, text] : s_special)
        if (state.catalog.special & bit) {
            FilterPart& part = add(Str(text), Catalog, text);
            part.item = {.kind = CatalogKind::Special, .id = bit, .name = part.text};
            part.without.catalog.special &= ~bit;
        }

    const QString text = state.search.text;
    const bool hasConditions
        = state.mode == Search && (state.searchPane || !state.searchText.isEmpty() || text.isEmpty());
    const ViewFilterMode withoutSearch = !state.catalog.IsEmpty() ? Catalog
        : !state.collections.empty()                              ? Collections
        : !state.calendarRanges.empty()                           ? Calendar
                                                                  : Search;
    if (hasConditions) {
        CHistoryItem& rest
            = add(state.searchText.isEmpty() ? Str(1255, "Search results") : state.searchText, Search, 0).without;
        rest.Forget(static_cast<int>(Folders));
        rest.searchPane.reset();
        rest.searchText.clear();
        rest.search = {.text = text, .textScopes = state.search.textScopes};
        if (text.isEmpty())
            rest.mode = withoutSearch;
    }
    if (!text.isEmpty()) {
        FilterPart& part = add(text, Search, 0);
        part.counts = true;
        part.without.search.text.clear();
        part.without.search.onDiskToo = false;
        if (state.mode == Search && !hasConditions && state.search.folders.IsEmpty())
            part.without.mode = withoutSearch;
    }
    return parts;
}

QString DescribeSeveral(const FilterPart& part, int count, orv::COptions& options)
{
    if (part.kind == s_properties) // of one field any, of several all
        return QStringLiteral("%1 %2").arg(count).arg(Str(part.kind));
    const auto match = options.Get<orv::CCategoryTreeOptions>().Lock();
    bool all = false;
    if (part.kind == s_keywords)
        all = match->keywordTreeMatchAll;
    else if (part.kind == s_people)
        all = match->peopleMatchAll;
    else if (part.kind == s_searches)
        all = match->categoryTreeSavedSearchesMatchAll;
    else if (part.kind == s_categories || part.kind == s_collections)
        all = match->categoryTreeMatchAll;
    return Str(all ? TextId(122205, "All %1 %2") : TextId(122206, "Any of %1 %2")).arg(count).arg(Str(part.kind));
}

QString DescribeViewBy(ViewBy viewBy)
{
    const int number = static_cast<int>(viewBy);
    if (number >= 1 && number <= 5)
        return Str(2115 + number - 1);
    if (viewBy >= ViewBy::FirstLabel && viewBy < ViewBy::AnyLabel)
        return CColorLabelMapper::GetLabelName(number - static_cast<int>(ViewBy::FirstLabel) + 1);
    switch (viewBy) {
    case ViewBy::NotRated:
        return Str(1397, "Not rated");
    case ViewBy::Rated:
        return Str(211, "Any rating");
    case ViewBy::Tagged:
        return Str(155, "Tagged");
    case ViewBy::NotTagged:
        return Str(210, "Not tagged");
    case ViewBy::Uncategorized:
        return Str(1399, "No category");
    case ViewBy::NoLabel:
        return Str(22352, "No label");
    case ViewBy::AnyLabel:
        return Str(22345, "Any label");
    case ViewBy::NoKeywords:
        return Str(22809, "No keywords");
    case ViewBy::InNoCollection:
        return Str(123073, "In no collection");
    case ViewBy::Category:
        return Str(121107, "One category");
    case ViewBy::Collection:
        return Str(121108, "One collection");
    default:
        return {};
    }
}
