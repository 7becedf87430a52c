#include "Common/Platform/SyncFolder.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <fcntl.h>

namespace orv {

Result<> SyncFolder(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    const CDescriptor folder(open(bytes.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (!folder || (fsync(folder.Get()) != 0 && errno != EINVAL)) // some volumes can't, and keep their order
        return SystemFailure("sync", bytes);
    return {};
}

Result<> SyncFile(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    const CDescriptor file(open(bytes.c_str(), O_WRONLY | O_CLOEXEC)); // network drives may refuse a reader this
    return file && fsync(file.Get()) == 0 ? Result<>() : SystemFailure("sync", bytes);
}

} // namespace orv
