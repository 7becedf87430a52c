// The colour tables that were used lately: one list for Develop, the filter and the adjustment layer.
#pragma once

#include <QString>

#include <vector>

namespace orv {

struct RecentLUTInfo {
    QString label;
    QString filename;
    int64_t lastUsedTime = 0; // seconds since 1970
};

struct RecentLUTList {
    std::vector<RecentLUTInfo> entries; // in the order in which they were added
    int selected = -1;
};

[[nodiscard]] RecentLUTList ReadRecentLUTs(); // labelled with their files' names
void WriteRecentLUTs(const RecentLUTList& list);
void AddRecentLUT(const RecentLUTInfo& entry); // in place of one with the same file

// Where tables are saved, unless the person chooses another folder.
[[nodiscard]] QString GetLUTFolder();
[[nodiscard]] QString FindLUTFolder(); // empty as long as no table was saved there
void SetLUTFolder(const QString& folder);

} // namespace orv
