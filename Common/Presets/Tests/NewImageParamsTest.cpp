#include "Common/Presets/CNewImageParams.h"

#include <gtest/gtest.h>

using namespace orv;
using namespace Qt::StringLiterals;

TEST(NewImageParams, ComesBackAsItWasStoredOrChangesNothing)
{
    CNewImageParams poster;
    poster.unit = CNewImageParams::DimensionUnits::Inches;
    poster.width = poster.ToPixels(4.35);
    poster.bitDepth = 64;
    poster.isTransparent = true;
    EXPECT_EQ(poster.width, 1305);

    const QJsonObject stored = poster.ToJson();
    CNewImageParams read;
    for (const auto& [key, wrong] : {std::pair<QString, QJsonValue>{u"Width"_s, 800.5}, {u"UnitType"_s, u"inches"_s},
             {u"FillColour"_s, -1}, {u"Version"_s, CORVPreset::MakeVersion(2, 0)}}) {
        QJsonObject damaged = stored;
        damaged[key] = wrong;
        EXPECT_FALSE(Succeeded(read.FromJson(damaged))) << qPrintable(key);
        EXPECT_EQ(read, CNewImageParams());
    }
    EXPECT_EQ(read.FromJson(stored), PresetResult::Done);
    EXPECT_EQ(read, poster);
}
