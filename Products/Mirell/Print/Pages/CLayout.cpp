#include "Products/Mirell/Print/Pages/CLayout.h"

#include "Common/Utils/ResourceLibrary.h"

#include <algorithm>

using orv::Str;
using orv::TextId;

namespace {

std::vector<QRect> Grid(QSize cell, int columns, int rows, QSize pitch)
{
    std::vector<QRect> places;
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column)
            places.emplace_back(QPoint(column * pitch.width(), row * pitch.height()), cell);
    return places;
}

QRect Place(int left, int top, int right, int bottom)
{
    return {left, top, right - left, bottom - top};
}

const std::vector<CLayout>& Layouts()
{
    static const std::vector<CLayout> s_layouts{
        {CLayout::WholePicture, {}, true, true, {Place(0, 0, 100, 100)}, {Place(0, 0, 100, 100)}},
        {CLayout::FilledPage, {}, false, true, {Place(0, 0, 100, 100)}, {Place(0, 0, 100, 100)}},
        {CLayout::IndexPrint, {1970, 2525}, true, false, Grid({375, 260}, 5, 7, {400, 365}),
            Grid({340, 295}, 7, 5, {365, 400})},
        {4, {2032, 2540}, false, true, {Place(0, 0, 2032, 2540)}, {Place(0, 0, 2540, 2032)}},
        {5, {1778, 2565}, false, true, Grid({1778, 1270}, 1, 2, {0, 1295}), Grid({1270, 1778}, 2, 1, {1295, 0})},
        {6, {2057, 2565}, false, true,
            {Place(0, 0, 1016, 1524), Place(1041, 0, 2057, 1524), Place(238, 1549, 1762, 2565)},
            {Place(0, 0, 1524, 1016), Place(0, 1041, 1524, 2057), Place(1549, 238, 2565, 1762)}},
        {7, {1524, 2082}, false, false, Grid({1524, 1016}, 1, 2, {0, 1066}), Grid({1016, 1524}, 2, 1, {1066, 0})},
        {10, {1500, 2250}, false, true, Grid({1500, 1100}, 1, 2, {0, 1150}), Grid({1100, 1500}, 2, 1, {1150, 0})},
        {8, {1805, 2565}, false, true, Grid({890, 1270}, 2, 2, {915, 1295}), Grid({1270, 890}, 2, 2, {1300, 920})},
        {9, {1952, 2528}, false, true, Grid({635, 826}, 3, 3, {660, 851}), Grid({826, 635}, 3, 3, {851, 660})},
    };
    return s_layouts;
}

struct Line {
    int layout, name, metricName, note = 0;
    bool isLarge = true, isMetricOnly = false;
};
constexpr int s_cropped = TextId(13409, "Pictures are cropped to fit");
constexpr Line s_lines[] = {
    {0, TextId(13405, "Full page"), 13405, 0, false},
    {1, TextId(13406, "Whole picture"), 13406, TextId(13408, "Pictures aren't cropped"), false},
    {2, TextId(13407, "Filled page"), 13407, s_cropped, false},
    {0, TextId(13411, "Index print"), 13411},
    {3, TextId(13412, "35 pictures"), 13412, TextId(13410, "Small pictures with file names")},
    {0, TextId(13418, "8 × 10 in"), TextId(13419, "20 × 25 cm")},
    {4, TextId(13420, "One 8 × 10 in"), TextId(13421, "One 20 × 25 cm"), s_cropped},
    {0, TextId(13413, "5 × 7 in"), TextId(13414, "13 × 18 cm")},
    {5, TextId(13415, "Two 5 × 7 in"), TextId(13416, "Two 13 × 18 cm"), s_cropped},
    {0, TextId(13422, "4 × 6 in"), TextId(13423, "10 × 15 cm")},
    {6, TextId(13424, "Three 4 × 6 in"), TextId(13425, "Three 10 × 15 cm"), s_cropped},
    {7, TextId(13426, "Two 4 × 6 in"), TextId(13427, "Two 10 × 15 cm"),
        TextId(13417, "Pictures are cropped to fit, but not rotated")},
    {0, TextId(13445, "11 × 15 cm"), 13445, 0, true, true},
    {10, TextId(13446, "Two 11 × 15 cm"), 13446, s_cropped, true, true},
    {0, TextId(13428, "3.5 × 5 in"), TextId(13429, "9 × 13 cm")},
    {8, TextId(13430, "Four 3.5 × 5 in"), TextId(13431, "Four 9 × 13 cm"), s_cropped},
    {0, TextId(13432, "2.5 × 3.25 in"), TextId(13433, "6 × 8 cm")},
    {9, TextId(13434, "Nine 2.5 × 3.25 in"), TextId(13435, "Nine 6 × 8 cm"), s_cropped},
};

} // namespace

const CLayout* FindLayout(int id)
{
    const auto found = std::ranges::find(Layouts(), id, &CLayout::id);
    return found == Layouts().end() ? nullptr : &*found;
}

std::vector<LayoutLine> ListLayouts(QSize paper, bool isMetric)
{
    constexpr int LeastShort = 2000, LeastLong = 2500;
    const bool isLarge
        = std::min(paper.width(), paper.height()) >= LeastShort && std::max(paper.width(), paper.height()) >= LeastLong;
    std::vector<LayoutLine> lines;
    for (const Line& line : s_lines)
        if ((isLarge || !line.isLarge) && (isMetric || !line.isMetricOnly))
            lines.push_back(
                {line.layout, Str(isMetric ? line.metricName : line.name), line.note ? Str(line.note) : QString()});
    return lines;
}
