// News for every window that browses, of whatever group. User-interface thread only.
#pragma once

#include "Common/Utils/Observable.h"

#include <cstdint>

class CDirRefTable;

// The catalog has changed, by whatever window or program.
struct DatabaseAssetUpdatedUT : orv::UpdateType {
    explicit DatabaseAssetUpdatedUT(uint32_t changes)
        : UpdateType(orv::Notification::DatabaseAssetUpdated)
        , changes(changes)
    {
    }

    uint32_t changes; // bits of CatalogChange
};

// These files have other pixels now. A window that shows what the catalog found watches no folder that would tell it.
void BroadcastDirEntriesReplaced(const CDirRefTable& entries);
