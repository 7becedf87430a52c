#include "Products/Mirell/FileList/WrapText.h"

#include "Common/ThemeLib/Look.h"

#include <QTextLayout>

QStringList WrapText(const QString& text, int width, int mostLines, Qt::TextElideMode shortening)
{
    QStringList lines;
    int start = 0;
    if (mostLines > 1) {
        QTextLayout layout(text, Look::Small());
        QTextOption option;
        option.setWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
        layout.setTextOption(option);
        layout.beginLayout();
        while (lines.size() < mostLines - 1 && start < text.size()) {
            QTextLine line = layout.createLine();
            line.setLineWidth(width);
            lines.append(text.mid(start, line.textLength()).trimmed());
            start += line.textLength();
        }
    }
    if (start < text.size())
        lines.append(QFontMetrics(Look::Small()).elidedText(text.mid(start), shortening, width));
    return lines;
}
