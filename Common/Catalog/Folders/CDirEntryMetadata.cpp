// The values of a directory entry by the number of their metadata field.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/DevelopState.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/FileName.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/PathUtils.h"

#include <type_traits>

namespace {

using Read = bool (*)(const CDirEntry&, const CMetadataFieldDefn*, MetadataValue&, LoadMode);

// A value that is there: an empty text or time and an unknown number aren't.
bool Put(MetadataValue& value, const CMetadataFieldDefn* field, const QString& text)
{
    return !text.isEmpty() && value.SetString(field, text);
}
bool Put(MetadataValue& value, const CMetadataFieldDefn* field, orv::FileTime time)
{
    return time != orv::FileTime::None && value.SetFileTime(field, time);
}
bool Put(MetadataValue& value, const CMetadataFieldDefn* field, std::optional<int> number)
{
    return number && value.SetInteger(field, *number);
}
bool Put(MetadataValue& value, const CMetadataFieldDefn* field, std::optional<int64_t> number)
{
    return number && value.SetReal(field, static_cast<double>(*number));
}
bool Put(MetadataValue& value, const CMetadataFieldDefn* field, int number)
{
    return value.SetInteger(field, number);
}
bool Put(MetadataValue& value, const CMetadataFieldDefn* field, bool flag)
{
    return value.SetInteger(field, flag);
}

template<auto Getter>
bool Get(const CDirEntry& entry, const CMetadataFieldDefn* field, MetadataValue& value, LoadMode mode)
{
    if constexpr (std::is_invocable_v<decltype(Getter), const CDirEntry&, LoadMode>)
        return Put(value, field, (entry.*Getter)(mode));
    else
        return Put(value, field, (entry.*Getter)());
}

// What a decoder makes of the name: no catalog and no file is asked.
bool GetImageType(const CDirEntry& entry, const CMetadataFieldDefn* field, MetadataValue& value, LoadMode)
{
    const auto& plugIns = orv::PlugInManager::GetInstance();
    const uint32_t code = plugIns.GetFormatIdForPath(entry.GetName());
    int index = -1;
    const orv::ID_PlugIn* const decoder = plugIns.FindDecoder(code, &index);
    if (!decoder || index < 0)
        return false;
    CDBLookupListItemRec item;
    item.KEY = QString::number(code);
    item.VALUE = decoder->GetFormats()[static_cast<size_t>(index)].name;
    return value.SetList(field, {field->FindLookupItemByKey(item.KEY).value_or(item)});
}

bool GetBaseName(const CDirEntry& entry, const CMetadataFieldDefn* field, MetadataValue& value, LoadMode)
{
    const QString name = entry.GetDisplayName();
    return Put(value, field, entry.IsFolder() ? name : orv::ReplaceFileExtension(name, {}));
}

bool GetLocation(const CDirEntry& entry, const CMetadataFieldDefn* field, MetadataValue& value, LoadMode)
{
    const DirEntryRefCountPtr folder = entry.GetParent();
    return folder && Put(value, field, folder->GetDisplayPath());
}

bool GetSnapshots(const CDirEntry& entry, const CMetadataFieldDefn* field, MetadataValue& value, LoadMode mode)
{
    return Put(value, field, BuildSnapshotsText(entry.GetSnapshots(mode)));
}

bool IsPlaceField(int field)
{
    return field >= MDSF_EXIF_GPSLATITUDEREF && field <= MDSF_EXIF_GPSLONGITUDE;
}

// A sidecar gives up what people put there. It can't take back what a camera file says itself.
bool RemoveFromFileOrSidecar(const QString& path, const CFieldChanges& changes)
{
    const auto removed = WriteFieldChanges(path, changes, IfNoRoom::Fail);
    if (removed || removed.error().code != static_cast<int>(orv::MetaResult::Format))
        return removed.has_value();
    const auto own = ReadFileMetadata(path, 1U << orv::kExif);
    return !(own && SummariseMetadata((*own)->SplitWithoutIptc()).place) && WriteSidecar(path, changes.Get());
}

Read FindReader(int field)
{
    static const std::map<int, Read> readers{
        {MDSF_FILE_NAME, Get<&CDirEntry::GetDisplayName>},
        {MDSF_FILE_BASENAME, GetBaseName},
        {MDSF_FILE_LOCATION, GetLocation},
        {MDSF_FILE_PARENTFOLDER, Get<&CDirEntry::GetLocationText>},
        {MDSF_FILE_TYPE, Get<&CDirEntry::GetTypeName>},
        {MDSF_FILE_SIZE, Get<&CDirEntry::GetFileSize>},
        {MDSF_FILE_SIZETEXT, Get<&CDirEntry::GetFileSizeText>},
        {MDSF_FILE_MODIFIED, Get<&CDirEntry::GetModifiedTime>},
        {MDSF_FILE_CREATED, Get<&CDirEntry::GetCreatedTime>},
        {MDSF_FILE_ACCESSED, Get<&CDirEntry::GetAccessedTime>},
        {MDSF_FILE_READONLY, Get<&CDirEntry::IsReadOnly>},
        {MDSF_FILE_HIDDEN, Get<&CDirEntry::IsHidden>},
        {MDSF_FILE_HASAUDIO, Get<&CDirEntry::HasAudio>},
        {MDSF_FILE_HASCOLORPROFILE, Get<&CDirEntry::HasEmbeddedColorProfile>},
        {MDSF_IMAGE_WIDTH, Get<&CDirEntry::GetWidth>},
        {MDSF_IMAGE_HEIGHT, Get<&CDirEntry::GetHeight>},
        {MDSF_IMAGE_BPP, Get<&CDirEntry::GetBitDepth>},
        {MDSF_IMAGE_NUM_PAGES, Get<&CDirEntry::GetPageCount>},
        {MDSF_IMAGE_TYPE, GetImageType},
        {MDSF_IMAGE_UNCOMPRESSED_SIZE, Get<&CDirEntry::GetUncompressedSizeText>},
        {MDSF_IMAGE_PROPERTIES, Get<&CDirEntry::GetImageInfoText>},
        {MDSF_IMAGE_ORIENTATION, Get<&CDirEntry::GetOrientationText>},
        {MDSF_IMAGE_DIMENSIONS, Get<&CDirEntry::GetPixelSizeText>},
        {MDSF_EXIF_DATETIMEORIGINAL, Get<&CDirEntry::GetExifDate>},
        {MDSF_DB_DATE, Get<&CDirEntry::GetCatalogDate>},
        {MDSF_DB_CAPTION, Get<&CDirEntry::GetCaption>},
        {MDSF_DB_NOTES, Get<&CDirEntry::GetNotes>},
        {MDSF_DB_AUTHOR, Get<&CDirEntry::GetAuthor>},
        {MDSF_DB_RATING, Get<&CDirEntry::GetRating>},
        {MDSF_DB_LABEL, Get<&CDirEntry::GetLabel>},
        {MDSF_DB_ISTAGGED, Get<&CDirEntry::IsTagged>},
        {MDSF_DB_ISEDITED, Get<&CDirEntry::IsImageEdited>},
        {MDSF_DB_ISDEVELOPED, Get<&CDirEntry::IsDeveloped>},
        {MDSF_DB_DEVELOPSETTINGS, Get<&CDirEntry::GetDevelopSettings>},
        {MDSF_DB_DEVELOPSETTINGSUSED, Get<&CDirEntry::IsDevelopSettingsUsed>},
        {MDSF_DB_SNAPSHOTS, GetSnapshots},
        {MDSF_DB_THUMBNAILROTATED, Get<&CDirEntry::IsThumbnailRotated>},
        {MDSF_DB_METADATAPENDING, Get<&CDirEntry::IsMetadataPending>},
    };
    const auto found = readers.find(field);
    return found == readers.end() ? nullptr : found->second;
}

} // namespace

