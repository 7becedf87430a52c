// IIndexerControl: the indexer as the scheduler sees it.
#pragma once

#include "Common/Messaging/IndexerMessages.h"

#include <chrono>

class IIndexerControl {
public:
    virtual ~IIndexerControl() = default;

    [[nodiscard]] virtual bool IsRunning() const = 0;
    [[nodiscard]] virtual bool IsShuttingDown() const = 0; // it was told to end, and hasn't yet
    // Since its last start or sign of life; nothing before the first one.
    [[nodiscard]] virtual std::optional<std::chrono::milliseconds> GetSilence() const = 0;

    virtual bool Launch() = 0;                                               // true when it runs
    virtual void Kill() = 0;                                                 // never waits; any thread
    virtual bool Send(orv::IndexerTask task, const QByteArray& payload) = 0; // true when it has taken the task
};
