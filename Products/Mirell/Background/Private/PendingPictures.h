// The file in a catalog's folder that names the pictures that wait to be developed.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QStringList>

struct PendingPicture {
    int64_t assetID = 0; // finds it after others have moved it; 0: the catalog doesn't know it
    QString path;
};

class CPendingPicturesFile {
public:
    explicit CPendingPicturesFile(CDataManager& dataManager)
        : m_dataManager(dataManager)
    {
    }
    [[nodiscard]] std::vector<PendingPicture> Read() const;
    orv::Result<> Write(const std::vector<PendingPicture>& pictures) const; // without any, the file goes
    [[nodiscard]] DirEntryRefCountPtr Find(const PendingPicture& picture) const;

private:
    [[nodiscard]] QString GetPath() const;
    CDataManager& m_dataManager;
};
