// What copying and moving need beyond the bytes of a file. Paths and errors as in Files.h.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Base/Values.h"

#include <QString>

#include <chrono>

namespace orv {

// The rights and the date of a folder, taken before its files leave it.
class CFolderProperties {
public:
    explicit CFolderProperties(const QString& folder);

    // Open to the user, who has to fill it, and to others no more than the original. Where a file system keeps no
    // rights or dates, that is no failure.
    void GiveRightsTo(const QString& copy) const;
    void GiveDateTo(const QString& copy) const; // when it is full

private:
    unsigned m_mode = 0; // 0: not known
    FileTime m_modified = FileTime::None;
};

// For many new files at a time: each is written whole, but nobody waits for the disk. Before the caller relies on any
// of them, he calls SyncDisk.
Result<> CopyNewFile(const QString& from, const QString& to);
Result<> SyncDisk(const QString& path); // that has this file or folder

// The files that lie right in a folder, into one that is there. A failure means that some may be missing.
Result<> CopyFilesOf(const QString& folder, const QString& to);

// The file under a second name, which must be free; a copy where it can't have two. For a file that is about to give
// up its first name.
Result<> AddSecondName(const QString& path, const QString& second);

// Who may use a file, and what other programs have noted on it, like the tags of file managers. To one's own file.
Result<> CopyRightsAndAttributes(const QString& from, const QString& to);

// A free name beside a file that no list shows. What a killed program leaves there goes as unfinished files do.
[[nodiscard]] QString MakeTemporaryPath(const QString& path);

// What killed programs have left of new files in this folder: those that no program has open any more, or, where only
// other computers know that, that nobody has written for so long. `pause`: until one that was closed gets its name.
void RemoveUnfinishedFiles(
    const QString& folder, std::chrono::seconds age, std::chrono::seconds pause = std::chrono::seconds(10));

[[nodiscard]] bool HaveSameContents(const QString& one, const QString& other);

// When its bytes, name or rights were last changed, whatever date it was given: no program can set this one.
[[nodiscard]] FileTime GetChangedTime(const QString& path);

// One file under two paths: a link, or a folder that two mounts show (by the network, or an overlay) and that has two
// devices then. Such a pair may also be two shares of which one is the image of the other.
[[nodiscard]] bool MayBeOneFile(const QString& one, const QString& other);

[[nodiscard]] Result<QString> ReadLinkText(const QString& link); // as it stands in a symbolic link

// The path that a symbolic link names, made absolute; further links aren't followed.
[[nodiscard]] Result<QString> ReadLink(const QString& link);

} // namespace orv
