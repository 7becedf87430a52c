// CTemporaryFolder: a folder for what only unfinished work needs. It goes with the object, and what killed programs
// left goes when the next one is made. Any thread; it waits for the disk.
#pragma once

#include "Common/Platform/KnownFolders.h"

namespace orv {

// For what is made of secrets: only the user can read it, and no disk has it. Empty: there is no such place.
[[nodiscard]] QString GetFolderInMemory();

class CTemporaryFolder {
public:
    explicit CTemporaryFolder(const QString& parent = GetKnownFolder(KnownFolder::Temporary));
    ~CTemporaryFolder();
    CTemporaryFolder(const CTemporaryFolder&) = delete;
    CTemporaryFolder& operator=(const CTemporaryFolder&) = delete;

    [[nodiscard]] const QString& GetPath() const { return m_path; } // empty: it couldn't be made
    [[nodiscard]] int GetError() const { return m_error; }          // of the system: why

private:
    QString m_path;
    int m_error = 0;
};

} // namespace orv
