// CCameraDriver: a camera or phone that libgphoto2 talks to.
#pragma once

#include "Products/Mirell/Devices/Helper/CDeviceTalk.h"
#include "Products/Mirell/Devices/Helper/ICameraDriver.h"

#include <gphoto2/gphoto2-camera.h>

#include <map>

class CCameraDriver final : public ICameraDriver {
public:
    explicit CCameraDriver(CDeviceTalk& talk);
    ~CCameraDriver() override;

    int Find(orv::CPacket& answer) override;
    int Open(const std::string& model, const std::string& port) override;
    int ListFolder(orv::CPacket& question, orv::CPacket& answer) override;
    int ReadPart(orv::CPacket& question, orv::CPacket& answer) override;
    int ReadFile(orv::CPacket& question) override;
    int Delete(orv::CPacket& question, bool isFolder) override;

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
