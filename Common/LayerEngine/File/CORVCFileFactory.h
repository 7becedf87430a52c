// CORVCFileFactory: a document as the pages of a layered file, and back. RImage/LayeredFile.h takes them to the disk.
//
// Page 0 is the flattened picture; its description holds a copy of all the others. Any thread may call these.
#pragma once

#include "Common/LayerEngine/File/CORVCFilePage.h"

#include <tl/expected.hpp>

namespace orv {

struct PageAndImage {
    CDIBPtr image;
    QString description;
};

// A page on its way out. Its pixels are fetched when they are written, so that only one page at a time is restored
// from an archive or converted; empty without memory.
struct PageToWrite {
    std::function<CDIBPtr()> image;
    QString description;
};

class CORVCFileFactory {
public:
    // Without `keepsDepth`, all gets 8 bits a channel. None without memory.
    [[nodiscard]] static std::vector<PageToWrite> CreatePages(
        const DocumentState& document, const CDIBPtr& flattened, bool keepsDepth);

    // The top layer is selected. What was moved or cut is as it was saved, and gets an archive in that folder.
    [[nodiscard]] static tl::expected<DocumentState, ORVCResult> LoadDocument(
        std::span<const PageAndImage> pages, const QString& archiveFolder = {});

    // The name of the first layer whose settings can't be read; empty if the fault lies elsewhere. Needs no pixels.
    [[nodiscard]] static QString FindDamagedLayer(std::span<const PageAndImage> pages);

    // These two only need the description of page 0.
    [[nodiscard]] static ORVCResult QuickVersionCheck(const QString& description);
    [[nodiscard]] static tl::expected<std::vector<int>, ORVCResult> GetPageLayerTypes(const QString& description);
};

} // namespace orv
