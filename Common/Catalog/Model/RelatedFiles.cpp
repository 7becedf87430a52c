#include "Common/Catalog/Model/RelatedFiles.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/SpecialFolders.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"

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
    if (entry.IsFolder() || entry.IsXmpFile())
        return found;
    const auto add = [&](const QString& path, Relation relation) {
        if (const QString there = FindEitherCase(path); !there.isEmpty())
            found.push_back({entry.GetDataManager()->GetEntryForPath(there), relation});
    };

    const QString path = entry.GetPath(), name = entry.GetName();
    if (HasCameraThumbnail(path))
        add(orv::ReplaceFileExtension(path, u"thm"_s), Relation::Beside);
    add(SidecarPathFor(path), Relation::Beside);

    const QString folder = orv::GetParentPath(path);
    const QString originals = orv::PathCombine(folder, GetOriginalsFolderName());
    add(orv::PathCombine(originals, name), Relation::Original);
    add(orv::PathCombine(originals, name + u".xmp"_s), Relation::Original);
    add(orv::PathCombine(orv::PathCombine(folder, GetDevelopedFolderName()), name + u".jpg"_s), Relation::Developed);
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
    if (isSidecar && !picture.IsRaw())
        return newName + u'.' + extension;
    const bool sameFormat
        = orv::GetExtension(newName).compare(orv::GetExtension(picture.GetName()), Qt::CaseInsensitive) == 0;
    return isSidecar || sameFormat ? orv::ReplaceFileExtension(newName, extension) : QString();
}
