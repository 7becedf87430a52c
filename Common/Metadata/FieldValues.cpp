#include "Common/Metadata/FieldValues.h"

#include "Common/Metadata/MakerNotes.h"
#include "Common/MetadataBlocks/ExifTags.h"

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int IsoUnknown = 65535; // the tag has 16 bits; higher speeds stand elsewhere

// Collects values; a later one of the same field wins.
class CValues {
public:
    explicit CValues(const FieldDefinitions& definitions)
        : m_definitions(definitions)
    {
    }

    // `set` gets a value and the definition, and tells whether it succeeded.
    template<class Setter>
    void Set(METADATA_TAG tag, const Setter& set)
    {
        const CMetadataFieldDefn* definition = tag < 0 ? nullptr : m_definitions(tag);
        MetadataValue value;
        if (!definition || !set(value, *definition))
            return;
        const auto known = std::find_if(
            m_values.begin(), m_values.end(), [tag](const MetadataValue& one) { return one.GetTag() == tag; });
        if (known == m_values.end())
            m_values.push_back(std::move(value));
        else
            *known = std::move(value);
    }
    void SetText(METADATA_TAG tag, const QString& text)
    {
        Set(tag, [&text](MetadataValue& value, const CMetadataFieldDefn& definition) {
            return value.SetFromText(&definition, text.trimmed());
        });
    }

    std::vector<MetadataValue> Take() { return std::move(m_values); }

private:
    const FieldDefinitions& m_definitions;
    std::vector<MetadataValue> m_values;
};

bool SetFromExif(MetadataValue& value, const CMetadataFieldDefn& definition, const ExifMetadataItem& item)
{
    int integer = 0;
    double real = 0;
    Rational rational;
    orv::FileTime date{};
    QString text;
    switch (definition.GetKind()) {
    case FieldKind::Integer:
    case FieldKind::Boolean:
        return item.GetInteger(integer) && value.SetInteger(&definition, integer);
    case FieldKind::Double:
        return item.GetDouble(real) && value.SetReal(&definition, real);
    case FieldKind::Rational:
        return item.GetRational(rational) && value.SetRational(&definition, rational);
    case FieldKind::DateTime:
        return item.GetDate(date) && value.SetFileTime(&definition, date);
    case FieldKind::SingleLookupList:
        return value.SetFromText(&definition, item.GetKeyText());
    case FieldKind::BinaryMemo:
        return value.SetBinary(&definition, item.bytes);
    default:
        return item.GetText(text) && !text.trimmed().isEmpty() && value.SetFromText(&definition, text.trimmed());
    }
}

bool HasIso(const ExifMetadata& exif)
{
    const int iso = exif.GetInteger(ExifTag::IsoSpeedRatings);
    return iso && iso != IsoUnknown;
}

// Maker notes tell the speed and the lens where the standard tags don't.
void ReadCommonField(CValues& values, const MakerNoteItem& item, const ExifMetadata& exif, bool& hasLens)
{
    const METADATA_TAG common = GetAliasTag(item.field);
    switch (common) {
    case -1:
        break;
    case MDSF_EXIF_ISOSPEEDRATINGS: {
        const QString number = item.shown.startsWith(u"ISO "_s) ? item.shown.mid(4) : item.shown;
        if (const int iso = number.section(u' ', 0, 0).toInt(); iso >= 1 && !HasIso(exif))
            values.SetText(common, QString::number(iso));
        break;
    }
    case MDSF_EXIF_LENSMODEL:
    case MDSF_MAKERNOTE_LENSTYPE:
        if (!exif.GetText(ExifTag::LensModel).trimmed().isEmpty())
            break;
        if (!item.shown.isEmpty() && (common == MDSF_EXIF_LENSMODEL || !hasLens)) {
            values.SetText(MDSF_EXIF_LENSMODEL, item.shown);
            hasLens = true;
        }
        if (common == MDSF_MAKERNOTE_LENSTYPE)
            values.SetText(common, item.raw);
        break;
    default:
        values.SetText(common, item.shown);
        break;
    }
}