bool CDirEntry::GetMetadata(int field, MetadataValue& value, LoadMode mode) const
{
    if (field < 0 || field >= MetadataTagCount)
        return false;
    const CMetadataFieldDefn& definition = m_pDataManager->GetFieldDefinition(field);
    if (const Read read = FindReader(field))
        return read(*this, &definition, value, mode);

    const auto column = [&]<class Value>(Value CDBAssetRec::*member) {
        return OfRecord<Value>(
            definition.GetInfo().assetBit, mode, [=](const CDBAssetRec& record) { return record.*member; });
    };
    switch (field) {
    case MDSF_DB_DATEADDED:
        return Put(value, &definition, column(&CDBAssetRec::RECCREDATE));
    case MDSF_DB_DATEDEVELOPED:
        return Put(value, &definition, column(&CDBAssetRec::RAWDATE));
    case MDSF_IMAGE_FLAGS:
        return IsImage() && Put(value, &definition, column(&CDBAssetRec::ATTRS));
    case MDSF_DB_FACEDATAPENDING:
        return column(&CDBAssetRec::FACEEBDPD) == TriState::Yes && value.SetFromText(&definition, QString::number(1));
    default:
        break;
    }
    return OfTarget<bool>([&](const CDirEntry& entry) {
        CAsset* const asset = mode == LoadMode::Loaded ? entry.LoadedAsset() : &entry.Asset();
        if (!asset)
            return false;
        if (mode != LoadMode::Loaded)
            (void)m_pDataManager->GetDatabase(); // once it is open, it has numbers of its own for the fields
        const CMetadataFieldDefn& known = m_pDataManager->GetFieldDefinition(field);
        if (field == MDSF_DB_KEYWORDS || field == MDSF_DB_CATEGORIES || field == MDSF_DB_COLLECTIONS)
            return asset->GetAssignments(known, value, mode);
        if (known.GetInfo().source == FieldSource::MakerNote)
            return asset->GetMakerNoteValue(known, value, mode);
        return asset->GetFieldValue(known, value, mode);
    });
}

