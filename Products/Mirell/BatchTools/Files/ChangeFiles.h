// ChangeFiles: changes what many files say of themselves, and not a pixel, while a window shows how far it is.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/Batch/Pipeline/BatchReport.h"

class CMirellGenericProgress;
class QWidget;

inline constexpr int MostFilesAtOnce = 4; // more only wait for the disk

struct FileChangeJob {
    QString title;
    CDirRefTable files;
    // Before any file is changed. A failure, with a sentence for people, ends the run. May be missing.
    std::function<orv::Result<>(CMirellGenericProgress& progress)> begin = {};
    // Several at a time. The answer has what went wrong, in sentences for people.
    std::function<QStringList(const DirEntryRefCountPtr& file, int index)> change;
};

// Read-only files are changed too, and are read-only again afterwards: ask before.
[[nodiscard]] BatchReport ChangeFiles(QWidget* owner, const FileChangeJob& job);

// A read-only file that is changed all the same.
class CWritableForNow {
public:
    explicit CWritableForNow(DirEntryRefCountPtr file);
    ~CWritableForNow();
    CWritableForNow(const CWritableForNow&) = delete;
    CWritableForNow& operator=(const CWritableForNow&) = delete;

private:
    DirEntryRefCountPtr m_file;
    bool m_wasReadOnly;
};

// What links lead to, and each file once: it must not be moved by an hour twice.
[[nodiscard]] CDirRefTable EachFileOnce(const CDirRefTable& chosen);

// Whether to go on, when some of them are read-only.
[[nodiscard]] bool MayChangeReadOnlyFiles(QWidget* owner, const CDirRefTable& files);
