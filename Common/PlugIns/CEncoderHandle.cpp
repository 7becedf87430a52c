#include "Common/PlugIns/CEncoderHandle.h"

#include <unistd.h>

#include <cerrno>
#include <utility>

namespace orv {

namespace {

// The whole block or a failure: a disk may take less than it is given.
int64_t WriteAt(void* context, uint64_t offset, const void* from, uint64_t count)
{
    const int file = *static_cast<const int*>(context);
    for (uint64_t done = 0; done < count;) {
        const ssize_t written
            = pwrite(file, static_cast<const uint8_t*>(from) + done, size_t(count - done), off_t(offset + done));
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return -1;
        done += uint64_t(written);
    }
    return int64_t(count);
}

int64_t ReadAt(void* context, uint64_t offset, void* to, uint64_t count)
{
    return pread(*static_cast<const int*>(context), to, size_t(count), off_t(offset));
}

} // namespace

CEncoderHandle::CEncoderHandle(const orv_encoder& table, int descriptor)
    : m_table(table)
    , m_descriptor(descriptor)
    , m_output{sizeof(orv_output), 0, WriteAt, ReadAt, &m_descriptor}
{
}

CEncoderHandle::~CEncoderHandle()
{
    if (m_job)
        m_table.finish(m_job, 1);
}

int CEncoderHandle::Start(uint32_t format, uint32_t pages)
{
    return m_table.start(format, &m_output, pages, &m_job);
}

int CEncoderHandle::WritePage(const orv_page& page, const QByteArray& options, const PlugInProgress& progress)
{
    const orv_progress told{[](void* context, uint32_t done, uint32_t total) {
                                const auto& ask = *static_cast<const PlugInProgress*>(context);
                                return int(!ask || ask(int(done), int(total)));
                            },
        const_cast<PlugInProgress*>(&progress)};
    return m_table.page(m_job, &page, options.isEmpty() ? nullptr : options.constData(), &told);
}

int CEncoderHandle::Finish()
{
    return m_table.finish(std::exchange(m_job, nullptr), 0);
}

} // namespace orv
