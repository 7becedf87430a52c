// CPrivateFolderDoor: asks for the password of the private folder, and moves files into it, from any window.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>

class CPrivateFolderRoot;
class IBrowser;

class CPrivateFolderDoor {
public:
    CPrivateFolderDoor(IBrowser& browser, std::function<void()> whenOpened);

    [[nodiscard]] CPrivateFolderRoot& Root() const;
    [[nodiscard]] DirEntryRefCountPtr RootEntry() const;

    bool Open(); // false: the person has no password, or doesn't want to
    bool Create();
    void MoveIn(const CDirRefTable& entries);

    bool AwaitOperations() const;            // with things in it; false: the person won't wait
    [[nodiscard]] bool LeavesTraces() const; // the catalog knows of something private, or is about to
    void WipeTraces() const;                 // when the last window closes

private:
    void RunWaiting(const std::function<void()>& work) const;

    IBrowser& m_browser;
    const std::function<void()> m_whenOpened;
};
