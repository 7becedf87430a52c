// The commands that make something of pictures.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2193, CreateSlideShow, "Make a slide show of the selected pictures that runs by itself\n&Slide show…", .icon = "collection-play")
ORV_COMMAND(2049, ChooseScreenSaver, "Choose the pictures of the desktop's screen saver\nS&creen saver…", .icon = "display")
ORV_COMMAND(2535, CreatePdf, "Make PDF documents or a PDF show of the selected pictures\n&PDF…", .icon = "file-earmark-pdf")
ORV_COMMAND(2536, CreatePresentation, "Put the selected pictures on the slides of a presentation\nP&resentation…", .icon = "file-earmark-slides")
ORV_COMMAND(2069, CreateAlbum, "Make pages for the web of the selected pictures\n&Web album…", .icon = "window-stack")
