#include "Common/Catalog/Model/AssetFields.h"

#include "Common/Catalog/Folders/CDirEntry.h"

void CopyAssetFields(const CDBAssetRec& from, CDBAssetRec& to, AssetField::Mask fields)
{
    // clang-format off
#define COPY(name) if (fields & AssetField::name) to.name = from.name;
    COPY(FILE_TP_ID) COPY(FOLDER_ID) COPY(NAME) COPY(CRC) COPY(SORT_ORDER) COPY(ISREADONLY) COPY(ISHIDDEN)
    COPY(HASASAUDIO) COPY(HASEMCPROF) COPY(ATTRS) COPY(FTMODIFIED) COPY(FTCREATED) COPY(FTACCESSED) COPY(ORVDATE)
    COPY(EXIFDATE) COPY(LMTSCNCMPL) COPY(SIZE) COPY(WIDTH) COPY(HEIGHT) COPY(BPP) COPY(NUM_PAGES) COPY(IMAGE_TYPE)
    COPY(CAPTION) COPY(AUTHOR) COPY(NOTES) COPY(RATING) COPY(HASEXIFSCN) COPY(HasText) COPY(FolderPath)
    COPY(RECCREDATE) COPY(TAGGED) COPY(RAWDATE) COPY(RPP) COPY(RPPUSED) COPY(ISTHMBROT) COPY(ORVDBUPOFF)
    COPY(HASORVDBSC) COPY(IMGEDITED) COPY(DEVELOPED) COPY(ORVONLINE) COPY(ORVDBLMT) COPY(MDDIRTY) COPY(LABEL)
    COPY(HasKeywords) COPY(InCollection) COPY(GEOLUNDONE) COPY(SNAPSHOTS) COPY(ISORPHAN) COPY(ISREMOTE)
    COPY(LMTFACESCN) COPY(FACEEBDPD) COPY(RSVDBOOL1) COPY(RSVDBOOL2) COPY(RSVDBOOL3) COPY(RSVDMEMO1)
    COPY(RSVDINT1) COPY(RSVDINT2) COPY(RSVDINT3)
#undef COPY
    if (fields & AssetField::Memberships) {
        // clang-format on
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
    if (!static_cast<const CDirEntry&>(entry).HasFileInfo())
        return;
    record.SIZE = entry.GetFileSize(LoadMode::Loaded).value_or(0);
    record.FTMODIFIED = entry.GetModifiedTime(LoadMode::Loaded);
    record.FTCREATED = entry.GetCreatedTime(LoadMode::Loaded);
    record.FTACCESSED = entry.GetAccessedTime(LoadMode::Loaded);
    record.ISREADONLY = ToTriState(entry.IsReadOnly());
    record.ISHIDDEN = ToTriState(entry.IsHidden());
    using namespace AssetField;
    record.ChangedFields |= SIZE | FTMODIFIED | FTCREATED | FTACCESSED | ISREADONLY | ISHIDDEN;
}
