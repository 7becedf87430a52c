// What the indexer does with the catalog. All of it takes its time, and stops within moments when the token asks.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"

#include <stop_token>

class CDataManager;

// A catalog that is missing, damaged, of another version or somebody else's is the main program's affair: it asks and
// tells people.
[[nodiscard]] bool IsCatalogReady(const QString& catalogPath);

struct FolderScan {
    bool isComplete = false; // the catalog has all its files as they are
    int filesDone = 0;
    int filesFailed = 0; // those that can't be read, and pictures that can't be decoded
};

// As browsing it would, thumbnails included; not what lies below it.
enum class Wanted { AllFiles, Pictures };
[[nodiscard]] FolderScan CatalogFolder(
    CDataManager& data, const QString& folder, const CScanParam& how, Wanted wanted, const std::stop_token& quit);

// True when the catalog has all of them that are still there and may be in it.
[[nodiscard]] bool CatalogFiles(
    CDataManager& data, const QStringList& files, const CScanParam& how, const std::stop_token& quit);

struct OrphanCount {
    int orphans = 0, others = 0;
};
// Changes nothing. Nothing when it was stopped or the catalog can't be read.
[[nodiscard]] std::optional<OrphanCount> CountOrphans(CDataManager& data, const std::stop_token& quit);
