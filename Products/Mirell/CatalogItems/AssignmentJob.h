// AssignmentJob: the work of one assignment, without any window. On a worker.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogBranch.h"

// What a folder among the entries stands for.
enum class FolderChoice {
    Files,      // the files in it
    ItemTree,   // a new item below the given one with its files, and the same for each folder inside it
    ItemForAll, // one new item with the files in it and in the folders inside it
    Skip,
    Item, // one new item with the files in it
};

struct AssignmentJob {
    CatalogTreeItem item;
    CDirRefTable entries = {};
    FolderChoice folders = FolderChoice::Skip;
    bool takes = false;

    // Told how many of the files that are known so far are done. False cancels: what is done stays.
    std::function<bool(int done, int total)> progress = [](int, int) { return true; };
    // Told of each folder whose pictures, or some of them, stay as they were.
    std::function<void(const QString& folder)> cantRead = [](const QString&) {};

    // Links become what they lead to; dead ones are left out. So is what is kept out of the catalog: it's returned.
    CDirRefTable ResolveEntries();
    [[nodiscard]] bool HasFolders() const;

    bool Run(CDataManager& data) const; // false: the catalog refused
};
