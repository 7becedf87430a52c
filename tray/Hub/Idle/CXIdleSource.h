// CXIdleSource: asks the X server, over a connection of its own.
#pragma once

#include "tray/Hub/Idle/IIdleSource.h"

#include <cstdint>

struct xcb_connection_t;

class CXIdleSource : public IIdleSource {
public:
    CXIdleSource();
    ~CXIdleSource() override;

    std::optional<std::chrono::milliseconds> GetIdleTime() override;
    bool IsScreenSaverOn() override { return m_isSaverOn; }

private:
    xcb_connection_t* m_connection;
    uint32_t m_root = 0; // 0: it can't tell
    bool m_isSaverOn = false;
};
