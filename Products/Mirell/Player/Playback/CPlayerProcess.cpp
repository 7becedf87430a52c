#include "Products/Mirell/Player/Playback/CPlayerProcess.h"

#include "Common/Platform/FileName.h"
#include "Common/PlugIns/HelperProcess.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace orv;

namespace {

std::string s_program = "orv-player", s_argument; // set once, before any thread reads them

CPassedFile OpenFile(const QString& path)
{
    CPassedFile file(open(ToFileBytes(path).c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK)); // a pipe would wait
    struct stat info { };
    return file && fstat(file.Get(), &info) == 0 && S_ISREG(info.st_mode) ? std::move(file) : CPassedFile();
}

// It can't be made smaller: the player could let us read beyond its end.
CPassedFile MakeFrameMemory()
{
    CPassedFile memory(memfd_create("orv-player", MFD_CLOEXEC | MFD_ALLOW_SEALING));
    const bool isMade = memory && ftruncate(memory.Get(), FrameSlots * FrameSlotSize) == 0
        && fcntl(memory.Get(), F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW | F_SEAL_SEAL) == 0;
    return isMade ? std::move(memory) : CPassedFile();
}

} // namespace

void CPlayerProcess::SetProgram(std::string path, std::string argument)
{
    s_program = std::move(path);
    s_argument = std::move(argument);
}

CPlayerProcess::Started CPlayerProcess::Start(const QString& path)
{
    const CPassedFile file = OpenFile(path);
    if (!file)
        return PlayFailure::Unreadable;
    int sockets[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, sockets) != 0)
        return PlayFailure::Crashed;
    CPassedFile ours(sockets[0]), theirs(sockets[1]);
    fcntl(ours.Get(), F_SETFL, O_NONBLOCK);
    const CPassedFile memory = MakeFrameMemory();
    void* mapped = memory
        ? mmap(nullptr, FrameSlots * FrameSlotSize, PROT_READ | PROT_WRITE, MAP_SHARED, memory.Get(), 0)
        : MAP_FAILED;
    if (mapped == MAP_FAILED)
        return PlayFailure::Crashed;
    auto process = std::make_shared<CPlayerProcess>();
    process->m_memory = static_cast<uint8_t*>(mapped);
    process->m_channel = CChannel(std::move(ours));

    process->m_pid = StartHelper(s_program.c_str(),
        {{theirs.Get(), PlayerSocket}, {memory.Get(), PlayerMemory}, {file.Get(), PlayerFile}},
        s_argument.empty() ? nullptr : s_argument.c_str(),
        HelperErrors::AreDropped); // sound libraries chatter
    if (process->m_pid == 0)
        return PlayFailure::NoPlayer;
    return process;
}

CPlayerProcess::~CPlayerProcess()
{
    End();
    if (m_memory)
        munmap(m_memory, FrameSlots * FrameSlotSize);
}

void CPlayerProcess::End()
{
    if (const pid_t pid = std::exchange(m_pid, 0); pid > 0)
        KillHelper(pid);
}

QImage CPlayerProcess::TakeFrame(const FrameReady& frame)
{
    const auto [width, height] = frame.size;
    if (frame.slot >= FrameSlots || width == 0 || height == 0 || width > MaxFrameWidth || height > MaxFrameHeight
        || frame.bytesPerLine < width * 4 || uint64_t(frame.bytesPerLine) * height > FrameSlotSize)
        return {};
    struct Hold {
        std::shared_ptr<CPlayerProcess> process;
        uint32_t slot;
    };
    const auto letGo = [](void* held) {
        const std::unique_ptr<Hold> hold(static_cast<Hold*>(held));
        hold->process->Tell(PlayerOrder::FreeSlot, hold->slot);
    };
    const uint8_t* pixels = m_memory + frame.slot * FrameSlotSize;
    return {pixels, int(width), int(height), qsizetype(frame.bytesPerLine), QImage::Format_RGB32, letGo,
        new Hold{shared_from_this(), frame.slot}};
}
