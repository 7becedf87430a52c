// COnlineItemCommands: what can be done with a folder of the online storage, wherever it is selected, and with one of
// this computer that is kept the same there. Nobody sees these commands before somebody has signed in.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/Chrome/CommandTarget.h"

class IManageHost;

class COnlineItemCommands final : public CommandTarget {
public:
    explicit COnlineItemCommands(IManageHost& host);

private:
    [[nodiscard]] DirEntryRefCountPtr GetFolder() const; // the only thing that is selected, if it is a folder
    [[nodiscard]] DirEntryRefCountPtr GetOnlineFolder() const;
    [[nodiscard]] CDirRefTable GetUploads() const; // what is selected, if it is on this computer
    void TakeUpload();
    void TakeSyncCommands();
    void CopyLink();
    void Share();

    IManageHost& m_host;
};
