#include "Products/Mirell/Devices/Cameras/CWPDStorageFolder.h"

#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Devices/Cameras/CWPDDeviceManager.h"

#include <cerrno>

using orv::Str;

void CWPDStorageFolder::Join()
{
    AddFolderMaker([](const IDirEntry& entry) {
        return CWPDDeviceManager::Get().Has(entry.GetPath())
            ? std::make_shared<CWPDStorageFolder>(entry.GetDataManager())
            : nullptr;
    });
}

bool CWPDStorageFolder::CanCreateFiles(const IDirEntry&, QString* error)
{
    if (error)
        *error = Str(265010, "Nothing can be put onto a camera or phone from here.");
    return false;
}

DirEntryRefCountPtr CWPDStorageFolder::CreateFolder(const DirEntryRefCountPtr& folder, const QString&, QString* error)
{
    static_cast<void>(CanCreateFiles(*folder, error));
    return {};
}

// One file after the other: what is gone by the second attempt was deleted by the first.
orv::Result<> CWPDStorageFolder::ChangeChildren(
    const IDirEntry& folder, std::span<const orv::ContainedChange> changes, const ChangeProgress& progress)
{
    const auto device = CWPDDeviceManager::Get().FindDevice(folder.GetPath());
    if (!device) {
        const QString name = CWPDDeviceManager::GetNameOfDevice(folder.GetPath());
        return orv::Failure(ExplainDeviceError({"it was unplugged", ENODEV}, name).toStdString(), 0);
    }
    const QString above = CWPDDeviceManager::GetPathOnDevice(folder.GetPath());
    uint64_t done = 0;
    for (const orv::ContainedChange& change : changes) {
        if (change.kind != orv::ContainedChange::Kind::Remove)
            return CVirtualFolder::ChangeChildren(folder, changes, progress);
        if (progress && !progress(done++, changes.size()))
            return orv::Failure("cancelled", ECANCELED);
        const auto deleted = device->DeleteObject(orv::PathCombine(above, change.name));
        if (deleted || deleted.error().code == ENOENT)
            continue;
        const QString name = orv::GetFileNamePart(change.name);
        return orv::Failure(
            (deleted.error().code == EPERM
                    ? Str(265011, "“%1” is protected. Take the protection off on the device first.").arg(name)
                    : Str(265012, "“%1” wasn't deleted. %2")
                          .arg(name, ExplainDeviceError(deleted.error(), device->GetName())))
                .toStdString(),
            0);
    }
    return {};
}
