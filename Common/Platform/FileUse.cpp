#include "Common/Platform/FileUse.h"

#include "Common/Platform/Files.h"

#include <fcntl.h>

#include <cerrno>
#include <csignal>

namespace orv {

// Nobody gets a lease for reading while the file is open for writing. It is given back at once.
std::optional<bool> IsBeingWritten(const QString& path)
{
    const auto file = OpenFile(path);
    if (!file)
        return {};
    const int descriptor = (*file)->handle();
    fcntl(descriptor, F_SETSIG, SIGURG); // who begins to write just then sends it; the usual one would end us
    if (fcntl(descriptor, F_SETLEASE, F_RDLCK) != 0)
        return errno == EAGAIN ? std::optional(true) : std::nullopt;
    fcntl(descriptor, F_SETLEASE, F_UNLCK);
    return false;
}

} // namespace orv
