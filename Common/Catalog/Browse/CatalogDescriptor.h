// The small file beside a catalog's folder that says whose catalog it is and of which version.
//
// A catalog is named by its path without extension: "Catalogs/Default" is the folder with the tables,
// "Catalogs/Default.dbin" the descriptor: eight bytes of identifier, then format, version code and zero, each four
// bytes, little-endian.
#pragma once

#include "Common/Base/Result.h"

#include <QString>

constexpr int CurrentCatalogVersion = 47;

struct CatalogDescriptor {
    QString identifier;
    int version = 0; // 0: unknown
};
[[nodiscard]] QString GetDescriptorPath(const QString& catalogPath);
[[nodiscard]] orv::Result<CatalogDescriptor> ReadCatalogDescriptor(const QString& descriptorPath);

enum class DescriptorState {
    Ours,    // or just made for an empty or new folder
    Missing, // asked only to check
    Unreadable,
    FolderInUse, // no descriptor, but files of somebody else: left alone
    Older,
    Newer,
    OtherProgram,
    CannotBeMade,
};
enum class MissingDescriptor { IsMade, IsReported };
[[nodiscard]] DescriptorState CheckCatalogDescriptor(
    const QString& catalogPath, MissingDescriptor missing = MissingDescriptor::IsMade);

// For a catalog that is known to be ours and current. The old file stays beside it.
[[nodiscard]] bool RenewCatalogDescriptor(const QString& catalogPath);

// The first free "Default", "Default1", ... in the folder.
[[nodiscard]] QString GetFreeCatalogPath(const QString& folder);
