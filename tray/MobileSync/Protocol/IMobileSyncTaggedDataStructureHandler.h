// IMobileSyncTaggedDataStructureHandler: takes one record of a phone's request.
//
// A request is a row of records, each with a tag that chooses its handler. All of this runs on the connection's thread.
#pragma once

#include "tray/MobileSync/Protocol/MobileSyncResponse.h"

#include <memory>
#include <vector>

class IMobileSyncTaggedDataStructureHandler {
public:
    using Earlier = std::vector<std::shared_ptr<IMobileSyncTaggedDataStructureHandler>>;

    virtual ~IMobileSyncTaggedDataStructureHandler() = default;

    // With those of the earlier records of the request. False: this record may not stand here.
    virtual bool Init(const Earlier& /*earlier*/) { return true; }

    // Either the whole payload at once, or each piece as it comes, never kept.
    [[nodiscard]] virtual bool WantsStreamedData() const { return false; }
    virtual SyncCode ParseRecord(const QByteArray& /*payload*/, bool /*endsBody*/, Reply&)
    {
        return SyncCode::BadRequest;
    }
    virtual SyncCode ParseChunk(QByteArrayView /*piece*/, bool /*isLast*/, Reply&) { return SyncCode::BadRequest; }

    // Nothing behind the record counts any more.
    [[nodiscard]] virtual bool EndsRequest() const { return true; }

    virtual Reply GetShutdownResponse() { return {}; } // the receiver stops in the middle of the record
};
