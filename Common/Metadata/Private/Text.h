// Texts of files that don't say how they are written.
#pragma once

#include <QByteArray>
#include <QString>

namespace orv {

// UTF-8 when it is; else the code page of the person's language, or Windows-1252 when it can't be that.
[[nodiscard]] QString ReadForeignText(const QByteArray& bytes);

[[nodiscard]] inline QString CutAtZero(const QString& text)
{
    const qsizetype end = text.indexOf(QChar(u'\0'));
    return end < 0 ? text : text.left(end);
}

} // namespace orv
