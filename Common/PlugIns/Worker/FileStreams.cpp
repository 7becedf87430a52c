#include "Common/PlugIns/Worker/FileStreams.h"

#include <poll.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>

namespace orv {

namespace {

// The context is the descriptor itself.
void* ContextOf(int descriptor)
{
    return reinterpret_cast<void*>(intptr_t(descriptor));
}

int FileOf(void* context)
{
    return int(reinterpret_cast<intptr_t>(context));
}

int64_t ReadAt(void* context, uint64_t offset, void* to, uint64_t count)
{
    return pread(FileOf(context), to, size_t(count), off_t(offset));
}

// The whole block or a failure: a disk may take less than it is given.
int64_t WriteAt(void* context, uint64_t offset, const void* from, uint64_t count)
{
    for (uint64_t done = 0; done < count;) {
        const auto* const rest = static_cast<const uint8_t*>(from) + done;
        const ssize_t written = pwrite(FileOf(context), rest, size_t(count - done), off_t(offset + done));
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return -1;
        done += uint64_t(written);
    }
    return int64_t(count);
}

int64_t WriteInOrder(void* context, uint64_t, const void* from, uint64_t count)
{
    const PipeOutput& pipe = *static_cast<PipeOutput*>(context);
    for (uint64_t done = 0; done < count;) {
        const ssize_t written = write(pipe.descriptor, static_cast<const uint8_t*>(from) + done, size_t(count - done));
        if (written > 0) {
            done += uint64_t(written);
            continue;
        }
        if (written == 0 || (errno != EINTR && errno != EAGAIN) || !pipe.progress.step(pipe.progress.ctx, 0, 0))
            return -1;
        pollfd ready{pipe.descriptor, POLLOUT, 0};
        poll(&ready, 1, 200);
    }
    return int64_t(count);
}

} // namespace

orv_input InputOfFile(int descriptor)
{
    struct stat info { };
    fstat(descriptor, &info); // without it the file counts as empty
    return {sizeof(orv_input), 0, nullptr, nullptr, uint64_t(info.st_size), ReadAt, ContextOf(descriptor)};
}

orv_output OutputToFile(int descriptor)
{
    return {sizeof(orv_output), 0, WriteAt, ReadAt, ContextOf(descriptor)};
}

orv_output OutputToPipe(PipeOutput& pipe)
{
    const auto refuse = [](void*, uint64_t, void*, uint64_t) -> int64_t { return -1; };
    return {sizeof(orv_output), 0, WriteInOrder, refuse, &pipe};
}

} // namespace orv
