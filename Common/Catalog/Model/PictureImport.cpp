#include "Common/Catalog/Model/PictureImport.h"

#include "Common/Catalog/Model/CatalogValues.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Model/DevelopState.h"
#include "Common/Catalog/Model/RelatedFiles.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/RImage/Image.h"

using namespace Qt::StringLiterals;

namespace {

// Columns of the record itself are filled from the summary.
bool IsFieldValue(const CMetadataFieldDefn& field, const CMetadataHandler* handler)
{
    return field.GetInfo().assetBit == 0 && (!handler || field.catalogFieldID != 0);
}

// Values of lists that the catalog doesn't have yet are added to it.
void ObtainItems(MetadataValue& value, const CMetadataFieldDefn& field, CMetadataHandler& handler)
{
    MetadataValue::Items items;
    value.GetList(items);
    for (CDBLookupListItemRec& item : items)
        if (item.LLITEM_ID == 0)
            if (auto known = handler.ObtainLookupItem(field.GetTag(), item.VALUE))
                item = std::move(*known);
    value.SetList(&field, items);
}

void FillFieldValues(
    const PictureMetadata& metadata, const CMetadataList& list, CMetadataHandler* handler, CDBFieldValueRecMap& values)
{
    const auto find = [&](METADATA_TAG tag) -> const CMetadataFieldDefn* {
        const CMetadataFieldDefn* const field
            = handler ? &handler->GetFieldDefinition(tag) : CMetadataFieldDefn::FindBuiltIn(tag);
        return field && IsFieldValue(*field, handler) ? field : nullptr;
    };
    for (MetadataValue& value : ReadFieldValues(metadata, list, find)) {
        const CMetadataFieldDefn& field = *find(value.GetTag());
        if (handler && IsMultiValue(field.GetKind()))
            ObtainItems(value, field, *handler);
        StoreFieldValue(field, value, values);
    }
}

void EmptyWhatIsGone(const CDBFieldValueRecMap& known, const CMetadataHandler& handler, CDBFieldValueRecMap& values)
{
    for (const FieldInfo& info : GetMetadataFields()) {
        const CMetadataFieldDefn& field = handler.GetFieldDefinition(info.tag);
        if (IsCatalogField(info.tag) || !CFieldChanges::CanWrite(info.tag) || !IsFieldValue(field, &handler)
            || values.Find(field.catalogFieldID))
            continue;
        MetadataValue old;
        const bool isKnownEmpty = known.Find(field.catalogFieldID) && !ReadFieldValue(field, known, old);
        if (!isKnownEmpty)
            StoreFieldValue(field, {}, values);
    }
}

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
    if (summary.place) {
        record.GEOLUNDONE = TriState::Yes; // nobody has looked up the names of the place
        import.ownFields |= AssetField::GEOLUNDONE;
        record.LoadedFields |= AssetField::GEOLUNDONE;
    }
    import.isUpright = summary.orientation <= 1;
}

} // namespace

PictureImport ImportPictureHeader(orv::Image& image, CMetadataHandler* handler)
{
    PictureImport import;
    CDBAssetRec& record = import.record;
    if (image.GetFormatID() != orv::FormatId("SND")) { // a cover is no measure of a sound
        record.WIDTH = image.GetNativeWidth();
        record.HEIGHT = image.GetNativeHeight();
    }
    if (record.WIDTH > 0 && record.HEIGHT > 0) {
        record.BPP = image.GetBitsPerPixel();
        record.NUM_PAGES = std::max(image.GetPageCount(), 1);
        record.ATTRS = static_cast<int32_t>(image.GetHeaderValue());
        record.LoadedFields
            |= AssetField::WIDTH | AssetField::HEIGHT | AssetField::BPP | AssetField::NUM_PAGES | AssetField::ATTRS;
    }

    if (handler)
        if (const auto type
            = handler->GetFieldDefinition(MDSF_IMAGE_TYPE).FindLookupItemByKey(QString::number(image.GetFormatID()))) {
            record.IMAGE_TYPE = type->LLITEM_ID;
            record.LoadedFields |= AssetField::IMAGE_TYPE;
        }
    return import;
}

PictureImport ImportSidecar(const QString& path)
{
    PictureImport import;
    CMetadataList list;
    AddSidecar(list, path);
    FillFromSummary(SummariseMetadata(list.Split()), import);
    return import;
}

PictureImport ImportPicture(
    const QString& path, orv::Image& image, CMetadataHandler* handler, const CDBFieldValueRecMap* known)
{
    PictureImport import = ImportPictureHeader(image, handler);
    CDBAssetRec& record = import.record;

    // Most formats need no decoder for this; pictures of phones and films do.
    const auto read = ReadFileMetadata(path);
    const auto list = read ? *read : std::make_shared<CMetadataList>();
    if (!list->HasKind(MetadataKind::Exif))
        list->Add(*image.GetMetadataList()); // also its packet, completed by the sidecar
    const PictureMetadata metadata = list->Split();
    FillFromSummary(SummariseMetadata(metadata), import);
    ReadDevelopState(path, metadata.own, record);
    record.HASEMCPROF = ToTriState(list->HasKind(MetadataKind::ColorProfile));
    record.HASASAUDIO = ToTriState(list->HasKind(MetadataKind::Audio) || !FindAudioNoteBeside(path).isEmpty());

    FillFieldValues(metadata, *list, handler, record.FieldValues);
    if (read && handler && known)
        EmptyWhatIsGone(*known, *handler, record.FieldValues);
    record.HASEXIFSCN = TriState::Yes;
    record.LoadedFields |= AssetField::HASEXIFSCN | AssetField::HASEMCPROF | AssetField::HASASAUDIO;
    return import;
}
