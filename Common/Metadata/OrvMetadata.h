// OrvMetadata: the program's own metadata of a picture: rating, caption, categories, develop settings and so on.
//
// In files it lies inside the XMP packet, under a namespace of ours.
#pragma once

#include <QByteArray>
#include <QStringList>

#include <vector>

enum class OwnKey : int {
    DevelopSettings = 1,
    Caption = 2,
    Date = 3, // as FormatIsoDate writes it
    Author = 4,
    Rating = 5,
    Tagged = 6,
    Notes = 7,
    Keywords = 8,
    Categories = 9, // "top:sub,top2", see IMetadataNames
    Edited = 10,
    DevelopSettingsUsed = 11,
    Label = 14,
    Collections = 15,
    Snapshots = 16,
    Regions = 17,       // see CRegions
    ForeignRegions = 18 // as other programs have them
};

struct OrvMetadataItem {
    OwnKey key{};
    QStringList texts; // several for keywords and snapshots; none removes the value when written

    [[nodiscard]] QString GetText() const { return texts.isEmpty() ? QString() : texts.first(); }
    [[nodiscard]] int GetInteger() const { return GetText().toInt(); }
};

class OrvMetadata {
public:
    [[nodiscard]] const OrvMetadataItem* FindItem(OwnKey key) const;
    void Set(OwnKey key, const QString& text) { Set(key, QStringList{text}); }
    void Set(OwnKey key, int value) { Set(key, QString::number(value)); }
    void Set(OwnKey key, QStringList texts);
    void Remove(OwnKey key);

    [[nodiscard]] bool IsEmpty() const { return m_items.empty(); }
    [[nodiscard]] auto begin() const { return m_items.begin(); }
    [[nodiscard]] auto end() const { return m_items.end(); }

private:
    std::vector<OrvMetadataItem> m_items; // by key
};
