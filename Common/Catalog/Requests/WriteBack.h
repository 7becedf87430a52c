// Closing a catalog waits until its files are on the disk. This sends them on their way earlier, and all at once.
#pragma once

#include <QString>

// Doesn't wait for them to arrive, and promises nothing: what goes wrong is told when the tables are closed.
void StartWritingBack(const QString& catalogFolder);
