// Where the files of a batch go, and what happens to one that has the name already.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

// Presets keep the names of these.
enum OverWriteMode { OWM_ASK, OWM_SKIP, OWM_REPLACE, OWM_RENAME };

struct BatchFolder {
    QString folder = {};    // empty: beside each picture
    QString subfolder = {}; // below that; empty: none

    // A relative folder lies in that of the first picture. What would leave the folder is refused.
    [[nodiscard]] orv::Result<QString> For(const QString& picture, const QString& firstPicture) const;

    bool operator==(const BatchFolder&) const = default;
};

// What a person chooses in a dialog.
struct BatchTarget {
    BatchTarget(); // the folder: where their pictures are

    enum Place { Originals, BesidePictures, Folder } place = BesidePictures; // Originals: the files themselves
    QString folder;
    bool hasSubfolder = false;
    QString subfolder;
    OverWriteMode existing = OWM_ASK;

    [[nodiscard]] BatchFolder ToFolder() const;
    // A subfolder is wanted, but it has no name, or one such as ".".
    [[nodiscard]] bool LacksSubfolder() const;
    // Refuses that: beside the pictures, "replace" would mean the pictures themselves. Presets may have it.
    [[nodiscard]] orv::Result<QString> For(const QString& picture, const QString& firstPicture) const;
    bool operator==(const BatchTarget&) const = default;
};

// Without the picture's extension, whatever other dots it has: "Day 1.5" stays.
[[nodiscard]] QString GetBatchBaseName(const QString& picture);
// In the spelling of the picture's own where the format stays: "IMG_1.JPG".
[[nodiscard]] QString GetBatchExtension(const QString& picture, uint32_t format);
