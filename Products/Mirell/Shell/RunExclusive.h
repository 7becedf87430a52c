// For work that has the catalog for itself, begun in any window. It shows its own progress and returns when it is done.
//
// Meanwhile the services and the Manage window of the group rest. False: another window of the program is open, or
// files are being changed, and the person was told.
#pragma once

#include <functional>

class CModeFrameWnd;

bool RunExclusive(CModeFrameWnd& frame, const std::function<void()>& work);
