// Records that describe the metadata fields of a catalog: fields, their tables, lists of allowed values, file types.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Records/CDBFieldValue.h"
#include "Common/Catalog/Records/CollectionClass.h"

#include <map>

constexpr int64_t FieldInAsset = 0;    // FS_TABL_ID of a column of the asset table
constexpr int64_t FieldNotStored = -1; // FS_TABL_ID of a field that has a name but no column

struct CDBFieldSetFieldRec {
    int64_t FLD_SET_ID = 0;
    int64_t LUL_ID = 0;     // the list of its values; 0 none
    int64_t REL_ID = 0;     // the other field of a pair; 0 none
    int64_t FS_TABL_ID = 0; // the sub-table that holds the column, or one of the constants above
    std::string COL_NAME{};
    QString DISP_NAME{};
    FileTime TS{};
    FieldKind DATA_TYPE = FieldKind::Integer;
    int32_t CLIENT_ID = 0; // the number by which the programs know the field
    int32_t SIZE = 0;
    int32_t DECIMALS = 0;
    int32_t ATTRS = 0;
    TriState IS_INDEXED = TriState::No;
    TriState IS_FULLTXT = TriState::No;
};

// Two fields that belong together, such as a date and its precision.
struct CDBFieldPair {
    CDBFieldSetFieldRec main;
    std::optional<CDBFieldSetFieldRec> related{};
};

struct CDBFieldByClient {
    int64_t fieldID = 0;
    FieldKind kind = FieldKind::Integer;
};
using ClientID2DBFSFMap = std::map<int32_t, CDBFieldByClient>;
using vClientID2LookupListID = std::vector<std::pair<int32_t, int64_t>>;

struct CDBFieldSetTableRec {
    int64_t FS_TABL_ID = 0;
    std::string NAME{};
    FileTime TS{};
};

struct CDBLookupListRec {
    int64_t LUL_ID = 0;
    QString NAME{};
    QString KEY_NAME{};
    QString VALUE_NAME{};
    TriState IS_KEY_HD = TriState::No; // hidden
    TriState IS_KEY_AT = TriState::No; // automatic: an item's key is its id
    FileTime TS{};
};

// One value of a field with several: the asset has this item.
struct CDBLookupValueItemRec {
    int64_t LV_ITEM_ID = 0;
    int64_t FLD_SET_ID = 0;
    int64_t ASSET_ID = 0;
    int64_t LLITEM_ID = 0;
    FileTime TS{};
};

struct CDBFileTypeRec {
    int64_t FILE_TP_ID = 0;
    QString NAME{};
    QString EXT_LIST{}; // separated by commas
    FileTime TS{};
};

struct CDBAssetTypeRec {
    int64_t ASST_TP_ID = 0;
    QString NAME{};
    QString DESCR{};
    FileTime TS{};
};

// What becomes of the assets of some file types when decoders come and go.
struct CDBFileTypeChange {
    int64_t newFileTypeID = 0;
    int64_t imageTypeID = 0;
    bool onlyRead = false; // files without an image type, which can't be read, stay without one
};
using CDBFileTypeChanges = std::map<QString, CDBFileTypeChange>;            // by the files' extension, in capitals
using CDBUpdateFileAndImageTypeRec = std::map<int64_t, CDBFileTypeChanges>; // by old file type
