#include "Common/Catalog/Model/AssetFields.h"

#include "Common/Catalog/Folders/CDirEntry.h"

// clang-format off
#define FOR_EACH_FIELD(DO) \
    DO(FILE_TP_ID) DO(FOLDER_ID) DO(NAME) DO(CRC) DO(SORT_ORDER) DO(ISREADONLY) DO(ISHIDDEN) \
    DO(HASASAUDIO) DO(HASEMCPROF) DO(ATTRS) DO(FTMODIFIED) DO(FTCREATED) DO(FTACCESSED) DO(ORVDATE) \
    DO(EXIFDATE) DO(LMTSCNCMPL) DO(SIZE) DO(WIDTH) DO(HEIGHT) DO(BPP) DO(NUM_PAGES) DO(IMAGE_TYPE) \
    DO(CAPTION) DO(AUTHOR) DO(NOTES) DO(RATING) DO(HASEXIFSCN) DO(HasText) DO(FolderPath) \
    DO(RECCREDATE) DO(TAGGED) DO(RAWDATE) DO(RPP) DO(RPPUSED) DO(ISTHMBROT) DO(ORVDBUPOFF) \
    DO(HASORVDBSC) DO(IMGEDITED) DO(DEVELOPED) DO(ORVONLINE) DO(ORVDBLMT) DO(MDDIRTY) DO(LABEL) \
    DO(HasKeywords) DO(InCollection) DO(GEOLUNDONE) DO(SNAPSHOTS) DO(ISORPHAN) DO(ISREMOTE) \
    DO(LMTFACESCN) DO(FACEEBDPD) DO(RSVDBOOL1) DO(RSVDBOOL2) DO(RSVDBOOL3) DO(RSVDMEMO1) \
    DO(RSVDINT1) DO(RSVDINT2) DO(RSVDINT3)
// clang-format on

AssetField::Mask FindEqualFields(const CDBAssetRec& a, const CDBAssetRec& b, AssetField::Mask fields)
{
#define COMPARE(name) fields &= a.name == b.name ? fields : ~AssetField::name;
    FOR_EACH_FIELD(COMPARE)
#undef COMPARE
    return fields;
}

void CopyAssetFields(const CDBAssetRec& from, CDBAssetRec& to, AssetField::Mask fields)
{
#define COPY(name)                                                                                                     \
    if (fields & AssetField::name)                                                                                     \
        to.name = from.name;
    FOR_EACH_FIELD(COPY)
#undef COPY
    if (fields & AssetField::Memberships) {
        to.InCategory = from.InCategory;
        to.InCollection = from.InCollection;
        to.HasKeywords = from.HasKeywords;
    }
    if (fields & AssetField::Removable)
        to.IsRemovable = from.IsRemovable;
    if (fields & AssetField::FolderPath)
        to.FolderRootID = from.FolderRootID;
    to.LoadedFields |= fields;
}

AssetField::Mask GetEmptyOwnFields(const CDBAssetRec& record)
{
    using namespace AssetField;
    const auto when = [](bool isEmpty, Mask field) { return isEmpty ? field : 0; };
    return record.LoadedFields
        & (when(record.RATING <= 0, RATING) | when(record.LABEL.isEmpty(), LABEL)
            | when(record.CAPTION.isEmpty(), CAPTION) | when(record.AUTHOR.isEmpty(), AUTHOR)
            | when(record.NOTES.isEmpty(), NOTES) | when(IsFileTimeEmpty(record.ORVDATE), ORVDATE)
            | when(record.TAGGED != TriState::Yes, TAGGED));
}

void PutFileFacts(const IDirEntry& entry, CDBAssetRec& record)
{
    const auto info = static_cast<const CDirEntry&>(entry).GetLastFileInfo();
    if (!info)
        return;
    record.SIZE = info->kind == orv::FileKind::Folder ? 0 : static_cast<int64_t>(info->size);
    record.FTMODIFIED = info->modified;
    record.FTCREATED = info->created;
    record.FTACCESSED = info->accessed;
    record.ISREADONLY = ToTriState(info->isReadOnly);
    record.ISHIDDEN = ToTriState(entry.IsHidden());
    using namespace AssetField;
    record.ChangedFields |= SIZE | FTMODIFIED | FTCREATED | FTACCESSED | ISREADONLY | ISHIDDEN;
}
