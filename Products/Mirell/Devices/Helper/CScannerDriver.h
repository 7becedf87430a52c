// CScannerDriver: the one scanner that a helper has open.
#pragma once

#include "Products/Mirell/Devices/Helper/CDeviceTalk.h"

#include <sane/sane.h>

#include <functional>
#include <string>
#include <utility>

class CScannerDriver {
public:
    explicit CScannerDriver(CDeviceTalk& talk)
        : m_talk(talk)
    {
    }
    ~CScannerDriver();

    // Each answers 0 or an error of DeviceProtocol.h, and fills the answer.
    int Find(orv::CPacket& answer);
    int Open(orv::CPacket& question, orv::CPacket& answer);
    int GetOptions(orv::CPacket& answer);
    int SetOption(orv::CPacket& question, orv::CPacket& answer);
    int Scan(orv::CPacket& question, orv::CPacket& answer);
    int EndScan();

private:
    using Rows = std::vector<uint8_t>;

    int Start();
    int ReadFrame(const SANE_Parameters& frame, const std::function<bool(const Rows&)>& take);
    int ReadInOnePass(SANE_Parameters frame, int target, orv::ScannedPage& page);
    int ReadInThreePasses(SANE_Parameters frame, int target, orv::ScannedPage& page);
    [[nodiscard]] double GetResolution() const;
    [[nodiscard]] bool IsFeeder() const;
    [[nodiscard]] const SANE_Option_Descriptor* FindOption(std::string_view name, SANE_Int& index) const;

    CDeviceTalk& m_talk;
    SANE_Handle m_scanner = nullptr;
    bool m_hasBegun = false;
    double m_resolution = 0;
};
