// Assignment: gives pictures a category, a keyword, a rating, or takes it away, while the window goes on.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Trees/CatalogTreeItem.h"

class IBrowser;

enum class Assignment {
    Give,
    Take,
    Toggle, // takes it away only when all of them have it
};

// The window is told when it is done, and people when the catalog refused. `port` belongs to the owner of `threads`.
void ChangeAssignment(IBrowser& browser, orv::CThreadStore& threads, const orv::UiPort& port,
    const CatalogTreeItem& item, const CDirRefTable& entries, Assignment what);
