#include "Common/Catalog/Model/AssetFields.h"

void CopyAssetFields(const CDBAssetRec& from, CDBAssetRec& to, AssetField::Mask fields)
{
#define COPY(name)                                                                                                     \
    if (fields & AssetField::name)                                                                                     \
        to.name = from.name;
    COPY(FILE_TP_ID)
    COPY(FOLDER_ID) COPY(NAME) COPY(CRC) COPY(SORT_ORDER) COPY(ISREADONLY) COPY(ISHIDDEN) COPY(HASASAUDIO)
        COPY(HASEMCPROF) COPY(ATTRS) COPY(FTMODIFIED) COPY(FTCREATED) COPY(FTACCESSED) COPY(ORVDATE) COPY(EXIFDATE)
            COPY(LMTSCNCMPL) COPY(SIZE) COPY(WIDTH) COPY(HEIGHT) COPY(BPP) COPY(NUM_PAGES) COPY(IMAGE_TYPE)
                COPY(CAPTION) COPY(AUTHOR) COPY(NOTES) COPY(RATING) COPY(HASEXIFSCN) COPY(HasText) COPY(FolderPath)
                    COPY(RECCREDATE) COPY(TAGGED) COPY(RAWDATE) COPY(RPP) COPY(RPPUSED) COPY(ISTHMBROT) COPY(ORVDBUPOFF)
                        COPY(HASORVDBSC) COPY(IMGEDITED) COPY(DEVELOPED) COPY(ORVONLINE) COPY(ORVDBLMT) COPY(MDDIRTY)
                            COPY(LABEL) COPY(HasKeywords) COPY(InCollection) COPY(GEOLUNDONE) COPY(SNAPSHOTS)
                                COPY(ISORPHAN) COPY(ISREMOTE) COPY(LMTFACESCN) COPY(FACEEBDPD) COPY(RSVDBOOL1)
                                    COPY(RSVDBOOL2) COPY(RSVDBOOL3) COPY(RSVDMEMO1) COPY(RSVDINT1) COPY(RSVDINT2)
                                        COPY(RSVDINT3)
#undef COPY
                                            if (fields & AssetField::Memberships)
    {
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
