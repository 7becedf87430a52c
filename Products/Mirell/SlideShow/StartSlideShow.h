// Starts the slide show of the main program's windows.
#pragma once

#include "Products/Mirell/SlideShow/SlideSelection.h"

class CModeFrameWnd;

enum class SlideShowStart { AtOnce, AfterSettings };
void StartSlideShow(CModeFrameWnd& frame, const SlideSelection& selection, SlideShowStart start);
