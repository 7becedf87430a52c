// Folders of the catalog, with the way to them, as a tree: those with faces, those with pictures.
#pragma once

#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Catalog/Records/CollectionClass.h"

#include <QString>

#include <functional>
#include <thread>
#include <vector>

struct PictureFolder {
    int64_t id = 0;  // 0: a kind of place, or a disk whose top folder is in no list
    int parent = -1; // its place in the list, before this one; -1: at the top
    QString name = {};
    QString icon = {};
    bool isListed = false; // itself; else it only leads to such a folder

    bool operator==(const PictureFolder&) const = default;
};
using PictureFolders = std::vector<PictureFolder>;

// Waits for a busy catalog as long as somebody wants the answer.
template<class Request, class... Arguments>
bool InsistUntil(const std::function<bool()>& cancelled, const CDatabaseAccess& database, const Request& request,
    Arguments&&... arguments)
{
    CatalogResult result = CatalogResult::Cancelled;
    while (!cancelled() && IsBusy(result = database.Ask(request, arguments...)))
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    CCatalogAnswers::Note(result);
    return result == CatalogResult::Done;
}

// On a worker: of what the catalog has answered. False when it was cancelled, or the catalog didn't tell all.
bool MakeFolderTree(CDatabaseAccess& database, const CollectionClass<CDBFolderRec>& listed,
    const std::function<bool()>& cancelled, PictureFolders& folders);
