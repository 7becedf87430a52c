#include "Common/Settings/CBrowserOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/Calendar/CCalendarCache.h"
#include "Products/Mirell/Calendar/CCalendarDateInfoCache.h"
#include "Products/Mirell/Calendar/CCalendarGrid.h"
#include "Products/Mirell/Calendar/CCalendarPictures.h"
#include "Products/Mirell/Calendar/CEventsListCtrl.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

using namespace Qt::StringLiterals;

namespace {

CalendarRange Days(int from, int to) // of June 2026
{
    return {ToHour(QDate(2026, 6, from)), ToHour(QDate(2026, 6, to)) + 24};
}

std::vector<std::pair<int, int>> Tell(const CalendarRanges& ranges)
{
    std::vector<std::pair<int, int>> days;
    for (const CalendarRange& range : ranges)
        days.emplace_back(ToDate(range.first).day(), ToDate(range.end - 1).day());
    return days;
}

class CalendarWindow : public TestWindow {
public:
    using TestWindow::TestWindow;
    void OnCalendarRangesSelected(const std::vector<CalendarDateRange>& dates) override
    {
        m_filter.SetCalendarRanges(dates);
    }
    void OnHistoryInvoked(const CHistoryItem& item) override { m_filter.InvokeHistory(item); }
};

} // namespace

TEST(Calendar, ChosenDatesStayInOrderAndJoin)
{
    using Pairs = std::vector<std::pair<int, int>>;
    CalendarRanges chosen;
    chosen.Add(Days(9, 12));
    chosen.Add(Days(20, 20));
    chosen.Add(Days(2, 3));
    EXPECT_EQ(Tell(chosen), (Pairs{{2, 3}, {9, 12}, {20, 20}}));
    chosen.Add(Days(13, 14)); // touches
    chosen.Remove(Days(11, 11));
    EXPECT_EQ(Tell(chosen), (Pairs{{2, 3}, {9, 10}, {12, 14}, {20, 20}}));
    EXPECT_FALSE(chosen.Contains(Days(10, 12)));
    chosen.Add(Days(3, 19));
    EXPECT_EQ(Tell(chosen), (Pairs{{2, 20}}));

    // The filter of the window keeps them, and history brings them back.
    EXPECT_EQ(CalendarRanges(chosen.ToDates()), chosen);
    const auto dates = chosen.ToDates();
    EXPECT_EQ(ToHour(dates[0].last), ToHour(QDate(2026, 6, 20), 23));
}

TEST(Calendar, StepsOverEveryBorder)
{
    using enum CalendarUnit;
    const struct {
        CalendarUnit unit;
        QDate from;
        int steps;
        QDate to;
    } cases[] = {
        {Day, {2024, 2, 28}, 2, {2024, 3, 1}},
        {Month, {2024, 1, 31}, 1, {2024, 2, 1}},
        {Month, {2024, 1, 31}, -1, {2023, 12, 1}},
        {Year, {2024, 2, 29}, 1, {2025, 1, 1}},
        {Year, {1826, 7, 4}, -1, {1825, 1, 1}},
        {Month, {1601, 1, 1}, -5, {1601, 1, 1}},
    };
    for (const auto& [unit, from, steps, to] : cases)
        EXPECT_EQ(ToDate(AddUnits(unit, ToHour(from, 5), steps)), to) << from.toString(Qt::ISODate).toStdString();

    const CalendarHour last = ToHour(static_cast<orv::FileTime>(INT64_MAX));
    EXPECT_EQ(ToDate(last).year(), 9999);
    for (const CalendarUnit unit : {Year, Month, Day, Hour})
        EXPECT_TRUE(RangeOf(unit, last).Contains({last, last + 1}));
}

TEST(Calendar, ADateTakesThePlaceOfAFolderAndNarrowsASearch)
{
    const TestPictures pictures;
    const QTemporaryDir home;
    CalendarWindow window{{home.filePath(u"Catalog"_s)}};
    ASSERT_TRUE(window.Browse(pictures.Path()));
    CCalendarChoice choice(window, nullptr);
    const CHistoryItem& shown = window.m_filter.GetState();
    const auto choose = [&](int day) {
        CalendarRanges ranges;
        if (day != 0)
            ranges.Add(Days(day, day));
        choice.Choose(ranges, Days(std::max(day, 1), std::max(day, 1)).first);
        return QTest::qWaitFor([&] { return CalendarRanges(shown.calendarRanges) == ranges; });
    };

    ASSERT_TRUE(choose(9));
    EXPECT_EQ(shown.mode, ViewFilterMode::Calendar);
    window.m_filter.GoBack();
    EXPECT_TRUE(choice.Get().IsEmpty());
    window.m_filter.GoForward();
    EXPECT_TRUE(choice.Get().Contains(Days(9, 9)));

    window.GetOptions()->Get<orv::CBrowserOptions>()->simpleSearchDBOnly = false;
    window.m_filter.SearchText(u"boat"_s);
    ASSERT_TRUE(choose(10));
    EXPECT_EQ(shown.search.text, u"boat"_s);
    ASSERT_TRUE(choose(0));
    EXPECT_EQ(shown.search.text, u"boat"_s);

    ASSERT_TRUE(window.Browse(pictures.Path()));
    window.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarCombines = true;
    ASSERT_TRUE(choose(9));
    EXPECT_EQ(shown.search.folders.GetCount(), 1);
    ASSERT_TRUE(choose(0));
    EXPECT_TRUE(shown.ListsFolders());
}

