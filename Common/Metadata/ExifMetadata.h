// ExifMetadata: the EXIF entries of a picture as values, sorted by tag.
//
//     ExifMetadata changes;
//     changes.Add(ExifMetadataItem::Short(274, 1));                 // upright from now on
//     BuildMetadataList(image->GetMetadataList(), {.exif = &changes});
#pragma once

#include "Common/Metadata/FieldKind.h"

#include <QByteArray>
#include <QString>

#include <cstdint>
#include <vector>

enum class TiffType : uint16_t {
    None = 0, // removes the entry when written
    Byte = 1,
    Ascii = 2,
    Short = 3,
    Long = 4,
    Rational = 5,
    SByte = 6,
    Undefined = 7,
    SShort = 8,
    SLong = 9,
    SRational = 10,
    Float = 11,
    Double = 12
};

// Tags of the GPS and interoperability directories are numbered from here on, so that all entries share one list.
constexpr uint16_t GpsTagBase = 45056;
constexpr uint16_t InteropTagBase = 49152;

class ExifMetadataItem {
public:
    explicit ExifMetadataItem(uint16_t tag, TiffType type = TiffType::None)
        : tag(tag)
        , type(type)
    {
    }
    [[nodiscard]] static ExifMetadataItem Short(uint16_t tag, uint16_t value);
    [[nodiscard]] static ExifMetadataItem Long(uint16_t tag, uint32_t value);
    [[nodiscard]] static ExifMetadataItem Fraction(uint16_t tag, uint32_t numerator, uint32_t denominator);
    [[nodiscard]] static ExifMetadataItem Text(uint16_t tag, const QString& text);
    [[nodiscard]] static ExifMetadataItem Date(uint16_t tag, orv::FileTime time); // none: removes the entry

    // By the entry's type; for positions the form of GeoCoordinate. False when the text doesn't fit.
    bool SetFromText(const QString& text);

    [[nodiscard]] bool GetInteger(int& value) const; // the first of several
    [[nodiscard]] bool GetDouble(double& value) const;
    [[nodiscard]] bool GetRational(Rational& value) const; // also of whole numbers
    [[nodiscard]] bool GetDate(orv::FileTime& value) const;
    [[nodiscard]] bool GetText(QString& value) const;
    // The plain number or letter: what lists of values have as keys.
    [[nodiscard]] QString GetKeyText() const;

    uint16_t tag;
    TiffType type;
    uint32_t count = 0;
    QByteArray bytes; // in the byte order of this machine

private:
    template<class T>
    [[nodiscard]] T ValueAt(size_t index) const;
    [[nodiscard]] QString NumberText(size_t index) const;
    [[nodiscard]] QString CutText() const;
};

class ExifMetadata {
public:
    // Of a TIFF structure, "II*" or "MM*". Entries that make no sense are left out.
    [[nodiscard]] static ExifMetadata Parse(const QByteArray& block);

    [[nodiscard]] const ExifMetadataItem* FindItem(uint16_t tag) const;
    void Add(ExifMetadataItem item); // replaces the entry of the same tag
    void Remove(uint16_t tag);

    [[nodiscard]] bool IsEmpty() const { return m_items.empty(); }
    [[nodiscard]] auto begin() const { return m_items.begin(); }
    [[nodiscard]] auto end() const { return m_items.end(); }

    [[nodiscard]] QString GetText(uint16_t tag) const; // empty when there is none
    [[nodiscard]] int GetInteger(uint16_t tag, int otherwise = 0) const;

    // The maker note's offset in the block; bit 31: the block is big-endian. 0 without a maker note.
    [[nodiscard]] uint32_t GetMakerId() const { return m_makerId; }

private:
    std::vector<ExifMetadataItem> m_items;
    uint32_t m_makerId = 0;
};
