#include "Common/PlugIns/CEncoderHandle.h"

#include "Common/PlugIns/Worker/FileStreams.h"

#include <utility>

namespace orv {

CEncoderHandle::CEncoderHandle(const orv_encoder& table, int descriptor, uint32_t outputFlags)
    : m_table(table)
    , m_output(OutputToFile(descriptor))
{
    m_output.flags = outputFlags;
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
