#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"

#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/Settings/COptions.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"

#include <libudev.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// Cameras that nobody can find by looking: one on a network ("ptpip:192.168.1.1"), or a folder that plays a camera. A
// setting without a window has one in each line: "Directory Browse=disk:/home/ann/camera".
const std::string FolderPort = "disk:";

struct FreeUdev {
    void operator()(udev* it) const { udev_unref(it); }
    void operator()(udev_monitor* it) const { udev_monitor_unref(it); }
    void operator()(udev_enumerate* it) const { udev_enumerate_unref(it); }
    void operator()(udev_device* it) const { udev_device_unref(it); }
};
template<class Type>
using Udev = std::unique_ptr<Type, FreeUdev>;

struct PluggedDevice {
    std::string port; // "usb:001,005"
    QString serial, model;
};

std::vector<PluggedDevice> FindPluggedDevices()
{
    std::vector<PluggedDevice> found;
    const Udev<udev> system(udev_new());
    const Udev<udev_enumerate> devices(system ? udev_enumerate_new(system.get()) : nullptr);
    if (!devices)
        return found;
    udev_enumerate_add_match_subsystem(devices.get(), "usb");
    udev_enumerate_add_match_property(devices.get(), "ID_GPHOTO2", "1");
    udev_enumerate_scan_devices(devices.get());
    for (auto* entry = udev_enumerate_get_list_entry(devices.get()); entry; entry = udev_list_entry_get_next(entry)) {
        const Udev<udev_device> device(udev_device_new_from_syspath(system.get(), udev_list_entry_get_name(entry)));
        const auto property
            = [&](const char* name) { return device ? udev_device_get_property_value(device.get(), name) : nullptr; };
        if (property("BUSNUM") && property("DEVNUM"))
            found.push_back({std::string("usb:") + property("BUSNUM") + ',' + property("DEVNUM"),
                QString::fromUtf8(property("ID_SERIAL")), QString::fromUtf8(property("ID_MODEL")).replace(u'_', u' ')});
    }
    return found;
}

// "Google Inc Nexus (MTP+ADB)": people know the first half.
QString ToFriendlyName(const std::string& driversName)
{
    const QString name = QString::fromStdString(driversName);
    return name.section(u'(', 0, 0).trimmed().isEmpty() ? name : name.section(u'(', 0, 0).trimmed();
}

QString ReadKnownPorts()
{
    return RegKey(RegRoot::User, QString::fromUtf16(ApplicationKeyPath))
        .GetString(u"CameraPorts"_s)
        .value_or(QString());
}

std::vector<CWPDDevice::Identity> FindKnownPorts()
{
    std::vector<CWPDDevice::Identity> found;
    for (const QString& line : ReadKnownPorts().split(u'\n', Qt::SkipEmptyParts)) {
        const QString model = line.section(u'=', 0, 0), port = line.section(u'=', 1);
        const bool isFolder = port.startsWith(QString::fromStdString(FolderPort));
        const QString folder = port.mid(qsizetype(FolderPort.size()));
        if (port.isEmpty() || (isFolder && !IsFolder(folder)))
            continue;
        found.push_back({line, isFolder ? GetFileNamePart(folder) : ToFriendlyName(model.toStdString()),
            model.toStdString(), port.toStdString()});
    }
    return found;
}

// Those that plug-ins know.
void FindByModules(std::vector<CWPDDevice::Identity>& found)
{
    const PlugInSettings settings = PlugInSettings::Load();
    for (const PlugInModule& module : PlugInManager::GetInstance().GetModules()) {
        if (!(module.description.kinds & ORV_CAMERA) || !settings.IsEnabled(module.fileName))
            continue;
        const std::string path = ToFileBytes(module.path);
        CDeviceProcess driver;
        auto answer = driver.Ask(CPacket().Put(DeviceCall::FindCameras).PutText(path));
        for (auto count = answer ? answer->Get<uint32_t>() : 0; count > 0 && !answer->IsBroken(); --count) {
            const std::string model = answer->GetText(), port = answer->GetText();
            found.push_back({module.fileName + u' ' + QString::fromStdString(port), QString::fromStdString(model),
                model, port, path});
        }
    }
}

