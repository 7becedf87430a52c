// Tells the windows what changed in a catalog, at most twice a second for the same kind of change.
#pragma once

#include "Common/Catalog/Records/CatalogChange.h"

class CNotificationHandlers {
public:
    virtual ~CNotificationHandlers() = default;

    // `changes` are bits of CatalogChange. Comes on any thread, which must not wait for a window: post.
    virtual void HandleNotification(const QString& catalogFolder, uint32_t changes) = 0;
};

// Null ends the notifications; what changes meanwhile is told to the next handlers. They must outlive their time.
void SetNotificationHandlers(CNotificationHandlers* handlers);

// Delivers what is due: after every request, and once a second for the last change of all.
void DispatchPendingNotifications();
