// CThemeWatch: the companion runs for days, and takes over the theme that people choose in the main program meanwhile.
#pragma once

#include "Common/Threads/UiPort.h"
#include "Common/Utils/RegKeyMonitor.h"

class CThemeWatch {
public:
    CThemeWatch(); // starts with the theme that is chosen
    ~CThemeWatch();

private:
    QString m_theme;
    orv::UiPort m_port{qApp};
    orv::RegKeyMonitor m_monitor;
};
