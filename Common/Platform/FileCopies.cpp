#include "Common/Platform/FileCopies.h"

#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/FileUse.h"
#include "Common/Platform/Private/SystemCalls.h"
#include "Common/Platform/Volumes.h"

#include <dirent.h>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/sysmacros.h>

#include <filesystem>

namespace fs = std::filesystem;
using namespace Qt::StringLiterals;

namespace orv {

CFolderProperties::CFolderProperties(const QString& folder)
{
    if (struct stat data = {}; stat(ToFileBytes(folder).c_str(), &data) == 0) {
        m_mode = (data.st_mode & 07777) | S_IRWXU;
        m_modified = ToFileTime(data.st_mtim);
    }
}

void CFolderProperties::GiveRightsTo(const QString& copy) const
{
    if (m_mode != 0)
        chmod(ToFileBytes(copy).c_str(), m_mode);
}

void CFolderProperties::GiveDateTo(const QString& copy) const
{
    if (m_mode != 0)
        static_cast<void>(SetModifiedTime(copy, m_modified));
}

Result<> CopyFilesOf(const QString& folder, const QString& to)
{
    CFolderReader reader(folder);
    while (reader.Next())
        if (reader.Kind() == FileKind::File)
            if (auto copied = CopyFile(folder + u'/' + reader.Name(), to + u'/' + reader.Name()); !copied)
                return copied;
    return reader.Outcome();
}

Result<> AddSecondName(const QString& path, const QString& second)
{
    return link(ToFileBytes(path).c_str(), ToFileBytes(second).c_str()) == 0 ? Result<>() : CopyFile(path, second);
}

// For sure: no other computer writes on this disk.
static bool IsClosed(const QString& folder, const char* name)
{
    const auto volume = FindVolume(folder);
    return volume && volume->type != VolumeType::Remote && !volume->fileSystem.startsWith(u"fuse."_s)
        && IsBeingWritten(folder + u'/' + FromFileBytes(name)) == false;
}

// A copy that is just being verified has the date of its original already.
void RemoveUnfinishedFiles(const QString& folder, std::chrono::seconds age, std::chrono::seconds pause)
{
    DIR* const entries = opendir(ToFileBytes(folder).c_str());
    while (const dirent* entry = entries ? readdir(entries) : nullptr) {
        struct statx data = {};
        if (!CFileReplacement::IsTemporaryName(entry->d_name)
            || statx(dirfd(entries), entry->d_name, AT_SYMLINK_NOFOLLOW, STATX_MTIME | STATX_CTIME | STATX_BTIME, &data)
                != 0)
            continue;
        const auto unchanged = std::chrono::seconds(
            time(nullptr) - std::max({data.stx_mtime.tv_sec, data.stx_ctime.tv_sec, data.stx_btime.tv_sec}));
        if (unchanged > age || (unchanged >= pause && IsClosed(folder, entry->d_name)))
            unlinkat(dirfd(entries), entry->d_name, 0);
    }
    if (entries)
        closedir(entries);
}

bool HaveSameContents(const QString& one, const QString& other)
{
    const auto first = OpenFile(one), second = OpenFile(other);
    if (!first || !second || (*first)->size() != (*second)->size())
        return false;
    while (true) { // small files, and films
        constexpr qint64 block = 1 << 20;
        const QByteArray bytes = (*first)->read(block);
        if (bytes != (*second)->read(block) || (*first)->error() != QFileDevice::NoError)
            return false;
        if (bytes.isEmpty())
            return (*second)->error() == QFileDevice::NoError;
    }
}

FileTime GetChangedTime(const QString& path)
{
    struct stat data = {};
    return stat(ToFileBytes(path).c_str(), &data) == 0 ? ToFileTime(data.st_ctim) : FileTime::None;
}

// No program can set the time of the last change of a file's properties.
bool MayBeOneFile(const QString& one, const QString& other)
{
    struct stat first = {}, second = {};
    if (stat(ToFileBytes(one).c_str(), &first) != 0 || stat(ToFileBytes(other).c_str(), &second) != 0)
        return false;
    if (first.st_dev == second.st_dev)
        return first.st_ino == second.st_ino;
    if (major(first.st_dev) != 0 && major(second.st_dev) != 0)
        return false; // two disks of this computer, some of which have no such time
    const auto microseconds = [](const struct stat& file) { return file.st_ctim.tv_nsec / 1000; }; // as servers tell it
    return first.st_size == second.st_size && first.st_ctim.tv_sec == second.st_ctim.tv_sec
        && microseconds(first) == microseconds(second) && microseconds(first) != 0; // cards know whole seconds
}

Result<QString> ReadLinkText(const QString& link)
{
    const std::string path = ToFileBytes(link);
    std::error_code error;
    const fs::path text = fs::read_symlink(path, error);
    if (error)
        return SystemFailure("read link", path, error.value());
    return FromFileBytes(text.native());
}

Result<QString> ReadLink(const QString& link)
{
    const auto text = ReadLinkText(link);
    if (!text || text->startsWith(u'/'))
        return text;
    const fs::path path = ToFileBytes(link); // ".." counts from where the link really lies
    std::error_code error;
    const fs::path named = (fs::canonical(path.parent_path(), error) / ToFileBytes(*text)).lexically_normal();
    if (error)
        return SystemFailure("read link", path, error.value());
    return FromFileBytes(named.native());
}

} // namespace orv
