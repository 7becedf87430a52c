// ImageDatabase: the form that catalogs had before they were tables.
//
//     ImageDB.ddf     record files: one record holds the tree of all folders, one for each folder what is in it
//     ExtendedDB/     since the second version: six tables with categories, and the dates of pictures
#pragma once

#include "Common/Catalog/Convert/ConvertCatalog.h"

[[nodiscard]] bool IsImageDatabase(const QString& path);

// A new catalog in `target`, with ids of its own. Removable disks stay out: they had no identity yet.
CatalogResult ConvertImageDatabase(const QString& path, const QString& target,
    const std::function<bool(double part)>& progress, ConversionReport& report);

// The one that lies on a photo disc and tells of it alone: a disk without a number. `label` is the disc's own.
CatalogResult ConvertDiscDatabase(const QString& path, const QString& label, const QString& target,
    const std::function<bool(double part)>& progress, ConversionReport& report);
