#include "Common/Platform/Volumes.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Private/MountNames.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <fcntl.h>
#include <mntent.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <sys/sysmacros.h>

#include <climits>
#include <mutex>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

struct Mount { // a line of the kernel's list
    std::string mountPoint, root, options, type, source;
};

std::string Unescape(std::string_view text) // blanks and the like stand as \040
{
    std::string result;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 3 < text.size()) {
            result += static_cast<char>((text[i + 1] - '0') * 64 + (text[i + 2] - '0') * 8 + text[i + 3] - '0');
            i += 3;
        } else {
            result += text[i];
        }
    }
    return result;
}

std::vector<Mount> ParseMounts(const QByteArray& list)
{
    std::vector<Mount> mounts;
    for (const QByteArray& line : list.split('\n')) {
        // 36 35 98:0 /root /mount options [optional fields...] - type source super-options
        const QList<QByteArray> fields = line.split(' ');
        const qsizetype dash = fields.indexOf("-", 6);
        if (dash < 0 || fields.size() < dash + 3)
            continue;
        mounts.push_back({Unescape(fields[4].toStdString()), Unescape(fields[3].toStdString()), fields[5].toStdString(),
            fields[dash + 1].toStdString(), Unescape(fields[dash + 2].toStdString())});
    }
    return mounts;
}

// Asked for every file of a scan, and changes when somebody plugs in a drive: the kernel marks the open file then.
std::shared_ptr<const std::vector<Mount>> ReadMounts()
{
    static std::mutex lock; // guards the two below
    static const int mark = open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC);
    static std::shared_ptr<const std::vector<Mount>> mounts;

    const std::lock_guard guard(lock);
    pollfd change{mark, POLLPRI, 0};
    if (!mounts || mark < 0 || poll(&change, 1, 0) != 0)
        mounts = std::make_shared<std::vector<Mount>>(
            ParseMounts(ReadWholeFile(u"/proc/self/mountinfo"_s).value_or(QByteArray())));
    return mounts;
}

// Some mount a single file. The kernel knows that; a server, which may be gone, isn't asked.
bool IsMountedFolder(const std::string& mountPoint)
{
    struct statx info = {};
    return statx(AT_FDCWD, mountPoint.c_str(), AT_STATX_DONT_SYNC, STATX_TYPE, &info) == 0 && S_ISDIR(info.stx_mode);
}

bool IsForFiles(const Mount& mount)
{
    static const std::set<std::string, std::less<>> systemTypes = {"proc", "sysfs", "devtmpfs", "devpts", "cgroup",
        "cgroup2", "mqueue", "debugfs", "tracefs", "securityfs", "pstore", "bpf", "configfs", "efivarfs", "autofs",
        "hugetlbfs", "binfmt_misc", "fusectl", "nsfs", "ramfs", "rpc_pipefs", "fuse.portal", "fuse.gvfsd-fuse"};
    return !systemTypes.contains(mount.type) && IsMountedFolder(mount.mountPoint);
}

template<typename Number>
Number Fnv1a(std::string_view bytes)
{
    constexpr bool wide = sizeof(Number) == 8;
    auto hash = static_cast<Number>(wide ? 0xCBF29CE484222325 : 0x811C9DC5);
    for (const char byte : bytes)
        hash = (hash ^ static_cast<unsigned char>(byte)) * static_cast<Number>(wide ? 0x100000001B3 : 0x01000193);
    return hash;
}

std::string RealPath(const std::string& path)
{
    char result[PATH_MAX];
    return realpath(path.c_str(), result) ? result : path;
}

// The name under which the system lists the device, by its serial number or label.
QString NameOfDevice(const char* list, const std::string& device)
{
    CFolderReader names(QString::fromLatin1(list));
    while (names.Next())
        if (RealPath(list + ('/' + ToFileBytes(names.Name()))) == device)
            return names.Name();
    return {};
}

QString MakeId(const std::string& marks)
{
    return QString::number(Fnv1a<uint64_t>(marks), 16).rightJustified(16, u'0');
}

