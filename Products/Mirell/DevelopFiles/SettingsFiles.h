// Develop settings in files of their own: "IMG_1.CR2.rpp" beside "IMG_1.CR2", as older releases and other copies of the
// program exchange them.
#pragma once

struct BatchCall;

void ReadSettingsFiles(const BatchCall& call); // for camera files
void WriteSettingsFiles(const BatchCall& call);
