#include "Common/PlugIns/Worker/CWorker.h"

#include <sys/stat.h>
#include <sys/time.h>
#include <unistd.h>

#include <algorithm>
#include <csignal>
#include <cstring>

namespace orv {

namespace {

// Small enough that the program copies one slot while the next is decoded.
constexpr size_t ChunkSize = 1 << 20;

int KeepGoing(void* context, uint32_t done, uint32_t total)
{
    auto& state = *static_cast<SharedState*>(context);
    state.done = done;
    state.total = total;
    ++state.beat;
    return !state.stop;
}

void PutFormats(CPacket& packet, uint32_t count, const orv_format* formats)
{
    packet.Put(count);
    for (uint32_t i = 0; i < count; ++i) {
        const orv_format& format = formats[i];
        const char* end = format.extensions;
        while (*end)
            end += std::strlen(end) + 1;
        packet.Put(format.flags).Put(format.code).PutText(format.name).PutText(format.description);
        packet.PutText({format.extensions, size_t(end - format.extensions)});
        packet.Put(format.colour).Put(format.blobs).Put(format.native_blobs);
    }
}

// Ends this process when a job can't be stopped otherwise: the program has cancelled it and gone on (it sends
// SIGUSR1), and the decoder doesn't ask whether it should stop; or the program itself is gone.
class CJobWatch {
public:
    static void Install()
    {
        s_program = getppid();
        struct sigaction action { };
        action.sa_flags = SA_RESTART;
        action.sa_handler = [](int) {
            if (s_running) {
                s_cancelled = 1;
                SetAlarm({{}, {0, 500'000}});
            }
        };
        sigaction(SIGUSR1, &action, nullptr);
        action.sa_handler = [](int) {
            if (s_cancelled || getppid() != s_program)
                _exit(1);
        };
        sigaction(SIGALRM, &action, nullptr);
    }

    CJobWatch()
    {
        s_running = 1;
        SetAlarm({{10, 0}, {10, 0}});
    }
    ~CJobWatch()
    {
        s_running = 0;
        SetAlarm({});
        s_cancelled = 0;
    }

private:
    static void SetAlarm(const itimerval& time) { setitimer(ITIMER_REAL, &time, nullptr); }

    static inline volatile std::sig_atomic_t s_running = 0, s_cancelled = 0;
    static inline pid_t s_program = 0;
};

} // namespace

CWorker::CWorker(CChannel channel, uint8_t* sharedMemory)
    : m_channel(std::move(channel))
    , m_state(reinterpret_cast<SharedState*>(sharedMemory))
    , m_slots(sharedMemory + SlotStart)
    , m_progress{KeepGoing, m_state}
{
}

void CWorker::Run()
{
    CJobWatch::Install();
    for (;;) {
        CPacket packet;
        const auto outcome = m_channel.Receive(packet, m_idleMs);
        if (outcome != CChannel::Outcome::Received)
            return; // the program has ended, or needs no more of us
        m_idleMs = -1;
        const CJobWatch watch;
        Handle(packet.Get<WorkerCall>(), packet);
    }
}

void CWorker::Answer(int result, CPacket more)
{
    CPacket answer;
    answer.Put(WorkerAnswer::Result).Put(int32_t(result)).PutBytes(more.GetRest());
    m_channel.Send(answer);
}

void CWorker::Handle(WorkerCall call, CPacket& packet)
{
    switch (call) {
    case WorkerCall::Describe:
        return Describe(packet);
    case WorkerCall::ErrorText:
        return ErrorText(packet);
    case WorkerCall::Open:
        return Open(packet);
    case WorkerCall::PageInfo:
        return PageInfo(packet);
    case WorkerCall::Blobs:
        return Blobs(packet);
    case WorkerCall::Begin:
        return Begin(packet);
    case WorkerCall::Transform:
        return Transform(packet);
    case WorkerCall::SetBlobs:
        return SetBlobs(packet);
    case WorkerCall::StartEncode:
        return StartEncode(packet);
    case WorkerCall::CopyPage:
        return CopyPage(packet);
    case WorkerCall::FinishEncode:
        return Answer(EndEncode(false));
    case WorkerCall::OpenArchive:
        return OpenArchive(packet);
    case WorkerCall::ListArchive:
        return ListArchive();
    case WorkerCall::ExtractMember:
        return ExtractMember(packet);
    case WorkerCall::ExtractAll:
        return ExtractAll(packet);
    case WorkerCall::NoteChange:
        return NoteChange(packet);
    case WorkerCall::RewriteArchive:
        return RewriteArchive(packet);
    case WorkerCall::StartRows:
        return StreamRows();
    case WorkerCall::EndRows:
        return EndRows();
    case WorkerCall::MakerNote:
        return DecodeMakerNote(packet);
    case WorkerCall::SlotFree:
        return; // of a decode that has ended
    case WorkerCall::Close:
        m_image.reset();
        m_file = {};
        std::vector<uint8_t>().swap(m_whole);
        EndEncode(true);
        CloseArchive();
        return;
    case WorkerCall::Sleep:
        m_idleMs = packet.Get<int32_t>();
        return;
    default:
        return Answer(ORV_E_MISSING);
    }
}

void CWorker::Describe(CPacket& packet)
{
    const CodecModule& module = m_modules.Load(packet.GetText());
    if (!module.info)
        return Answer(ORV_E_UNSUPPORTED);
    CPacket answer;
    answer.Put(module.info->kinds).Put(module.info->flags).Put(module.info->version).PutText(module.info->name);
    answer.PutText(module.info->licence ? module.info->licence : "");
    PutFormats(answer, module.decoder ? module.decoder->count : 0, module.decoder ? module.decoder->formats : nullptr);
    PutFormats(answer, module.encoder ? module.encoder->count : 0, module.encoder ? module.encoder->formats : nullptr);
    Answer(ORV_OK, std::move(answer));
}

void CWorker::ErrorText(CPacket& packet)
{
    const orv_decoder* const decoder = m_modules.Load(packet.GetText()).decoder;
    std::array<char, 500> text{};
    if (!decoder || decoder->size < sizeof(orv_decoder) || !decoder->error_text
        || decoder->error_text(packet.Get<int32_t>(), text.data(), text.size()) != ORV_OK)
        return Answer(ORV_E_MISSING);
    text.back() = 0;
    Answer(ORV_OK, std::move(CPacket().PutText(text.data())));
}

void CWorker::Open(CPacket& packet)
{
    std::vector<std::string> modules(std::min<size_t>(packet.Get<uint32_t>(), 64));
    for (std::string& module : modules)
        module = packet.GetText();
    CodecSource source;
    source.name = packet.GetText();
    if (packet.files.empty())
        return Answer(ORV_E_ARGUMENT);
    m_image.reset();
    m_file = std::move(packet.files.front());
    struct stat info { };
    if (fstat(m_file.Get(), &info) != 0)
        return Answer(ORV_E_IO);
    source.file = m_file.Get();
    source.size = uint64_t(info.st_size);

    orv_image_info image{};
    orv_page_info page{};
    int result = CCodecImage::Open(
        m_modules, modules, source, m_image, [this](size_t index) { m_state->module = uint32_t(index); });
    if (result == ORV_OK)
        result = m_image->GetImageInfo(image);
    if (result == ORV_OK)
        result = m_image->GetPageInfo(0, page);
    CPacket answer;
    answer.Put(m_state->module.load()).Put(image).Put(page);
    Answer(result, std::move(answer));
}

void CWorker::PageInfo(CPacket& packet)
{
    if (!m_image)
        return Answer(ORV_E_STATE);
    orv_page_info page{};
    const int result = m_image->GetPageInfo(packet.Get<uint32_t>(), page);
    Answer(result, std::move(CPacket().Put(page)));
}

void CWorker::Blobs(CPacket& packet)
{
    if (!m_image)
        return Answer(ORV_E_STATE);
    const auto page = packet.Get<uint32_t>();
    const auto kinds = packet.Get<uint32_t>();
    CPacket answer;
    const int result = m_image->GetBlobs(
        page, kinds,
        [](void* context, const orv_blob* blob) {
            static_cast<CPacket*>(context)
                ->Put(blob->kind)
                .Put(blob->note_offset)
                .PutBytes({static_cast<const uint8_t*>(blob->data), size_t(blob->size)});
            return 1;
        },
        &answer);
    Answer(result, std::move(answer));
}

void CWorker::Begin(CPacket& packet)
{
    if (!m_image)
        return Answer(ORV_E_STATE);
    auto what = packet.Get<orv_decode>();
    const bool preview = packet.Get<uint32_t>();
    what.size = sizeof what;
    what.progress = m_progress;
    uint32_t orientation = 1;
    m_rowsDone = 0;
    m_slotFree.fill(true);
    const int result = m_image->Begin(what, preview, m_frame, orientation);
    Answer(result, std::move(CPacket().Put(m_frame).Put(orientation)));
}

// False when the program wants no more rows; it has been answered then.
bool CWorker::TakeFreeSlot(uint32_t& slot)
{
    for (;;) {
        const auto free = std::find(m_slotFree.begin(), m_slotFree.end(), true);
        CPacket packet;
        const auto outcome = m_channel.Receive(packet, free == m_slotFree.end() ? -1 : 0);
        if (outcome == CChannel::Outcome::Gone)
            return false;
        if (outcome == CChannel::Outcome::Nothing) {
            *free = false;
            slot = uint32_t(free - m_slotFree.begin());
            return true;
        }
        const auto call = packet.Get<WorkerCall>();
        if (call == WorkerCall::SlotFree)
            m_slotFree[packet.Get<uint32_t>() % SlotCount] = true;
        else {
            Handle(call, packet);
            return false;
        }
    }
}

int CWorker::FillSlot(RowsReady& rows)
{
    const size_t rowBytes = (size_t(m_frame.width) * BitsOfFormat(m_frame.format) + 7) / 8;
    const size_t stride = SlotStride(rowBytes);
    if (rowBytes == 0 || stride > SlotSize)
        return ORV_E_UNSUPPORTED;
    uint8_t* to = m_slots + rows.slot * SlotSize;
    rows.first = m_rowsDone;
    const auto wanted
        = uint32_t(std::min<size_t>(std::max<size_t>(ChunkSize / stride, 1), m_frame.height - m_rowsDone));

    int result = ORV_OK;
    if (m_frame.flags & 1) {
        if (m_rowsDone == 0) {
            m_whole.resize(stride * m_frame.height);
            uint32_t done = 0;
            result = m_image->Rows(m_whole.data(), int64_t(stride), m_frame.height, done);
        }
        std::memcpy(to, m_whole.data() + size_t(m_rowsDone) * stride, wanted * stride);
        rows.count = wanted;
    } else
        result = m_image->Rows(to, int64_t(stride), wanted, rows.count);
    m_rowsDone += rows.count;
    return result;
}

void CWorker::StreamRows()
{
    for (bool last = false; !last;) {
        RowsReady rows;
        if (!TakeFreeSlot(rows.slot))
            return;
        rows.result = m_image ? FillSlot(rows) : ORV_E_STATE;
        KeepGoing(m_state, m_rowsDone, m_frame.height);
        if (rows.result == ORV_OK && m_state->stop)
            rows.result = ORV_E_CANCELLED;
        last = rows.result != ORV_OK || rows.count == 0 || m_rowsDone >= m_frame.height;
        rows.last = last;
        m_channel.Send(CPacket().Put(WorkerAnswer::RowsReady).Put(rows));
    }
}

void CWorker::EndRows()
{
    if (m_image)
        m_image->End();
    std::vector<uint8_t>().swap(m_whole);
    Answer(ORV_OK);
}

void CWorker::DecodeMakerNote(CPacket& packet)
{
    const CodecModule& module = m_modules.Load(packet.GetText());
    if (!module.makerNotes)
        return Answer(ORV_E_MISSING);
    orv_note note{};
    note.size = sizeof note;
    note.maker_id = packet.Get<uint32_t>();
    const auto bytes = packet.GetBytes();
    const std::string make = packet.GetText(), model = packet.GetText();
    note.data = bytes.data();
    note.length = bytes.size();
    note.make = make.c_str();
    note.model = model.c_str();

    CPacket answer;
    const int result = module.makerNotes->decode(
        &note,
        [](void* context, const orv_note_value* value) {
            static_cast<CPacket*>(context)->Put(value->field).PutText(value->raw).PutText(value->shown);
            return 1;
        },
        &answer);
    Answer(result, std::move(answer));
}

} // namespace orv
