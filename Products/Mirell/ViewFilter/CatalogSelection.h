// CatalogSelection: what a person chose in the catalog pane.
#pragma once

#include <QString>
#include <QStringList>

#include <cstdint>
#include <vector>

// A category, keyword, collection or person, with the name under which the window speaks of it.
struct CatalogItem {
    int64_t id = 0;
    QString name;

    bool operator==(const CatalogItem& other) const { return id == other.id; }
};

// What a field of the metadata says of pictures: the camera "X100".
struct CatalogProperty {
    int field = 0;
    QString value; // as the catalog has it
    QString name;  // as people read it

    bool operator==(const CatalogProperty& other) const { return field == other.field && value == other.value; }
};

struct CatalogSelection {
    std::vector<CatalogItem> categories;
    std::vector<CatalogItem> keywords;
    std::vector<CatalogItem> people;
    std::vector<int> ratings; // 0 is "not rated"
    QStringList labels;       // an empty one is "no label"
    QStringList savedSearches;
    std::vector<CatalogProperty> properties; // of one field, each will do
    uint32_t special = 0;                    // CatalogSpecial: items that select by themselves

    [[nodiscard]] bool IsEmpty() const
    {
        return categories.empty() && keywords.empty() && people.empty() && ratings.empty() && labels.isEmpty()
            && savedSearches.isEmpty() && properties.empty() && special == 0;
    }
    bool operator==(const CatalogSelection&) const = default;
};
