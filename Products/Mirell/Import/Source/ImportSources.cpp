#include "Products/Mirell/Import/Source/ImportSources.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/MountCards.h"
#include "Common/Platform/SilentDisks.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Import/Source/CFolderImportController.h"
#include "Products/Mirell/Import/Source/CWPDController.h"

#include <algorithm>

using namespace Qt::StringLiterals;
using Kind = ImportSource::Kind;

namespace {

QString GetName(const QString& folder, const std::optional<orv::Volume>& volume)
{
    if (volume && volume->mountPoint == folder && !volume->label.isEmpty())
        return volume->label;
    const QString name = orv::ToDisplayName(orv::GetFileNamePart(folder));
    return name.isEmpty() ? folder : name;
}

Kind GetKind(const QString& folder, const std::optional<orv::Volume>& volume)
{
    const bool isWhole = volume && volume->mountPoint == folder;
    if (isWhole && volume->type == orv::VolumeType::Optical)
        return Kind::Disc;
    if (IsCameraCard(folder) || (isWhole && volume->type == orv::VolumeType::Removable))
        return Kind::Card;
    return Kind::Folder;
}

} // namespace

bool IsCameraCard(const QString& folder)
{
    return orv::IsFolder(orv::PathCombine(folder, u"DCIM"_s));
}

ImportSource DescribeImportSource(const QString& folder)
{
    for (const ImportSource& camera : FindCameras())
        if (folder == camera.folder || folder == camera.name || folder == camera.path)
            return camera;
    const QString path = orv::SetTrailingSlash(folder, orv::Slash::Remove);
    const auto volume = orv::FindVolume(path);
    return {GetKind(path, volume), path.isEmpty() ? u"/"_s : path, GetName(path, volume)};
}

std::vector<ImportSource> FindImportSources(Kind kind)
{
    orv::MountCards();
    std::vector<ImportSource> sources;
    for (const orv::Volume& volume : orv::GetAnsweringVolumes())
        if (volume.mountPoint != u"/" && GetKind(volume.mountPoint, volume) == kind && HoldsPictures(volume.mountPoint))
            sources.push_back({kind, volume.mountPoint, GetName(volume.mountPoint, volume)});
    if (kind == Kind::Card)
        for (const ImportDevices& devices : GetImportDevices())
            std::ranges::move(devices.find(), std::back_inserter(sources));
    return sources;
}
