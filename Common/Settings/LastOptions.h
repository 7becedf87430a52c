// For a program that has to end without taking its windows down.
#pragma once

namespace orv {

void SaveOptionsOfAll(); // what each COptions would save at its own end

} // namespace orv
