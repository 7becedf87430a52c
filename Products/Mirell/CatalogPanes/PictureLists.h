// Lists of pictures that other programs wrote (.ais): one path on each line, in quotes when it has a blank.
#pragma once

#include <QStringList>

class IBrowser;

// Paths that don't begin at the top are those below the list's own folder. An empty line ends the list.
[[nodiscard]] QStringList ParsePictureList(const QByteArray& text, const QString& folder);

void ImportPictureList(IBrowser& browser); // as a category below "Albums"
