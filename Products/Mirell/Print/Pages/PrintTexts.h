// Texts on pages: measured once and drawn the same way on the screen, on paper and into files.
#pragma once

#include "Products/Mirell/Print/PrintSettings.h"

#include <QRectF>

class QFont;
class QPainter;

enum class PrintWrap { Words, Anywhere, Never };

struct PrintTextStyle {
    const PrintText& text;
    double dotsPerInch;
    PrintWrap wrap = PrintWrap::Words;
};

[[nodiscard]] QFont ToQFont(const PrintFont& font, double dotsPerInch); // in units of the page

// The lines that the words take at this width, or as many as the style reserves.
[[nodiscard]] int GetTextHeight(const PrintTextStyle& style, const QString& words, int width);
void DrawPrintText(QPainter& painter, const PrintTextStyle& style, const QString& words, const QRect& place);
