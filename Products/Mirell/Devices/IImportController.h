// IImportController: what is on a card, in a folder or in a camera, for an import. ImportSource.h says how one joins.
//
// An import lists it once, reads each chosen file once, and deletes only what it has read back from its new place.
// Everything here waits for a disk or a cable: on workers. One may read while another deletes, so a device that can do
// only one thing at a time needs a lock of its own.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Metadata/RelatedPaths.h"

#include <QByteArrayView>

#include <functional>
#include <vector>

struct ImportFile {
    QString path; // there, and no other has it
    uint64_t size = 0;
    orv::FileTime modified{};
    bool isReadOnly = false; // the person protected it
};

// Comes along with its picture: a sidecar, a camera's thumbnail of a film, a kept original.
struct ImportCompanion : ImportFile {
    RelatedPath relation;
};

struct ImportItem : ImportFile {
    enum class Kind { Picture, Video, Sound } kind = Kind::Picture;
    DirEntryRefCountPtr entry; // has its thumbnail, and the metadata that names are made of
    std::vector<ImportCompanion> companions;
    bool isRaw = false;
    bool wasImported = false; // and hasn't changed since
};

struct ImportListing {
    std::vector<ImportItem> items; // in the order of their paths
    QStringList unreadable;        // folders and files that are missing here: people must know before they wipe a card
};

class IImportController {
public:
    virtual ~IImportController() = default;

    // `goOn` hears how many there are, and ends it with ECANCELED.
    [[nodiscard]] virtual orv::Result<ImportListing> CollectItems(const std::function<bool(int)>& goOn) = 0;

    // From its first byte to its last. What `take` fails with ends it.
    using Take = std::function<orv::Result<>(QByteArrayView)>;
    virtual orv::Result<> ReadFile(const ImportFile& file, const Take& take) = 0;

    // For good. ESTALE when it isn't the file any more that was listed, EPERM when the person protected it.
    virtual orv::Result<> DeleteFile(const ImportFile& file) = 0;

    // False: it went with its card or camera.
    [[nodiscard]] virtual bool IsThere(const ImportFile& file) const = 0;

    [[nodiscard]] virtual QString GetFolderOf(const ImportFile& file) const = 0; // in it: "DCIM/100CANON"
};
