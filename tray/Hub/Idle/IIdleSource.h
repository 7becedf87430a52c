// IIdleSource: whoever knows when keyboard and mouse were last used. One thread at a time.
#pragma once

#include <chrono>
#include <memory>
#include <optional>

class IIdleSource {
public:
    virtual ~IIdleSource() = default;
    // Nothing when it doesn't know any more: the display has gone.
    [[nodiscard]] virtual std::optional<std::chrono::milliseconds> GetIdleTime() = 0;
    [[nodiscard]] virtual bool IsScreenSaverOn() { return false; }
};

// The best one of this desktop; null when there is none.
[[nodiscard]] std::unique_ptr<IIdleSource> FindIdleSource();
