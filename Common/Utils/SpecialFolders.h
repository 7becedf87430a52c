// The folders in which the program keeps what belongs to the pictures beside them. People don't see them.
#pragma once

#include <QString>

[[nodiscard]] QString GetOriginalsFolderName(); // "[Originals]"
[[nodiscard]] QString GetDevelopedFolderName();
[[nodiscard]] bool IsSpecialFolderName(const QString& name);

// What people see only when they ask for hidden files, and no work goes into: also a disk's own folder, which only its
// system may read.
[[nodiscard]] bool IsUsuallyHidden(const QString& name);

// "MirellBK_2026-12-24", "MirellBK_2026-12-24 (copy)". It has copies of what the catalog knows already, wherever
// somebody puts it.
[[nodiscard]] bool IsBackupFolderName(const QString& name);

// Where they are for a picture, or would be.
[[nodiscard]] QString GetOriginalPathOf(const QString& picture);
[[nodiscard]] QString GetDevelopedPathOf(const QString& picture);