std::vector<CWPDDevice::Identity> FindConnected()
{
    std::vector<CWPDDevice::Identity> found = FindKnownPorts();
    FindByModules(found);
    const std::vector<PluggedDevice> plugged = FindPluggedDevices();
    if (plugged.empty())
        return found;
    CDeviceProcess driver;
    auto answer = driver.Ask(CPacket().Put(DeviceCall::FindCameras).PutText(""));
    for (auto count = answer ? answer->Get<uint32_t>() : 0; count > 0 && !answer->IsBroken(); --count) {
        const std::string model = answer->GetText(), port = answer->GetText();
        const auto device = std::ranges::find(plugged, port, &PluggedDevice::port);
        const bool isKnown = device != plugged.end() && !device->serial.isEmpty();
        found.push_back({isKnown ? device->serial : QString::fromStdString(model + ' ' + port),
            isKnown && model.find("(MTP") != model.npos ? device->model : ToFriendlyName(model), model, port});
    }
    return found;
}

} // namespace

CWPDDeviceManager& CWPDDeviceManager::Get()
{
    static auto* const manager = new CWPDDeviceManager; // others may ask until the very end
    return *manager;
}

void CWPDDeviceManager::Start()
{
    AddContainedFiles(Get());
}

// ---- coming and going

void CWPDDeviceManager::Watch(News news)
{
    m_news = std::move(news);
    m_wake = eventfd(0, EFD_CLOEXEC);
    m_thread = std::jthread([this](const std::stop_token& quit) { Run(quit); });
}

void CWPDDeviceManager::StopWatching()
{
    if (!m_thread.joinable())
        return;
    m_thread.request_stop();
    eventfd_write(m_wake, 1);
    m_thread.join();
    close(std::exchange(m_wake, -1));
    const std::lock_guard lock(m_lock);
    m_devices.clear();
}

void CWPDDeviceManager::WaitForFirstLook()
{
    std::unique_lock lock(m_lock);
    m_looked.wait_for(lock, std::chrono::seconds(10), [this] { return m_hasLooked || !m_thread.joinable(); });
}

void CWPDDeviceManager::Run(const std::stop_token& quit)
{
    constexpr int Settling = 700; // a device says several things while it comes
    constexpr int FolderEvery = 1000;
    const Udev<udev> system(udev_new());
    const Udev<udev_monitor> monitor(system ? udev_monitor_new_from_netlink(system.get(), "udev") : nullptr);
    if (monitor) {
        udev_monitor_filter_add_match_subsystem_devtype(monitor.get(), "usb", "usb_device");
        udev_monitor_enable_receiving(monitor.get());
    }
    pollfd events[] = {{m_wake, POLLIN, 0}, {monitor ? udev_monitor_get_fd(monitor.get()) : -1, POLLIN, 0}};
    while (!quit.stop_requested()) {
        LookForDevices();
        int patience = ReadKnownPorts().contains(QString::fromStdString(FolderPort)) ? FolderEvery : -1;
        while (poll(events, 2, patience) > 0 && events[1].revents && !events[0].revents) {
            const Udev<udev_device> heard(udev_monitor_receive_device(monitor.get()));
            patience = Settling;
        }
    }
}

void CWPDDeviceManager::LookForDevices()
{
    if (!FileExists(GetCamerasFolder()))
        if (const auto made = OpenFile(GetCamerasFolder(), QIODevice::WriteOnly); !made)
            qWarning("cameras have no place: %s", made.error().message.c_str());
    std::map<QString, std::shared_ptr<CWPDDevice>> now;
    std::vector<Storage> arrived, removed;
    std::vector<CWPDDevice::Identity> connected = FindConnected();
    // Of two with one name, the second keeps its number when the first goes: its paths would lead to other pictures.
    std::erase_if(connected, [&](const CWPDDevice::Identity& identity) {
        const auto known = std::ranges::find_if(m_devices, // only this thread changes them
            [&](const auto& device) { return device.second->GetIdentity().IsSameDevice(identity); });
        return known != m_devices.end() && now.insert(*known).second;
    });
    for (CWPDDevice::Identity& identity : connected) {
        identity.name.replace(u'/', u'_');
        const QString name = identity.name;
        for (int number = 2; now.contains(identity.name); ++number)
            identity.name = u"%1 (%2)"_s.arg(name).arg(number);
        now[identity.name] = std::make_shared<CWPDDevice>(identity);
        arrived.push_back({PathCombine(GetCamerasFolder(), identity.name), identity.name, identity.id});
    }
    for (const auto& [name, device] : m_devices)
        if (const auto there = now.find(name); there == now.end() || there->second != device)
            removed.push_back({PathCombine(GetCamerasFolder(), name), name, device->GetIdentity().id});
    bool isFirst = false;
    {
        const std::lock_guard lock(m_lock);
        m_devices.swap(now); // the old ones are let go after the lock
        isFirst = !std::exchange(m_hasLooked, true);
    }
    m_looked.notify_all();
    if (m_news && (isFirst || !arrived.empty() || !removed.empty()))
        m_news(arrived, removed);
}

