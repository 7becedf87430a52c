// What the Dashboard shows of a catalog, made from what the catalog has counted.
#pragma once

#include "Common/Catalog/Interfaces/CDBQueryInterface.h"
#include "Common/ThemeLib/Charts/CMirellChartCtrl.h"

#include <functional>
#include <map>

struct ImageFormat {
    enum class Kind { Picture, Raw, Video, Other } kind = Kind::Picture; // Other: sounds, documents, archives
    QString name{};
};
// Of the catalog's image types; nothing for one that it doesn't know any more.
using FindImageFormat = std::function<std::optional<ImageFormat>(int64_t imageType)>;

struct CatalogFigures {
    uint32_t files = 0, missingFiles = 0, missingFolders = 0, thumbnails = 0;
    uint32_t localFolders = 0, remoteFolders = 0, removableFolders = 0;
    uint32_t pictures = 0, videos = 0, others = 0;
    orv::FileTime lastBackup{}; // None: there is none

    // Shares of a whole, the largest first; what is too small for a share of its own comes last, as "Other".
    QList<ChartPart> formats, depths, cameras;
    QList<ChartPart> sizes;  // the most frequent ones
    QList<ChartPart> speeds; // the most frequent ones, by speed
    uint32_t cameraCount = 0;
    // The most frequent of each; "None", or "Several" of one count.
    QString commonFormat, commonSize, commonCamera, commonSpeed;
};

[[nodiscard]] CatalogFigures MakeCatalogFigures(
    const CDBBasicFileStatistics& counted, const FindImageFormat& findFormat);

// Pictures and videos by month: year * 12 + month, from 0.
using MonthCounts = std::map<int, uint32_t>;
