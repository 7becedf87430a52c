#include "Common/PlugIns/Worker/CChannel.h"

#include <fcntl.h>
#include <poll.h>
#include <sys/mman.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <cerrno>

namespace orv {

namespace {

constexpr size_t InlineLimit = 32 << 10; // longer packets travel as a memory file
constexpr size_t MaxFiles = 4;
constexpr uint64_t MaxPacket = 1ULL << 30;

struct Head {
    uint32_t inFile; // the bytes lie in the last of the files
};

bool WriteAll(int file, std::span<const uint8_t> bytes)
{
    while (!bytes.empty()) {
        const ssize_t written = write(file, bytes.data(), bytes.size());
        if (written <= 0)
            return false;
        bytes = bytes.subspan(size_t(written));
    }
    return true;
}

bool ReadAll(int file, std::vector<uint8_t>& bytes)
{
    struct stat info { };
    if (fstat(file, &info) != 0 || info.st_size < 0 || uint64_t(info.st_size) > MaxPacket)
        return false;
    bytes.resize(size_t(info.st_size));
    for (size_t done = 0; done < bytes.size();) {
        const ssize_t got = pread(file, bytes.data() + done, bytes.size() - done, off_t(done));
        if (got <= 0)
            return false;
        done += size_t(got);
    }
    return true;
}

} // namespace

CPassedFile::~CPassedFile()
{
    if (m_descriptor >= 0)
        close(m_descriptor);
}

CPassedFile MakeMemoryFile(std::span<const uint8_t> bytes)
{
    CPassedFile file(memfd_create("orv", MFD_CLOEXEC | MFD_ALLOW_SEALING));
    if (!file || !WriteAll(file.Get(), bytes))
        return {};
    fcntl(file.Get(), F_ADD_SEALS, F_SEAL_SHRINK | F_SEAL_GROW | F_SEAL_WRITE);
    return file;
}

bool CChannel::Send(const CPacket& packet, std::span<const int> files) const
{
    std::array<int, MaxFiles> sent{};
    size_t count = std::min(files.size(), MaxFiles - 1);
    std::copy_n(files.begin(), count, sent.begin());

    Head head{packet.m_bytes.size() > InlineLimit};
    CPassedFile body;
    if (head.inFile) {
        body = MakeMemoryFile(packet.m_bytes);
        if (!body)
            return false;
        sent[count++] = body.Get();
    }

    std::array<iovec, 2> parts{
        {{&head, sizeof head}, {const_cast<uint8_t*>(packet.m_bytes.data()), packet.m_bytes.size()}}};
    msghdr message{};
    message.msg_iov = parts.data();
    message.msg_iovlen = head.inFile ? 1 : 2;
    alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof sent)> control{};
    if (count > 0) {
        message.msg_control = control.data();
        message.msg_controllen = CMSG_SPACE(count * sizeof(int));
        cmsghdr* rights = CMSG_FIRSTHDR(&message);
        rights->cmsg_level = SOL_SOCKET;
        rights->cmsg_type = SCM_RIGHTS;
        rights->cmsg_len = CMSG_LEN(count * sizeof(int));
        std::memcpy(CMSG_DATA(rights), sent.data(), count * sizeof(int));
    }
    ssize_t result;
    do
        result = sendmsg(m_socket.Get(), &message, MSG_NOSIGNAL);
    while (result < 0 && errno == EINTR);
    return result >= 0;
}

CChannel::Outcome CChannel::Receive(CPacket& packet, int timeoutMs) const
{
    pollfd waiting{m_socket.Get(), POLLIN, 0};
    int ready;
    do
        ready = poll(&waiting, 1, timeoutMs);
    while (ready < 0 && errno == EINTR);
    if (ready == 0)
        return Outcome::Nothing;

    packet = {};
    packet.m_bytes.resize(InlineLimit);
    Head head{};
    std::array<iovec, 2> parts{{{&head, sizeof head}, {packet.m_bytes.data(), packet.m_bytes.size()}}};
    msghdr message{};
    message.msg_iov = parts.data();
    message.msg_iovlen = parts.size();
    alignas(cmsghdr) std::array<char, CMSG_SPACE(MaxFiles * sizeof(int))> control{};
    message.msg_control = control.data();
    message.msg_controllen = control.size();
    const ssize_t got = recvmsg(m_socket.Get(), &message, MSG_CMSG_CLOEXEC);
    if (got < ssize_t(sizeof head))
        return Outcome::Gone;

    for (cmsghdr* rights = CMSG_FIRSTHDR(&message); rights; rights = CMSG_NXTHDR(&message, rights))
        if (rights->cmsg_level == SOL_SOCKET && rights->cmsg_type == SCM_RIGHTS) {
            const size_t count = (rights->cmsg_len - CMSG_LEN(0)) / sizeof(int);
            for (size_t i = 0; i < count; ++i) {
                int file;
                std::memcpy(&file, CMSG_DATA(rights) + i * sizeof(int), sizeof file);
                packet.files.emplace_back(file);
            }
        }

    packet.m_bytes.resize(size_t(got) - sizeof head);
    if (head.inFile) {
        if (packet.files.empty() || !ReadAll(packet.files.back().Get(), packet.m_bytes))
            return Outcome::Gone;
        packet.files.pop_back();
    }
    return Outcome::Received;
}

} // namespace orv
