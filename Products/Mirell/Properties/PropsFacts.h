// What the file system and the pictures themselves tell about the selected entries, in words.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <functional>
#include <stop_token>
#include <vector>

struct PropsFact {
    QString name, text;
    bool isFolder = false; // that can be gone to
};
using PropsFacts = std::vector<PropsFact>; // those that nobody knows are left out

// These may wait for the disk.
[[nodiscard]] PropsFacts DescribeFiles(const CDirRefTable& entries);
[[nodiscard]] PropsFacts DescribePicture(const IDirEntry& picture);
[[nodiscard]] PropsFacts DescribeShot(const IDirEntry& picture); // camera, exposure, lens

// What the camera tells in its maker's own words; without facts when it tells nothing that we know.
struct MakerNoteFacts {
    QString maker;
    PropsFacts facts;
};
[[nodiscard]] MakerNoteFacts DescribeMakerNote(const IDirEntry& picture);

// Everything in the folders counts. `tell` hears the growing sum a few times a second, and at the end the whole.
void SumFileSizes(
    const CDirRefTable& entries, const std::function<void(const QString& size)>& tell, const std::stop_token& quit);

[[nodiscard]] QString GetSizeName(); // of the fact that SumFileSizes corrects
[[nodiscard]] QString DescribeCounts(int entries, int foldersAmongThem);
