// ForEachFile: does something to many files, several at a time, behind a window that shows how far it is.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/FileOperations/ExplainWriteError.h"

class QWidget;

struct FileWork {
    QString title;
    QString failure; // what it means for a file: "Nothing was written"
    CDirRefTable files;
    std::function<orv::Result<>(const DirEntryRefCountPtr& file, int index)> change; // on workers
    std::function<QString(const orv::Error&)> explain = ExplainWriteError;
    bool isNoted = false; // when the session ends, the next start sees to the rest
};

// For work whose errors already are sentences for people.
[[nodiscard]] inline QString ExplainByMessage(const orv::Error& error)
{
    return QString::fromStdString(error.message);
}

// Those that it reached before it was cancelled. One message names the files that failed, and why.
CDirRefTable ForEachFile(QWidget* owner, const FileWork& work);