bool CDirEntry::SetMetadata(int field, const MetadataValue& value, StoreMode mode)
{
    QString text;
    int number = 0;
    orv::FileTime time{};
    value.GetText(text); // an unset value clears the field
    value.GetInteger(number);
    value.GetFileTime(time);
    switch (field) {
    case MDSF_FILE_READONLY:
        return SetReadOnly(number > 0);
    case MDSF_DB_DATE:
        return SetCatalogDate(time, mode);
    case MDSF_DB_CAPTION:
        return SetCaption(text, mode);
    case MDSF_DB_NOTES:
        return SetNotes(text, mode);
    case MDSF_DB_AUTHOR:
        return SetAuthor(text, mode);
    case MDSF_DB_RATING:
        return SetRating(number, mode);
    case MDSF_DB_LABEL:
        return SetLabel(text, mode);
    case MDSF_DB_ISTAGGED:
        return SetTagged(number > 0, mode);
    case MDSF_DB_ISEDITED:
        return SetImageEdited(number > 0);
    case MDSF_DB_DEVELOPSETTINGS:
        return SaveDevelopSettings(text, DevelopedVariant::Stays);
    case MDSF_DB_DEVELOPSETTINGSUSED:
        return SetDevelopSettingsUsed(number > 0);
    case MDSF_DB_SNAPSHOTS:
        return SetSnapshots(SplitSnapshots(text));
    case MDSF_EXIF_DATETIMEORIGINAL:
        return OfTarget<bool>([&](const CDirEntry& entry) {
            CFieldChanges changes;
            if (mode == StoreMode::FileAndCatalog
                && !(changes.Add(value) && WriteFieldChanges(entry.GetPath(), changes)))
                return false;
            return entry.Asset().Set(AssetField::EXIFDATE, mode, [=](CDBAssetRec& record) { record.EXIFDATE = time; })
                || (mode == StoreMode::FileAndCatalog && !entry.IsCatalogable());
        });
    default:
        return field > MDSF_DB_FACEDATAPENDING && field < MetadataTagCount
            && OfTarget<bool>([&](const CDirEntry& entry) {
                   return entry.Asset().SetFieldValue(m_pDataManager->GetFieldDefinition(field), value, mode);
               });
    }
}

bool CDirEntry::WriteMetadataFields(const std::vector<int>& fields)
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        CFieldChanges changes;
        for (const int field : fields) {
            // Snapshots are a list that no value holds, and written when they are set.
            if (field < 0 || field >= MetadataTagCount || field == MDSF_DB_SNAPSHOTS || !CFieldChanges::CanWrite(field))
                continue;
            MetadataValue value;
            if (!entry.GetMetadata(field, value, LoadMode::CatalogOrFile))
                value.SetEmpty(&m_pDataManager->GetFieldDefinition(field));
            if (!changes.Add(value))
                return false;
        }
        if (!changes.IsEmpty() && !WriteFieldChanges(entry.GetPath(), changes))
            return false;
        entry.NoteInRecord(0, [](CDBAssetRec&) {});
        return true;
    });
}

bool CDirEntry::RemoveMetadataFields(const std::vector<int>& fields)
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        std::vector<MetadataValue> values;
        CFieldChanges changes;
        for (const int field : fields)
            if (IsPlaceField(field)) {
                values.emplace_back().SetEmpty(&m_pDataManager->GetFieldDefinition(field));
                changes.Add(values.back());
            }
        FollowOthers(CDirRefTable({entry.Self()})); // once it is written, nothing tells whose record it has
        if (values.empty() || !RemoveFromFileOrSidecar(entry.GetPath(), changes))
            return false;
        for (const MetadataValue& value : values)
            entry.Asset().SetFieldValue(m_pDataManager->GetFieldDefinition(value.GetTag()), value, StoreMode::Record);
        entry.NoteInRecord(AssetField::GEOLUNDONE, [](CDBAssetRec& record) { record.GEOLUNDONE = TriState::No; });
        return true;
    });
}
