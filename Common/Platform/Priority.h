// For work that nobody waits for: it gets what others leave of the processors and disks.
#pragma once

namespace orv {

// The calling thread, and all threads and programs that it starts from now on. There is no way back for them.
void YieldToOthers();

// A program that yields may need long even to end; so whoever wants that calls this first, as EndProgram does. For the
// calling program: 0.
void StopYielding(int process = 0);

} // namespace orv
