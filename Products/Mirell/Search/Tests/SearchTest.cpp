#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Settings/CGlobalOptions.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/Search/CSearchMainWnd.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <QFile>
#include <QMenu>
#include <QTemporaryDir>
#include <QToolButton>

#include <gmock/gmock.h>

namespace {

using enum typQueryPhraseOper;
using testing::IsEmpty;

CSearchProperty Rule(METADATA_TAG field, typQueryPhraseOper oper)
{
    CSearchProperty rule(field);
    rule.oper = oper;
    return rule;
}

TEST(SavedSearch, ComesBackAsItWasSaved)
{
    SavedSearch search;
    search.words = {QStringLiteral("sea"), QStringLiteral("Ålesund")};
    search.fileMask = QStringLiteral("*.nef; img*");
    search.textOptions = SearchText::Captions | SearchText::PicturesOnly;
    search.isLimited = true;
    search.categories = {QStringLiteral("Places\\Lakes")};
    search.folders = {QStringLiteral("/home/ann/Pictures")};
    search.withSubfolders = false;

    CSearchProperty rating = Rule(MDSF_DB_RATING, Between), caption = Rule(MDSF_DB_CAPTION, Contains);
    rating.numbers = {2, 4};
    caption.text = QStringLiteral("two words");
    CSearchProperty date = Rule(MDSF_EXIF_DATETIMEORIGINAL, AtMost), tagged = Rule(MDSF_DB_ISTAGGED, Equal);
    date.dates[1] = orv::ToFileTime({{2024, 5, 17}, {13, 30}, Qt::UTC});
    date.dates[0] = orv::FileTime::None;
    tagged.yes = false;
    search.rules = {rating, caption, date, tagged};
    ASSERT_TRUE(SaveSavedSearch(QStringLiteral("Lakes.2024"), search, nullptr));

    const auto loaded = LoadSavedSearch(QStringLiteral("Lakes.2024"), nullptr);
    ASSERT_TRUE(loaded);
    search.rules[2].dates[0] = loaded->rules.at(2).dates[0]; // not used with "on or before"
    EXPECT_EQ(*loaded, search);
    EXPECT_EQ(EnumSavedSearches(), QStringList(QStringLiteral("Lakes.2024")));

    ASSERT_TRUE(RenameSavedSearch(QStringLiteral("Lakes.2024"), QStringLiteral("Lakes")));
    EXPECT_EQ(EnumSavedSearches(), QStringList(QStringLiteral("Lakes")));

    // A folder becomes private.
    ASSERT_TRUE(ForgetInSavedSearches([&](const QString& folder) { return folder == search.folders[0]; }));
    search.folders.clear();
    search.hasLostFolders = true; // it finds nothing, and not all lakes
    EXPECT_EQ(LoadSavedSearch(QStringLiteral("Lakes"), nullptr).value(), search);
    ASSERT_TRUE(DeleteSavedSearch(QStringLiteral("Lakes")));
}

TEST(SavedSearch, DamagedFilesLoadAsFarAsTheyGoOrNotAtAll)
{
    SavedSearch search;
    search.words = {QStringLiteral("sea"), QStringLiteral("sun")};
    search.rules = {Rule(MDSF_DB_RATING, Equal)};
    ASSERT_TRUE(SaveSavedSearch(QStringLiteral("damaged"), search, nullptr));
    QFile file(orv::CGlobalOptions::GetSavedSearchesFolder() + QStringLiteral("/damaged.search"));
    ASSERT_TRUE(file.open(QIODevice::ReadWrite));
    const QByteArray whole = file.readAll();
    for (qsizetype length = 0; length < whole.size(); ++length) {
        SCOPED_TRACE(length);
        ASSERT_TRUE(file.resize(length));
        const auto loaded = LoadSavedSearch(QStringLiteral("damaged"), nullptr);
        if (length < 12) {
            EXPECT_FALSE(loaded);
        } else if (loaded) {
            EXPECT_THAT(loaded->rules, IsEmpty()) << "the last part is cut";
            EXPECT_EQ(loaded->words, search.words);
        }
        ASSERT_TRUE(file.resize(0) && file.seek(0) && file.write(whole) == whole.size() && file.flush());
    }
}

TEST(SavedSearch, FindsTheSameInAnotherCatalog)
{
    const QTemporaryDir folder;
    CDataManager here{{folder.filePath(QStringLiteral("here"))}}, there{{folder.filePath(QStringLiteral("there"))}};
    ASSERT_TRUE(here.GetMetadataHandler() && there.GetMetadataHandler());
    const auto obtain = [](CDataManager& data, const char* format) {
        return data.GetMetadataHandler()->ObtainLookupItem(MDSF_IMAGE_TYPE, QString::fromLatin1(format))->LLITEM_ID;
    };
    SavedSearch search{.rules = {Rule(MDSF_IMAGE_TYPE, AnyOf), Rule(MDSF_IMAGE_TYPE, AnyOf)}};
    search.rules[0].chosen = {obtain(here, "Drawing")};
    search.rules[1].chosen = {obtain(here, "Unknown there")};
    ASSERT_NE(obtain(there, "Another"), 0);
    const int64_t drawing = obtain(there, "Drawing");
    const QString name = QStringLiteral("Drawings");
    for (CDataManager* const data : {&here, &there}) {
        ASSERT_TRUE(SaveSavedSearch(name, search, here.GetMetadataHandler()));
        const auto loaded = LoadSavedSearch(name, data->GetMetadataHandler());
        ASSERT_TRUE(loaded && loaded->rules.size() == 2);
        EXPECT_EQ(loaded->rules[0].chosen[0], data == &here ? search.rules[0].chosen[0] : drawing);
        EXPECT_EQ(loaded->rules[1].chosen[0], data == &here ? search.rules[1].chosen[0] : -1);
    }
    const auto elsewhere = LoadSavedSearch(name, there.GetMetadataHandler());
    ASSERT_TRUE(elsewhere && SaveSavedSearch(name, *elsewhere, there.GetMetadataHandler()));
    EXPECT_EQ(LoadSavedSearch(name, here.GetMetadataHandler()).value(), search) << "though one isn't known there";
    ASSERT_TRUE(SaveSavedSearch(name, search, nullptr)); // as before there were texts
    EXPECT_EQ(LoadSavedSearch(name, here.GetMetadataHandler()).value(), search);
    ASSERT_TRUE(DeleteSavedSearch(name));
}

TEST(SearchProperty, ComesBackFromTheRulesOfASmartCollection)
{
    const QTemporaryDir folder;
    CDataManager data{{folder.filePath(QStringLiteral("Catalog"))}};
    ASSERT_TRUE(data.GetDatabase());
    const CMetadataHandler& fields = *data.GetMetadataHandler();

    CSearchProperty rating = Rule(MDSF_DB_RATING, Between), caption = Rule(MDSF_DB_CAPTION, AnyOf);
    rating.numbers = {2, 4};
    caption.text = QStringLiteral("sea \"dark blue\"");
    CSearchProperty date = Rule(MDSF_EXIF_DATETIMEORIGINAL, AtLeast), tagged = Rule(MDSF_DB_ISTAGGED, Equal);
    date.dates[0] = orv::ToFileTime({{2024, 5, 17}, {13, 30}, Qt::UTC});
    tagged.yes = false;
    CSearchProperty shutter = Rule(MDSF_EXIF_EXPOSURETIME, Equal);
    shutter.rationals[0] = {1, 3200};
    EXPECT_EQ(shutter.BuildPhrase(fields)->GetValues().value(0).toDouble(), 1.0 / 3200);
    CSearchProperty brightness = Rule(MDSF_EXIF_EXPOSUREBIASVALUE, Between);
    brightness.rationals = {{{-2, 3}, {7, 10}}};
    CSearchProperty aperture = Rule(MDSF_EXIF_FNUMBER, Between); // as somebody typed them
    aperture.rationals = {{{333, 1000}, {998, 1000}}};
    CSearchProperty lately = Rule(MDSF_DB_DATEADDED, InLast);
    lately.SetDays(30);
    for (const CSearchProperty& rule : {rating, caption, date, tagged, shutter, brightness, aperture, lately}) {
        const auto phrase = rule.BuildPhrase(fields);
        ASSERT_TRUE(phrase);
        EXPECT_EQ(CSearchProperty::FromPhrase(*phrase, fields), rule);
    }
}

// Ten hours ahead of UTC, in which the catalog holds the dates of files, but not those of cameras.
TEST(SearchProperty, RulesFindWhatPeopleSeeInTheList)
{
    const QByteArray zone = qgetenv("TZ");
    const auto setZone = [](const QByteArray& name) {
        name.isEmpty() ? qunsetenv("TZ") : qputenv("TZ", name);
        tzset();
    };
    setZone("AAA-10");
    const auto restore = qScopeGuard([&] { setZone(zone); });
    const auto clock = [](const QDateTime& time) { return orv::ToFileTime({time.date(), time.time(), Qt::UTC}); };
    const QDateTime morning({2024, 5, 17}, {8, 0});

    const TestPictures pictures;
    QFile note(pictures.Path(QStringLiteral("note.txt")));
    ASSERT_TRUE(note.open(QIODevice::WriteOnly) && note.setFileTime(morning, QFileDevice::FileModificationTime));
    const QTemporaryDir folder;
    CDataManager data{{folder.filePath(QStringLiteral("Catalog"))}};
    CDirRefTable all;
    ASSERT_TRUE(CBrowseAndScanManager::BrowsePath(data, pictures.Path(), all, false, {}));
    ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(data, all, {}, {}));
    const auto red = data.GetEntryForPath(pictures.Path(QStringLiteral("red.jpg")));
    ASSERT_TRUE(red->SetCatalogDate(clock(QDateTime::currentDateTime().addSecs(-60))) && red->SetRating(1)
        && red->SetCaption(QStringLiteral("Sunset")));

