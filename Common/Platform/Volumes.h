// Volumes: where the user's disks, cards and shares are mounted, how they are recognised again, when they come and go.
#pragma once

#include <QString>

#include <cstdint>
#include <functional>
#include <optional>
#include <thread>
#include <vector>

namespace orv {

enum class VolumeType { Local, Removable, Optical, Remote };

struct Volume {
    QString mountPoint; // longest one that holds a path; "/" for the system's disk
    QString source;     // "/dev/sdb1", "server:/photos"
    QString fileSystem; // as the kernel calls it: "ext4", "vfat", "cifs"
    QString label;      // may be empty
    QString discId;     // the same whenever and wherever the volume is mounted
    QString earlierId;  // by which older catalogs may know it; mostly empty
    VolumeType type = VolumeType::Local;
    bool isReadOnly = false;

    // On such a volume "a.jpg" and "A.JPG" are one file.
    [[nodiscard]] bool IgnoresCase() const;
};

// In the order in which they were mounted, without covered ones and the system's own (proc, sys and the like).
[[nodiscard]] std::vector<Volume> GetVolumes();
[[nodiscard]] std::optional<Volume> FindVolume(const QString& path); // works for missing files too
[[nodiscard]] QString FindMountPoint(const QString& path);
// The folder on the path's way in which the system's table of disks has one that isn't mounted now. Mostly empty.
[[nodiscard]] QString FindEmptyMountPoint(const QString& path, const char* table = "/etc/fstab");
// What came into that folder would be out of sight once the disk is back. Files there tell that people do without it.
[[nodiscard]] bool IsDiskAway(const QString& path, const char* table = "/etc/fstab");
// A file has one place on its volume, however people came to it. It needn't exist.
[[nodiscard]] QString WithoutLinks(const QString& path);

// The words that catalogs keep: "Local", "Removable", "CD/DVD", "Remote".
[[nodiscard]] QString ToRootTypeText(VolumeType type);
[[nodiscard]] QString ToRootName(const Volume& volume); // the mount point, or \\server\share

struct DiskSpace {
    uint64_t free = 0; // for this user
    uint64_t total = 0;
};
[[nodiscard]] std::optional<DiskSpace> GetDiskSpace(const QString& path);

// Tells on a thread of its own when something was mounted or unmounted.
class CVolumeWatch {
public:
    CVolumeWatch() = default;
    ~CVolumeWatch() { Stop(); }
    CVolumeWatch(const CVolumeWatch&) = delete;
    CVolumeWatch& operator=(const CVolumeWatch&) = delete;

    using Callback = std::function<void(const std::vector<Volume>& arrived, const std::vector<Volume>& removed)>;
    bool Start(Callback callback);
    void Stop();

private:
    std::thread m_thread;
    int m_stop = -1;
};

} // namespace orv
