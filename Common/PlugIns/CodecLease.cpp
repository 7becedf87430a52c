#include "Common/PlugIns/CodecLease.h"

#include "Common/PlugIns/HelperProcess.h"
#include "Common/PlugIns/Worker/CChannel.h"

#include <QCoreApplication>
#include <QLoggingCategory>

#include <sys/mman.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <mutex>
#include <vector>

namespace orv {

Q_LOGGING_CATEGORY(s_log, "orv.plugins")

using Clock = std::chrono::steady_clock;

// The helper had ended for lack of work just when it was wanted; another one is there.
constexpr int Retired = 1;

// Times that a user would notice: half of the 50 ms after which a cancelled caller must be free.
constexpr int TickMs = 20;

bool CodecLease::IsInBackground()
{
    return getpriority(PRIO_PROCESS, id_t(gettid())) > getpriority(PRIO_PROCESS, id_t(getpid()));
}

class CodecLease::CHelper {
public:
    static std::unique_ptr<CHelper> Start();

    ~CHelper();

    [[nodiscard]] SharedState& State() const { return *reinterpret_cast<SharedState*>(memory); }

    // Reads what a cancelled job still sends. True when the helper waits for work again.
    bool Drain()
    {
        for (;;) {
            CPacket packet;
            const auto outcome = channel.Receive(packet, 0);
            if (outcome == CChannel::Outcome::Received) {
                answersDue -= packet.Get<WorkerAnswer>() == WorkerAnswer::Result;
                continue;
            }
            isGone = outcome == CChannel::Outcome::Gone;
            if (isGone || answersDue > 0)
                return false;
            State().stop = 0;
            return true;
        }
    }

    // For how long it has stood in line for a processor. Work that yields to others may do so for minutes.
    [[nodiscard]] std::chrono::nanoseconds GetProcessorWait() const
    {
        unsigned long long ran = 0, waited = 0;
        if (const std::unique_ptr<FILE, decltype(&fclose)> file(
                fopen(("/proc/" + std::to_string(pid) + "/schedstat").c_str(), "re"), &fclose);
            !file || fscanf(file.get(), "%llu %llu", &ran, &waited) != 2)
            return {};
        return std::chrono::nanoseconds(waited);
    }

    // Amid reading or writing. A disk that is slow, or gone for a while, doesn't make the file a damaged one.
    [[nodiscard]] bool WaitsForDisk() const
    {
        char state = 0;
        const std::unique_ptr<FILE, decltype(&fclose)> file(
            fopen(("/proc/" + std::to_string(pid) + "/stat").c_str(), "re"), &fclose);
        return file && fscanf(file.get(), "%*d (%*[^)]) %c", &state) == 1 && state == 'D';
    }

    // It wasn't needed any more and has ended as it should.
    [[nodiscard]] bool HasRetired()
    {
        int status = 0;
        if (waitpid(pid, &status, 0) != pid)
            return false;
        pid = 0;
        return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }

    pid_t pid = 0;
    CChannel channel{CPassedFile()};
    uint8_t* memory = nullptr;
    int answersDue = 0;
    bool isGone = false;
    const bool isInBackground = IsInBackground();
};

std::unique_ptr<CodecLease::CHelper> CodecLease::CHelper::Start()
{
    int sockets[2];
    if (socketpair(AF_UNIX, SOCK_SEQPACKET | SOCK_CLOEXEC, 0, sockets) != 0)
        return {};
    CPassedFile ours(sockets[0]), theirs(sockets[1]), memory(memfd_create("orv-codec", MFD_CLOEXEC));
    if (!memory || ftruncate(memory.Get(), SharedSize) != 0)
        return {};
    void* mapped = mmap(nullptr, SharedSize, PROT_READ | PROT_WRITE, MAP_SHARED, memory.Get(), 0);
    if (mapped == MAP_FAILED)
        return {};

    auto helper = std::make_unique<CHelper>();
    helper->memory = static_cast<uint8_t*>(mapped);
    helper->channel = CChannel(std::move(ours));

    helper->pid = StartHelper("orv-codec", {{theirs.Get(), WorkerSocket}, {memory.Get(), WorkerMemory}},
        helper->isInBackground ? "--one-thread" : nullptr);
    if (helper->pid == 0)
        return {};
    return helper;
}

// The helpers that nobody uses at the moment.
class CodecLease::CPool {
public:
    static CPool& Instance()
    {
        static auto* const pool = new CPool; // leases in static objects may end after everything else
        return *pool;
    }

    std::unique_ptr<CHelper> Take()
    {
        {
            const bool isInBackground = IsInBackground();
            const std::lock_guard guard(m_lock);
            // The one used last has the warmest caches.
            for (size_t i = m_helpers.size(); i-- > 0;) {
                CHelper& helper = *m_helpers[i];
                if (helper.isInBackground == isInBackground && helper.Drain()) {
                    auto taken = std::move(m_helpers[i]);
                    m_helpers.erase(m_helpers.begin() + ptrdiff_t(i));
                    return taken;
                }
                if (helper.isGone)
                    m_helpers.erase(m_helpers.begin() + ptrdiff_t(i));
            }
        }
        return CHelper::Start();
    }

    void GiveBack(std::unique_ptr<CHelper> helper)
    {
        const std::lock_guard guard(m_lock);
        const auto isAlike = [&](const auto& other) { return other->isInBackground == helper->isInBackground; };
        if (std::ranges::count_if(m_helpers, isAlike) >= m_keep)
            helper->channel.Send(CPacket().Put(WorkerCall::Sleep).Put(int32_t(m_surplusLives.count() * 1000)));
        m_helpers.push_back(std::move(helper));
    }

