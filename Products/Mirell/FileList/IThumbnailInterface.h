// IThumbnailInterface: what a thumbnail cell asks of the list that it is drawn for.
//
// File lists answer it for their entries (CFileListControllerBase); galleries and other lists may answer it for
// whatever they show. It is asked while painting, so every answer is known already: nothing waits.
#pragma once

#include "Common/ThemeLib/List/ListLayout.h"
#include "Products/Mirell/Shell/OverlayKind.h"

#include <QColor>
#include <QImage>
#include <QStringList>

// A set of the small signs that tell what is known of a picture.
class ThumbnailMarks {
public:
    constexpr ThumbnailMarks(std::initializer_list<OverlayKind> marks = {})
    {
        for (const OverlayKind mark : marks)
            Add(mark);
    }
    [[nodiscard]] static constexpr ThumbnailMarks All()
    {
        ThumbnailMarks all;
        all.m_bits = ~0U;
        return all;
    }

    constexpr void Add(OverlayKind mark) { m_bits |= 1U << static_cast<int>(mark); }
    [[nodiscard]] constexpr bool Has(OverlayKind mark) const { return m_bits >> static_cast<int>(mark) & 1; }

private:
    uint32_t m_bits = 0;
};

// Everything that a cell shows beside the picture.
struct ThumbnailFacts {
    struct Line {
        QString text;
        int rows = 1; // that it may take
    };

    QString name;
    std::vector<Line> lines; // further lines, as the options ask for them
    QString icon;            // of the theme's set: shown where there is no picture
    QString format;          // "NEF"
    int rating = 0;
    QColor label;         // invalid: none
    QColor ground;        // behind the whole cell; invalid: the list's own
    ThumbnailMarks marks; // always shown
    ThumbnailMarks hints; // shown under the pointer only: what a click could give, and the kind of file
    QSize imageSize;      // of the original, empty when unknown: a small picture is never enlarged
    bool isFolder = false;
    bool isAwaited = false;    // its picture is on the way
    bool isUnreadable = false; // it should have one, but none could be made
};

// How all cells of a list look.
struct ThumbnailLook {
    int spacing = 1; // around each cell
    bool hasShadow = false;
    bool scalesSmoothly = false; // pictures that stand in, while one of the right size is made
    bool hasStyledFolders = false;
    bool showsRatings = false;  // or colour labels: they keep their line where names are off
    bool showsHints = false;    // always, not only under the pointer
    ThumbnailMarks highlighted; // in colour; the others are grey
};

class IThumbnailInterface {
public:
    // The item's place as the list counts it: group and item in the group.
    [[nodiscard]] virtual ThumbnailFacts GetThumbnailFacts(ListLayout::Position item) const = 0;
    [[nodiscard]] virtual QImage GetThumbnail(ListLayout::Position item) const = 0; // null: not there yet

    [[nodiscard]] virtual QSize GetThumbnailSize() const = 0; // the box that pictures are fitted into
    [[nodiscard]] virtual bool ShowLabels() const { return true; }
    [[nodiscard]] virtual int GetInfoRowCount() const { return 0; } // of all further lines together
    [[nodiscard]] virtual ThumbnailLook GetThumbnailLook() const { return {}; }

protected:
    ~IThumbnailInterface() = default;
};
