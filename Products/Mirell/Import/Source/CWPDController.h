// CWPDController: a camera or phone as a source of pictures. What it has is listed like a folder.
#pragma once

#include "Products/Mirell/Devices/ImportSource.h"
#include "Products/Mirell/Import/Source/CFolderImportController.h"

#include <QHash>

#include <chrono>

class CWPDDevice;

class CWPDController final : public CFolderImportController {
public:
    CWPDController(CDataManager& dataManager, const QString& folder, std::shared_ptr<CWPDDevice> device)
        : CFolderImportController(dataManager, folder)
        , m_device(std::move(device))
    {
    }

    orv::Result<ImportListing> CollectItems(const std::function<bool(int)>& goOn) override;
    orv::Result<> ReadFile(const ImportFile& file, const Take& take) override;
    orv::Result<> DeleteFile(const ImportFile& file) override;
    bool IsThere(const ImportFile&) const override; // its listings stay in memory: only the device itself tells

private:
    void LookAgain(const QString& folder);

    const std::shared_ptr<CWPDDevice> m_device;
    QHash<QString, std::chrono::steady_clock::time_point> m_nextLooks; // by the folder; of the thread that deletes
};

[[nodiscard]] std::vector<ImportSource> FindCameras(); // those that are connected and known by now
[[nodiscard]] std::shared_ptr<IImportController> OpenCamera(CDataManager& dataManager, const ImportSource& source);
