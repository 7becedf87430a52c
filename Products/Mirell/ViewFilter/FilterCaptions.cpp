#include "Products/Mirell/ViewFilter/FilterCaptions.h"

#include "Common/Settings/CCategoryTreeOptions.h"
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
    parts.append(List(ratings, 829, Match::Any));
    QStringList labels;
    for (const QString& label : selection.labels)
        labels.append(NameOfLabel(label));
    parts.append(List(labels, TextId(22346, "labels"), Match::Any));

    parts.append(List(
        Names(selection.keywords), TextId(22618, "keywords"), match.keywordTreeMatchAll ? Match::All : Match::Any));
    parts.append(List(Names(selection.categories), 814, match.categoryTreeMatchAll ? Match::All : Match::Any));
    parts.append(
        List(Names(selection.people), TextId(31160, "people"), match.peopleMatchAll ? Match::All : Match::Any));
    parts.append(List(selection.savedSearches, TextId(123006, "searches"),
        match.categoryTreeSavedSearchesMatchAll ? Match::All : Match::Any));
    parts.removeAll(QString());
    return parts.join(QStringLiteral(" %1 ").arg(Str(1322, "and")));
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

    const bool wholeMonths = from.day() == 1 && to.day() == to.daysInMonth();
    if (wholeMonths && from.month() == 1 && to.month() == 12)
        return span(QString::number(from.year()), QString::number(to.year()));
    if (wholeMonths)
        return span(
            locale.toString(from, QStringLiteral("MMMM yyyy")), locale.toString(to, QStringLiteral("MMMM yyyy")));
    static const QRegularExpression s_weekday(QStringLiteral("^dddd[\\s,]*|[\\s,]*dddd$"));
    const QString day = locale.dateFormat(QLocale::LongFormat).remove(s_weekday);
    if (first.time().hour() == 0 && last.time().hour() == 23)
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
        for (const auto& folder : state.folders)
            names.append(folder->GetDisplayName());
        return List(names, 815, Match::Any);
    case ViewFilterMode::Catalog:
        return DescribeCatalog(state.catalog, *match);
    case ViewFilterMode::Collections:
        return List(Names(state.collections), TextId(23449, "collections"),
            match->categoryTreeMatchAll ? Match::All : Match::Any);
    case ViewFilterMode::Calendar:
        for (const CalendarDateRange& range : state.calendarRanges)
            names.append(DescribeDateRange(range, Uses24Hours(options)));
        return List(names, 813, Match::Any);
    case ViewFilterMode::Search:
        names = {state.searchText, state.search.text};
        names.removeAll(QString());
        return names.isEmpty() ? Str(1255, "Search results")
                               : QStringLiteral("%1: %2").arg(Str(1255, "Search results"), names.join(u", "));
    }
    return {};
}

std::vector<FilterPart> SplitFilter(const CHistoryItem& state, orv::COptions& options)
{
    std::vector<FilterPart> parts;
    const auto addEach = [&](auto listOf, auto name) {
        const auto& list = listOf(state);
        for (auto item = list.begin(); item != list.end(); ++item) {
            auto& rest = listOf(parts.emplace_back(FilterPart{name(*item), state}).without);
            rest.erase(rest.begin() + (item - list.begin()));
        }
    };
    const auto itsName = [](const CatalogItem& item) { return item.name; };
    addEach(
        [](auto& of) -> auto& { return of.catalog.categories; }, itsName);
    addEach(
        [](auto& of) -> auto& { return of.catalog.keywords; }, itsName);
    addEach(
        [](auto& of) -> auto& { return of.catalog.people; }, itsName);
    addEach(
        [](auto& of) -> auto& { return of.collections; }, itsName);
    addEach(
        [](auto& of) -> auto& { return of.catalog.ratings; }, NameOfRating);
    addEach(
        [](auto& of) -> auto& { return of.catalog.labels; }, NameOfLabel);
    addEach(
        [](auto& of) -> auto& { return of.catalog.savedSearches; }, std::identity());
    addEach(
        [](auto& of) -> auto& { return of.calendarRanges; },
        [uses24Hours = Uses24Hours(options)](
            const CalendarDateRange& range) { return DescribeDateRange(range, uses24Hours); });
    for (const auto& [bit, text] : s_special)
        if (state.catalog.special & bit)
            parts.emplace_back(FilterPart{Str(text), state}).without.catalog.special &= ~bit;
    if (state.mode != ViewFilterMode::Search)
        return parts;
    const QString text = state.search.text;
    if (state.searchPane || !state.searchText.isEmpty() || text.isEmpty()) {
        CHistoryItem& rest
            = parts.emplace_back(state.searchText.isEmpty() ? Str(1255, "Search results") : state.searchText).without;
        rest.mode = ViewFilterMode::Search;
        rest.search = {.text = text, .textScopes = state.search.textScopes};
    }
    if (!text.isEmpty()) {
        CHistoryItem& rest = parts.emplace_back(text, state).without;
        rest.search.text.clear();
        rest.mode = !state.catalog.IsEmpty() ? ViewFilterMode::Catalog
            : !state.collections.empty()     ? ViewFilterMode::Collections
            : !state.calendarRanges.empty()  ? ViewFilterMode::Calendar
                                             : ViewFilterMode::Search;
    }
    return parts;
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
