// CodecLease: a helper process, borrowed for as long as an image is open.
//
// It never waits for one: with none idle it starts another (3 ms). Destroying the lease gives the helper back.
// A lease is used by one thread at a time.
#pragma once

#include "Common/PlugIns/Worker/Protocol.h"

#include <chrono>
#include <functional>
#include <memory>
#include <span>

namespace orv {

class CPacket;

// Asked several times a second while a helper works; false stops it.
using PlugInProgress = std::function<bool(int done, int total)>;

class CodecLease {
public:
    enum class From {
        Pool,
        Fresh
    }; // a fresh one for work to come: those in the pool have their modules, and are wanted
    explicit CodecLease(From from = From::Pool);
    ~CodecLease();
    CodecLease(const CodecLease&) = delete;
    CodecLease& operator=(const CodecLease&) = delete;

    // Asks and waits for the answer, an orv_result. A cancelled caller is free within 50 ms, the helper stops behind
    // it. Crashed when it crashed or took no step for too long.
    int Call(
        const CPacket& question, CPacket& answer, std::span<const int> files = {}, const PlugInProgress& progress = {});
    void Tell(const CPacket& message); // no answer comes

    // After WorkerCall::StartRows. The rows stay valid until FreeSlot.
    int NextRows(RowsReady& rows, const PlugInProgress& progress);
    [[nodiscard]] const uint8_t* Slot(uint32_t slot) const;
    void FreeSlot(uint32_t slot);

    // Leaves a decode in the middle.
    void Cancel();

    // The module that the helper used last, as an index in the list of WorkerCall::Open.
    [[nodiscard]] uint32_t Module() const;

    void SetPatience(std::chrono::seconds patience) { m_patience = patience; }

    // A helper inherits the priority of the thread that starts it and can never get a higher one. So threads that work
    // in the background have helpers of their own.
    [[nodiscard]] static bool IsInBackground();

    static void SetIdleHelpers(int count, std::chrono::seconds surplusLives);

    static constexpr int Crashed = -14;

private:
    class CHelper;
    class CPool;

    int Wait(CPacket& packet, const PlugInProgress& progress);
    int Lose();

    std::unique_ptr<CHelper> m_helper; // null after a crash, or when none could be started
    bool m_isFresh = true;             // has not answered yet
    uint32_t m_lostModule = 0;
    std::chrono::seconds m_patience{30};
};

} // namespace orv
