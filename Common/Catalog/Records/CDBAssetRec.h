// CDBAssetRec: one cataloged file, or one folder as an item of its parent. Members are named after the columns.
//
// Reads fill what a mask of AssetField bits asks for and note it in LoadedFields. Who changes a member sets its bit in
// ChangedFields; the next write stores those columns and clears the mask.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBFieldValue.h"

#include <QString>

// A flag column: most of them are unset until somebody has looked.
enum class TriState : int8_t { Unset = 0, Yes = 1, No = -1 };

constexpr TriState ToTriState(bool yes)
{
    return yes ? TriState::Yes : TriState::No;
}

namespace AssetField {
using Mask = uint64_t;

enum : Mask {
    FILE_TP_ID = 1ULL << 0,
    FOLDER_ID = 1ULL << 1,
    NAME = 1ULL << 2,
    CRC = 1ULL << 3,
    SORT_ORDER = 1ULL << 4,
    ISREADONLY = 1ULL << 5,
    ISHIDDEN = 1ULL << 6,
    HASASAUDIO = 1ULL << 7,
    HASEMCPROF = 1ULL << 8,
    ATTRS = 1ULL << 9,
    FTMODIFIED = 1ULL << 10,
    FTCREATED = 1ULL << 11,
    FTACCESSED = 1ULL << 12,
    ORVDATE = 1ULL << 13,
    EXIFDATE = 1ULL << 14,
    LMTSCNCMPL = 1ULL << 15,
    SIZE = 1ULL << 16,
    WIDTH = 1ULL << 17,
    HEIGHT = 1ULL << 18,
    BPP = 1ULL << 19,
    NUM_PAGES = 1ULL << 20,
    IMAGE_TYPE = 1ULL << 21,
    CAPTION = 1ULL << 22,
    AUTHOR = 1ULL << 23,
    NOTES = 1ULL << 24,
    RATING = 1ULL << 25,
    HASEXIFSCN = 1ULL << 26,
    Memberships = 1ULL << 27, // InCategory, InCollection and HasKeywords
    HasText = 1ULL << 28,
    Removable = 1ULL << 29,  // IsRemovable
    FolderPath = 1ULL << 30, // FolderPath and FolderRootID
    RECCREDATE = 1ULL << 31,
    TAGGED = 1ULL << 32,
    RAWDATE = 1ULL << 33,
    RPP = 1ULL << 34,
    RPPUSED = 1ULL << 35,
    ISTHMBROT = 1ULL << 36,
    ORVDBUPOFF = 1ULL << 37,
    HASORVDBSC = 1ULL << 38,
    IMGEDITED = 1ULL << 39,
    DEVELOPED = 1ULL << 40,
    ORVONLINE = 1ULL << 41,
    ORVDBLMT = 1ULL << 42,
    MDDIRTY = 1ULL << 43,
    LABEL = 1ULL << 44,
    HasKeywords = 1ULL << 45,
    InCollection = 1ULL << 46,
    GEOLUNDONE = 1ULL << 47,
    SNAPSHOTS = 1ULL << 48,
    ISORPHAN = 1ULL << 49,
    ISREMOTE = 1ULL << 50,
    LMTFACESCN = 1ULL << 51,
    FACEEBDPD = 1ULL << 52,
    RSVDBOOL1 = 1ULL << 57, // waits in the queue of the background engine
    RSVDBOOL2 = 1ULL << 58,
    RSVDBOOL3 = 1ULL << 59,
    RSVDMEMO1 = 1ULL << 60,
    RSVDINT1 = 1ULL << 61,
    RSVDINT2 = 1ULL << 62,
    RSVDINT3 = 1ULL << 63,
};

constexpr Mask ForNewFile = 0x1000000000000007; // what a record has that was made from a file's name
constexpr Mask ForList = 0x1000000000000017;    // what lists show without asking for more
constexpr Mask ForReading = 0x101B1DEF87FFFFFF; // everything that a single record is read with
constexpr Mask ForAdding = 0x101B1DFF87FFFFFF;  // everything that a complete new record stores
} // namespace AssetField

constexpr int64_t FolderItemType = 1; // FILE_TP_ID of an asset that stands for a folder

