// Assignment: gives pictures a category, a keyword, a collection or a rating, or takes it away.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

class IBrowser;

enum class Assignment {
    Give,
    Take,
    Toggle, // takes it away only when all of them have it
};

// Begins when the running event is over, so that a drop may call it. Links stand for what they lead to. It asks what
// folders mean and before it takes something away; long work shows its progress and can be cancelled. The window is
// told when it is done, and people when the catalog refused.
void ChangeAssignment(IBrowser& browser, const CatalogTreeItem& item, const CDirRefTable& entries, Assignment what,
    std::function<void()> whenDone = {}); // not when it was cancelled or failed

// The same for files by their paths, as they are dropped and pasted.
void GiveToFiles(IBrowser& browser, const CatalogTreeItem& item, const QStringList& paths);

// After these have got categories, keywords or collections in another way: windows that list such show them, too. Any
// thread.
void ShowWhereListed(const CDirRefTable& entries);

// Before something is taken from pictures, unless people don't want to be asked.
[[nodiscard]] bool ConfirmRemoval(IBrowser& browser, CatalogKind kind);

// Takes all categories, or all collections, from the files among them, after a question. The entries are a copy:
// the selection may become another one while it is open.
void RemoveAllAssignments(IBrowser& browser, CatalogKind kind, CDirRefTable entries);
