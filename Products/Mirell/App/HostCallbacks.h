// What the catalog's code asks of the main program: settings, and news for every open window.
#pragma once

class IApplication;

void InstallHostCallbacks(IApplication& application); // before the first data manager is made
