#include "Common/Catalog/Model/RelatedFiles.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/FileFormats.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

using namespace Qt::StringLiterals;

std::vector<RelatedFile> FindRelatedFiles(const IDirEntry& entry)
{
    std::vector<RelatedFile> found;
    if (!entry.IsFolder() && !entry.IsLink())
        for (const RelatedPath& file : FindRelatedPaths(entry.GetPath()))
            found.push_back({file, entry.GetDataManager()->GetEntryForPath(file.path)});
    return found;
}

bool GoesWithPictures(const IDirEntry& entry)
{
    const QString name = entry.GetName();
    return entry.IsXmpFile() || orv::PathHasExtension(name, u"thm"_s) || orv::PathHasExtension(name, u"wav"_s)
        || IsSpecialFolderName(name);
}

CDirRefTable PutPicturesFirst(const CDirRefTable& entries)
{
    CDirRefTable::Entries ordered(entries.begin(), entries.end());
    std::ranges::stable_partition(ordered, [](const DirEntryRefCountPtr& entry) { return !GoesWithPictures(*entry); });
    return CDirRefTable(std::move(ordered));
}

QString FindAudioNoteBeside(const QString& path)
{
    if (!(GetFormatFlags(path) & FormatImage)) // a sound is no note about itself
        return {};
    for (const QString& extension : {u"wav"_s, u"WAV"_s})
        if (const QString note = orv::ReplaceFileExtension(path, extension); orv::FileExists(note))
            return note;
    return {};
}
