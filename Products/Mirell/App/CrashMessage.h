// Tells the person that the program has crashed. The one that crashed can't be trusted with a window, so it starts a
// copy of itself that does nothing else.
#pragma once

inline constexpr char CrashMessageSwitch[] = "--tell-crash";

int ShowCrashMessage(int& argc, char** argv); // in place of the whole program
