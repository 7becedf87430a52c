#include "Products/Mirell/Import/Source/CWPDController.h"

#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"

#include <cerrno>

namespace {

orv::Error Explain(orv::Error error, const CWPDDevice& device)
{
    if (!CWPDDeviceManager::Get().IsPluggedIn(device.GetIdentity()))
        error.code = ENODEV; // drivers say all kinds of things when a cable was pulled
    return error.code == ENODEV || error.code == EIO || error.code >= orv::DeviceIsTaken
        ? orv::Error{ExplainDeviceError(error, device.GetName()).toStdString(), 0}
        : error;
}

} // namespace

orv::Result<ImportListing> CWPDController::CollectItems(const std::function<bool(int)>& goOn)
{
    m_device->ForgetListings();
    auto listing = CFolderImportController::CollectItems(goOn);
    if (!listing)
        return listing;
    const auto look = [this](ImportFile& file) { // nobody can write there, which says nothing about deleting
        const auto item = m_device->GetObject(CWPDDeviceManager::GetPathOnDevice(file.path));
        file.isReadOnly = item && item->isProtected;
    };
    for (ImportItem& item : listing->items) {
        look(item);
        for (ImportCompanion& companion : item.companions)
            look(companion);
    }
    return listing;
}

orv::Result<> CWPDController::ReadFile(const ImportFile& file, const Take& take)
{
    uint64_t done = 0;
    bool isTaken = true; // else it's no fault of the device
    const auto read = m_device->ReadWholeResource(
        CWPDDeviceManager::GetPathOnDevice(file.path), [&](QByteArrayView block) -> orv::Result<> {
            done += uint64_t(block.size());
            auto taken = take(block);
            isTaken = bool(taken);
            return taken;
        });
    if (!read)
        return tl::unexpected(isTaken ? Explain(read.error(), *m_device) : read.error());
    const bool isWhole = done == file.size || !CWPDDevice::IsSizeKnown(file.size);
    return isWhole ? read : orv::Failure("its size has changed", ESTALE);
}

// A phone goes on filming and editing while it is read. It may need seconds to list a folder: a tenth of the time is
// enough for that.
void CWPDController::LookAgain(const QString& folder)
{
    const auto begun = std::chrono::steady_clock::now();
    if (const auto known = m_nextLooks.constFind(folder); known != m_nextLooks.constEnd() && begun < *known)
        return;
    static_cast<void>(m_device->EnumerateChildren(folder, CWPDDevice::Listing::IsNew)); // deleting tells what is wrong
    const auto ended = std::chrono::steady_clock::now();
    m_nextLooks[folder] = ended + 10 * (ended - begun);
}

orv::Result<> CWPDController::DeleteFile(const ImportFile& file)
{
    const QString path = CWPDDeviceManager::GetPathOnDevice(file.path);
    LookAgain(orv::GetParentPath(path));
    const auto item = m_device->GetObject(path);
    if (!item)
        return tl::unexpected(Explain(item.error(), *m_device));
    if (item->info.size != file.size || item->info.modified != file.modified)
        return orv::Failure("it was changed meanwhile", ESTALE);
    auto deleted = m_device->DeleteObject(path);
    if (deleted && !IsThere(file)) // drivers find nothing then, as if it had been deleted
        deleted = orv::Failure("it was unplugged", ENODEV);
    return deleted ? deleted : tl::unexpected(Explain(deleted.error(), *m_device));
}

bool CWPDController::IsThere(const ImportFile&) const
{
    return CWPDDeviceManager::Get().IsPluggedIn(m_device->GetIdentity());
}

std::vector<ImportSource> FindCameras()
{
    std::vector<ImportSource> cameras;
    for (const CWPDDeviceManager::Storage& storage : CWPDDeviceManager::Get().GetStorages())
        cameras.push_back({ImportSource::Kind::Device, storage.id, storage.name, storage.path});
    return cameras;
}

std::shared_ptr<IImportController> OpenCamera(CDataManager& dataManager, const ImportSource& source)
{
    auto device = CWPDDeviceManager::Get().FindDevice(source.folder);
    return device ? std::make_shared<CWPDController>(dataManager, source.folder, std::move(device)) : nullptr;
}
