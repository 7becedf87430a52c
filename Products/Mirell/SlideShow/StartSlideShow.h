// Starts the slide show of the main program's windows.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/SlideShow/CD3DSlideShow.h"

class CModeFrameWnd;

struct SlideSelection {
    CDirRefTable chosen, listing; // files and folders
    bool isListingOnly = false;   // all that is listed, nothing to choose from
};

// What was chosen decides which files can be shown; each kind keeps its own answer.
enum class SlideSelectionKind { Nothing, Files, Folders, FilesAndFolders, ListingOnly };

[[nodiscard]] SlideSelectionKind Classify(const SlideSelection& selection);

// On a worker when folders are among them. The choice is a number from the settings.
[[nodiscard]] CD3DSlideShow::Items CollectSlides(
    int choice, const SlideSelection& selection, const std::stop_token& quit = {});

enum class SlideShowStart { AtOnce, AfterSettings };
void StartSlideShow(CModeFrameWnd& frame, const SlideSelection& selection, SlideShowStart start);
