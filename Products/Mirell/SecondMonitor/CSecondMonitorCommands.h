// CSecondMonitorCommands: what is seen on the second screen. For every window that it can follow; they include these.
#pragma once

#include "Products/Mirell/Chrome/CommandTarget.h"

class CModeFrameWnd;

class CSecondMonitorCommands : public CommandTarget {
public:
    explicit CSecondMonitorCommands(CModeFrameWnd& frame);
};
