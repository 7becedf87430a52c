// COnlineUploadPackager: what goes up for a picture: one ZIP file with the picture itself or a JPEG of it, its original
// and sidecar where it was worked on, small pictures for the service's pages, and what the catalog knows. The same
// comes down again.
//
// Several threads may work at once; never the window's. Failures are sentences for people that name the file.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Threads/Parallel.h"
#include "Products/Mirell/Online/Model/IOnlineStorage.h"
#include "Products/Mirell/Online/Packages/COnlineMetadataXml.h"

// Of the picture or its sidecar: camera files themselves never change when people develop them. Online, and when it
// comes down again, the picture has this time.
[[nodiscard]] orv::FileTime GetLastChange(const QString& picture);

struct OnlinePackage {
    QString path;
    QString name;             // of the file online: a converted picture gets ".jpg" behind its own
    QSize size;               // of the picture in it
    int64_t pictureBytes = 0; // of the file in it
    int64_t bytes = 0;        // of the package
};

class COnlineUploadPackager {
public:
    explicit COnlineUploadPackager(COnlineMetadataXml::Ratings ratings)
        : m_metadata(ratings)
    {
    }

    // A new file in the work folder, whole or not at all; of a private picture it is in memory. ECANCELED when
    // `progress` has answered false, EBUSY when the catalog can't be read: it would go without its keywords.
    [[nodiscard]] orv::Result<OnlinePackage> BuildPackage(const DirEntryRefCountPtr& item, UploadType type,
        const QString& workFolder, const orv::Progress& progress = {}) const;

    // The picture gets the path that people were asked about, whatever the package calls it. What lies there goes to
    // the trash, with all that belongs to it, once the new one is safe on the disk.
    [[nodiscard]] orv::Result<DirEntryRefCountPtr> UnpackDownloadedPackage(
        const QString& package, const QString& target, CDataManager& dataManager) const;

private:
    COnlineMetadataXml m_metadata;
};