void ReadMakerNote(CValues& values, const ExifMetadata& exif, const CMetadataList& list)
{
    const auto note = FindMakerNote(exif, list);
    const auto items = note ? DecodeMakerNote(*note) : std::vector<MakerNoteItem>();
    if (items.empty())
        return;
    values.Set(MDSF_EXIF_STOREDMAKERNOTE, [&note](MetadataValue& value, const CMetadataFieldDefn& definition) {
        return value.SetBinary(&definition, StoreMakerNote(*note, 0));
    });
    bool hasLens = false;
    for (const MakerNoteItem& item : items) {
        values.SetText(item.field, item.shown);
        ReadCommonField(values, item, exif, hasLens);
    }
}

void ReadExif(CValues& values, const ExifMetadata& exif)
{
    for (const ExifMetadataItem& item : exif)
        if (item.tag != ExifTag::MakerNote)
            values.Set(GetFieldIdForKey(FieldSource::Exif, item.tag),
                [&item](MetadataValue& value, const CMetadataFieldDefn& definition) {
                    return SetFromExif(value, definition, item);
                });
    if (exif.GetText(ExifTag::Make).contains(u"SONY"_s, Qt::CaseInsensitive) && !HasIso(exif))
        if (const int iso = exif.GetInteger(ExifTag::RecommendedExposureIndex))
            values.SetText(MDSF_EXIF_ISOSPEEDRATINGS, QString::number(iso));
}

void ReadIptc(CValues& values, const IptcMetadata& iptc)
{
    for (const IptcItem& item : iptc)
        values.Set(GetFieldIdForKey(FieldSource::Iptc, item.key),
            [&item](MetadataValue& value, const CMetadataFieldDefn& definition) {
                return IsMultiValue(definition.GetKind()) ? value.SetStrings(&definition, item.texts)
                                                          : value.SetFromText(&definition, item.GetText().trimmed());
            });
    const auto readDate = [&](METADATA_TAG tag, uint32_t dateKey, uint32_t timeKey) {
        if (iptc.FindItem(dateKey) || iptc.FindItem(timeKey))
            values.Set(tag, [&](MetadataValue& value, const CMetadataFieldDefn& definition) {
                return value.SetFileTime(&definition, iptc.GetDate(dateKey, timeKey));
            });
    };
    readDate(MDSF_IPTC_RELEASEDATETIME, Iptc::ReleaseDate, Iptc::ReleaseTime);
    readDate(MDSF_IPTC_DATETIMECREATED, Iptc::DateCreated, Iptc::TimeCreated);
}

void ReadOwn(CValues& values, const OrvMetadata& own)
{
    for (const OrvMetadataItem& item : own) {
        const METADATA_TAG tag = GetFieldIdForKey(FieldSource::Own, static_cast<uint32_t>(item.key));
        switch (item.key) {
        case OwnKey::Keywords:
        case OwnKey::Categories:
        case OwnKey::Collections:
        case OwnKey::Regions:
        case OwnKey::ForeignRegions:
            break;
        case OwnKey::Snapshots:
            values.Set(tag, [&item](MetadataValue& value, const CMetadataFieldDefn& definition) {
                return value.SetStrings(&definition, item.texts);
            });
            break;
        default:
            values.SetText(tag, item.GetText());
            break;
        }
    }
}

} // namespace

std::vector<MetadataValue> ReadFieldValues(
    const PictureMetadata& metadata, const CMetadataList& list, const FieldDefinitions& definitions)
{
    CValues values(definitions);
    ReadOwn(values, metadata.own);
    ReadExif(values, metadata.exif);
    if (definitions(MDSF_EXIF_STOREDMAKERNOTE) || definitions(MDSF_EXIF_LENSMODEL)) // it takes most of the time
        ReadMakerNote(values, metadata.exif, list);
    ReadIptc(values, metadata.iptc);
    if (const MediaMetadata* media = list.GetMedia())
        for (const MediaItem& item : *media)
            values.SetText(GetFieldIdForKey(FieldSource::Media, static_cast<uint32_t>(item.key)), item.text);
    if (const QString comment = list.GetComment().trimmed(); !comment.isEmpty())
        values.SetText(MDSF_EXIF_COMMENT, comment);
    return values.Take();
}
