// The marks on a thumbnail: where they lie on the picture, how they are drawn and called, and which ones stand out.
#pragma once

#include "Products/Mirell/FileList/IThumbnailInterface.h"

#include <QVarLengthArray>

class QPainter;

namespace orv {
class CThumbnailOptions;
}

struct PlacedMark {
    OverlayKind mark;
    QRect rect;
    bool isHint = false;
};
using PlacedMarks = QVarLengthArray<PlacedMark, 8>;

// What is wrong with the file top left, its kind top right, the tag bottom right, and the others from the lower left
// corner on, as many as have room.
[[nodiscard]] PlacedMarks PlaceMarks(const QRect& picture, const ThumbnailFacts& facts, bool withHints);
void DrawMark(QPainter& painter, const PlacedMark& placed, const ThumbnailFacts& facts, bool isHighlighted);
[[nodiscard]] QString DescribeMark(OverlayKind mark, const ThumbnailFacts& facts); // for its tip; may be empty

// Highlighting: of none, of all, or of one kind after the other (the presets). Direction +1 or -1.
[[nodiscard]] ThumbnailMarks GetHighlightedMarks(const orv::CThumbnailOptions& options);
[[nodiscard]] QString DescribeHighlightedMarks(const orv::CThumbnailOptions& options);
void CycleOverlayMode(orv::CThumbnailOptions& options, int direction);
void CycleOverlayPreset(orv::CThumbnailOptions& options, int direction);
