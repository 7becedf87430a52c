// What is asked before files in the online storage, or their namesakes here, are replaced.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/FileOperations/FileQuestion.h"

#include <QDateTime>

struct CollidingFile {
    DirEntryRefCountPtr entry = {};
    int64_t size = 0;
    QDateTime modified = {};
};

// Replace, Skip or Cancel, for this file or for all that follow. Shows both pictures, unless they take long to come.
[[nodiscard]] FileDecision AskOnlineCollision(
    QWidget* owner, const QString& name, const CollidingFile& there, const CollidingFile& incoming, bool mayRepeat);
