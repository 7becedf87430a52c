// Fills pixel buffers and copies parts of them. Empty or false for formats that an operation doesn't know.
#pragma once

#include "Common/PImage/CDIB.h"

#include <QLine>

namespace orv {

// All formats from 8 bits on; greys and colour numbers take the red. Alpha is given in 16 bits.
bool IP_Fill(const CDIBPtr& buffer, ColorQuad colour, uint16_t alpha = 0xFFFF);

// One pixel of format FormatRGBA64.
[[nodiscard]] uint64_t IP_PackPixel64(ColorQuad colour, uint16_t alpha);

// A 32-bit picture laid on a colour: 24 bits.
[[nodiscard]] CDIBPtr IP_FlattenOnColor(const CDIBPtr& source, ColorQuad background);

// A tile that shows transparency when it is repeated: two by two squares.
[[nodiscard]] CDIBPtr IP_MakeCheckerTile(int size, ColorQuad first, ColorQuad second);

// At least this size: the buffer itself, or the picture at the bottom left of a new one, the rest see-through or black.
[[nodiscard]] CDIBPtr IP_PadToSize(const CDIBPtr& source, QSize size);

bool IP_CopyPixels(const CDIBPtr& source, const CDIBPtr& destination); // of the same format and size

// A part of the source to a place in the destination, both counted from the top left; what lies outside of either is
// left out. Both have the same number of bits, and colour numbers are copied as they are.
bool IP_CopyRect(const CDIBPtr& source, const QRect& part, const CDIBPtr& destination, QPoint at);

// Storage rows from `sourceRow` on to the rows from `firstRow` up to `endRow`. False unless they are all there.
bool IP_CopyRows(const CDIBPtr& source, const CDIBPtr& destination, int firstRow, int endRow, int sourceRow);

// An upright or level guide line in a 24-bit picture, without its far end. It fades towards its ends, or, as a pair, is
// black with white beside it, to be seen on any picture.
void IP_DrawAxisLine24(const CDIBPtr& picture, const QLine& line, bool pair);

} // namespace orv