// The disks of a RAID have one number, and so has a copy of a disk. The list names only one of them, now this and now
// that; what the device manager notes of each is always there.
QString NumberOf(const std::string& device, const QString& listed)
{
    struct stat info = {};
    if (!device.starts_with("/dev/") || stat(device.c_str(), &info) != 0)
        return listed;
    const QString notes = u"/run/udev/data/b%1:%2"_s.arg(major(info.st_rdev)).arg(minor(info.st_rdev));
    for (const QByteArray& line : ReadWholeFile(notes).value_or(QByteArray()).split('\n'))
        if (const QByteArray name = "E:ID_FS_UUID_ENC="; line.startsWith(name))
            return QString::fromLatin1(line.mid(name.size()));
    return listed;
}

// While both are here, the one that was mounted first keeps the number: the catalog knows its pictures by it.
bool IsCopy(const Mount& mount, const QString& number)
{
    const auto mounts = ReadMounts();
    for (const Mount& earlier : *mounts) {
        if (earlier.source == mount.source)
            return false;
        if (earlier.type == mount.type && NumberOf(RealPath(earlier.source), {}) == number)
            return true;
    }
    return false;
}

// ext4 serves 2 to 4, fuseblk is what user-space drivers for NTFS and exFAT show.
QString DiscIdOf(const Mount& mount, const std::string& device, QString& earlierId)
{
    const QString listed = NameOfDevice("/dev/disk/by-uuid", device);
    QString id = NumberOf(device, listed);
    if (!id.isEmpty() && IsCopy(mount, id))
        id.clear();
    id.remove(u'-');
    const bool isNtfs = mount.type.starts_with("ntfs") || (mount.type == "fuseblk" && id.size() == 16);
    if (isNtfs)
        id = id.right(8).toUpper();
    std::string marks = mount.type + '\n' + mount.source + '\n' + mount.mountPoint;
    if (listed.isEmpty())
        earlierId = MakeId(marks);
    if (id.isEmpty()) {
        // Disks take turns at one device and place; their file system's own number and their size tell them apart. Not
        // that of the system: catalogs know it by the number that it has always had.
        const bool takesTurns = mount.mountPoint != "/" && mount.root == "/" && device.starts_with("/dev/");
        if (struct statvfs data = {}; takesTurns && statvfs(mount.mountPoint.c_str(), &data) == 0)
            marks += '\n' + std::to_string(data.f_fsid) + '\n' + std::to_string(data.f_blocks);
        id = MakeId(marks);
    }
    // Only a part of the file system is seen here: "/" and "/home" of one disk must not be one root.
    if (mount.root != "/")
        for (QString* const each : {&id, &earlierId})
            if (!each->isEmpty())
                *each += u'-' + QString::number(Fnv1a<uint32_t>(mount.root), 16).rightJustified(8, u'0');
    if (earlierId == id)
        earlierId.clear();
    return id;
}

VolumeType TypeOf(const Mount& mount, const std::string& device)
{
    for (const char* remote : {"nfs", "cifs", "smb3", "fuse.sshfs", "9p", "davfs", "fuse.davfs2"})
        if (mount.type.starts_with(remote))
            return VolumeType::Remote;
    if (mount.type == "iso9660" || mount.type == "udf" || device.starts_with("/dev/sr"))
        return VolumeType::Optical;

    // Cards and sticks say so; a disk on a cable, where many people keep all their pictures, doesn't. A partition lies
    // in its disk's folder.
    const std::string folder = RealPath("/sys/class/block/" + device.substr(device.rfind('/') + 1));
    for (const char* file : {"/removable", "/../removable"})
        if (const Result<QByteArray> flag = ReadWholeFile(FromFileBytes(folder + file)); flag && flag->startsWith('1'))
            return VolumeType::Removable;
    return VolumeType::Local;
}

