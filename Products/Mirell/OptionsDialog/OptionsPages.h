// The pages of the Options dialog. A feature fills in its own from its Join function; one that nobody fills isn't
// shown.
//
//     AddOptionsPage(OptionsPage::Calendar, [](COptionsDlgTemplate& page) { page.AddCheck(…); });
//
// Options/ManagePages.cpp has pages to imitate.
#pragma once

#include <cstdint>
#include <functional>
#include <span>

class COptionsDlgTemplate;
class IBrowser;

// The numbers are stored, as the page that was open last.
enum class OptionsPage {
    None = 0,
    General = 136,
    AutoAdvance = 31026,
    Modes = 28274,
    BatchOperations = 41343,
    DefaultViewer = 41364,
    Dither = 132,
    ManageMode = 126,
    QuickSearch = 10543,
    FaceDetection = 31119,
    FaceSearch = 32618,
    FileList = 135,
    ThumbnailInfo = 124,
    ThumbnailStyle = 176,
    Details = 138,
    Preview = 134,
    Folders = 151,
    Categories = 130,
    Calendar = 131,
    BurnBasket = 10532,
    Properties = 10546,
    FileManagement = 125,
    ColourManagement = 172,
    Catalog = 127,
    MediaMode = 1699,
    PeopleMode = 41735,
    ViewMode = 129,
    ViewWindow = 128,
    DevelopMode = 21276,
    EditMode = 22317,
    Guidelines = 32934,
    Online = 21908,
    MediaFiles = 22661,
    Indexer = 22872,
    Pembrix = 22873,
    MobileSync = 29816,
    Documents = 32644,
};

struct OptionsPageInfo {
    OptionsPage id, parent;
    int title, helpTopic;
    uint64_t changeBits; // told when anything on it was changed

    std::function<void(COptionsDlgTemplate&)> fill = {}; // when it is first shown
    std::function<bool()> condition = {};

    [[nodiscard]] bool IsOffered() const { return fill && (!condition || condition()); }
};

void AddOptionsPage(
    OptionsPage id, std::function<void(COptionsDlgTemplate&)> fill, std::function<bool()> condition = {});
[[nodiscard]] std::span<const OptionsPageInfo> OptionsPages(); // in the order of the tree

// Runs the dialog, at the page that was open last unless one is named, and tells all windows what was saved.
void ShowOptions(IBrowser& frame, OptionsPage page = OptionsPage::None);
// One page as a dialog of its own.
void ShowOptionsPage(IBrowser& frame, OptionsPage page);
