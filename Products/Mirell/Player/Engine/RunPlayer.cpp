#include "Products/Mirell/Player/Engine/RunPlayer.h"

#include "Common/PlugIns/Worker/CChannel.h"
#include "Products/Mirell/Player/Engine/CFilmPlayer.h"

#include <poll.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <csignal>
#include <cstdio>

using namespace orv;

namespace {

using Clock = std::chrono::steady_clock;
constexpr auto PositionEvery = std::chrono::milliseconds(200);

void Limit(int resource, rlim_t value)
{
    rlimit limit{};
    getrlimit(__rlimit_resource_t(resource), &limit);
    limit.rlim_cur = std::min(value, limit.rlim_max);
    setrlimit(__rlimit_resource_t(resource), &limit);
}

class CService {
public:
    explicit CService(uint8_t* memory)
        : m_memory(memory)
    {
        m_player.Open(PlayerFile);
    }

    void Run()
    {
        while (!m_isOver) {
            std::array<pollfd, 2> waiting{{{PlayerSocket, POLLIN, 0}, {m_player.WakeUp(), POLLIN, 0}}};
            poll(waiting.data(), waiting.size(), int(PositionEvery.count()));
            if (const auto now = Clock::now(); now - m_askedAt >= PositionEvery) {
                m_askedAt = now;
                m_player.AskPosition();
            }
            if (waiting[0].revents)
                TakeOrder();
            if (waiting[1].revents)
                TellNews();
            ShowFrame();
        }
    }

private:
    template<typename Record>
    void Tell(PlayerNews news, const Record& record)
    {
        m_isOver |= !m_channel.Send(CPacket().Put(news).Put(record));
    }

    void TakeOrder()
    {
        CPacket packet;
        if (m_channel.Receive(packet, 0) != CChannel::Outcome::Received) {
            m_isOver = true; // the program has gone, or wants no more of it
            return;
        }
        switch (packet.Get<PlayerOrder>()) {
        case PlayerOrder::Play:
            return m_player.SetPlaying(packet.Get<double>() != 0);
        case PlayerOrder::Seek:
            return m_player.Seek(packet.Get<double>());
        case PlayerOrder::Mute:
            return m_player.SetMuted(packet.Get<double>() != 0);
        case PlayerOrder::Volume:
            return m_player.SetVolume(packet.Get<double>());
        case PlayerOrder::FrameSize:
            m_size = packet.Get<FrameSize>();
            m_size = {std::min(m_size.width, MaxFrameWidth), std::min(m_size.height, MaxFrameHeight)};
            m_isFrameDue = true;
            return;
        case PlayerOrder::FreeSlot:
            if (const auto slot = packet.Get<uint32_t>(); slot < FrameSlots)
                m_isTaken[slot] = false;
            return;
        }
    }

    void TellNews()
    {
        const CFilmPlayer::News news = m_player.TakeNews();
        if (news.opened)
            Tell(PlayerNews::Opened, *news.opened);
        if (news.position)
            Tell(PlayerNews::Position, *news.position);
        if (news.hasEnded)
            Tell(PlayerNews::Ended, 0);
        if (news.failure) {
            Tell(PlayerNews::Failed, *news.failure);
            constexpr int patienceMs = 2000; // orders that nobody has read would take the news with them
            for (CPacket order; m_channel.Receive(order, patienceMs) == CChannel::Outcome::Received;)
                ;
            m_isOver = true;
        }
        if (!news.hasFrame)
            return;
        m_hasPicture = m_isFrameDue = true;
        if (!CanDraw())
            m_player.SkipFrame(); // it is drawn as soon as that changes, unless the next one has come
    }

    [[nodiscard]] bool CanDraw() const
    {
        return m_size.width > 0 && m_size.height > 0 && std::ranges::count(m_isTaken, false) > 0;
    }

    void ShowFrame()
    {
        if (!m_isFrameDue || !m_hasPicture || m_isOver || !CanDraw())
            return;
        m_isFrameDue = false;
        const auto free = std::ranges::find(m_isTaken, false);
        const auto slot = uint32_t(free - m_isTaken.begin());
        const uint32_t stride = (m_size.width * 4 + 63) / 64 * 64;
        if (size_t(stride) * m_size.height > FrameSlotSize
            || !m_player.Draw(m_memory + slot * FrameSlotSize, m_size, stride))
            return;
        *free = true;
        Tell(PlayerNews::Frame, FrameReady{slot, m_size, stride});
    }

    CChannel m_channel{CPassedFile(PlayerSocket)};
    uint8_t* const m_memory;
    CFilmPlayer m_player;
    Clock::time_point m_askedAt;
    FrameSize m_size{};
    std::array<bool, FrameSlots> m_isTaken{}; // by frames that the program still draws
    bool m_hasPicture = false, m_isFrameDue = false, m_isOver = false;
};

} // namespace

int orv::RunPlayer()
{
    void* memory = mmap(nullptr, FrameSlots * FrameSlotSize, PROT_READ | PROT_WRITE, MAP_SHARED, PlayerMemory, 0);
    if (memory == MAP_FAILED) {
        std::fputs("orv-player is started by the programs that show videos, not by hand.\n", stderr);
        return 2;
    }
    close(PlayerMemory);
    Limit(RLIMIT_CORE, 0);
#ifndef __SANITIZE_ADDRESS__ // which reserves terabytes of addresses
    constexpr rlim_t enough = 4ULL << 30;
    Limit(RLIMIT_AS, std::max(enough, rlim_t(sysconf(_SC_PHYS_PAGES)) * rlim_t(sysconf(_SC_PAGESIZE)) / 2));
#endif
    std::signal(SIGINT, SIG_IGN); // the program decides when it ends
    CService(static_cast<uint8_t*>(memory)).Run();
    _exit(0); // the library would take its time
}
