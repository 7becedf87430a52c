// PaintPrintPage: draws a page in its own units: into the preview, onto paper, into a file.
#pragma once

#include "Products/Mirell/Print/Pages/CPrintPages.h"

#include <QImage>

class QPainter;

// The pictures of frames and of the ground behind a sheet. Null: none is chosen, or it can't be used.
struct PrintGrounds {
    QImage frame, ground;
};
[[nodiscard]] PrintGrounds LoadPrintGrounds(const ContactSheetSettings& sheet);

// What lies in the place of an item, cut, turned and coloured as it is to be seen, in whatever resolution.
using PrintPictureSource = std::function<QImage(const PrintItem& item)>;

// Where `picture` answers nothing the place stays empty; `marks` shows it, and what falls off the page.
enum class PrintMarks { None, Preview };
void PaintPrintPage(QPainter& painter, const CPrintPages& pages, const PrintPage& page, const PrintGrounds& grounds,
    const PrintPictureSource& picture, PrintMarks marks = PrintMarks::None);

// Of all the pixels of a picture's page those that the item shows, turned as it lies.
[[nodiscard]] orv::CDIBPtr CutForItem(const orv::CDIBPtr& pixels, const PrintItem& item);
// The size in which the whole page has to be decoded, so that the item's place gets so many pixels for each unit.
[[nodiscard]] QSize GetBoxForItem(QSize fullSize, const PrintItem& item, double pixelsPerUnit);

// Of the print alone. `pixelsPerInch`: how dense the pixels lie on the paper.
[[nodiscard]] orv::CDIBPtr Adjust(const orv::CDIBPtr& pixels, const PrintChanges& changes, double pixelsPerInch);
