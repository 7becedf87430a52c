// The program's own ISaveDialogs.
#pragma once

// Once, at the start of a program with windows.
void InstallSaveDialogs();
