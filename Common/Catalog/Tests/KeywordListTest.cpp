#include "Common/Catalog/Model/KeywordList.h"

#include "Common/Catalog/Tests/CatalogFixture.h"

#include <QStringEncoder>

namespace {

using Lines = std::vector<KeywordLine>;

TEST(KeywordList, IsReadAsEditorsWriteIt)
{
    const QString text = u"Animals\r\n\tЁж\r\n\r\n  [Travel] \ra/b|c"_s;
    const Lines expected{{0, u"Animals"_s}, {1, u"Ёж"_s}, {0, u"Travel"_s}, {0, u"a_b_c"_s}};
    EXPECT_EQ(ParseKeywordList(text.toUtf8()), expected);
    EXPECT_EQ(ParseKeywordList("\xEF\xBB\xBF" + text.toUtf8()), expected);
    for (const auto encoding : {QStringConverter::Utf16LE, QStringConverter::Utf16BE})
        EXPECT_EQ(ParseKeywordList(QStringEncoder(encoding, QStringConverter::Flag::WriteBom)(text)), expected);
    EXPECT_EQ(ParseKeywordList({}), Lines());
}

TEST(KeywordList, WithoutUnicodeIsReadInThePersonsLanguage)
{
    const QByteArray before = qgetenv("LC_ALL");
    const auto read = [](const char* locale, const char* text) {
        qputenv("LC_ALL", locale);
        return ParseKeywordList(text);
    };
    EXPECT_EQ(read("pl_PL.UTF-8", "\xA3\xF3\x64\x9F\r\n\t\xB3\xB9ka"), (Lines{{0, u"Łódź"_s}, {1, u"łąka"_s}}));
    EXPECT_EQ(read("ja_JP.UTF-8", "\x8E\x52"), (Lines{{0, u"山"_s}}));
    EXPECT_EQ(read("C.UTF-8", "Caf\xE9"), (Lines{{0, u"Café"_s}}));
    before.isNull() ? qunsetenv("LC_ALL") : qputenv("LC_ALL", before);
}

TEST_F(CatalogTest, AKeywordListJoinsWhatIsThere)
{
    Open();
    const auto import = [&](const char* text) {
        return ImportKeywordList(*data, ParseKeywordList(text), [](int) { return true; }).value_or(-1);
    };
    EXPECT_EQ(import("b\nanimals\nc"), 3);
    EXPECT_EQ(import("\tAnimals\n\t\t\tDog\n\t\tCat\n\t\tdog\nD"), 3); // "Cat" stands between two depths
    const auto exported = ExportKeywordList(*data);
    ASSERT_TRUE(exported);
    EXPECT_EQ(*exported, "animals\r\n\tCat\r\n\tDog\r\nb\r\nc\r\nD\r\n");
    EXPECT_EQ(import(exported->constData()), 0);
}

} // namespace