struct CDBAssetRec {
    int64_t ASSET_ID = 0;
    int64_t FILE_TP_ID = 0;
    int64_t FOLDER_ID = 0;
    int64_t FolderRootID = 0; // filled together with FolderPath
    int64_t IMAGE_TYPE = 0;
    int64_t SIZE = 0;
    int64_t MDDIRTY = 0;

    int32_t CRC = 0;
    int32_t SORT_ORDER = -1;
    int32_t ATTRS = 0;
    int32_t WIDTH = 0;
    int32_t HEIGHT = 0;
    int32_t BPP = 0;
    int32_t NUM_PAGES = 0;
    int32_t RATING = 0;
    int32_t RSVDINT1 = 0;
    int32_t RSVDINT2 = 0;
    int32_t RSVDINT3 = 0;

    TriState ISREADONLY{};
    TriState ISHIDDEN{};
    TriState HASASAUDIO{};
    TriState HASEMCPROF{};
    TriState HASEXIFSCN{};
    TriState TAGGED = TriState::No;
    TriState IMGEDITED{};
    TriState DEVELOPED{};
    TriState RPPUSED{};
    TriState ISTHMBROT = TriState::No;
    TriState GEOLUNDONE{};
    TriState ISORPHAN{};
    TriState RSVDBOOL1{};
    TriState RSVDBOOL2{};
    TriState RSVDBOOL3{};
    TriState ORVDBUPOFF{}; // data of the catalog waits to be written into the file
    TriState HASORVDBSC{};
    TriState ORVONLINE{};
    TriState ISREMOTE{};
    TriState FACEEBDPD{}; // faces wait to be written into the file

    FileTime FTMODIFIED{};
    FileTime FTCREATED{};
    FileTime FTACCESSED{};
    FileTime ORVDATE{};
    FileTime EXIFDATE{};
    FileTime LMTSCNCMPL{}; // the file's FTMODIFIED when it was last scanned
    FileTime RECCREDATE{};
    FileTime RAWDATE{};
    FileTime ORVDBLMT{};
    FileTime LMTFACESCN{};
    FileTime TS{}; // last write of the row; an edit with an older one is refused

    QString NAME{};
    QString CAPTION{};
    QString AUTHOR{};
    QString NOTES{};
    QString RPP{};
    QString SNAPSHOTS{};
    QString LABEL{};
    QString RSVDMEMO1{};

    CDBFieldValueRecMap FieldValues{};

    // Not columns
    QString FolderPath{}; // folders below the root, each followed by a backslash
    FileTime LastWriteTimeUtc{};
    bool InCategory = false;
    bool InCollection = false;
    bool HasKeywords = false;
    bool HasText = false; // caption, author, notes or a keyword
    bool IsRemovable = false;
    AssetField::Mask LoadedFields = 0;
    AssetField::Mask ChangedFields = 0;
    AssetField::Mask OnlyWhenAdded = 0; // of the changed ones: a row that is there keeps its own
    uint16_t LookupStatus = 0;          // AssetLookup and scan bits of the last request
};

// Bits of CDBAssetRec::LookupStatus after UpdateAssets and GetAssetInfo.
namespace AssetLookup {
enum : uint16_t { Missing = 2, CannotBeAdded = 4, Added = 8 };
}

// Bits of CDBAssetRec::LookupStatus after GetScanInfo.
namespace AssetScan {
enum : uint16_t {
    NeedsScan = 0x1,
    NotInCatalog = 0x2,
    NoFolderOrName = 0x4,
    SecondThumbnailUnfit = 0x10,
    FirstThumbnailUnfit = 0x20,
    FirstThumbnailEmbedded = 0x40,
    SecondThumbnailEmbedded = 0x80,
};
}

// What lists of a folder show of an asset: the caller names up to eleven metadata fields by their place.
struct CDBAssetBasicRec : CDBAssetRec {
    int64_t BrowseNumber = 0;
    FileTime BrowseDates[2]{};
    QString BrowseText{};
    int32_t BrowseIntegers[7]{};
    bool HasFieldValues = false;
};

// Asks for the id of a file; it can be added when the catalog doesn't have it.
struct CDBAssetIDRequest {
    int64_t folderID = 0;
    QString name{};
    int64_t fileTypeID = 0;
    QString note{}; // RSVDMEMO1 of the new record

    int64_t assetID = 0; // out; 0 when there is none
    bool added = false;  // out
};
