#include "Products/Mirell/Uploaders/UploaderCatalog.h"

#include <gtest/gtest.h>

using namespace Qt::StringLiterals;

TEST(UploaderCatalog, TakesOnlyWhatCanBeTrustedOnItsWay)
{
    const auto read
        = [](const char* inner) { return ReadUploaderCatalog(QByteArray("<plugins>") + inner + "</plugins>"); };
    const auto good
        = read("<Other/><PlugIn><Name>CX_Club.apl</Name><Name>second</Name><DisplayName>Club &amp; co</DisplayName>"
               "<Version>1.2.3</Version><DownloadLocation>https://a.example/x</DownloadLocation>"
               "<Regions><R>EU</R></Regions></PlugIn>");
    ASSERT_TRUE(good && good->size() == 1);
    UploaderPlugInInfo club = good->at(0);
    EXPECT_EQ(club.displayName, u"Club & co");
    EXPECT_TRUE(club.IsShownAsAvailable());
    club.installed = QVersionNumber(2, 0, 0);
    EXPECT_TRUE(club.IsShownAsInstalled() && !club.IsInstalledAndCurrent()); // any difference is an update

    for (const char* const bad : {"<Name>../x.apl</Name><DownloadLocation>https://a.example/x</DownloadLocation>",
             "<Name>x.so</Name><DownloadLocation>https://a.example/x</DownloadLocation>",
             "<Name>x.apl</Name><DownloadLocation>http://a.example/x</DownloadLocation>",
             "<Name>x.apl</Name><DownloadLocation>https://a.example/x</DownloadLocation><Sha256>12</Sha256>"})
        EXPECT_TRUE(read((QByteArray("<PlugIn>") + bad + "</PlugIn>").constData())->empty()) << bad;
    EXPECT_FALSE(ReadUploaderCatalog("<html><body>Welcome to our hotel"));
    EXPECT_FALSE(ReadUploaderCatalog("<PlugIns><PlugIn>"));
}
