// Files of one scene on their way into one picture. All of it waits for disk and processor.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Metadata/CMetadataList.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/Threads/Parallel.h"
#include "Common/Vision/IVision.h"

struct PicturesToMerge {
    std::vector<orv::CDIBPtr> pictures;            // of one size, and in the colours of the first
    std::shared_ptr<const CMetadataList> metadata; // of the first, whose colour profile it has
    uint32_t format = 0;                           // of its file
    int orientation = 1;                           // in EXIF's numbers: some want pictures as they lie in their files
};

struct MergedPicture {
    orv::CDIBPtr picture;
    std::vector<int> doubtful; // those that couldn't be matched to the others
};

// The message of a failure is for people; empty: it was stopped.
[[nodiscard]] orv::Result<PicturesToMerge> LoadPicturesToMerge(
    const CDirRefTable& files, const orv::Progress& progress = {});

// Brings them into register and blends them.
[[nodiscard]] orv::Result<MergedPicture> MergePictures(
    std::vector<orv::CDIBPtr> pictures, orv::BlendMethod method, const orv::Progress& progress = {});
