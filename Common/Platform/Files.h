// The user's files: opened, listed, looked at, renamed and deleted by their bytes.
//
// Paths have the form of FileName.h. Error::code is the system's errno, so that a caller can tell a full disk
// (ENOSPC) from a missing file (ENOENT). All functions may be called from any thread and may wait for a disk.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"

#include <QFile>
#include <QString>

#include <functional>
#include <memory>
#include <vector>

namespace orv {

enum class FileKind : uint8_t { File, Folder, BrokenLink, Other };

struct FileInfo {
    FileKind kind = FileKind::File; // of what a symbolic link leads to
    bool isLink = false;
    bool isReadOnly = false;   // the user may not write it
    bool isMountPoint = false; // a volume begins here
    uint64_t size = 0;
    FileTime modified = FileTime::None;
    FileTime created = FileTime::None; // none where the file system doesn't keep it
    FileTime accessed = FileTime::None;
    uint64_t device = 0, inode = 0; // together they tell whether two paths lead to the same file

    [[nodiscard]] bool IsSameFile(const FileInfo& other) const
    {
        return device == other.device && inode == other.inode;
    }
};

[[nodiscard]] Result<FileInfo> GetFileInfo(const QString& path);
[[nodiscard]] bool FileExists(const QString& path); // also a folder or a broken link
[[nodiscard]] bool IsFolder(const QString& path);
[[nodiscard]] bool IsReadOnly(const QString& path);                      // false when it is missing
[[nodiscard]] bool IsSameFile(const QString& one, const QString& other); // false when one is missing
[[nodiscard]] Result<QString> GetRealPath(const QString& path);          // without links; the file must exist
[[nodiscard]] inline bool IsHiddenName(QStringView name)
{
    return name.startsWith(u'.');
}

// Reads a folder entry by entry; a million names need no more memory than one.
//
//     CFolderReader folder(path);
//     while (folder.Next())
//         use(folder.Name(), folder.Kind());
//     if (!folder.Outcome()) ...
//
// "." and ".." and our own unfinished files are left out.
class CFolderReader {
public:
    explicit CFolderReader(const QString& path);
    ~CFolderReader();
    CFolderReader(const CFolderReader&) = delete;
    CFolderReader& operator=(const CFolderReader&) = delete;

    bool Next(); // false at the end and after a failure
    [[nodiscard]] const Result<>& Outcome() const { return m_outcome; }

    [[nodiscard]] QString Name() const;
    [[nodiscard]] FileKind Kind() const; // costs a look at the disk for links only
    [[nodiscard]] bool IsLink() const;
    [[nodiscard]] Result<FileInfo> Info() const; // cheaper than GetFileInfo() with the whole path

private:
    struct Contained;

    void* m_folder = nullptr;               // DIR
    const void* m_entry = nullptr;          // dirent
    std::unique_ptr<Contained> m_contained; // in place of both, for what is no folder of the system
    Result<> m_outcome;
};

// An open QFile with everything it can (read, map, seek); its fileName() is empty.
[[nodiscard]] Result<std::unique_ptr<QFile>> OpenFile(
    const QString& path, QIODevice::OpenMode mode = QIODevice::ReadOnly);

// For small files: refuses what is larger than the limit.
[[nodiscard]] Result<QByteArray> ReadWholeFile(const QString& path, qint64 limit = 256 << 20);

enum class IfThere { Fail, Replace };

// Within one file system; EXDEV otherwise: copy and delete then.
Result<> RenameFile(const QString& from, const QString& to, IfThere ifThere = IfThere::Fail);

// Copies contents, times, permissions and extended attributes. The target appears whole or not at all.
// The callback gets the bytes done so far and stops the copy by answering false (ECANCELED). `beforeReplacing` comes
// when the copy is safe on disk, as the last moment to put the old file aside; its failure ends the copy.
Result<> CopyFile(const QString& from, const QString& to, IfThere ifThere = IfThere::Fail,
    const std::function<bool(uint64_t done)>& progress = {}, const std::function<Result<>()>& beforeReplacing = {});

Result<> CreateLink(const QString& target, const QString& link); // a symbolic one; fails when the name is taken
Result<> CopyLink(const QString& from, const QString& to); // the symbolic link itself; fails when the name is taken

Result<> DeleteFile(const QString& path); // for ever; a link itself, not what it leads to
Result<> DeleteEmptyFolder(const QString& path);
Result<> DeleteFolderTree(const QString& path); // stops at nothing, answers the first failure; follows no links
Result<> MoveToTrash(const QString& path);      // ENOTSUP where the volume can't have a trash: ask, then delete

// Every missing folder of the path; the list gets those that were made.
Result<> CreateFolders(const QString& path, QStringList* created = nullptr);

Result<> SetModifiedTime(const QString& path, FileTime time);
Result<> SetReadOnly(const QString& path, bool readOnly);

} // namespace orv
