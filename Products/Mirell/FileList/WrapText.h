// Texts of cells that may take several lines.
#pragma once

#include <QStringList>

// In the small font, broken between words where it has any. The last line is shortened when more would be needed.
[[nodiscard]] QStringList WrapText(const QString& text, int width, int mostLines, Qt::TextElideMode shortening);
