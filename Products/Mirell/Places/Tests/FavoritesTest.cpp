#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Products/Mirell/Places/CFavoritesTree.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

namespace {

TEST(Favorites, APictureIsFollowedThroughSeveralNewNamesInARow)
{
    const QTemporaryDir folder;
    const auto path = [&](const QString& below) { return folder.filePath(below); };
    const auto rename = [&](const QString& from, const QString& to, const auto& follow) {
        ASSERT_TRUE(orv::RenameFile(path(from), path(to)));
        ASSERT_TRUE(follow(path(from), path(to)));
    };
    ASSERT_TRUE(orv::CreateFolders(path(u"sea"_s)));
    ASSERT_TRUE(orv::ReplaceFile(path(u"sea/1.jpg"_s), "wave"));
    const QString group = CFavoritesTree::MakeGroup(u"Best"_s).value_or(QString());
    ASSERT_TRUE(orv::CreateLink(path(u"sea/1.jpg"_s), group + u"/1.jpg"_s));
    ASSERT_TRUE(orv::CreateLink(path(u"sea/1.jpg"_s), group + u"/Mine"_s));

    rename(u"sea/1.jpg"_s, u"sea/2.jpg"_s, &CFavoritesTree::FollowFile);
    rename(u"sea"_s, u"lake"_s, &CFavoritesTree::FollowMove);
    rename(u"lake/2.jpg"_s, u"3.jpg"_s, &CFavoritesTree::FollowFile);
    for (const QString& link : {u"/3.jpg"_s, u"/Mine"_s}) // which has the name that the person gave it
        EXPECT_EQ(orv::ReadWholeFile(group + link).value_or("none"), "wave") << link.toStdString();
}

} // namespace
