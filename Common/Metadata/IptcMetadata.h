// IptcMetadata: the IPTC fields of a picture, keyed as IptcKey() tells.
//
// Some fields (record 99) exist only in XMP; they are here all the same, so that callers see one list.
#pragma once

#include "Common/Metadata/Fields.h"

#include <QByteArray>
#include <QStringList>

#include <vector>

struct IptcItem {
    uint32_t key = 0;
    QStringList texts; // several for keywords and the like; none removes the field when written

    [[nodiscard]] QString GetText() const { return texts.isEmpty() ? QString() : texts.first(); }
};

class IptcMetadata {
public:
    // Of datasets. Texts that are no UTF-8 are read as Windows-1252.
    [[nodiscard]] static IptcMetadata Parse(const QByteArray& datasets);

    // The datasets with the changes; others stay to the byte. Texts are written as UTF-8.
    [[nodiscard]] QByteArray MergeInto(const QByteArray& datasets) const;

    [[nodiscard]] const IptcItem* FindItem(uint32_t key) const;
    void Add(IptcItem item); // replaces the item of the same key
    void Remove(uint32_t key);

    [[nodiscard]] bool IsEmpty() const { return m_items.empty(); }
    [[nodiscard]] auto begin() const { return m_items.begin(); }
    [[nodiscard]] auto end() const { return m_items.end(); }

    // Dates and their times lie in fields of their own.
    [[nodiscard]] orv::FileTime GetDate(uint32_t dateKey, uint32_t timeKey) const;
    void SetDate(uint32_t dateKey, uint32_t timeKey, orv::FileTime date);

private:
    std::vector<IptcItem> m_items; // by key
};

namespace Iptc {
constexpr uint32_t ReleaseDate = IptcKey(2, 30), ReleaseTime = IptcKey(2, 35);
constexpr uint32_t DateCreated = IptcKey(2, 55), TimeCreated = IptcKey(2, 60);
} // namespace Iptc
