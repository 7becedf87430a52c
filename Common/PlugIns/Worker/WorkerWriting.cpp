// The helper's jobs that make a new file of old ones.
#include "Common/PlugIns/Worker/CWorker.h"
#include "Common/PlugIns/Worker/FileStreams.h"

namespace orv {

void CWorker::Transform(CPacket& packet)
{
    const orv_encoder* encoder = m_modules.Load(packet.GetText()).encoder;
    const auto code = packet.Get<int32_t>();
    if (!encoder || !encoder->transform)
        return Answer(ORV_E_MISSING);
    if (packet.files.size() < 2)
        return Answer(ORV_E_ARGUMENT);
    const orv_input input = InputOfFile(packet.files[0].Get());
    const orv_output output = OutputToFile(packet.files[1].Get());
    Answer(encoder->transform(&input, &output, code, &m_progress, nullptr, 0));
}

void CWorker::SetBlobs(CPacket& packet)
{
    const orv_encoder* encoder = m_modules.Load(packet.GetText()).encoder;
    const auto format = packet.Get<uint32_t>();
    const auto page = packet.Get<uint32_t>();
    std::vector<orv_blob> blobs;
    for (auto count = packet.Get<uint32_t>(); count > 0 && !packet.IsBroken(); --count) {
        const auto kind = packet.Get<uint32_t>();
        const auto bytes = packet.GetBytes();
        blobs.push_back({kind, 0, bytes.data(), bytes.size()});
    }
    if (!encoder || !encoder->set_blobs)
        return Answer(ORV_E_MISSING);
    if (packet.files.size() < 2 || packet.IsBroken())
        return Answer(ORV_E_ARGUMENT);
    const orv_input input = InputOfFile(packet.files[0].Get());
    const orv_output output = OutputToFile(packet.files[1].Get());
    Answer(encoder->set_blobs(format, &input, &output, page, blobs.data(), uint32_t(blobs.size()), &m_progress));
}

void CWorker::StartEncode(CPacket& packet)
{
    EndEncode(true);
    const orv_encoder* encoder = m_modules.Load(packet.GetText()).encoder;
    if (!encoder || !encoder->start || !encoder->copy_page)
        return Answer(ORV_E_MISSING);
    if (packet.files.empty())
        return Answer(ORV_E_ARGUMENT);
    m_encoding.table = encoder;
    m_encoding.file = std::move(packet.files.front());
    m_encoding.output = OutputToFile(m_encoding.file.Get());
    Answer(encoder->start(packet.Get<uint32_t>(), &m_encoding.output, 0, &m_encoding.job));
}

void CWorker::CopyPage(CPacket& packet)
{
    if (!m_encoding.job || packet.files.empty())
        return Answer(ORV_E_STATE);
    const orv_input input = InputOfFile(packet.files.front().Get());
    Answer(m_encoding.table->copy_page(m_encoding.job, &input, packet.Get<uint32_t>(), &m_progress));
}

int CWorker::EndEncode(bool abort)
{
    const int result = m_encoding.job ? m_encoding.table->finish(m_encoding.job, abort) : ORV_E_STATE;
    m_encoding = {};
    return result;
}

} // namespace orv
