// Whole catalogs of each version: tests/drive/journey_upkeep_convert.py.
#include "Common/Catalog/Convert/OldWhiteBalance.h"
#include "Common/PImage/Develop/Settings/DevelopSettingsText.h"

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;
using testing::Pair;

namespace {

std::pair<int, int> Converted(int temperature, int tint)
{
    orv::DevelopSettingsText text(u"<parameters>\n</parameters>"_s);
    text.SetWhiteBalance(temperature, tint);
    const orv::DevelopSettingsText converted(ConvertFirstDevelopText(text.GetText()));
    std::pair<int, int> light;
    converted.GetWhiteBalance(light.first, light.second);
    return light;
}

} // namespace

TEST(Convert, TheFirstDevelopersLightBecomesTodays)
{
    EXPECT_THAT(Converted(0, 0), Pair(4800, 10));
    EXPECT_THAT(Converted(1709, -150), Pair(3980, -72));
    EXPECT_THAT(Converted(1710, -150), Pair(4000, -79));
    EXPECT_THAT(Converted(5000, 25), Pair(7500, 35));
    EXPECT_THAT(Converted(2500, -25), Pair(5530, -4));
    EXPECT_THAT(Converted(90000, 300), Pair(50000, 150));
}
