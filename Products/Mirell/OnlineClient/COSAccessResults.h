// COSAccessResults: what became of one request to the online storage. The callback gets it on a worker.
#pragma once

#include "Products/Mirell/OnlineClient/OnlineProblem.h"

#include <QString>

#include <cstdint>
#include <memory>
#include <vector>

namespace orv {
class Image;
}

// Times are texts of fourteen digits, in UTC: ParseOnlineTimeToFileTime.
struct COnlineAssetRec {
    QString path; // of the program, see OnlineText.h
    uint64_t size = 0;
    QString created, modified;
    int32_t width = 0, height = 0;
    bool isDeveloped = false, isEdited = false;
};

struct COnlineFolderRec {
    QString path;
    QString created, modified;
    int32_t folderId = 0;
    int32_t access = 0; // 1 = public
};

enum class OnlineStatus : int {
    Cancelled = -1,
    Failed = 0,    // no usable answer: nobody knows what the service did
    Succeeded = 1, // all that was asked
    Refused = 2,   // it answered, and said no: to all, or to some of several items
};

struct COSAccessResults {
    uint32_t requestId = 0; // what the request's call answered
    OnlineStatus status = OnlineStatus::Failed;
    OnlineProblem problem = OnlineProblem::None; // when it didn't succeed

    uint32_t actionResult = 0; // the service's own word for a single item: 1 = done
    int32_t folderId = 0;      // of a folder that was created
    QString metadata;          // of the asset whose large preview was asked for

    // Listings: all or nothing. Names are checked: each is one level below the folder that was asked for.
    std::vector<COnlineAssetRec> assets;
    std::vector<COnlineFolderRec> folders;

    // One for each item of the request, in its order. A picture may be missing.
    std::vector<bool> isItemDone;
    std::vector<QByteArray> miniOriginals; // pictures of at most 240 × 240, as files
    std::shared_ptr<orv::Image> preview;   // at most 1024 × 1024
};