Volume ToVolume(const Mount& mount)
{
    const std::string device = mount.source.starts_with('/') ? RealPath(mount.source) : mount.source;
    Volume volume;
    volume.mountPoint = FromFileBytes(mount.mountPoint);
    volume.source = FromFileBytes(mount.source);
    volume.fileSystem = QString::fromStdString(mount.type);
    volume.type = TypeOf(mount, device);
    volume.discId = DiscIdOf(mount, device, volume.earlierId);
    volume.isReadOnly = mount.options == "ro" || mount.options.starts_with("ro,");
    if (volume.type != VolumeType::Remote)
        volume.label = FromFileBytes(
            QByteArray::fromPercentEncoding(NameOfDevice("/dev/disk/by-label", device).toUtf8().replace("\\x", "%"))
                .toStdString());
    return volume;
}

std::vector<Volume> ToVolumes(const std::vector<Mount>& mounts)
{
    std::vector<Volume> volumes;
    for (auto mount = mounts.begin(); mount != mounts.end(); ++mount) {
        const bool isCovered = std::any_of(
            mount + 1, mounts.end(), [&](const Mount& later) { return later.mountPoint == mount->mountPoint; });
        if (!isCovered && IsForFiles(*mount))
            volumes.push_back(ToVolume(*mount));
    }
    return volumes;
}

bool Holds(const std::string& mountPoint, const std::string& path)
{
    return mountPoint == "/"
        || (path.starts_with(mountPoint) && (path.size() == mountPoint.size() || path[mountPoint.size()] == '/'));
}

std::optional<Mount> FindMountAbove(const std::string& path)
{
    std::optional<Mount> best;
    const auto mounts = ReadMounts();
    for (const Mount& mount : *mounts)
        if (Holds(mount.mountPoint, path) && (!best || mount.mountPoint.size() >= best->mountPoint.size()))
            best = mount; // of two at one place the later one covers the other
    return best;
}

std::optional<Mount> FindMount(const QString& path)
{
    // A mount point is known by its name: the server of a dead share would never answer.
    const std::string name = ToFileBytes(path);
    if (std::optional<Mount> own = FindMountAbove(name); own && own->mountPoint == name)
        return own;
    // Links lead to other volumes; a missing file lies where its folder is.
    QString existing = path;
    while (!existing.isEmpty() && !FileExists(existing))
        existing.truncate(std::max<qsizetype>(existing.lastIndexOf(u'/'), 0));
    return FindMountAbove(RealPath(ToFileBytes(existing.isEmpty() ? u"/"_s : existing)));
}

std::vector<Volume> Without(const std::vector<Volume>& all, const std::vector<Volume>& others)
{
    std::vector<Volume> result;
    std::copy_if(all.begin(), all.end(), std::back_inserter(result), [&](const Volume& one) {
        return std::none_of(others.begin(), others.end(),
            [&](const Volume& other) { return other.mountPoint == one.mountPoint && other.source == one.source; });
    });
    return result;
}

// Folders alone may have been made for files that were then refused.
bool HoldsFiles(const QString& folder)
{
    CFolderReader reader(folder);
    while (reader.Next())
        if (reader.IsLink() || reader.Kind() != FileKind::Folder || HoldsFiles(folder + u'/' + reader.Name()))
            return true;
    return !reader.Outcome();
}

} // namespace

bool Volume::IgnoresCase() const
{
    for (const char16_t* type :
        {u"vfat", u"exfat", u"cifs", u"smb3", u"msdos", u"ntfs", u"ntfs3", u"FAT", u"FAT32", u"exFAT"})
        if (fileSystem == type)
            return true;
    return false;
}

std::vector<Volume> GetVolumes()
{
    return ToVolumes(*ReadMounts());
}

std::optional<Volume> FindVolume(const QString& path)
{
    const std::optional<Mount> mount = FindMount(path);
    return mount ? std::optional(ToVolume(*mount)) : std::nullopt;
}

QString FindMountPoint(const QString& path)
{
    const std::optional<Mount> mount = FindMount(path);
    return mount ? FromFileBytes(mount->mountPoint) : u"/"_s;
}

QString FindMountPointByName(const QString& path)
{
    const std::optional<Mount> mount = FindMountAbove(ToFileBytes(path));
    return mount ? FromFileBytes(mount->mountPoint) : u"/"_s;
}

