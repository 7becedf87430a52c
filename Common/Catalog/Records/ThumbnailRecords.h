// Records of pictures that the catalog keeps: thumbnails of assets, faces and persons, and the days of the calendar.
#pragma once

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Records/CDBIDVector.h"
#include "Common/Catalog/Records/CollectionClass.h"

#include <QByteArray>
#include <QString>

// The box and quality of the thumbnails in one thumbnail table.
struct CDBThumbDefnRec {
    int64_t THM_DEF_ID = 0;
    FileTime TS{};
    int32_t WIDTH = 0;
    int32_t HEIGHT = 0;
    int32_t QUALITY = 0;
    int32_t DIB_TYPE = 0;
};

struct CDBThumbnailImage {
    FileTime TS{};
    int32_t WIDTH = 0;
    int32_t HEIGHT = 0;
    int32_t QUALITY = 0;
    int32_t CRC = 0;
    int32_t CLR_TRFM = 0;
    QByteArray THUMBNAIL{}; // encoded
};

struct CDBThumbnailRec : CDBThumbnailImage {
    int64_t THUMB_ID = 0;
    int64_t THM_DEF_ID = 0; // chooses the table
    int64_t ASSET_ID = 0;
    bool IS_EMBED = false; // the picture that the file itself carried
};

struct CDBFaceThumbnailRec : CDBThumbnailImage {
    int64_t THUMB_ID = 0;
    int64_t FACE_ID = 0;
};

struct CDBPersonThumbnailRec : CDBThumbnailImage {
    int64_t THUMB_ID = 0;
    int64_t PERSON_ID = 0;
};

struct CDBThumbnailSize {
    int64_t assetID = 0;
    double bytes = 0; // in all thumbnail tables
};

// What the calendar knows of a day.
struct CDBDateInfoRec {
    int64_t DATEINFOID = 0;
    FileTime DATEINFDTE{}; // midnight
    QString DESC{};
    int64_t ASSET_ID = 0; // its thumbnail shows the day
    FileTime TS{};

    // The thumbnail, when one was asked for and found
    bool hasThumbnail = false;
    int64_t thumbnailAssetID = 0; // 0: of ASSET_ID
    bool fromFirstDefinition = false;
    int32_t width = 0;
    int32_t height = 0;
    QByteArray thumbnail{};
};
using CDBDateInfoRecMapByDate = CollectionClassBase<FileTime, CDBDateInfoRec>;

// Which assets a question about dates concerns.
struct CDBDateFilter {
    int64_t dateFieldID = 0;
    int64_t flagFieldID = 0;    // 0: none; else a yes/no field that leaves out assets
    bool flagValue = false;     // ... which have this value
    CDBIDVector assetTypeIDs{}; // empty: all
};

struct CDBDateInfoOptions {
    bool loadImage = false; // else only which asset has a thumbnail
    bool searchDay = false; // look at the day's other assets when its own has no thumbnail
    CDBDateFilter filter;
};

struct CDBDateCountRec {
    FileTime date{};
    CDBIDVector assetIDs{};
};
using CDBDateCounts = CollectionClassBase<FileTime, CDBDateCountRec>;
enum class DateUnit { Year = 0, Month = 1, Day = 2, Hour = 3 };
