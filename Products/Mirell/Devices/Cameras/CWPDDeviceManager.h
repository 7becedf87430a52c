// CWPDDeviceManager: the cameras and phones that are connected, as folders: "Cameras/EOS 5D/DCIM/100CANON/a.jpg".
//
// Once a program has called Start, everything that reads files reads theirs as well (Platform/ContainedFiles.h). Any
// thread may call everything.
#pragma once

#include "Products/Mirell/Devices/Cameras/CWPDDevice.h"

#include <thread>

class CWPDDeviceManager : public orv::IContainedFiles {
public:
    static CWPDDeviceManager& Get();
    static void Start();

    struct Storage {
        QString path, name, id;
    };
    [[nodiscard]] std::vector<Storage> GetStorages(); // those that are connected, by their names
    [[nodiscard]] std::shared_ptr<CWPDDevice> FindDevice(const QString& path);
    [[nodiscard]] bool IsPluggedIn(const CWPDDevice::Identity& device); // now: GetStorages hears of it a second later
    [[nodiscard]] static QString GetPathOnDevice(const QString& path);
    [[nodiscard]] static QString GetNameOfDevice(const QString& path); // also when it has gone

    // Looks now, and whenever something is plugged in or out. The callback comes on a thread of its own, first with
    // what was connected before.
    using News = std::function<void(const std::vector<Storage>& arrived, const std::vector<Storage>& removed)>;
    void Watch(News news);
    void StopWatching();
    void WaitForFirstLook(); // what is connected is known then

    bool Has(const QString& path) override;
    orv::Result<orv::FileInfo> GetInfo(const QString& path) override;
    orv::Result<std::vector<Child>> List(const QString& path) override;
    orv::Result<std::unique_ptr<QFile>> Open(const QString& path) override;
    orv::Result<> Read(const QString& path, const Take& take) override;
    orv::Result<std::unique_ptr<QFile>> OpenPreview(const QString& path) override;

private:
    void Run(const std::stop_token& quit);
    void LookForDevices();
    template<class Value>
    orv::Result<Value> AskDevice(
        const QString& path, const std::function<orv::Result<Value>(CWPDDevice&, const QString& below)>& question);

    std::mutex m_lock; // guards what follows
    std::condition_variable m_looked;
    std::map<QString, std::shared_ptr<CWPDDevice>> m_devices; // by their names, which differ
    bool m_hasLooked = false;

    News m_news;
    std::jthread m_thread;
    int m_wake = -1;
};
