#include "Common/PlugIns/CDecoderHandle.h"

#include "Common/PlugIns/Worker/CChannel.h"

#include <QFile>

namespace orv {

namespace {

// The size comes from the file, or from a helper that the file has confused.
int CheckFrame(const orv_frame& frame, const DecodeLimits& limits)
{
    const uint64_t pixels = uint64_t(frame.width) * frame.height;
    const uint32_t bits = BitsOfFormat(frame.format);
    if (frame.width == 0 || frame.height == 0 || bits == 0 || frame.colours > 256)
        return PlugInDamaged;
    if (frame.width > limits.side || frame.height > limits.side || pixels > limits.pixels
        || frame.scratch > limits.memory || pixels * bits / 8 + frame.scratch > limits.memory)
        return PlugInNoMemory;
    return PlugInOk;
}

} // namespace

int CDecoderHandle::Open(const QStringList& modules, const DecoderInput& input, const DecodeLimits& limits,
    std::unique_ptr<CDecoderHandle>& handle, int& chosen)
{
    CPacket question, answer;
    question.Put(WorkerCall::Open).Put(uint32_t(modules.size()));
    for (const QString& module : modules)
        question.PutText(QFile::encodeName(module).toStdString());
    question.PutText(input.name.section(u'/', -1).toStdString());

    CPassedFile memory;
    if (input.descriptor < 0)
        memory = MakeMemoryFile({reinterpret_cast<const uint8_t*>(input.data.data()), size_t(input.data.size())});
    const int file = input.descriptor < 0 ? memory.Get() : input.descriptor;
    if (file < 0)
        return PlugInNoMemory;

    std::unique_ptr<CDecoderHandle> opened(new CDecoderHandle);
    opened->m_limits = limits;
    opened->SetPatience(limits.patience);
    const int result = opened->m_lease.Call(question, answer, {&file, 1});
    chosen = result == CodecLease::Crashed ? int(opened->m_lease.Module()) : int(answer.Get<uint32_t>());
    if (result != PlugInOk)
        return result;
    opened->m_info = answer.Get<orv_image_info>();
    opened->m_firstPage = answer.Get<orv_page_info>();
    handle = std::move(opened);
    return PlugInOk;
}

CDecoderHandle::~CDecoderHandle()
{
    End();
    m_lease.Tell(CPacket().Put(WorkerCall::Close));
}

int CDecoderHandle::Noted(int result)
{
    if (result == PlugInDecoderCrashed && m_tellCrash)
        std::exchange(m_tellCrash, nullptr)();
    return result;
}

int CDecoderHandle::GetPageInfo(uint32_t page, orv_page_info& info)
{
    if (page == 0) {
        info = m_firstPage;
        return PlugInOk;
    }
    CPacket answer;
    const int result = m_lease.Call(CPacket().Put(WorkerCall::PageInfo).Put(page), answer);
    info = answer.Get<orv_page_info>();
    return Noted(result);
}

int CDecoderHandle::GetBlobs(uint32_t page, uint32_t kinds, std::vector<PlugInBlob>& blobs)
{
    CPacket answer;
    const int result = m_lease.Call(CPacket().Put(WorkerCall::Blobs).Put(page).Put(kinds), answer);
    while (result == PlugInOk) {
        PlugInBlob blob;
        blob.kind = answer.Get<uint32_t>();
        blob.noteOffset = answer.Get<uint32_t>();
        const auto bytes = answer.GetBytes();
        if (answer.IsBroken())
            break; // behind the last one
        blob.bytes = QByteArray(reinterpret_cast<const char*>(bytes.data()), qsizetype(bytes.size()));
        blobs.push_back(std::move(blob));
    }
    return Noted(result);
}

int CDecoderHandle::Begin(const DecodeOrder& order, DecodeFrame& frame)
{
    End();
    orv_decode what{};
    what.size = sizeof what;
    what.flags = order.flags;
    what.page = int32_t(order.page);
    what.mode = order.mode;
    what.want_width = order.wantWidth;
    what.want_height = order.wantHeight;

    CPacket answer;
    int result = m_lease.Call(
        CPacket().Put(WorkerCall::Begin).Put(what).Put(uint32_t(order.preview)), answer, {}, order.progress);
    if (result != PlugInOk)
        return Noted(result);
    m_frame = answer.Get<orv_frame>();
    result = CheckFrame(m_frame, m_limits);
    if (result != PlugInOk)
        return result;
    frame.frame = m_frame;
    frame.orientation = answer.Get<uint32_t>();

    m_progress = order.progress;
    m_result = PlugInOk;
    m_hasBegun = true;
    return PlugInOk;
}

int CDecoderHandle::NextRows(RowBlock& rows)
{
    rows = {};
    if (std::exchange(m_hasSlot, false))
        m_lease.FreeSlot(m_rows.slot);
    if (std::exchange(m_hasBegun, false)) {
        m_lease.Tell(CPacket().Put(WorkerCall::StartRows));
        m_isDecoding = true;
    }
    if (!m_isDecoding)
        return m_result;

    const int outcome = m_lease.NextRows(m_rows, m_progress);
    if (outcome != PlugInOk) { // cancelled, or the helper is lost
        m_isDecoding = false;
        return m_result = Noted(outcome);
    }
    m_isDecoding = !m_rows.last;
    m_result = m_rows.result;
    const size_t stride = SlotStride((size_t(m_frame.width) * BitsOfFormat(m_frame.format) + 7) / 8);
    if (m_rows.count * stride > SlotSize || uint64_t(m_rows.first) + m_rows.count > m_frame.height)
        return m_result = PlugInDamaged;

    m_hasSlot = true;
    rows = {m_lease.Slot(m_rows.slot), int64_t(stride), m_rows.first, m_rows.count};
    return rows.count ? PlugInOk : m_result; // rows before the error were good
}

void CDecoderHandle::End()
{
    if (std::exchange(m_isDecoding, false))
        m_lease.Cancel();
    m_hasSlot = m_hasBegun = false;
}

} // namespace orv
