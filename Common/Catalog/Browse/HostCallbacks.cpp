#include "Common/Catalog/Browse/HostCallbacks.h"

static BrowseHostCallbacks s_host; // written once, before any thread reads it

void InstallBrowseHostCallbacks(BrowseHostCallbacks callbacks)
{
    s_host = std::move(callbacks);
}

const BrowseHostCallbacks& BrowseHost()
{
    return s_host;
}
