// What the catalog's code asks of the main program: settings, and news for every open window.
#pragma once

#include "Common/Settings/COptions.h"
#include "Common/Threads/UiPort.h"

class ModeRegistry;

using OptionsSource = std::function<std::shared_ptr<orv::COptions>()>; // any thread

// Before the first data manager is made. The callbacks come from any thread; `ui` leads to the thread of the windows.
void InstallHostCallbacks(ModeRegistry& modes, const OptionsSource& options, const orv::UiPort& ui);
