// CGroup: the entries of a listing that share a value, and the heading above them.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

// The order of the ranks is that of the groups, in both directions.
enum class GroupRank : int {
    Everything = 0, // the one group of a listing without grouping
    Folders = 1,
    Value = 2,
    NoValue = 3,
};

class CGroup {
public:
    CGroup() = default;
    CGroup(QString name, GroupRank rank, int field, bool descending, uint64_t value);

    [[nodiscard]] const QString& GetName() const { return m_name; }
    [[nodiscard]] GroupRank GetRank() const { return m_rank; }
    [[nodiscard]] uint64_t GetValue() const { return m_value; }
    [[nodiscard]] const CDirRefTable& GetEntries() const { return m_entries; }
    CDirRefTable& Entries() { return m_entries; }
    [[nodiscard]] int GetFileCount(bool foldersToo) const;

    [[nodiscard]] bool IsSameGroup(const CGroup& other) const;
    [[nodiscard]] bool IsBefore(const CGroup& other) const;
    void SetDescending(bool descending) { m_descending = descending; }

private:
    QString m_name;
    GroupRank m_rank = GroupRank::Value;
    int m_field = -1;
    bool m_descending = false;
    uint64_t m_value = 0; // orders sizes, pixel counts and dates
    CDirRefTable m_entries;
};
