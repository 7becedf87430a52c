// The small signs on a thumbnail.
#pragma once

enum class OverlayKind {
    Metadata = 0,
    Categories = 1,
    Audio = 2,
    Rating = 3,
    FileType = 4,
    Offline = 5,
    Excluded = 6,
    Shortcut = 7,
    Tagged = 8,
    Untagged = 9, // a hint in the place of the one before
    AutoRotate = 10,
    Developed = 11,
    Edited = 12,
    Geotagged = 13,
    Label = 14,
    Collections = 15,
    Snapshots = 16,
    None = 17,
};
