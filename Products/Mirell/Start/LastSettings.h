// What could not be written into the settings' file while a program ran gets a last chance at its end.
#pragma once

// Comes after all that saves settings, and before another copy may start. When they are lost, the desktop says so.
void WriteLastSettings();
