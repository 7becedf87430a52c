#include "Common/Platform/Wallpaper.h"

#include "Common/Platform/CFileReplacement.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

#include <cerrno>

using namespace Qt::StringLiterals;
using namespace orv;

namespace {

// A desktop without a portal, whose settings lie in a file of lines.
class WallpaperTest : public testing::Test {
protected:
    void SetUp() override
    {
        WriteTool(
            "#!/bin/sh\n"
            "if [ $1 = set ]; then\n"
            "  grep -v \"^$2 $3 \" \"$0.db\" > \"$0.new\"; echo \"$2 $3 $4\" >> \"$0.new\"; mv \"$0.new\" \"$0.db\"\n"
            "else cat \"$0.db\"; fi\n");
        ASSERT_TRUE(ReplaceFile(m_tool + u".db"_s,
            "org.gnome.desktop.background picture-options 'none'\n"
            "org.gnome.desktop.background picture-uri 'file:///old%20one.jpg'\n"
            "org.gnome.desktop.background primary-color '#023c88'\n"));
        qputenv("PATH", (m_folder.path() + u':' + QString::fromLocal8Bit(m_path)).toLocal8Bit());
        qputenv("XDG_CURRENT_DESKTOP", "ubuntu:GNOME");
        qputenv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/nowhere");
    }
    void TearDown() override { qputenv("PATH", m_path); }

    void WriteTool(QByteArrayView script) const
    {
        ASSERT_TRUE(ReplaceFile(m_tool, script));
        ASSERT_TRUE(QFile::setPermissions(m_tool, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    }
    [[nodiscard]] bool Says(const char* line) const
    {
        return ReadWholeFile(m_tool + u".db"_s).value_or("").contains(line);
    }
    [[nodiscard]] QString MakePicture(const QString& name) const
    {
        const QString path = m_folder.filePath(name);
        EXPECT_TRUE(ReplaceFile(path, "picture"));
        return path;
    }

    const QTemporaryDir m_folder;
    const QString m_tool = m_folder.filePath(u"gsettings"_s);
    const QByteArray m_path = qgetenv("PATH");
};

TEST_F(WallpaperTest, IsSetWhateverItsNameAndComesBack)
{
    const QString before = ReadWallpaper();
    ASSERT_FALSE(before.isEmpty());
    const QString picture = MakePicture(u"it's 100 %.png"_s);
    ASSERT_TRUE(SetWallpaper(picture, [] { return true; }));
    EXPECT_TRUE(Says("it%27s%20100%20%25.png'\n"));
    EXPECT_TRUE(Says("picture-options 'zoom'"));
    EXPECT_TRUE(Says("primary-color '#023c88'"));

    ASSERT_TRUE(RestoreWallpaper(before));
    EXPECT_TRUE(Says("picture-uri 'file:///old%20one.jpg'"));
    EXPECT_TRUE(Says("picture-options 'none'"));
    EXPECT_EQ(ReadWallpaper(), before);
}

TEST_F(WallpaperTest, FailuresAreTold)
{
    const QString picture = MakePicture(u"a.png"_s), before = ReadWallpaper();
    const auto set = [&] {
        const auto done = SetWallpaper(picture, [] { return true; });
        return done ? 0 : done.error().code;
    };
    qputenv("XDG_CURRENT_DESKTOP", "Unheard-of");
    EXPECT_EQ(set(), ENOTSUP);
    EXPECT_FALSE(RestoreWallpaper(before));
    qputenv("XDG_CURRENT_DESKTOP", "GNOME");
    WriteTool("#!/bin/sh\n[ $1 = set ] && exit 1\ncat \"$0.db\"\n");
    EXPECT_EQ(set(), EIO);
    EXPECT_FALSE(RestoreWallpaper(before));
}

} // namespace
