// CFolderImportController: a card, a disc or any folder, with all that lies below it.
#pragma once

#include "Products/Mirell/Devices/IImportController.h"

class CDataManager;

class CFolderImportController : public IImportController {
public:
    CFolderImportController(CDataManager& dataManager, const QString& folder);

    orv::Result<ImportListing> CollectItems(const std::function<bool(int)>& goOn) override;
    orv::Result<> ReadFile(const ImportFile& file, const Take& take) override;
    orv::Result<> DeleteFile(const ImportFile& file) override;
    bool IsThere(const ImportFile& file) const override;
    QString GetFolderOf(const ImportFile& file) const override;

private:
    CDataManager& m_dataManager;
    const QString m_root;
};

// Stops at the first thing that could be imported.
[[nodiscard]] bool HoldsPictures(const QString& folder);
