// orv-device: the process in which the drivers of one camera or scanner run. When they crash or hang, it costs what was
// asked of them and nothing else. The programs start it; it ends with them.
#include "Products/Mirell/Devices/Helper/CCameraDriver.h"
#include "Products/Mirell/Devices/Helper/CModuleCamera.h"
#include "Products/Mirell/Devices/Helper/CScannerDriver.h"

#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <memory>
#include <optional>

using namespace orv;

namespace {

class CDeviceService {
public:
    void Run()
    {
        for (CPacket question; m_talk.TakeQuestion(question);) {
            const auto call = question.Get<DeviceCall>();
            if (call == DeviceCall::Stop) // what it means has ended already
                continue;
            if (m_camera)
                m_camera->said.clear();
            CPacket answer;
            const int error = question.IsBroken() ? EINVAL : Handle(call, question, answer);
            m_talk.Answer(error, m_camera ? m_camera->said : std::string(), std::move(answer));
        }
    }
    void End()
    {
        m_camera.reset(); // it should hear that nobody talks to it any more
        m_scanner.reset();
    }

private:
    int Handle(DeviceCall call, CPacket& question, CPacket& answer)
    {
        switch (call) {
        case DeviceCall::FindCameras:
            return MakeCamera(question.GetText())->Find(answer);
        case DeviceCall::OpenCamera:
            return OpenCamera(question);
        case DeviceCall::FindScanners:
            return m_scanner.emplace(m_talk).Find(answer);
        case DeviceCall::OpenScanner:
            m_isOpen = m_scanner.emplace(m_talk).Open(question, answer);
            return m_isOpen;
        default:
            return m_isOpen != 0 ? ENODEV
                : m_camera       ? HandleCamera(call, question, answer)
                                 : HandleScanner(call, question, answer);
        }
    }

    // Without a module it is one for libgphoto2.
    ICameraDriver* MakeCamera(const std::string& module)
    {
        if (module.empty())
            m_camera = std::make_unique<CCameraDriver>(m_talk);
        else
            m_camera = std::make_unique<CModuleCamera>(m_talk, module);
        return m_camera.get();
    }

    int OpenCamera(CPacket& question)
    {
        const std::string model = question.GetText(), port = question.GetText();
        m_isOpen = MakeCamera(question.GetText())->Open(model, port);
        return m_isOpen;
    }

    int HandleCamera(DeviceCall call, CPacket& question, CPacket& answer)
    {
        switch (call) {
        case DeviceCall::ListFolder:
            return m_camera->ListFolder(question, answer);
        case DeviceCall::ReadPart:
            return m_camera->ReadPart(question, answer);
        case DeviceCall::ReadFile:
            return m_camera->ReadFile(question);
        case DeviceCall::DeleteFile:
        case DeviceCall::DeleteFolder:
            return m_camera->Delete(question, call == DeviceCall::DeleteFolder);
        default:
            return EINVAL;
        }
    }

    int HandleScanner(DeviceCall call, CPacket& question, CPacket& answer)
    {
        switch (call) {
        case DeviceCall::GetOptions:
            return m_scanner->GetOptions(answer);
        case DeviceCall::SetOption:
            return m_scanner->SetOption(question, answer);
        case DeviceCall::Scan:
            return m_scanner->Scan(question, answer);
        case DeviceCall::EndScan:
            return m_scanner->EndScan();
        default:
            return EINVAL;
        }
    }

    CDeviceTalk m_talk{CChannel(CPassedFile(DeviceSocket))};
    std::unique_ptr<ICameraDriver> m_camera;
    std::optional<CScannerDriver> m_scanner;
    int m_isOpen = ENODEV; // 0, or why not
};

void Limit(int resource, rlim_t value)
{
    rlimit limit{};
    getrlimit(__rlimit_resource_t(resource), &limit);
    limit.rlim_cur = std::min(value, limit.rlim_max);
    setrlimit(__rlimit_resource_t(resource), &limit);
}

} // namespace

int main()
{
    int kind = 0;
    socklen_t size = sizeof kind;
    if (getsockopt(DeviceSocket, SOL_SOCKET, SO_TYPE, &kind, &size) != 0) {
        std::fputs("orv-device is started by the programs that need a camera or a scanner, not by hand.\n", stderr);
        return 2;
    }
    Limit(RLIMIT_CORE, 0);
    std::signal(SIGINT, SIG_IGN); // the program decides when it ends
    std::signal(SIGPIPE, SIG_IGN);
    CDeviceService service;
    service.Run();
    alarm(10); // a driver that doesn't let go
    service.End();
    _exit(0);
}
