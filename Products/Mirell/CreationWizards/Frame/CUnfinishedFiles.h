// CUnfinishedFiles: the files of a wizard, which get their names when all of them are whole. Until then they lie beside
// their places, hidden; what isn't finished goes with the object.
//
//     CUnfinishedFiles files;
//     const Result<QString> path = files.Begin(target);
//     if (path && Write(*path)) return files.Finish();
#pragma once

#include "Common/Base/Result.h"

#include <QString>

#include <vector>

class CUnfinishedFiles {
public:
    CUnfinishedFiles() = default;
    ~CUnfinishedFiles();
    CUnfinishedFiles(const CUnfinishedFiles&) = delete;
    CUnfinishedFiles& operator=(const CUnfinishedFiles&) = delete;

    [[nodiscard]] orv::Result<QString> Begin(const QString& target); // where to write; nothing is there yet

    // What had the names goes to the trash. Where there is none, it stays beside the new file under another name.
    [[nodiscard]] orv::Result<> Finish();

private:
    struct File {
        QString unfinished, target;
    };
    std::vector<File> m_files;
};
