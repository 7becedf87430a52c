// Scanners: a driver that comes with the library plays one.
#include "Common/PImage/CDIB.h"
#include "Common/Platform/CFileReplacement.h"
#include "Products/Mirell/Devices/Scanners/CTwainConnection.h"

using namespace Qt::StringLiterals;

namespace {

class ScannersTest : public testing::Test {
protected:
    ScannersTest()
    {
        static_cast<void>(orv::ReplaceFile(m_settings.filePath(u"dll.conf"_s), "test\n"));
        qputenv("SANE_CONFIG_DIR", m_settings.path().toUtf8());
    }
    static void Set(CTwainConnection& scanner, std::string_view key, const QVariant& value)
    {
        const auto settings = scanner.GetSettings();
        ASSERT_TRUE(settings);
        const ScannerSetting* const setting = FindSetting(*settings, key);
        ASSERT_TRUE(setting) << key;
        ASSERT_TRUE(setting->kind == orv::ScannerValueKind::Text ? scanner.SetText(*setting, value.toString())
                                                                 : scanner.SetNumber(*setting, value.toDouble()))
            << key;
    }

    QTemporaryDir m_settings;
};

} // namespace

TEST_F(ScannersTest, ReadsPagesOfAllKinds)
{
    const auto sources = CTwainConnection::EnumerateSources();
    ASSERT_TRUE(sources);
    ASSERT_FALSE(sources->empty());
    struct {
        const char* mode;
        int depth;
        bool inThreePasses, isFuzzy;
        int bits;
    } const cases[] = {{"Color", 8, false, false, 24}, {"Color", 16, false, false, 64}, {"Color", 8, true, false, 24},
        {"Gray", 8, false, false, 8}, {"Gray", 1, false, false, 1}, {"Gray", 16, false, true, 16},
        {"Color", 1, false, false, 24}};
    for (const auto& [mode, depth, inThreePasses, isFuzzy, bits] : cases) {
        SCOPED_TRACE(mode + std::to_string(depth));
        CTwainConnection scanner(sources->front());
        Set(scanner, "mode", QLatin1StringView(mode));
        Set(scanner, "depth", depth);
        if (inThreePasses)
            Set(scanner, "three-pass", 1);
        Set(scanner, "test-picture", u"Color pattern"_s);
        Set(scanner, "resolution", 100);
        Set(scanner, "hand-scanner", isFuzzy); // it doesn't know its height before the end
        const auto page = scanner.TransferImage();
        ASSERT_TRUE(page) << page.error().message;
        EXPECT_EQ(page->pixels->GetBitCount(), bits);
        EXPECT_EQ(page->pixels->Is16BitPerChannel(), depth == 16);
        EXPECT_EQ(page->pixels->GetHeader().xPelsPerMeter, 3937);
        EXPECT_GT(page->pixels->GetHeight(), 100);
        EXPECT_FALSE(page->mayHaveMore);
    }
}

TEST_F(ScannersTest, TheFeederGivesItsPagesAndThenSaysSo)
{
    const auto sources = CTwainConnection::EnumerateSources();
    ASSERT_TRUE(sources);
    CTwainConnection scanner(sources->front());
    Set(scanner, "resolution", 50);
    Set(scanner, "source", u"Automatic Document Feeder"_s);
    int pages = 0;
    for (;; ++pages) {
        const auto page = scanner.TransferImage();
        if (!page) {
            EXPECT_EQ(page.error().code, orv::ScannerIsEmpty);
            break;
        }
        EXPECT_TRUE(page->mayHaveMore);
    }
    EXPECT_EQ(pages, 10);

    Set(scanner, "read-return-value", u"SANE_STATUS_JAMMED"_s);
    EXPECT_EQ(scanner.TransferImage().error().code, orv::ScannerIsJammed);
}
