#include "Common/PImage/Strokes/DrawingInstruction.h"

using namespace orv;

TEST(DrawingInstruction, StrokesKeepTheirTextForms)
{
    const std::u16string_view brush
        = u"2, 0.250000000000,0.500000000000, 0.750000000000,0.500000000000, 1.000000000000, 0.000000000000, "
          u"4294967295, 0, 0, 18, 3, 0,100,4,30";
    const std::u16string_view repair
        = u"1, 0.100000,0.200000, 0.010000, 0.500000, 9, 0.250000,0.250000, 0.300000,0.300000, 70";
    CAirbrushInstructions first;
    CRepairToolInstructions second;
    ASSERT_TRUE(first.SetText(brush) && second.SetText(repair));
    EXPECT_EQ(first.Clone()->GetText(), QStringView(brush));
    EXPECT_EQ(second.Clone()->GetText(), QStringView(repair));
    EXPECT_EQ(second.GetDiameter({600, 400}), 10);
}

TEST(DrawingInstruction, RefusesBrokenTexts)
{
    EXPECT_FALSE(CAirbrushInstructions().SetText(u"2000000000, 0.5,0.5"));
    EXPECT_FALSE(CAirbrushInstructions().SetText(u"0, 1, 0, 0, 0, 25, 18, 3, 0"));
    EXPECT_FALSE(CRepairToolInstructions().SetText(u"0, 1, 0, 9, 0,0, 0"));
    CAirbrushInstructions old;
    EXPECT_TRUE(old.SetText(u"0, 1, 0, 0, 0, 24, 18, 3, 0"));
    EXPECT_EQ(old.Opacity, 100);
}
