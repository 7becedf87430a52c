#include "Common/Catalog/Model/PictureImport.h"

#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/MakerNotes.h"
#include "Common/RImage/Image.h"

using namespace Qt::StringLiterals;

namespace {

namespace Tag {
constexpr uint16_t MakerNote = 37500, IsoSpeed = 34855, RecommendedExposure = 34866, Make = 271;
}

class CImporter {
public:
    CImporter(CMetadataHandler* handler, CDBAssetRec& record)
        : m_pHandler(handler)
        , m_record(record)
    {
    }

    void Exif(const ExifMetadata& exif)
    {
        for (const ExifMetadataItem& item : exif)
            if (item.tag != Tag::MakerNote)
                if (const METADATA_TAG tag = GetFieldIdForKey(FieldSource::Exif, item.tag); tag >= 0)
                    Store(tag, ToValue(Field(tag), item));

        // Some cameras can't say more than 65535 in the usual place.
        const int speed = exif.GetInteger(Tag::IsoSpeed);
        if (speed != 0 && speed != 65535)
            return;
        if (const int recommended = exif.GetInteger(Tag::RecommendedExposure); recommended != 0)
            Store(MDSF_EXIF_ISOSPEEDRATINGS, MetadataValue(&Field(MDSF_EXIF_ISOSPEEDRATINGS), recommended));
    }

    void MakerNoteOf(const ExifMetadata& exif, const CMetadataList& list, uint32_t format)
    {
        if (const auto note = FindMakerNote(exif, list))
            Store(MDSF_EXIF_STOREDMAKERNOTE,
                MetadataValue(&Field(MDSF_EXIF_STOREDMAKERNOTE), StoreMakerNote(*note, format)));
    }

    void Iptc(const IptcMetadata& iptc)
    {
        for (const IptcItem& item : iptc)
            if (const METADATA_TAG tag = GetFieldIdForKey(FieldSource::Iptc, item.key);
                tag >= 0 && !item.texts.isEmpty())
                Store(tag, ToValue(tag, item.texts));
        Date(MDSF_IPTC_RELEASEDATETIME, iptc.GetDate(::Iptc::ReleaseDate, ::Iptc::ReleaseTime));
        Date(MDSF_IPTC_DATETIMECREATED, iptc.GetDate(::Iptc::DateCreated, ::Iptc::TimeCreated));
    }

private:
    const CMetadataFieldDefn& Field(METADATA_TAG tag) const
    {
        return m_pHandler ? m_pHandler->GetFieldDefinition(tag) : CMetadataFieldDefn::GetBuiltIn(tag);
    }

    // Columns of the record itself are filled from the summary.
    void Store(METADATA_TAG tag, const MetadataValue& value)
    {
        const CMetadataFieldDefn& field = Field(tag);
        if (value.IsSet() && field.GetInfo().assetBit == 0 && (!m_pHandler || field.catalogFieldID != 0))
            StoreFieldValue(field, value, m_record.FieldValues);
    }

    void Date(METADATA_TAG tag, orv::FileTime time)
    {
        if (time != orv::FileTime::None)
            Store(tag, MetadataValue(&Field(tag), time));
    }

    static MetadataValue ToValue(const CMetadataFieldDefn& field, const ExifMetadataItem& item)
    {
        MetadataValue value;
        int number = 0;
        double real = 0;
        orv::FileTime time{};
        Rational fraction;
        QString text;
        switch (field.GetKind()) {
        case FieldKind::Integer:
        case FieldKind::Boolean:
            if (item.GetInteger(number))
                value.SetInteger(&field, number);
            break;
        case FieldKind::Double:
            if (item.GetDouble(real))
                value.SetReal(&field, real);
            break;
        case FieldKind::DateTime:
            if (item.GetDate(time))
                value.SetFileTime(&field, time);
            break;
        case FieldKind::Rational:
            if (item.GetRational(fraction))
                value.SetRational(&field, fraction);
            break;
        case FieldKind::SingleLookupList:
            value.SetFromText(&field, item.GetKeyText());
            break;
        default:
            if (item.GetText(text) && !text.trimmed().isEmpty())
                value.SetString(&field, text.trimmed());
        }
        return value;
    }

    MetadataValue ToValue(METADATA_TAG tag, const QStringList& texts)
    {
        const CMetadataFieldDefn& field = Field(tag);
        MetadataValue value;
        if (!IsMultiValue(field.GetKind())) {
            value.SetFromText(&field, texts.first().trimmed());
            return value;
        }
        if (!m_pHandler) {
            value.SetStrings(&field, texts);
            return value;
        }
        MetadataValue::Items items;
        for (const QString& text : texts)
            if (auto item = text.trimmed().isEmpty() ? std::nullopt : m_pHandler->ObtainLookupItem(tag, text.trimmed()))
                items.push_back(std::move(*item));
        if (!items.empty())
            value.SetList(&field, items);
        return value;
    }

    CMetadataHandler* const m_pHandler;
    CDBAssetRec& m_record;
};

void FillFromSummary(const PictureSummary& summary, PictureImport& import)
{
    CDBAssetRec& record = import.record;
    const auto take = [&](AssetField::Mask field, auto CDBAssetRec::*member, const auto& value) {
        if (value == std::remove_cvref_t<decltype(value)>())
            return;
        record.*member = value;
        import.ownFields |= field;
    };
    take(AssetField::RATING, &CDBAssetRec::RATING, summary.rating);
    take(AssetField::LABEL, &CDBAssetRec::LABEL, summary.label);
    take(AssetField::CAPTION, &CDBAssetRec::CAPTION, summary.caption);
    take(AssetField::AUTHOR, &CDBAssetRec::AUTHOR, summary.author);
    take(AssetField::NOTES, &CDBAssetRec::NOTES, summary.notes);
    take(AssetField::ORVDATE, &CDBAssetRec::ORVDATE, summary.date);
    if (summary.isTagged) {
        record.TAGGED = TriState::Yes;
        import.ownFields |= AssetField::TAGGED;
    }
    import.keywords = summary.keywords;
    import.categories = summary.categories;
    import.collections = summary.collections;
    record.EXIFDATE = summary.dateTaken;
    record.LoadedFields |= AssetField::EXIFDATE | import.ownFields;
}

} // namespace

PictureImport ImportPicture(const QString& path, orv::Image& image, CMetadataHandler* handler)
{
    PictureImport import;
    CDBAssetRec& record = import.record;
    record.WIDTH = image.GetNativeWidth();
    record.HEIGHT = image.GetNativeHeight();
    if (record.WIDTH > 0 && record.HEIGHT > 0) {
        record.BPP = image.GetBitsPerPixel();
        record.NUM_PAGES = std::max(image.GetPageCount(), 1);
        record.ATTRS = static_cast<int32_t>(image.GetHeaderValue());
        record.LoadedFields
            |= AssetField::WIDTH | AssetField::HEIGHT | AssetField::BPP | AssetField::NUM_PAGES | AssetField::ATTRS;
    }

    // Most formats need no decoder for this.
    std::shared_ptr<const CMetadataList> list;
    if (auto read = ReadFileMetadata(path))
        list = *read;
    else
        list = image.GetMetadataList();
    const PictureMetadata metadata = list->Split();
    FillFromSummary(SummariseMetadata(metadata), import);

    CImporter importer(handler, record);
    importer.Exif(metadata.exif);
    importer.MakerNoteOf(metadata.exif, *list, image.GetFormatID());
    importer.Iptc(metadata.iptc);
    record.HASEXIFSCN = TriState::Yes;
    record.LoadedFields |= AssetField::HASEXIFSCN;
    return import;
}
