#include "Common/Platform/FileName.h"

#include <gmock/gmock.h>

#include <random>

using namespace Qt::StringLiterals;
using orv::FromFileBytes;
using orv::ToFileBytes;

namespace {

TEST(FileName, EveryNameHasOneTextAndComesBack)
{
    struct {
        const char* what;
        std::string bytes;
        QString text;
    } const cases[] = {
        {"plain", "/home/ann/Élan.jpg", u"/home/ann/Élan.jpg"_s},
        {"not UTF-8", "caf\xE9.jpg", u"caf\uF7E9.jpg"_s},
        {"backslash", "a\\b", u"a\uF75Cb"_s},
        {"only the last blank of each name", "a  /b c ", u"a \uF720/b c\uF720"_s},
        {"a letter from the escapes' range", "\xEF\x9C\x80", u"\uF7EF\uF79C\uF780"_s},
        {"cut letter", "\xE2\x82", u"\uF7E2\uF782"_s},
    };
    for (const auto& [what, bytes, text] : cases) {
        SCOPED_TRACE(what);
        EXPECT_EQ(FromFileBytes(bytes), text);
        EXPECT_EQ(ToFileBytes(text), bytes);
    }
}

TEST(FileName, RandomBytesComeBack)
{
    std::mt19937 random(1);
    for (int i = 0; i < 20000; ++i) {
        std::string bytes(random() % 12, '\0');
        for (char& byte : bytes)
            byte = static_cast<char>(random() % 3 == 0 ? " /\\\xEF\x9C\xF7"[random() % 6] : 1 + random() % 255);
        const QString text = FromFileBytes(bytes);
        ASSERT_EQ(ToFileBytes(text), bytes);
        ASSERT_FALSE(text.contains(u'\\')); // so that stored paths can have backslashes between names
        ASSERT_FALSE(text.toUtf8().contains("\xEF\xBF\xBD"));
    }
}

TEST(FileName, PeopleSeeOneLineWithoutEscapes)
{
    EXPECT_EQ(
        orv::ToDisplayName(FromFileBytes("/a\\b/caf\xE9\nnew line.jpg ")), u"/a\\b/caf\uFFFD\uFFFDnew line.jpg "_s);
}

} // namespace
