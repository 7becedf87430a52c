// The catalog that goes onto a disc with its pictures: what this one knows of them, under their places on the disc.
#pragma once

#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

#include <cstdint>
#include <functional>
#include <vector>

class CDataManager;

struct DiscPlace {
    int64_t assetID = 0;
    QString path; // "Rome/a.jpg"
};

// In `folder`, which is empty. On a worker; `progress` gets percents, and ends it with false (Cancelled).
CatalogResult MakeDiscCatalog(CDataManager& data, const std::vector<DiscPlace>& places, const QString& discName,
    const QString& folder, const std::function<bool(int percent)>& progress);
