// Has the library take the memory of its matrices as we do: page by page, a quarter of the time of a blend was spent on
// the first touch.
#pragma once

namespace orv {

void UseLargeMats(); // for all that are made from now on

} // namespace orv
