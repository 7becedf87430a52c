// A slide-show project: the file with which people go on working on their show. It names the pictures and holds all
// that was chosen for them.
#pragma once

#include "Common/Base/Result.h"
#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoFile.h"
#include "Products/Mirell/CreationWizards/SlideShow/CGaldenoOptions.h"

struct ShowProject {
    CGaldenoOptions options;
    std::vector<CGaldenoFile> slides;
};

[[nodiscard]] orv::Result<> SaveShowProject(const QString& path, const ShowProject& project);

struct LoadedProject {
    ShowProject project;
    int missing = 0; // pictures and sounds that aren't there any more
};
// What the file doesn't say stays as `options` has it. Reads the disk.
[[nodiscard]] orv::Result<LoadedProject> LoadShowProject(
    const QString& path, const CGaldenoOptions& options, CDataManager& data);