    const auto with = [](CSearchProperty rule, auto member, auto value) {
        rule.*member = value;
        return rule;
    };
    using P = CSearchProperty;
    const std::pair<CSearchProperty, const char*> cases[] = {
        {with(Rule(MDSF_IMAGE_WIDTH, Less), &P::numbers, std::array{400.0, 0.0}), "blue.jpg green.jpg red.jpg"},
        {with(Rule(MDSF_EXIF_ISOSPEEDRATINGS, Between), &P::numbers, std::array{0.0, 400.0}), ""},
        {with(Rule(MDSF_DB_RATING, Less), &P::numbers, std::array{3.0, 0.0}), "red.jpg"},
        {with(Rule(MDSF_FILE_MODIFIED, Between), &P::dates, std::array{clock(morning), clock(morning.addSecs(60))}),
            "note.txt"},
        {Rule(MDSF_DB_DATE, InLast), "red.jpg"},
        {with(Rule(MDSF_DB_ISEDITED, Equal), &P::yes, false), "blue.jpg green.jpg note.txt red.jpg"},
        {with(Rule(MDSF_DB_CAPTION, BeginsWith), &P::text, QStringLiteral("sun")), "red.jpg"},
        {with(Rule(MDSF_DB_CAPTION, Equal), &P::text, QStringLiteral("sun")), ""},
    };
    for (const auto& [rule, expected] : cases) {
        QStringList names;
        const CatalogQuery query = MakeCatalogQuery({.textOptions = 0, .rules = {rule}}, data);
        const auto take = [&](const CDirRefTable& found) {
            for (const auto& entry : found)
                names.append(entry->GetName());
            return true;
        };
        EXPECT_EQ(RunCatalogQuery(data, query, {}, take), CatalogResult::Done);
        names.sort();
        EXPECT_EQ(names.join(u' ').toStdString(), expected) << rule.Describe().toStdString();
    }
}

