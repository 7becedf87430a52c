// The trash of the desktop: a file goes into the trash folder of its own volume, with a note where it came from.
#include "Common/Platform/Trash.h"

#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Private/SystemCalls.h"
#include "Common/Platform/Volumes.h"

#include <QDateTime>
#include <QUrl>

#include <fcntl.h>
#include <sys/stat.h>

#include <functional>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

std::optional<dev_t> DeviceOf(const QString& path)
{
    struct stat data = {};
    if (lstat(ToFileBytes(path).c_str(), &data) != 0)
        return {};
    return data.st_dev;
}

// On other volumes: the administrator's common folder, else one of the user's own.
Result<QString> TrashOnVolume(const QString& volume)
{
    const QString user = QString::number(getuid());
    struct stat data = {};
    const std::string common = ToFileBytes(volume + u"/.Trash"_s);
    if (lstat(common.c_str(), &data) == 0 && S_ISDIR(data.st_mode) && (data.st_mode & S_ISVTX) != 0) {
        const QString folder = volume + u"/.Trash/"_s + user;
        if (CreateFolders(folder))
            return folder;
    }
    const QString folder = volume + u"/.Trash-"_s + user;
    const std::string bytes = ToFileBytes(folder);
    if (mkdir(bytes.c_str(), 0700) != 0 && errno != EEXIST) // where nothing can be written, nothing can be deleted
        return SystemFailure("create", bytes, errno == EROFS ? EROFS : ENOTSUP);
    if (lstat(bytes.c_str(), &data) != 0 || !S_ISDIR(data.st_mode)) // a link could lead anywhere
        return SystemFailure("use", bytes, ENOTSUP);
    return folder;
}

// The trash of the volume that has `neighbour`. `put` gives the file a name there; EEXIST: it is taken.
Result<> PutIntoTrash(
    const QString& neighbour, const QString& oldPlace, const std::function<Result<>(const QString& name)>& put)
{
    const std::optional<dev_t> device = DeviceOf(neighbour);
    if (!device)
        return SystemFailure("stat", ToFileBytes(neighbour));
    const QString homeTrash = LocalDataPath(u"Trash"_s);
    QString trash = homeTrash, origin = oldPlace;
    // One disk may be mounted at several places, and nothing can be moved from one to another.
    const qsizetype slash = oldPlace.lastIndexOf(u'/');
    const QString mountPoint = FindMountPoint(oldPlace.left(slash));
    CDescriptor volume; // held: a drive that is taken away meanwhile gets no trash on the disk below it
    if (Result<> made = CreateFolders(homeTrash);
        !made || DeviceOf(homeTrash) != device || FindMountPoint(homeTrash) != mountPoint) {
        volume = CDescriptor(open(ToFileBytes(mountPoint).c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC));
        if (DeviceOf(neighbour) != device) // it was taken away before
            return SystemFailure("stat", ToFileBytes(neighbour), ENOENT);
        const Result<QString> folder = TrashOnVolume(u"/proc/self/fd/%1"_s.arg(volume.Get()));
        if (!folder)
            return SystemFailure("no trash on this volume:", ToFileBytes(mountPoint), folder.error().code);
        trash = *folder;
        const QString place = WithoutLinks(oldPlace.left(slash)) + oldPlace.mid(slash); // a link may lead to the volume
        origin = place.mid(mountPoint.endsWith(u'/') ? mountPoint.size() : mountPoint.size() + 1);
    }
    for (const QString& folder : {trash + u"/files"_s, trash + u"/info"_s})
        if (Result<> made = CreateFolders(folder); !made)
            return made;

    const QByteArray note
        = "[Trash Info]\nPath=" + QByteArray::fromStdString(ToFileBytes(origin)).toPercentEncoding("/")
        + "\nDeletionDate=" + QDateTime::currentDateTime().toString(u"yyyy-MM-ddTHH:mm:ss"_s).toLatin1() + '\n';
    QString name = oldPlace.mid(oldPlace.lastIndexOf(u'/') + 1);
    while (ToFileBytes(name).size() > 230) // the note's name is longer, and knows the whole one
        name.remove(0, name[0].isHighSurrogate() ? 2 : 1);
    for (int number = 1;; ++number) {
        const QString unique = number == 1 ? name : name + u'.' + QString::number(number);
        const QString info = trash + u"/info/"_s + unique + u".trashinfo"_s;
        Result<std::unique_ptr<QFile>> file
            = OpenFile(info, QIODevice::WriteOnly | QIODevice::NewOnly); // takes the name
        if (!file && file.error().code == EEXIST)
            continue;
        if (!file)
            return tl::unexpected(file.error());
        const bool written = (*file)->write(note) == note.size() && (*file)->flush();
        file->reset();
        Result<> moved
            = written ? put(trash + u"/files/"_s + unique) : SystemFailure("write", ToFileBytes(info), ENOSPC);
        if (moved)
            return {};
        [[maybe_unused]] const Result<> removed = DeleteFile(info);
        if (moved.error().code != EEXIST)
            return moved;
    }
}

} // namespace

Result<> MoveToTrash(const QString& path)
{
    return MoveToTrashAs(path, path);
}

Result<> MoveToTrashAs(const QString& path, const QString& oldPlace)
{
    return PutIntoTrash(path, oldPlace, [&](const QString& name) { return RenameFile(path, name); });
}

Result<> AddToTrash(const QString& path, const QString& oldPlace)
{
    const QString folder = oldPlace.left(oldPlace.lastIndexOf(u'/') + 1); // with its slash: it may be a link
    return PutIntoTrash(folder, oldPlace, [&](const QString& name) { return AddSecondName(path, name); });
}

} // namespace orv
