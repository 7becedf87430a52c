// IManageHost: the Manage window, as its features and the other windows of its group know it.
#pragma once

#include "Products/Mirell/Shell/IBrowser.h"

class IManageHost : public IBrowser {
public:
    virtual void OpenStartFolder(const DirEntryRefCountPtr& folder) = 0; // without one: what the last run showed
    virtual void BrowseAndSelectEntry(const DirEntryRefCountPtr& entry) = 0;
    // Another window of the group gives its place back, with the picture that it showed last.
    virtual void OnModeActivated(const CModeFrameWnd& from, const DirEntryRefCountPtr& current) = 0;

protected:
    ~IManageHost() = default;
};
