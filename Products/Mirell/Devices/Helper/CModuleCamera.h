// CModuleCamera: a camera that a plug-in module talks to.
#pragma once

#include "Common/Codecs/orv_camera.h"
#include "Products/Mirell/Devices/Helper/CDeviceTalk.h"
#include "Products/Mirell/Devices/Helper/ICameraDriver.h"

class CModuleCamera final : public ICameraDriver {
public:
    CModuleCamera(CDeviceTalk& talk, const std::string& module); // the path of its file
    ~CModuleCamera() override;

    int Find(orv::CPacket& answer) override;
    int Open(const std::string& model, const std::string& port) override;
    int ListFolder(orv::CPacket& question, orv::CPacket& answer) override;
    int ReadPart(orv::CPacket& question, orv::CPacket& answer) override;
    int ReadFile(orv::CPacket& question) override;
    int Delete(orv::CPacket& question, bool isFolder) override;

private:
    CDeviceTalk& m_talk;
    const orv_camera* m_table = nullptr;
    void* m_camera = nullptr;
};