QString FindEmptyMountPoint(const QString& path, const char* table)
{
    const std::string place = ToFileBytes(WithoutLinks(path)), mounted = ToFileBytes(FindMountPoint(path));
    const std::unique_ptr<FILE, int (*)(FILE*)> disks(setmntent(table, "re"), endmntent);
    const auto mounts = ReadMounts();
    mntent disk{};
    for (char line[PATH_MAX]; disks && getmntent_r(disks.get(), &disk, line, sizeof line);) {
        if (std::ranges::any_of(*mounts, [&](const Mount& mount) { return mount.mountPoint == disk.mnt_dir; }))
            continue; // not even asked for links: a dead share would never answer
        if (const std::string folder = RealPath(disk.mnt_dir); folder.size() > mounted.size() && Holds(folder, place))
            return FromFileBytes(folder);
    }
    return {};
}

bool IsDiskAway(const QString& path, const char* table)
{
    const QString folder = FindEmptyMountPoint(path, table);
    return !folder.isEmpty() && !HoldsFiles(folder);
}

QString WithoutLinks(const QString& path)
{
    if (const auto real = GetRealPath(path))
        return *real;
    const qsizetype slash = path.lastIndexOf(u'/');
    if (slash < 0 || path.size() == 1)
        return path;
    const QString above = slash == 0 ? u"/"_s : WithoutLinks(path.left(slash));
    return slash + 1 == path.size() ? above : (above == u"/" ? QString() : above) + path.mid(slash);
}

QString ToRootTypeText(VolumeType type)
{
    switch (type) {
    case VolumeType::Local:
        return u"Local"_s;
    case VolumeType::Removable:
        return u"Removable"_s;
    case VolumeType::Optical:
        return u"CD/DVD"_s;
    case VolumeType::Remote:
        return u"Remote"_s;
    }
    return {};
}

QString ToRootName(const Volume& volume)
{
    if (volume.type != VolumeType::Remote)
        return volume.mountPoint;
    // "//server/share", "server:/share", "user@server:/share"
    QString name = volume.source.mid(volume.source.indexOf(u'@') + 1);
    if (!name.startsWith(u"//"_s))
        name = u"//"_s + name.replace(u":/"_s, u"/"_s).replace(u':', u'/');
    return ToStoredPath(name);
}

std::optional<DiskSpace> GetDiskSpace(const QString& path)
{
    struct statvfs data = {};
    if (statvfs(ToFileBytes(path).c_str(), &data) != 0)
        return {};
    return DiskSpace{data.f_bavail * data.f_frsize, data.f_blocks * data.f_frsize};
}

bool CVolumeWatch::Start(Callback callback)
{
    Stop();
    CDescriptor list(open("/proc/self/mountinfo", O_RDONLY | O_CLOEXEC));
    m_stop = eventfd(0, EFD_CLOEXEC);
    if (!list || m_stop < 0)
        return false;
    // What is mounted now is read here: the thread may begin after the next change. It alone looks at the disks.
    m_thread
        = std::thread([list = std::move(list), stop = m_stop, mounts = ReadMounts(), callback = std::move(callback)] {
              std::vector<Volume> known = ToVolumes(*mounts);
              pollfd events[] = {{stop, POLLIN, 0}, {list.Get(), POLLPRI, 0}};
              while (events[0].revents == 0) {
                  if (poll(events, 2, -1) <= 0 || (events[1].revents & POLLPRI) == 0)
                      continue;
                  std::vector<Volume> now = GetVolumes();
                  const std::vector<Volume> arrived = Without(now, known), removed = Without(known, now);
                  known = std::move(now);
                  if (!arrived.empty() || !removed.empty())
                      callback(arrived, removed);
              }
          });
    return true;
}

void CVolumeWatch::Stop()
{
    if (m_thread.joinable()) {
        eventfd_write(m_stop, 1);
        m_thread.join();
    }
    if (m_stop >= 0)
        close(std::exchange(m_stop, -1));
}

} // namespace orv
