// What the Options dialog has changed, for the windows and services that follow it.
//
//     if (LastOptionsChange().Has(&CViewerOptions::alwaysOnTop)) ...       while the news is being told
#pragma once

#include "Common/Settings/COptionsTemplate.h"

#include <bit>
#include <functional>
#include <set>
#include <typeindex>

// One bit for each kind of option.
namespace OptionsChanged {
enum : uint64_t {
    Display = 0x501,
    Calendar = 1ULL << 1,
    Categories = 1ULL << 2,
    Details = 1ULL << 3,
    Dither = 1ULL << 4,
    Folders = 1ULL << 5,
    ManageMode = 1ULL << 6,
    BurnBasket = 1ULL << 7,
    Catalog = 1ULL << 9,
    FileManagement = 1ULL << 11,
    FileList = 1ULL << 12,
    Thumbnails = 1ULL << 13,
    Preview = 1ULL << 14,
    Viewer = 1ULL << 15,
    ViewerWindow = 1ULL << 16,
    ColourPage = 1ULL << 17,
    Exclusions = 1ULL << 18,
    EmbeddedThumbnails = 1ULL << 19,
    ExifImportSwitchedOn = 1ULL << 20,
    Companions = 1ULL << 21,
    RawPreview = 1ULL << 22,
    Colours = 1ULL << 23,
    ExifRotate = 1ULL << 24,
    DisplayFields = 1ULL << 25,
    MediaMode = 1ULL << 26,
    Online = 1ULL << 27,
    DevelopMode = 1ULL << 28,
    EditMode = 1ULL << 29,
    MediaFiles = 1ULL << 31,
    AutoAdvance = 1ULL << 32,
    FaceDetection = 1ULL << 33,
    FaceSearch = 1ULL << 34,
    Documents = 1ULL << 35,
    Guidelines = 1ULL << 36,
    BatchAndDefaultViewer = 1ULL << 37,
    PeopleMode = 1ULL << 39,
    FileFilters = 1ULL << 40,

    // After these the listing is read again.
    NeedScan = Details | FileManagement | FileList | Thumbnails | Colours | ExifImportSwitchedOn | RawPreview
        | ExifRotate | DisplayFields | FaceDetection | FileFilters,
};
}

struct OptionsChange {
    using Key = std::pair<std::type_index, ptrdiff_t>;

    template<typename Group, typename T>
    [[nodiscard]] static Key KeyOf(T Group::*setting)
    {
        return {typeid(Group), std::bit_cast<ptrdiff_t>(setting)};
    }

    template<typename Group, typename T>
    [[nodiscard]] bool Has(T Group::*setting) const
    {
        return wasReset || settings.contains(KeyOf(setting));
    }

    uint64_t mask = 0;
    std::set<Key> settings;
    bool isAnything = false; // some pages have no bit
    bool wasReset = false;   // any setting may have changed, also those without a control
    bool needsRestart = false;
};

[[nodiscard]] const OptionsChange& LastOptionsChange();

// For what belongs to no window; from a Join function. It hears before the windows do.
void OnOptionsSaved(std::function<void(const OptionsChange&)> listener);

// To those listeners, and by IBrowser::OnOptionsUpdated to every frame of every group.
void BroadcastOptionsChange(const OptionsChange& change);
