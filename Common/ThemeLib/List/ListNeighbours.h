// Where the keys lead from a row of a list. Directions are +1 and -1; the answer is -1 where there is no way on.
#pragma once

#include <QSize>

class ListLayout;

namespace ListNeighbours {

[[nodiscard]] int InSequence(const ListLayout& layout, int row, int direction); // the next item that is shown
[[nodiscard]] int Outermost(const ListLayout& layout, int direction);           // the first or the last one

// These two stay near `columnX`, also over short lines. In the horizontal modes they go sideways.
[[nodiscard]] int InNextLine(const ListLayout& layout, int row, int direction, int columnX, bool skipsHeaders);
[[nodiscard]] int OnNextPage(const ListLayout& layout, int row, int direction, int columnX, QSize view);

} // namespace ListNeighbours
