// A program that is one slide show: it fills the screen, or is the desktop's screen saver.
//
// A saver draws into the window that the desktop made for it: the one that "-window-id" or the variable
// XSCREENSAVER_WINDOW names. Without one it fills every screen, and any input ends it.
#pragma once

#include "Products/Mirell/SlideShow/Engine/CD3DSlideShow.h"

#include <QApplication>

// Before the application is made: the window is one of X11.
void PrepareShowProgram(int argc, char** argv);

// Runs until the show ends. Answers the program's code.
int RunShowProgram(QApplication& app, const SlideShowSettings& settings, const CD3DSlideShow::Items& items,
    const CD3DSlideShow::ScreenColours& colours = {});
