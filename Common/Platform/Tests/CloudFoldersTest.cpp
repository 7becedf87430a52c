#include "Common/Platform/CloudFolders.h"

#include "Common/Platform/CFileReplacement.h"

#include <QDir>
#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(CloudFolders, AreThoseOfTheSettingsThatAreThere)
{
    const QTemporaryDir home;
    const QByteArray oldHome = qgetenv("HOME"), oldSettings = qgetenv("XDG_CONFIG_HOME");
    qputenv("HOME", home.path().toUtf8());
    qputenv("XDG_CONFIG_HOME", home.filePath(u"config"_s).toUtf8());
    for (const QString& folder : {u".dropbox"_s, u"My \"Box\""_s, u"config/onedrive"_s, u"config/onedrive-work"_s,
             u"config/onedrive-old"_s, u"OneDrive"_s, u"Work"_s})
        ASSERT_TRUE(QDir(home.path()).mkpath(folder));
    const auto write = [&](const QString& file, const QByteArray& text) {
        return bool(orv::ReplaceFile(home.filePath(file), text));
    };
    ASSERT_TRUE(write(u".dropbox/info.json"_s,
        R"({"personal": {"path": ")" + home.path().toUtf8() + R"(/My \"Box\""}, "business": {"path": "/gone"}})"));
    ASSERT_TRUE(write(u"config/onedrive-work/config"_s, "# ours\nsync_dir = \"~/Work\"\n"));
    ASSERT_TRUE(write(u"config/onedrive-old/config"_s, "sync_dir = \"/gone\"\n"));

    QStringList paths;
    for (const orv::CloudFolder& folder : orv::FindCloudFolders())
        paths << folder.path.mid(home.path().size() + 1);
    paths.sort();
    EXPECT_EQ(paths, (QStringList{u"My \"Box\""_s, u"OneDrive"_s, u"Work"_s}));
    qputenv("HOME", oldHome);
    oldSettings.isNull() ? qunsetenv("XDG_CONFIG_HOME") : qputenv("XDG_CONFIG_HOME", oldSettings);
}
