// SlideSelection: what a window offers to a slide show, and which of it the show takes.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/SlideShow/Engine/CD3DSlideShow.h"

namespace orv {
class COptions;
}

struct SlideSelection {
    CDirRefTable chosen, listing; // files and folders
    bool isListingOnly = false;   // all that is listed, nothing to choose from
    CDirRefTable basket = {};     // offered beside the others when it holds several
};

// What was chosen decides which files can be shown; each kind keeps its own answer.
enum class SlideSelectionKind { Nothing, Files, Folders, FilesAndFolders };

struct SlideCounts {
    int slides = 0, folders = 0;
    [[nodiscard]] SlideSelectionKind GetKind() const;
};
[[nodiscard]] SlideCounts CountChosen(const SlideSelection& selection);

// 0 the listing, 1 with all its folders; of what is chosen: 2 the files, 3 the folders, 4 with their subfolders,
// 5 files and folders, 6 with their subfolders. 8 the basket.
struct SlideChoice {
    int choice = 1;
    bool isSettled = true; // the show starts without a question
};
[[nodiscard]] std::vector<int> GetSlideChoices(const SlideSelection& selection);
[[nodiscard]] SlideChoice LoadSlideChoice(orv::COptions& options, SlideSelectionKind kind);
void SetSlideChoice(orv::COptions& options, SlideSelectionKind kind, SlideChoice choice);

// On a worker when folders are among them.
struct SlideEntries {
    CDirRefTable files;
    QString missing = {}; // tells people which folders couldn't be read
};
[[nodiscard]] SlideEntries CollectSlideEntries(
    int choice, const SlideSelection& selection, const std::stop_token& quit = {});
[[nodiscard]] CD3DSlideShow::Collected CollectSlides(
    int choice, const SlideSelection& selection, const std::stop_token& quit = {});
