// The transfers between this computer and the online storage, as windows show them. User-interface thread only: the
// answers are copies, and no call waits for a transfer.
#pragma once

#include <QString>

#include <cstdint>
#include <vector>

// The numbers are those of the queue files.
enum class TransferKind { Upload = 1, Download = 2 };

enum class OnlineTransferState {
    New = -1,
    Failed = 0, // also one that waits for the network or a new session
    Finished = 1,
    Waiting = 2,
    Paused = 3,
    Transferring = 4,
    Cancelled = 5,
    Cancelling = 6,
    Pausing = 7
};

enum class TransferAction { Cancel = 1, Pause = 2, Resume = 3, Retry = 4 };

struct OnlineTransfer {
    uint32_t id = 0; // in its queue
    OnlineTransferState state = OnlineTransferState::New;
    QString name = {};                       // of the file at its target
    QString localPath = {}, onlinePath = {}; // for thumbnails and tips
    int64_t totalBytes = 0, doneBytes = 0;
    int secondsLeft = 0; // 0: not known yet, or nearly done
    double bytesPerSecond = 0;
    QString message = {};        // why it failed
    bool goesOnByItself = false; // it only waits for the network or a new session

    bool operator==(const OnlineTransfer&) const = default;
};

struct TransferTotals {          // of what runs and waits now
    int count = 0, finished = 0; // since the run began
    int64_t totalBytes = 0, doneBytes = 0;
    int secondsLeft = 0;
    double bytesPerSecond = 0;
};

class IOnlineTransfers {
public:
    [[nodiscard]] virtual uint64_t GetRevision() const = 0; // another one after every change of a queue
    [[nodiscard]] virtual std::vector<OnlineTransfer> GetAll(TransferKind kind) const = 0; // by their ids
    // For who waits for it: also when it was taken from the list. Then it is finished or cancelled.
    [[nodiscard]] virtual OnlineTransfer Get(TransferKind kind, uint32_t id) const = 0;
    [[nodiscard]] virtual TransferTotals GetTotals(TransferKind kind) const = 0;

    // The new states are there when it returns; those that don't allow it stay as they are.
    virtual void Apply(TransferKind kind, const std::vector<uint32_t>& ids, TransferAction action) = 0;
    virtual void RemoveFinished(TransferKind kind) = 0; // and the cancelled ones, from the list alone

protected:
    ~IOnlineTransfers() = default;
};

[[nodiscard]] constexpr bool IsOver(OnlineTransferState state)
{
    return state == OnlineTransferState::Finished || state == OnlineTransferState::Failed
        || state == OnlineTransferState::Cancelled;
}

// What may be done with a transfer in this state.
[[nodiscard]] constexpr bool Allows(OnlineTransferState state, TransferAction action)
{
    using enum OnlineTransferState;
    switch (action) {
    case TransferAction::Cancel:
        return state == Failed || state == Waiting || state == Paused || state == Transferring || state == Pausing;
    case TransferAction::Pause:
        return state == Waiting || state == Transferring;
    case TransferAction::Resume:
        return state == Paused;
    case TransferAction::Retry:
        return state == Failed || state == Cancelled;
    }
    return false;
}
