#include "Common/RImage/View/CViewSelection.h"

#include <gtest/gtest.h>

using namespace orv;

namespace {

TEST(ViewSelection, HandlesMoveTheirSidesAndStayInThePicture)
{
    const struct {
        QPointF grip, to;
        QRect result;
    } cases[] = {
        {{100, 100}, {50, 80}, {50, 80, 250, 120}},    // a corner
        {{200, 100}, {7, 20}, {100, 20, 200, 180}},    // a side moves only across itself
        {{300, 150}, {9000, 0}, {100, 100, 300, 100}}, // not beyond the picture
        {{100, 100}, {350, 260}, {300, 200, 50, 60}},  // past the corner across from it
    };
    for (const auto& [grip, to, result] : cases) {
        CViewSelection selection;
        selection.BeginNew({300, 200});
        selection.DragTo({100, 100}, {400, 300});
        EXPECT_FALSE(CViewSelection::HitHandle(selection.GetRect(), {150, 100}));
        selection.BeginChange(CViewSelection::HitHandle(selection.GetRect(), grip));
        selection.DragTo(to, {400, 300});
        EXPECT_EQ(selection.GetRect(), result);
    }
}

} // namespace