TEST(Calendar, ADayKeepsItsTextWhenItGetsAPicture)
{
    const TestPictures pictures;
    const QTemporaryDir home;
    CDataManager data({home.filePath(u"Catalog"_s)});
    const DirEntryRefCountPtr red = data.GetEntryForPath(pictures.Path(u"red.jpg"_s));
    ASSERT_TRUE(red->SetRating(1)); // so the catalog knows it
    const QDate day(2026, 6, 18);
    CCalendarDateInfoCache(data).SetDescription(day, u"Regatta"_s); // the last thing before the program ends

    CCalendarDateInfoCache days(data);
    QString told;
    QObject::connect(&days, &CCalendarDateInfoCache::Failed, [&](const QString& sentence) { told = sentence; });
    days.SetCover(day, red); // before anything was read
    ASSERT_TRUE(QTest::qWaitFor([&] { return days.Get(day).cover != 0; }));
    EXPECT_EQ(days.Get(day).description, u"Regatta"_s);

    days.SetCover(day, data.GetEntryForPath(pictures.Path(u"green.jpg"_s)));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty(); }));
    EXPECT_EQ(days.Get(day).cover, red->GetAssetID(LoadMode::Catalog));
    days.ResetCovers({day});
    ASSERT_TRUE(QTest::qWaitFor([&] { return days.Get(day).cover == 0; }));
    EXPECT_EQ(days.Get(day).description, u"Regatta"_s);
}

TEST(Calendar, WhatIsTypedForADayTakesNothingAwayAndStaysWhenItIsRefused)
{
    const QTemporaryDir home;
    CDataManager data({home.filePath(u"Catalog"_s)});
    const QDate day(2026, 6, 18);
    CCalendarDateInfoCache(data).SetDescription(day, u"Regatta"_s);
    CCalendarDateInfoCache days(data);
    days.SetDescription(day, u"Sun"_s); // before anything was read
    EXPECT_TRUE(QTest::qWaitFor([&] { return days.Get(day).description == u"Regatta\nSun"_s; }));

    QString told;
    QObject::connect(&days, &CCalendarDateInfoCache::Failed, [&](const QString& sentence) { told = sentence; });
    const QString tooLong(CCalendarDateInfoCache::LongestDescription + 1, u'a');
    days.SetDescription(day, tooLong);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !told.isEmpty(); }));
    EXPECT_EQ(days.Get(day).description, tooLong);

    // Together they are too long: who shall shorten them must see both.
    const QString longest = tooLong.chopped(1), both = u"Regatta\nSun\n"_s + longest;
    auto later = std::make_unique<CCalendarDateInfoCache>(data);
    later->SetDescription(day, longest);
    EXPECT_TRUE(QTest::qWaitFor([&] { return later->Get(day).description == both; }));
    later->SetDescription(day, u"Sunny"_s);
    later.reset(); // writes it
    later = std::make_unique<CCalendarDateInfoCache>(data);
    EXPECT_TRUE(QTest::qWaitFor([&] { return later->Get(day).description == u"Sunny"_s; }));
}

// The panes with one picture in the catalog, which is dated now.
struct CalendarPanes : testing::Test {
    CalendarPanes()
    {
        EXPECT_TRUE(window.GetDataManager()->GetEntryForPath(pictures.Path(u"red.jpg"_s))->SetRating(1));
        window.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarTagName = MDSF_FILE_MODIFIED;
        counts.SetShown(true);
        EXPECT_TRUE(QTest::qWaitFor([&] { return !counts.GetSpan().IsEmpty(); }));
    }

    const TestPictures pictures;
    const QTemporaryDir home;
    CalendarWindow window{{home.filePath(u"Catalog"_s)}};
    CCalendarCache counts{window, nullptr};
    CCalendarChoice choice{window, nullptr};
    CCalendarPictures covers{*window.GetDataManager(), counts, nullptr, nullptr};
};

TEST_F(CalendarPanes, ASecondCtrlClickOnAWeekdayTakesItAway)
{
    CCalendarGrid grid(CalendarMode::Month, {window, counts, choice, covers, nullptr}, nullptr);
    grid.resize(300, 240); // one month
    grid.show();

    QTest::mouseClick(&grid, Qt::LeftButton, {}, {30, 10});
    const CalendarRanges first = choice.Get();
    QTest::mouseClick(&grid, Qt::LeftButton, Qt::ControlModifier, {70, 10});
    EXPECT_GE(std::distance(choice.Get().begin(), choice.Get().end()), 4);
    EXPECT_NE(choice.Get(), first);
    QTest::mouseClick(&grid, Qt::LeftButton, Qt::ControlModifier, {70, 10});
    EXPECT_EQ(choice.Get(), first);
}

TEST_F(CalendarPanes, TheEventsShowWhatWasChosenWhileTheyWereHidden)
{
    CEventsListCtrl events({window, counts, choice, covers, nullptr}, nullptr);
    events.show();
    events.hide();
    CalendarRanges day;
    day.Add(RangeOf(CalendarUnit::Day, counts.GetSpan().first));
    choice.Choose(day, counts.GetSpan().first);
    events.show();
    EXPECT_EQ(events.GetSelectedRows().size(), 1U);
}
