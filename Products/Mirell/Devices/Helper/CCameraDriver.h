// CCameraDriver: the one camera or phone that a helper has open.
#pragma once

#include "Products/Mirell/Devices/Helper/CDeviceTalk.h"

#include <gphoto2/gphoto2-camera.h>

#include <map>
#include <string>

class CCameraDriver {
public:
    explicit CCameraDriver(CDeviceTalk& talk);
    ~CCameraDriver();

    // Each answers 0 or an error of DeviceProtocol.h, and fills the answer.
    int Find(orv::CPacket& answer);
    int Open(orv::CPacket& question);
    int ListFolder(orv::CPacket& question, orv::CPacket& answer);
    int ReadPart(orv::CPacket& question, orv::CPacket& answer);
    int ReadFile(orv::CPacket& question);
    int Delete(orv::CPacket& question, bool isFolder);

    std::string said; // by the driver, about its last failure

private:
    int Explain(int result) const;
    int LoadDrivers();
    std::map<std::string, std::string> GetStorageLabels(); // by their folders

    CDeviceTalk& m_talk;
    GPContext* const m_context;
    CameraAbilitiesList* m_models = nullptr;
    GPPortInfoList* m_ports = nullptr;
    Camera* m_camera = nullptr;
    float m_total = 0; // of what the driver tells about
};
