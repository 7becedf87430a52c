// CFileToTempFileManager: real files for programs that can't look into an archive or a camera.
//
// They lie in a folder of this run that only the user can open, and can't be written: what another program changed in
// one would be lost. Secrets stay in memory. Any thread may call it, and waits for the copy.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"
#include "Common/Platform/CTemporaryFolder.h"

#include <map>
#include <mutex>
#include <optional>
#include <tuple>

namespace orv {

class CFileToTempFileManager {
public:
    static CFileToTempFileManager& Get(); // deletes them at the program's end

    [[nodiscard]] Result<QString> GetFile(const QString& path); // the path itself for a file of the system
    void Forget(const QString& folder);                         // all that came from there

    // Who makes something of a secret, or of the file that it got here, does that in memory, too.
    [[nodiscard]] bool IsSecret(const QString& path);
    [[nodiscard]] Result<QString> GetSecretFolder();

private:
    using Version = std::tuple<QString, uint64_t, FileTime>; // the path, its size, and when it was changed

    Result<QString> MakeFolder(bool isSecret);

    std::mutex m_lock; // guards what follows
    std::map<Version, QString> m_files;
    std::optional<CTemporaryFolder> m_folder, m_secretFolder; // made when they are needed
    int m_last = 0;
};

} // namespace orv
