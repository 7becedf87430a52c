// CMetadataGrouper: which group an entry joins when a listing is grouped by a metadata field.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

enum class DateGrouping : int { None = -1, Day = 1, Month = 2, Year = 3 };

struct GroupLabel {
    QString name;     // empty: the entry has no value
    uint64_t key = 0; // orders the groups of dates, sizes and pixel counts
};

class CMetadataGrouper {
public:
    // Nothing for folders: they have a group of their own.
    [[nodiscard]] static std::optional<GroupLabel> GetGroupLabel(const IDirEntry& entry, int field, DateGrouping level);
    [[nodiscard]] static std::optional<QStringList> GetGroupValues(
        const IDirEntry& entry); // keywords: a group for each
    [[nodiscard]] static QString GetNoValueGroupName(int field);
};
