#include "Common/Catalog/Model/RelatedFiles.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/SpecialFolders.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Catalog/Model/CDevelopOutputController.h"
#include "Common/Catalog/Model/COriginalsController.h"

using namespace Qt::StringLiterals;

namespace {

bool HasCameraThumbnail(const QString& path)
{
    const QString extension = orv::GetExtension(path).toLower();
    return extension == u"crw" || extension == u"avi" || extension == u"mov" || extension == u"mp4";
}

// Cameras write their extensions in capitals, programs in small letters.
QString FindEitherCase(const QString& path)
{
    if (orv::FileExists(path))
        return path;
    const QString capitals = orv::ReplaceFileExtension(path, orv::GetExtension(path).toUpper());
    return orv::FileExists(capitals) ? capitals : QString();
}

} // namespace

std::vector<RelatedFile> FindRelatedFiles(const IDirEntry& entry)
{
    std::vector<RelatedFile> found;
    if (entry.IsFolder() || entry.IsLink() || entry.IsXmpFile())
        return found;
    const auto add = [&](const QString& path, Relation relation) {
        if (const QString there = FindEitherCase(path); !there.isEmpty())
            found.push_back({entry.GetDataManager()->GetEntryForPath(there), relation});
    };

    const QString path = entry.GetPath();
    if (HasCameraThumbnail(path))
        add(orv::ReplaceFileExtension(path, u"thm"_s), Relation::Beside);
    add(SidecarPathFor(path), Relation::Beside);
    if (entry.IsRaw()) // as some other programs name it
        add(path + u".xmp"_s, Relation::Beside);

    const QString original = COriginalsController::GetOriginalPath(path);
    add(original, Relation::Original);
    add(original + u".xmp"_s, Relation::Original);
    add(CDevelopOutputController::GetDevelopedPathForPath(path), Relation::Developed);
    return found;
}

QString GetRelatedNewName(const RelatedFile& related, const IDirEntry& picture, const QString& newName)
{
    const QString extension = orv::GetExtension(related.entry->GetName());
    const bool isSidecar = related.entry->IsXmpFile();
    switch (related.relation) {
    case Relation::Original:
        return isSidecar ? newName + u'.' + extension : newName;
    case Relation::Developed:
        return newName + u'.' + extension;
    case Relation::Beside:
        break;
    }
    const bool hasTwoExtensions = GetFormatFlags(orv::ReplaceFileExtension(related.entry->GetName(), {})) != 0;
    if (isSidecar && (hasTwoExtensions || !picture.IsRaw()))
        return newName + u'.' + extension;
    const bool sameFormat
        = orv::GetExtension(newName).compare(orv::GetExtension(picture.GetName()), Qt::CaseInsensitive) == 0;
    return isSidecar || sameFormat ? orv::ReplaceFileExtension(newName, extension) : QString();
}

CDirRefTable PutPicturesFirst(const CDirRefTable& entries)
{
    CDirRefTable::Entries ordered(entries.begin(), entries.end());
    std::ranges::stable_partition(ordered, [](const DirEntryRefCountPtr& entry) {
        const QString name = entry->GetName();
        return !entry->IsXmpFile() && !orv::PathHasExtension(name, u"thm"_s) && !IsSpecialFolderName(name);
    });
    return CDirRefTable(std::move(ordered));
}

QString FindAudioNoteBeside(const QString& path)
{
    return FindEitherCase(orv::ReplaceFileExtension(path, u"wav"_s));
}