TEST(SavedSearch, ARuleAboutPictureTypesFindsVideosThoughOnlyPicturesAreWanted)
{
    CDataManager data{{}};
    CSearchProperty type = Rule(MDSF_IMAGE_TYPE, AnyOf);
    EXPECT_TRUE(MakeCatalogQuery({.rules = {type}}, data).special & SpecialPictures) << "it says nothing yet";
    type.chosen = {7};
    EXPECT_FALSE(MakeCatalogQuery({.rules = {type}}, data).special & SpecialPictures);
}

TEST(SearchPane, BackBringsTheFieldsOfThatSearch)
{
    const TestPictures pictures;
    TestWindow window;
    ASSERT_TRUE(window.Browse(pictures.Path()));
    CSearchMainWnd pane(window, nullptr);
    const auto searchFor = [&](const QString& word) {
        SavedSearch search;
        search.words = {word};
        pane.SetSearch(search);
        pane.StartSearch();
        return QTest::qWaitFor([&] { return window.m_filter.GetState().searchText == word; });
    };
    ASSERT_TRUE(searchFor(QStringLiteral("sea")));
    ASSERT_TRUE(searchFor(QStringLiteral("sun")));
    window.m_filter.GoBack();
    EXPECT_EQ(pane.GetSearch().words, QStringList(QStringLiteral("sea")));
    window.m_filter.GoBack();
    EXPECT_EQ(pane.GetSearch().words, QStringList(QStringLiteral("sea"))) << "folders leave the fields alone";
    window.m_filter.GoForward();
    window.m_filter.GoForward();
    EXPECT_EQ(pane.GetSearch().words, QStringList(QStringLiteral("sun")));
}

