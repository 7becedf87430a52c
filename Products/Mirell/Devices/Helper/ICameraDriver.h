// ICameraDriver: the one camera or phone that a helper has open, whoever talks to it.
#pragma once

#include "Common/PlugIns/Worker/CPacket.h"

#include <string>

class ICameraDriver {
public:
    virtual ~ICameraDriver() = default;

    // Each answers 0 or an error of DeviceProtocol.h, and fills the answer.
    virtual int Find(orv::CPacket& answer) = 0;
    virtual int Open(const std::string& model, const std::string& port) = 0;
    virtual int ListFolder(orv::CPacket& question, orv::CPacket& answer) = 0;
    virtual int ReadPart(orv::CPacket& question, orv::CPacket& answer) = 0;
    virtual int ReadFile(orv::CPacket& question) = 0;
    virtual int Delete(orv::CPacket& question, bool isFolder) = 0;

    std::string said; // by the driver, about its last failure
};
