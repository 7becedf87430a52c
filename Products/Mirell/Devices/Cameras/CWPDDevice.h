// CWPDDevice: one connected camera or phone: lists its folders, reads and deletes its files.
//
// Any thread may call it, and waits for the cable. Paths are those below the device: "DCIM/100CANON/IMG_0001.JPG".
#pragma once

#include "Common/Platform/ContainedFiles.h"
#include "Products/Mirell/Devices/CDeviceProcess.h"

#include <QHash>

#include <list>
#include <map>

class CWPDDevice {
public:
    struct Identity {
        QString id;              // the same whenever it is connected, and no other device has it
        QString name;            // no other device that is connected has it
        std::string model, port; // as the drivers call them
        std::string module = {}; // the plug-in that talks to it; empty: none is needed

        [[nodiscard]] bool IsSameDevice(const Identity& other) const { return id == other.id && port == other.port; }
    };
    explicit CWPDDevice(Identity identity);

    [[nodiscard]] const Identity& GetIdentity() const { return m_identity; }
    [[nodiscard]] QString GetName() const { return m_identity.name; }

    struct Item {
        QString name; // one that every disk takes
        std::string deviceName;
        orv::FileInfo info;
        bool isProtected = false; // by its owner
    };
    struct Children { // thousands, and each is asked for by its name
        std::vector<Item> items;
        QHash<QString, size_t> byName;
    };
    enum class Listing { MayBeKnown, IsNew };
    orv::Result<std::shared_ptr<const Children>> EnumerateChildren(
        const QString& folder, Listing listing = Listing::MayBeKnown);
    orv::Result<Item> GetObject(const QString& path);
    void ForgetListings(); // somebody may have taken pictures meanwhile

    // Some drivers tell none, and others the largest that they can tell for whatever is larger.
    static constexpr uint64_t LargestToldSize = 0xFFFFFFFF;
    [[nodiscard]] static bool IsSizeKnown(uint64_t size) { return size != 0 && size != LargestToldSize; }

    // From the first byte to the last, without keeping any.
    using Take = orv::IContainedFiles::Take;
    orv::Result<> ReadWholeResource(const QString& path, const Take& take);
    orv::Result<std::unique_ptr<QFile>> OpenResource(const QString& path); // has a descriptor
    // Small and soon there: what the device keeps for its own screen, or the beginning of the file.
    orv::Result<std::unique_ptr<QFile>> OpenPreview(const QString& path);

    orv::Result<> DeleteObject(const QString& path); // a folder with all that is in it

    void Disconnect() { m_process.End(); } // others may have it

private:
    struct Folder {
        std::string devicePath; // "/DCIM"
        std::shared_ptr<const Children> children;
        std::chrono::steady_clock::time_point listed;
    };
    struct Place {
        std::string folder, name;
        Item item;
    };
    using OpenedFile = std::unique_ptr<QFile>;

    orv::Result<orv::CPacket> Ask(const orv::CPacket& question, std::span<const int> files = {});
    orv::Result<std::string> FindFolder(const QString& folder); // as the device calls it
    orv::Result<Place> FindPlace(const QString& path);
    orv::Result<OpenedFile> Fetch(const Place& place, orv::DeviceFileKind kind);
    OpenedFile FindRecent(const QString& path, const Item& item);
    void KeepRecent(const QString& path, const Item& item, const QFile& file);
    void Forget(const QString& path);

    const Identity m_identity;
    CDeviceProcess m_process;

    std::mutex m_lock; // guards what follows; not held while the device is asked
    std::map<QString, Folder> m_folders;
    struct Recent {
        QString path;
        orv::FileTime modified; // with the size it tells another picture that has got the name since
        std::shared_ptr<QFile> file;
    };
    std::list<Recent> m_recent; // a picture is read for its thumbnail, its metadata and the screen: once is enough
};