    void SetLimits(int keep, std::chrono::seconds surplusLives)
    {
        const std::lock_guard guard(m_lock);
        m_keep = keep;
        m_surplusLives = surplusLives;
    }

private:
    std::mutex m_lock; // guards all below
    std::vector<std::unique_ptr<CHelper>> m_helpers;
    int m_keep = 4;
    std::chrono::seconds m_surplusLives{10};
};

CodecLease::CHelper::~CHelper()
{
    if (pid > 0)
        KillHelper(pid);
    munmap(memory, SharedSize);
}

CodecLease::CodecLease(From from)
    : m_helper(from == From::Fresh ? CHelper::Start() : CPool::Instance().Take())
{
}

CodecLease::~CodecLease()
{
    if (m_helper)
        CPool::Instance().GiveBack(std::move(m_helper));
}

void CodecLease::SetIdleHelpers(int count, std::chrono::seconds surplusLives)
{
    CPool::Instance().SetLimits(count, surplusLives);
}

int CodecLease::Lose()
{
    m_lostModule = Module();
    m_helper.reset();
    return Crashed;
}

// The next message of the helper; 0, or why none came.
int CodecLease::Wait(CPacket& packet, const PlugInProgress& progress)
{
    SharedState& state = m_helper->State();
    uint32_t beat = state.beat;
    auto lastStep = Clock::now();
    std::optional<std::chrono::nanoseconds> waitBefore; // soon after the last step
    for (;;) {
        const auto outcome = m_helper->channel.Receive(packet, TickMs);
        if (outcome == CChannel::Outcome::Received) {
            m_isFresh = false;
            return 0;
        }
        if (outcome == CChannel::Outcome::Gone) {
            if (std::exchange(m_isFresh, false) && m_helper->HasRetired()) {
                m_helper = CHelper::Start();
                return m_helper ? Retired : Crashed;
            }
            qCWarning(s_log, "a decoder crashed");
            return Lose();
        }
        if (progress && !progress(int(state.done), int(state.total))) {
            Cancel();
            return ORV_E_CANCELLED;
        }
        if (const uint32_t now = state.beat; now != beat) {
            beat = now;
            lastStep = Clock::now();
            waitBefore.reset();
        } else if (!waitBefore) {
            waitBefore = m_helper->GetProcessorWait();
        } else if (Clock::now() - lastStep > m_patience
            && Clock::now() - lastStep > m_patience + m_helper->GetProcessorWait() - *waitBefore) {
            if (m_helper->WaitsForDisk()) {
                lastStep = Clock::now();
                continue;
            }
            qCWarning(s_log, "a decoder hangs");
            return Lose();
        }
    }
}

int CodecLease::Call(
    const CPacket& question, CPacket& answer, std::span<const int> files, const PlugInProgress& progress)
{
    if (!m_helper)
        return Crashed;
    while (m_helper->answersDue > 0) { // of a decode that was left in the middle
        if (const int outcome = Wait(answer, progress))
            return outcome;
        m_helper->answersDue -= answer.Get<WorkerAnswer>() == WorkerAnswer::Result;
    }
    m_helper->State().stop = 0;
    const auto send = [&] {
        m_helper->answersDue = 1;
        m_helper->channel.Send(question, files); // when it can't be sent, no answer comes either
    };
    send();
    do {
        int outcome;
        while ((outcome = Wait(answer, progress)) == Retired)
            send();
        if (outcome)
            return outcome;
    } while (answer.Get<WorkerAnswer>() != WorkerAnswer::Result);
    m_helper->answersDue = 0;
    const auto result = answer.Get<int32_t>();
    const auto rest = answer.GetBytes();
    answer = std::move(CPacket().PutRest(rest));
    return result;
}

void CodecLease::Tell(const CPacket& message)
{
    if (m_helper)
        m_helper->channel.Send(message);
}

int CodecLease::NextRows(RowsReady& rows, const PlugInProgress& progress)
{
    if (!m_helper)
        return Crashed;
    CPacket packet;
    do
        if (const int result = Wait(packet, progress))
            return result;
    while (packet.Get<WorkerAnswer>() != WorkerAnswer::RowsReady);
    rows = packet.Get<RowsReady>();
    // Wait asks only when it waits, which a fast decoder never makes it do.
    if (progress && !progress(int(m_helper->State().done), int(m_helper->State().total))) {
        Cancel();
        return ORV_E_CANCELLED;
    }
    return rows.slot < SlotCount ? 0 : Lose();
}

const uint8_t* CodecLease::Slot(uint32_t slot) const
{
    return m_helper->memory + SlotStart + slot * SlotSize;
}

void CodecLease::FreeSlot(uint32_t slot)
{
    Tell(CPacket().Put(WorkerCall::SlotFree).Put(slot));
}

void CodecLease::Cancel()
{
    if (!m_helper)
        return;
    m_helper->State().stop = 1;
    kill(m_helper->pid, SIGUSR1); // it gives itself half a second from here
    Tell(CPacket().Put(WorkerCall::EndRows));
    ++m_helper->answersDue;
}

uint32_t CodecLease::Module() const
{
    return m_helper ? m_helper->State().module.load() : m_lostModule;
}

} // namespace orv
