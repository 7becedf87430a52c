#include "Common/ThemeLib/List/ListLayout.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

std::vector<int> RowsIn(const ListLayout& layout, const QRect& area)
{
    std::vector<int> rows;
    layout.ForEachIn(area, [&](int row, const QRect&) { rows.push_back(row); });
    return rows;
}

TEST(ListLayout, CountsHeadersAsRows)
{
    ListLayout layout;
    layout.SetGroups({2, 0, 3});
    EXPECT_EQ(layout.RowCount(), 8);
    EXPECT_EQ(layout.ItemCount(), 5);
    EXPECT_TRUE(layout.Locate(3).IsHeader());
    EXPECT_EQ(layout.Locate(5), (ListLayout::Position{2, 0}));
    EXPECT_EQ(layout.RowOf({2, 2}), 7);
    EXPECT_EQ(layout.RowOf({0, 2}), -1);
    EXPECT_EQ(layout.Locate(8), ListLayout::Position());
}

TEST(ListLayout, SharesTheFreeWidthAmongColumns)
{
    ListLayout layout;
    layout.cell = {75, 75};
    layout.headerHeight = 30;
    layout.SetGroups({7, 2});
    layout.Place({500, 400});

    EXPECT_EQ(layout.ColumnCount(), 6);
    EXPECT_EQ(layout.RectOf(1), QRect(0, 30, 83, 75));
    EXPECT_EQ(layout.RectOf(7), QRect(0, 105, 83, 75)); // the seventh item begins a line
    EXPECT_EQ(layout.RectOf(8).top(), 180);             // the next header
    EXPECT_EQ(layout.ContentSize().height(), 2 * 30 + 3 * 75);

    layout.SetExpanded(0, false);
    layout.Place({500, 400});
    EXPECT_TRUE(layout.RectOf(1).isEmpty());
    EXPECT_EQ(layout.RectOf(8).top(), 30);
    EXPECT_THAT(RowsIn(layout, {0, 0, 500, 400}), ElementsAre(0, 8, 9, 10));
}

TEST(ListLayout, FillsColumnsFromTopToBottom)
{
    ListLayout layout;
    layout.mode = ListMode::List;
    layout.cell = {110, 18};
    layout.SetItemCount(10);
    layout.Place({500, 100});
    EXPECT_EQ(layout.RectOf(4), QRect(0, 72, 110, 18));
    EXPECT_EQ(layout.RectOf(5), QRect(110, 0, 110, 18));
    EXPECT_EQ(layout.RowAt({115, 20}), 6);
    EXPECT_EQ(layout.ContentSize().width(), 220);
}

TEST(ListLayout, JustifiesLinesOfIndividualWidths)
{
    struct {
        const char* what;
        std::vector<int> wanted;
        std::vector<int> widths;
    } const cases[] = {
        {"the line's items share what is left", {400, 400, 300}, {500, 500, 300}},
        {"squeezed in when enough is left", {300, 350, 400}, {300, 350, 350}},
        {"never wider than the view", {5000, 100}, {1000, 100}},
    };
    for (const auto& [what, wanted, widths] : cases) {
        SCOPED_TRACE(what);
        ListLayout layout;
        layout.mode = ListMode::Flow;
        layout.cell = {100, 100};
        layout.flowWidth = [&wanted = wanted](int row) { return wanted[static_cast<size_t>(row)]; };
        layout.SetItemCount(static_cast<int>(wanted.size()));
        layout.Place({1000, 600});
        std::vector<int> got;
        for (int row = 0; row < layout.RowCount(); ++row) {
            got.push_back(layout.RectOf(row).width());
            EXPECT_EQ(layout.RowAt(layout.RectOf(row).center()), row);
        }
        EXPECT_EQ(got, widths);
    }
}

} // namespace
