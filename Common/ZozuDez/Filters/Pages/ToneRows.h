// The rows of levels and of tone curves, with the controls and view tools that go with them, for every page that has
// them. Which keys hold the values says a ToneKeys.
#pragma once

#include "Common/PImage/Filters/Tone/Levels.h"
#include "Common/PImage/ImageHistogram.h"
#include "Common/ZozuDez/Filters/FilterRow.h"

#include <array>

namespace orv {

struct ToneKeys {
    struct Channel {
        FilterChoice choice;
        ImageHistogram::Channel tones;
        std::string black = {}, gamma = {}, white = {}; // of levels
        std::string nodes = {};                         // of curves
    };
    const char* channel;             // the row that chooses one
    std::array<Channel, 4> channels; // red, green, blue, and all together
    bool onlyChosen = false;         // of levels: either those of all together count, or the three

    [[nodiscard]] const Channel& Chosen(const FilterValues& values) const;
};

inline const QList<double> StraightCurve{0, 0, 1, 1}; // the default of the nodes

// The keys must outlive the rows.
[[nodiscard]] std::vector<FilterRow> LevelsRows(const ToneKeys& keys);
[[nodiscard]] std::vector<FilterRow> CurvesRows(const ToneKeys& keys);

// View tools: a click sets the point that the row "Pick" names; dragging bends the curve.
void PickLevels(CSliderTabFilterPage& page, const ToneKeys& keys);
void DragCurve(CSliderTabFilterPage& page, const ToneKeys& keys);

[[nodiscard]] ChannelLevels GetLevels(const FilterValues& values, const ToneKeys::Channel& channel);
[[nodiscard]] RgbLevels GetColourLevels(const FilterValues& values, const ToneKeys& keys);
// The result for each value from 0 to `most`. Fewer than two nodes are the straight curve.
[[nodiscard]] std::vector<int> GetCurveTable(const FilterValues& values, const ToneKeys::Channel& channel, int most);

} // namespace orv
