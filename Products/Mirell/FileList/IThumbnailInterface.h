// IThumbnailInterface: what a thumbnail cell asks of the list that it is drawn for.
//
// File lists answer it for their entries (CFileListControllerBase); galleries and other lists may answer it for
// whatever they show. It is asked while painting, so every answer is known already: nothing waits.
#pragma once

#include "Common/ThemeLib/List/ListLayout.h"

#include <QColor>
#include <QImage>
#include <QStringList>

// Small signs that tell what is known of a picture. The numbers are places in settings.
enum class ThumbnailMark : int {
    Metadata = 0, // waits to be written into the file
    Categories = 1,
    Audio = 2,
    Offline = 5,
    Excluded = 6,
    Shortcut = 7,
    Tagged = 8,
    Developed = 11,
    Edited = 12,
    Geotagged = 13,
    Collections = 15,
    Snapshots = 16,
};

// Everything that a cell shows beside the picture.
struct ThumbnailFacts {
    QString name;
    QStringList lines; // further lines, as the options ask for them
    QString icon;      // of the theme's set: shown until the picture is there, and where there is none
    QString format;    // "NEF"; empty when it isn't to be shown
    int rating = 0;
    QColor label;       // invalid: none
    uint32_t marks = 0; // bits 1 << ThumbnailMark
    QSize imageSize;    // of the original, empty when unknown: a small picture is never enlarged
    bool isFolder = false;
    bool isCut = false; // waits in the clipboard to be moved

    [[nodiscard]] bool Has(ThumbnailMark mark) const { return marks >> static_cast<int>(mark) & 1; }
};

class IThumbnailInterface {
public:
    // The item's place as the list counts it: group and item in the group.
    [[nodiscard]] virtual ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const = 0;
    [[nodiscard]] virtual QImage GetThumbnail(ListLayout::Position item) const = 0; // null: not there yet

    [[nodiscard]] virtual QSize GetThumbnailSize() const = 0; // the box that pictures are fitted into
    [[nodiscard]] virtual bool ShowLabels() const { return true; }
    [[nodiscard]] virtual int GetInfoLineCount() const { return 0; }

protected:
    ~IThumbnailInterface() = default;
};
