#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/CHelpLauncher.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/CStopwatch.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/FileLog.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ItemId.h"
#include "Common/Utils/Observable.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/Rational.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/Table.h"

#include <QLocale>
#include <QMimeDatabase>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using namespace orv;
using testing::ElementsAre;

namespace {

TEST(PathUtils, FindTheExtension)
{
    struct {
        QString path, extension, asJpg;
    } const cases[] = {
        {u"/a.b/file"_s, u""_s, u"/a.b/file.jpg"_s},
        {u"/a/x.tar.gz"_s, u"gz"_s, u"/a/x.tar.jpg"_s},
        {u"/a/.hidden"_s, u""_s, u"/a/.hidden.jpg"_s},
        {u"x."_s, u""_s, u"x.jpg"_s},
    };
    for (const auto& [path, extension, asJpg] : cases) {
        SCOPED_TRACE(path.toStdString());
        EXPECT_EQ(GetExtension(path), extension);
        EXPECT_EQ(ReplaceFileExtension(path, u"jpg"_s), asJpg);
    }
}

TEST(PathUtils, UniqueNamesCountOn)
{
    const QTemporaryDir folder;
    const auto path = [&](const QString& name) { return folder.path() + u'/' + name; };
    for (const QString& name : {u"photo.jpg"_s, u"photo_2.jpg"_s, u"2019.jpg"_s, u"a_7"_s, u"b_2.xmp"_s, u"b.jpg"_s,
             u"IMG_1234.JPG"_s, u"IMG_01.JPG"_s})
        ASSERT_TRUE(OpenFile(path(name), QIODevice::WriteOnly));
    EXPECT_EQ(MakeUniqueFileName(path(u"free.jpg"_s)), path(u"free.jpg"_s));
    EXPECT_EQ(MakeUniqueFileName(path(u"photo.jpg"_s)), path(u"photo_3.jpg"_s));
    EXPECT_EQ(MakeUniqueFileName(path(u"2019.jpg"_s)), path(u"2019_2.jpg"_s));
    EXPECT_EQ(MakeUniqueFileName(path(u"a_7"_s)), path(u"a_8"_s));
    EXPECT_EQ(MakeUniqueFileName(path(u"IMG_1234.JPG"_s)), path(u"IMG_1234_2.JPG"_s));
    EXPECT_EQ(MakeUniqueFileName(path(u"IMG_01.JPG"_s)), path(u"IMG_01_2.JPG"_s));
    EXPECT_EQ(MakeUniqueFileName(path(u"b.jpg"_s)), path(u"b_2.jpg"_s));
    EXPECT_EQ(MakeUniqueFileName(path(u"b.jpg"_s), u'_', Taken::ByPrefix), path(u"b_3.jpg"_s));
    // On some disks these are the same.
    EXPECT_EQ(MakeUniqueFileName(path(u"B.jpg"_s), u'_', Taken::ByPrefix), path(u"B_3.jpg"_s));
}

TEST(PathUtils, WildcardsMatch)
{
    struct {
        const char16_t *text, *pattern;
        bool matches;
    } const cases[] = {
        {u"abc", u"a*c", true}, {u"abc", u"a?c", true}, {u"a", u"a?", false}, {u"b", u"[a-c]", true},
        {u"b", u"[!a-c]", false}, {u"-", u"[-a]", true}, {u"", u"*", true}, {u"a", u"a*b", false},
        {u"a*b", u"a\\*b", true}, {u"axb", u"a\\*b", false}, {u"A", u"a", false}, {u"[", u"[", false},
        {u"aaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaaa", u"*a*a*a*a*a*a*a*a*a*a*a*a*b", false}, // at once
    };
    for (const auto& [text, pattern, matches] : cases)
        EXPECT_EQ(WildcardMatch(text, pattern), matches) << QString::fromUtf16(pattern).toStdString();
}

TEST(Format, SizesChangeTheirUnitAtFourDigits)
{
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    for (const auto& [bytes, number] : std::initializer_list<std::pair<uint64_t, QString>>{{999, u"999 "_s},
             {1000, u"1,0 "_s}, {1'023'999, u"1000,0 "_s}, {1'024'000, u"1,0 "_s}, {1'048'576'000, u"1,0 "_s}})
        EXPECT_TRUE(FormatByteSize(bytes).startsWith(number)) << FormatByteSize(bytes).toStdString();
    EXPECT_EQ(FormatNumberForLocale(-1'234'567), u"-1.234.567"_s);
    EXPECT_EQ(ParseLocaleFloat(u"2,5"_s), 2.5);
    QLocale::setDefault(before);
}

TEST(FileFormats, TypesAreNamedInTheLanguageOfTheTexts)
{
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    EXPECT_EQ(DescribeMimeType(QMimeDatabase().mimeTypeForName(u"image/jpeg"_s)), u"JPEG image"_s);
    QLocale::setDefault(before);
}

TEST(Values, TimesAndColoursSurviveQt)
{
    const QDateTime time(QDate(2024, 2, 29), QTime(7, 5, 9, 123), Qt::UTC);
    EXPECT_EQ(ToQDateTime(ToFileTime(time)).toUTC(), time);
    EXPECT_FALSE(ToQDateTime(FileTime::None).isValid());
    EXPECT_EQ(ToColorRef(QColor(1, 2, 3)), ColorRef{0x030201});
    EXPECT_EQ(ToRect(ToQRect({-1, 2, 30, 40})), (Rect{-1, 2, 30, 40}));
}

TEST(Values, FractionsAreAsShortAsAllowed)
{
    struct {
        double value;
        int32_t limit, numerator, denominator;
    } const cases[] = {{0.75, 100, 3, 4}, {3.14159265358979, 100, 22, 7}, {3.14159265358979, 1000, 355, 113},
        {2, 10, 2, 1}, {-0.5, 10, -1, 2}, {0, 10, 0, 1}, {1e30, 10, 0, 1}};
    for (const auto& [value, limit, numerator, denominator] : cases) {
        const Rational rational = ApproximateRational(value, limit);
        EXPECT_EQ(rational.numerator, numerator) << value;
        EXPECT_EQ(rational.denominator, denominator) << value;
    }
}

TEST(CHelpLauncher, TakesTheAddressOfTheSettingsBeforeTheManual)
{
    const RegKey key(RegRoot::User, u"Software\\HelpTest\\Info\\Help"_s);
    key.SetString(u"url"_s, u"https://help.example/%s/index.html"_s);
    EXPECT_TRUE(CHelpLauncher(u"Software\\HelpTest"_s).GetAddress(65535).endsWith(u"/manual/index.html"));
    key.SetString(u"langCode"_s, u"de"_s);
    EXPECT_EQ(
        CHelpLauncher(u"Software\\HelpTest"_s).GetAddress(300), u"https://help.example/de/index.html#cshid=300"_s);
}

TEST(ComboHistory, ATextIsForgottenInAllListsOfTheSettings)
{
    const RegKey key(RegRoot::User, u"Software\\ForgetTest\\Dialogs"_s);
    key.SetString(u"setting"_s, u"/gone"_s);
    key.SetMultiString(u"lists"_s, {u"/gone"_s, u"/stays"_s, u"/gone/too"_s});
    key.SetMultiString(u"all"_s, {u"/gone"_s});
    key.SetBinary(u"bytes"_s, "odd"_ba);
    ForgetInHistories([](const QString& text) { return text.startsWith(u"/gone"); });
    EXPECT_EQ(key.EnumValues(), QStringList({u"bytes"_s, u"lists"_s, u"setting"_s}));
    QStringList rest;
    EXPECT_EQ(key.GetMultiString(u"lists"_s, rest), RegResult::Done);
    EXPECT_EQ(rest, QStringList(u"/stays"_s));
}

TEST(ItemId, NamesAnyFileAndVirtualPlaces)
{
    const ItemId file = ItemId::FromPath(u"/home/Ann & Bo/50%#é\uF7E9.jpg"_s); // the last letter is a byte E9
    EXPECT_EQ(file.Url(), "file:///home/Ann%20&%20Bo/50%25%23%C3%A9%E9.jpg");
    EXPECT_EQ(ItemId::FromStored(file.Stored()).Path(), u"/home/Ann & Bo/50%#é\uF7E9.jpg"_s);
    EXPECT_EQ(file.Parent().LastName(), u"Ann & Bo"_s);
    EXPECT_EQ(file.Parent().Parent().Parent(), ItemId::FromPath(u"/"_s));
    EXPECT_TRUE(ItemId::FromPath(u"/"_s).Parent().IsEmpty());

    const ItemId place = ItemId::FromUrl("mirell:devices").Child(u"card 1"_s);
    EXPECT_EQ(place.Url(), "mirell:devices/card%201");
    EXPECT_FALSE(place.IsPath());
    for (const char* wrong : {"", "no scheme", ":x", "a b:c"})
        EXPECT_TRUE(ItemId::FromUrl(wrong).IsEmpty()) << wrong;
}

struct Item {
    int value;
    int order;
    bool operator<(const Item& other) const { return value < other.value; }
};

TEST(Table, SortsAndOwnsWhenTold)
{
    STable<Item> table;
    int released = 0;
    table.SetRelease([&](Item* item) { delete item, ++released; });
    table.SetOwns(true);
    std::vector<int> places;
    for (const int value : {5, 3, 5, 1})
        places.push_back(table.Add(new Item{value, static_cast<int>(places.size())}));
    EXPECT_THAT(places, ElementsAre(0, 0, 2, 0));
    EXPECT_EQ(table.GetAt(3)->order, 2); // the second 5 stands behind the first
    EXPECT_EQ(table.GetAt(4), nullptr);
    {
        STable<Item> copy = table;
        copy.RemoveAt(0);
        copy.RemoveAt(7);
    }
    EXPECT_EQ(released, 0);
    table = *&table;
    table.RemoveAt(0);
    EXPECT_EQ(released, 1);
    table.RemoveAll();
    EXPECT_EQ(released, 4);
}

class Listener final : public Observer {
public:
    explicit Listener(std::function<void()> action)
        : m_action(std::move(action))
    {
    }
    void Update(Observable* /*subject*/, const UpdateType* /*what*/) override { m_action(); }

private:
    std::function<void()> m_action;
};

TEST(Observable, ObserversMayLeaveAndComeWhileTheyAreTold)
{
    Observable subject;
    QString told;
    Listener late([&] { told += u'L'; }), gone([&] { told += u'G'; });
    Listener first([&] {
        told += u'F';
        subject.Detach(&first);
        subject.Detach(&gone);
        subject.Attach(&late);
    });
    subject.Attach(&first);
    subject.Attach(&gone);
    subject.Notify(Notification::BrowseCompleted);
    EXPECT_EQ(told, u"F"_s);
    subject.Notify(Notification::BrowseCompleted);
    EXPECT_EQ(told, u"FL"_s);
}

TEST(FileLog, IsSilentUntilSwitchedOnAndBeginsWithTheMachine)
{
    const QString path = GetLogPath(u"timer_output.tsv"_s);
    SetProgramLog(false);
    WriteFileLog(path, u"nothing"_s);
    EXPECT_FALSE(FileExists(path));
    SetProgramLog(true);
    {
        CStopwatch timer(u"100% start:\t<intervals>\t<total>\n"_s, CStopwatch::Run::Now);
    }
    WriteFileLog(path, u"é"_s);
    SetProgramLog(false);
    const QByteArray log = ReadWholeFile(path).value_or(QByteArray());
    EXPECT_TRUE(log.startsWith("\nOS:\n")) << log.toStdString();
    EXPECT_EQ(log.count("OS:"), 1);
    EXPECT_TRUE(log.contains("Begin timing in format: 100% start:\t<intervals>"));
    EXPECT_TRUE(log.contains("100% start:\t1\t"));
    EXPECT_TRUE(log.endsWith("ms\n\r\n\xC3\xA9\r\n"));
    EXPECT_TRUE(CStopwatch(u"<total> <total>"_s, CStopwatch::Run::Later).Line().isEmpty());
}

} // namespace
