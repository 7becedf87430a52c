// The filters of other makers, with those that Debian has (frei0r-plugins).
#include "Common/PImage/ToQImage.h"
#include "Common/ZozuDez/Filters/Host/CPSFilterTask.h"
#include "Common/ZozuDez/Filters/Host/CPSPluginLoader.h"

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QImage Apply(
    std::string_view name, const QImage& picture, const FilterValues& values = {}, const Progress& progress = {})
{
    const FilterDescription* page = CPSPluginLoader::GetInstance().Find(name);
    return page ? ToQImage(page->Apply(page->Tame(values), FromQImage(picture), progress)) : QImage();
}

QImage Gradient(QImage::Format format)
{
    QImage picture(61, 9, format); // no multiples of 8
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x)
            picture.setPixelColor(x, y, QColor::fromRgba64(quint16(x * 1000), quint16(y * 5000), 20'000));
    return picture;
}

} // namespace

TEST(PlugInFilters, ArePages)
{
    CPSPluginLoader& loader = CPSPluginLoader::GetInstance();
    loader.ScanPlugIns();
    const auto menu = loader.BuildFilterMenu();
    ASSERT_TRUE(menu.contains(u"frei0r-1"_s));
    EXPECT_GT(menu.at(u"frei0r-1"_s).size(), 80U);
    const FilterDescription* page = loader.Find("frei0r.colorize");
    ASSERT_TRUE(page);
    EXPECT_EQ(loader.Find(page->info.number), page);
    const FilterValues changed = page->Tame(FilterValues(page->defaults).Set(page->rows.back().key, 12.0));
    EXPECT_NE(changed, page->defaults);
    EXPECT_EQ(page->Read(page->Write(changed)), changed);
}

TEST(PlugInFilters, ChangeEveryDepth)
{
    for (const auto format : {QImage::Format_RGB32, QImage::Format_RGBA64}) {
        const QImage picture = Gradient(format), result = Apply("frei0r.invert0r", picture);
        ASSERT_EQ(result.size(), picture.size());
        const QColor before = picture.pixelColor(33, 5), after = result.pixelColor(33, 5);
        constexpr int Step = 257;
        EXPECT_NEAR(after.rgba64().red(), 65535 - before.rgba64().red(), Step);
        EXPECT_NEAR(after.rgba64().blue(), 65535 - before.rgba64().blue(), Step);
        EXPECT_EQ(result.depth() == 64, format == QImage::Format_RGBA64);
    }
}

TEST(PlugInFilters, FailAlone)
{
    const CDIBPtr picture = FromQImage(Gradient(QImage::Format_RGB32));
    EXPECT_FALSE(CPSFilterTask(u"/usr/lib/frei0r-1/none.so"_s, {}).Run(picture, {}));
    EXPECT_TRUE(Apply("frei0r.none", Gradient(QImage::Format_RGB32)).isNull());
}
