// CMetadataUtility: carries what the catalog knows of one picture over to another, or takes it away.
//
// Every operation asks the catalog: call it from a worker. The answers tell whether the catalog did all of it.
#pragma once

#include "Common/Base/Values.h"
#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Catalog/Records/CDBAssetRec.h"

#include <QString>

#include <optional>
#include <set>

class CMetadataUtility {
public:
    struct Snapshot {
        QString caption, notes, author, label;
        int rating = 0;
        orv::FileTime catalogDate = orv::FileTime::None;
        std::set<int64_t> categories, collections, keywords;

        bool operator==(const Snapshot&) const = default;
    };

    // There is a catalog, and the picture isn't kept out of it.
    [[nodiscard]] static bool TakesCatalogMetadata(const DirEntryRefCountPtr& entry);

    [[nodiscard]] static std::optional<Snapshot> ReadCatalogMetadata(const DirEntryRefCountPtr& entry);
    // Afterwards the picture has exactly this. What it had already isn't written again.
    [[nodiscard]] static bool ApplyCatalogMetadata(const DirEntryRefCountPtr& entry, const Snapshot& snapshot);
    [[nodiscard]] static bool CopyCatalogMetadata(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& target);
    [[nodiscard]] static bool ClearCatalogMetadata(const DirEntryRefCountPtr& entry); // the label stays

    [[nodiscard]] static CDBAssetRec ReadLastWords(const IDirEntry& entry);
    // The copy also gets what somebody has said about its source since, but for what was said about the copy itself
    // later than that. `heard`: the last words that it has from there. Without, the source's must be the later ones.
    enum class [[nodiscard]] LastWords{None, Copied, Refused};
    static LastWords CopyLastWords(
        const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy, std::optional<CDBAssetRec>& heard);
};
