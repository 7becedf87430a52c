// Tool tips that show a text as it is. Names come from files, and may look like markup.
#pragma once

#include <QString>

[[nodiscard]] inline QString PlainTip(const QString& text)
{
    return text.isEmpty() ? QString()
                          : QStringLiteral("<p style='white-space:pre-wrap'>%1</p>").arg(text.toHtmlEscaped());
}
