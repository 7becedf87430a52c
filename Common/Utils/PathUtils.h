// Paths as texts (in the form of FileName.h) and what is done with whole files at a time.
#pragma once

#include <QString>
#include <QStringList>

#include <functional>

namespace orv {

enum class Slash { Add, Remove };
[[nodiscard]] QString SetTrailingSlash(QString path, Slash slash); // an empty path stays empty

[[nodiscard]] QString PathCombine(const QString& folder, const QString& part); // one slash between them
[[nodiscard]] QString GetParentPath(const QString& path);                      // empty for the root and for a bare name
[[nodiscard]] QString GetFileNamePart(const QString& path);                    // behind the last slash

// Extensions have no dot. A dot in a folder's name or at the beginning of a name makes none.
[[nodiscard]] QString GetExtension(const QString& path);
[[nodiscard]] QString ReplaceFileExtension(const QString& path, const QString& extension); // empty: takes it away
[[nodiscard]] QString AppendExtension(const QString& path, const QString& extension);      // one dot between them
[[nodiscard]] bool PathHasExtension(const QString& path, const QString& extension);        // letter case doesn't count

[[nodiscard]] bool IsBelowFolder(const QString& path, const QString& folder); // or the folder itself

// A name that is free: photo.jpg, photo_2.jpg, photo_3.jpg. With sidecars, photo_2 is taken while photo_2.xmp exists.
enum class Taken { ByName, ByPrefix };
[[nodiscard]] QString MakeUniqueFileName(const QString& path, QChar separator = u'_', Taken taken = Taken::ByName);
[[nodiscard]] QString MakeUniqueName(
    const QString& path, QChar separator, const std::function<bool(const QString&)>& isFree);

// Moves the new file onto the target; the old target comes back when that fails.
bool ReplaceFileWithBackup(const QString& target, const QString& newFile);

[[nodiscard]] bool IsFolderWritable(const QString& folder);
[[nodiscard]] QString CreateTempFileName(const QString& prefix); // an empty file; empty text when there is none

// Paths of what ends with the suffix, folders included.
[[nodiscard]] QStringList ListFolderFiles(const QString& folder, const QString& suffix);

// * ? [a-z] [!abc] \x; every other character must be equal. Lower-case both sides first when case doesn't count.
[[nodiscard]] bool WildcardMatch(QStringView text, QStringView pattern);

// As people sort names: img2 before img10, letter case doesn't count. Negative, 0 or positive.
[[nodiscard]] int CompareNamesLogically(const QString& a, const QString& b);

} // namespace orv
