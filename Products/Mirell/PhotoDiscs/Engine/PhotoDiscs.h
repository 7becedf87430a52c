// Photo discs: a disc is added to the catalog whole, by a scan of its files or with the catalog that lies on it.
//
// All of this reads discs and belongs on a worker.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"
#include "Common/Platform/Volumes.h"

#include <functional>
#include <stop_token>
#include <vector>

class CDataManager;

struct FoundDisc {
    orv::Volume volume;
    QString label;
    QString knownAs{};      // its name in the catalog; empty: it is new
    QStringList catalogs{}; // folders of those that lie on it, the latest first: each session may bring one
};
// What can lie on a shelf: discs, cards and drives on a cable. Discs come first.
[[nodiscard]] std::vector<FoundDisc> FindDiscsInDrives();
// Its name, or with a number when another disc has that. Never empty.
[[nodiscard]] QString MakeDiscName(const QString& label);

struct DiscReport {
    int files = 0;
    QString failure{}; // for the person; some of the files may be there all the same
    bool wasCancelled = false;
};
using DiscProgress = std::function<void(int done, int total)>;

// Adds the disc, or gives the one of this name another identity: a new session has changed its number.
[[nodiscard]] bool StorePhotoDisc(CDataManager& data, const QString& name, const orv::Volume& volume);
// Reads what is new or different on it. What has gone is marked as missing, and keeps what was said about it.
DiscReport ScanPhotoDisc(
    CDataManager& data, const QString& name, const DiscProgress& progress, const std::stop_token& quit);
// Takes over what the catalogs on the disc know of its pictures: ratings, keywords, categories, thumbnails.
DiscReport ImportPhotoDisc(CDataManager& data, const QString& name, const QStringList& catalogs,
    const DiscProgress& progress, const std::stop_token& quit);
// A program that was killed meanwhile leaves a second disc beside the one that it was taking over. At the start.
void RemoveInterruptedImports(CDataManager& data);
