#include "Products/Mirell/Dashboard/Figures/CatalogFigures.h"

#include "Products/Mirell/Dashboard/Figures/CDatePages.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using namespace Qt::StringLiterals;

namespace {

std::vector<std::string> Names(const QList<ChartPart>& parts)
{
    std::vector<std::string> names;
    for (const ChartPart& part : parts)
        names.push_back(part.name.toStdString() + ' ' + std::to_string(int(part.value)));
    return names;
}

// Types 1 to 50 are formats of pictures, 100 is RAW, 200 a film, 300 a sound.
std::optional<ImageFormat> FindFormat(int64_t type)
{
    using enum ImageFormat::Kind;
    if (type > 300)
        return {};
    return ImageFormat{type == 100 ? Raw
            : type == 200          ? Video
            : type == 300          ? Other
                                   : Picture,
        QStringLiteral("F%1").arg(type)};
}

CatalogFigures Make(const CDBBasicFileStatistics& counted)
{
    return MakeCatalogFigures(counted, FindFormat);
}

} // namespace

TEST(CatalogFigures, SmallSharesBecomeOther)
{
    CDBBasicFileStatistics counted;
    counted.byImageType = {{1, 700}, {2, 5}, {3, 4}, {100, 250}, {200, 41}, {300, 9000}, {999, 7}};
    counted.byFileType = {{1, 30}, {7, 3}}; // folders are no files
    counted.total = 50;
    counted.localFolders = 20; // the others are on discs
    CatalogFigures figures = Make(counted);
    EXPECT_EQ(figures.files, 20);
    EXPECT_THAT(Names(figures.formats), ElementsAre("F1 700", "RAW 250", "Video 41", "F2 5", "Other 4"));
    EXPECT_EQ(figures.pictures, 959);
    EXPECT_EQ(figures.videos, 41);
    EXPECT_EQ(figures.others, 9003);
    EXPECT_EQ(figures.commonFormat, u"F1");

    counted.byImageType.clear();
    for (int type = 1; type <= 11; ++type)
        counted.byImageType[type] = static_cast<uint32_t>(20 + type);
    figures = Make(counted);
    EXPECT_EQ(figures.formats.size(), 10);
    EXPECT_EQ(Names(figures.formats).back(), "Other 43"); // the two smallest
    counted.byImageType.erase(11);
    EXPECT_EQ(Names(Make(counted).formats).back(), "F1 21");
}

TEST(CatalogFigures, DepthsAndSizesAreThoseOfPictures)
{
    CDBBasicFileStatistics counted;
    counted.byDepth = {{{1, 24}, 990}, {{1, 8}, 4}, {{1, 16}, 2}, {{1, 12}, 4}, {{300, 16}, 500}, {{1, 0}, 9}};
    for (int width = 1; width <= 25; ++width)
        counted.bySize[{1, width, 100}] = width == 3 ? 9 : 2;
    counted.bySize[{300, 5, 5}] = 99;
    const CatalogFigures figures = Make(counted);
    EXPECT_THAT(Names(figures.depths), ElementsAre("24 bit 990", "Other 10"));
    EXPECT_EQ(figures.sizes.size(), 20);
    EXPECT_EQ(figures.commonSize, u"3 × 100");
}

TEST(CatalogFigures, EqualCountsHaveNoWinner)
{
    CDBBasicFileStatistics counted;
    EXPECT_EQ(Make(counted).commonCamera, u"None");
    counted.byCamera = {{u"A"_s, 5}, {u"B"_s, 5}};
    counted.bySpeed = {{0, 50}, {100, 1}, {3200, 3}, {400, 2}};
    const CatalogFigures figures = Make(counted);
    EXPECT_EQ(figures.commonCamera, u"Several");
    EXPECT_EQ(figures.cameraCount, 2);
    EXPECT_EQ(figures.commonSpeed, u"ISO 3200");
    EXPECT_THAT(Names(figures.speeds), ElementsAre("ISO 100 1", "ISO 400 2", "ISO 3200 3"));
}

TEST(CDatePages, LeafsThroughYearsAndMonths)
{
    MonthCounts months;
    for (int year = 1991; year <= 2020; ++year)
        months[year * 12 + 4] = 1;
    CDatePages pages;
    pages.SetUnit(CDatePages::Unit::Years);
    pages.SetCounts(months);
    const auto expect = [&](const char* range, bool hasEarlier, bool hasLater) {
        EXPECT_EQ(pages.GetRange().toStdString(), range);
        EXPECT_EQ(pages.HasEarlier(), hasEarlier);
        EXPECT_EQ(pages.HasLater(), hasLater);
        EXPECT_EQ(pages.GetBars().size(), 12);
    };
    expect("2009 to 2020", true, false);
    pages.GoEarlier();
    expect("1997 to 2008", true, true);
    pages.GoEarlier();
    expect("1991 to 2002", false, true);
    pages.GoLater();
    pages.GoLater();
    expect("2009 to 2020", true, false);

    // Years without pictures are passed over.
    months = {{2019 * 12 + 2, 7}, {2020 * 12, 0}, {2021 * 12, 5}, {2021 * 12 + 11, 6}};
    pages.SetUnit(CDatePages::Unit::Months);
    pages.SetCounts(months);
    expect("2021", true, false);
    EXPECT_EQ(pages.GetBars().back().value, 6);
    pages.GoEarlier();
    pages.SetCounts(months); // with news of other figures
    expect("2019", false, true);
    EXPECT_EQ(pages.GetLargest(), 7);
}