TEST(SearchPane, TakesNoNameFromThePrivateFolder)
{
    const TestPictures pictures;
    TestWindow window;
    ASSERT_TRUE(window.Browse(pictures.Path()));
    CSearchMainWnd pane(window, nullptr);
    pane.BeginInWindow();
    EXPECT_EQ(pane.GetSearch().folders, QStringList(pictures.Path()));
    const QString secret = CPrivateFolderRoot::GetDataFolder() + QStringLiteral("/1/0.zip/Honeymoon");
    window.m_filter.SetFolders(CDirRefTable({window.m_dataManager.GetEntryForPath(secret)}));
    pane.BeginInWindow();
    EXPECT_THAT(pane.GetSearch().folders, IsEmpty());
    EXPECT_FALSE(pane.GetSearch().isLimited) << "to nothing";
}

TEST(SearchPane, ForgetsAFolderThatHasBecomePrivateAndBackLeadsToNoSearchInIt)
{
    const TestPictures pictures;
    TestWindow window;
    ASSERT_TRUE(window.Browse(pictures.Path()));
    CSearchMainWnd pane(window, nullptr);
    pane.SetSearch({.isLimited = true, .folders = {pictures.Path(), QStringLiteral("/elsewhere")}});
    pane.StartSearch();
    const CHistoryItem& shown = window.m_filter.GetState();
    ASSERT_TRUE(QTest::qWaitFor([&] { return shown.mode == ViewFilterMode::Search; }));
    ASSERT_TRUE(window.Browse(pictures.Path()));
    pane.ForgetFolders([&](const QString& path) { return path == pictures.Path(); });
    EXPECT_EQ(pane.GetSearch().folders, QStringList(QStringLiteral("/elsewhere")));
    window.m_filter.GoBack();
    EXPECT_EQ(shown.mode, ViewFilterMode::Folders);
}

TEST(SearchPane, TakesTheDatesThatAreShownInThePlaceOfEarlierOnes)
{
    const TestPictures pictures;
    TestWindow window;
    ASSERT_TRUE(window.Browse(pictures.Path()));
    CSearchMainWnd pane(window, nullptr);
    const auto buttons = pane.findChildren<QToolButton*>();
    const auto take = std::ranges::find(buttons, QStringLiteral("Use what is selected"), &QToolButton::text);
    ASSERT_NE(take, buttons.end());
    for (const int year : {2023, 2024}) {
        const auto first = orv::ToFileTime(QDateTime(QDate(year, 1, 1), QTime(), Qt::UTC));
        const auto last = orv::ToFileTime(QDateTime(QDate(year, 12, 31), QTime(23, 59, 59), Qt::UTC));
        window.m_filter.SetCalendarRanges({{first, last}});
        (*take)->click();
        const std::vector<CSearchProperty> rules = pane.GetSearch().rules;
        ASSERT_EQ(rules.size(), 1U);
        EXPECT_EQ(rules[0].dates[0], first);
    }
}

TEST(SearchProperty, FractionsAreTypedAsPhotographersSayThem)
{
    const std::pair<const char*, const char*> cases[] = {
        {"1/250", "1/250"}, {"1/100", "1/100"}, {"2,8", "2.8"}, {"-2/3", "-2/3"}, {"30", "30"}, {"1/", ""}, {"-", ""}};
    for (const auto& [typed, shown] : cases)
        EXPECT_EQ(FractionToText(FractionFromText(QString::fromLatin1(typed))).toStdString(), shown);
}

TEST(SearchWords, QuotesKeepWordsTogether)
{
    EXPECT_EQ(SplitIntoWords(QStringLiteral("red, \"dark blue\"; car")),
        QStringList({QStringLiteral("red"), QStringLiteral("dark blue"), QStringLiteral("car")}));
    EXPECT_THAT(SplitIntoWords(QStringLiteral(" ,; ")), IsEmpty());
}

} // namespace