std::vector<CWPDDeviceManager::Storage> CWPDDeviceManager::GetStorages()
{
    std::vector<Storage> storages;
    const std::lock_guard lock(m_lock);
    for (const auto& [name, device] : m_devices)
        storages.push_back({PathCombine(GetCamerasFolder(), name), name, device->GetIdentity().id});
    return storages;
}

bool CWPDDeviceManager::IsPluggedIn(const CWPDDevice::Identity& device)
{
    if (device.module.empty() && device.port.starts_with(FolderPort))
        return IsFolder(QString::fromStdString(device.port.substr(FolderPort.size())));
    if (device.module.empty() && device.port.starts_with("usb:"))
        return std::ranges::count(FindPluggedDevices(), device.port, &PluggedDevice::port) > 0;
    return std::ranges::count(GetStorages(), device.id, &Storage::id) > 0;
}

std::shared_ptr<CWPDDevice> CWPDDeviceManager::FindDevice(const QString& path)
{
    const std::lock_guard lock(m_lock);
    const auto device = Has(path) ? m_devices.find(GetNameOfDevice(path)) : m_devices.end();
    return device == m_devices.end() ? nullptr : device->second;
}

QString CWPDDeviceManager::GetNameOfDevice(const QString& path)
{
    return path.mid(GetCamerasFolder().size() + 1).section(u'/', 0, 0);
}

QString CWPDDeviceManager::GetPathOnDevice(const QString& path)
{
    return path.mid(GetCamerasFolder().size() + 1).section(u'/', 1);
}

// ---- their files

bool CWPDDeviceManager::Has(const QString& path)
{
    return path.size() > GetCamerasFolder().size() + 1 && IsBelowFolder(path, GetCamerasFolder());
}

namespace {

// People read these, and shall know what to do. The code 0 says that it is a sentence.
template<class Value>
Result<Value> Explain(Result<Value> result, const QString& path)
{
    if (result || result.error().code == ENOENT || result.error().code == ECANCELED || result.error().code == ENOSPC)
        return result;
    return Failure(ExplainDeviceError(result.error(), CWPDDeviceManager::GetNameOfDevice(path)).toStdString(), 0);
}

} // namespace

template<class Value>
Result<Value> CWPDDeviceManager::AskDevice(
    const QString& path, const std::function<Result<Value>(CWPDDevice&, const QString& below)>& question)
{
    const auto device = FindDevice(path);
    return Explain(device ? question(*device, GetPathOnDevice(path))
                          : Result<Value>(Failure("the device isn't connected", ENODEV)),
        path);
}

Result<FileInfo> CWPDDeviceManager::GetInfo(const QString& path)
{
    return AskDevice<FileInfo>(path, [&](CWPDDevice& device, const QString& below) -> Result<FileInfo> {
        if (!below.isEmpty()) {
            const auto item = device.GetObject(below);
            return item ? Result<FileInfo>(item->info) : tl::unexpected(item.error());
        }
        FileInfo info;
        info.kind = FileKind::Folder;
        info.isReadOnly = true;
        info.inode = qHash(path);
        info.device = ~uint64_t(qHash(device.GetIdentity().id));
        return info;
    });
}

Result<std::vector<IContainedFiles::Child>> CWPDDeviceManager::List(const QString& path)
{
    using Children = std::vector<Child>;
    return AskDevice<Children>(path, [](CWPDDevice& device, const QString& below) -> Result<Children> {
        const auto found = device.EnumerateChildren(below, CWPDDevice::Listing::IsNew);
        if (!found)
            return tl::unexpected(found.error());
        Children children;
        for (const CWPDDevice::Item& item : (*found)->items)
            if ((*found)->byName.contains(item.name)) // else it was deleted just now
                children.push_back({item.name, item.info});
        return children;
    });
}

Result<std::unique_ptr<QFile>> CWPDDeviceManager::Open(const QString& path)
{
    return AskDevice<std::unique_ptr<QFile>>(
        path, [](CWPDDevice& device, const QString& below) { return device.OpenResource(below); });
}

Result<> CWPDDeviceManager::Read(const QString& path, const Take& take)
{
    return AskDevice<void>(
        path, [&](CWPDDevice& device, const QString& below) { return device.ReadWholeResource(below, take); });
}

Result<std::unique_ptr<QFile>> CWPDDeviceManager::OpenPreview(const QString& path)
{
    return AskDevice<std::unique_ptr<QFile>>(
        path, [](CWPDDevice& device, const QString& below) { return device.OpenPreview(below); });
}
