#include "Products/Mirell/DescriptionFiles/DiscDescriptions.h"

#include "Common/Catalog/Folders/CDiscFiles.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/DescriptionFiles/DescriptionFile.h"

#include <mutex>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

std::optional<DescriptionFile> FindDescriptions(const QString& folder)
{
    QString found; // the usual name is the best one
    for (orv::CFolderReader reader(folder); reader.Next();)
        if (const bool isUsual = reader.Name().compare(u"descript.ion", Qt::CaseInsensitive) == 0;
            isUsual || (found.isEmpty() && orv::PathHasExtension(reader.Name(), u"ion"_s))) {
            found = orv::PathCombine(folder, reader.Name());
            if (isUsual)
                break;
        }
    if (found.isEmpty())
        return {};
    auto file = DescriptionFile::Read(found);
    return file ? std::optional(std::move(*file)) : std::nullopt;
}

} // namespace

void TakeDescriptionFromDisc(const IDirEntry& source, const DirEntryRefCountPtr& copy)
{
    if (source.IsFolder() || CDiscFiles::GetDiscName(source.GetPath()).isEmpty())
        return;
    static std::mutex s_lock; // guards the two below
    static QString s_folder;  // of which many files are copied one after the other
    static std::optional<DescriptionFile> s_descriptions;
    QString description;
    {
        const std::lock_guard lock(s_lock);
        if (const QString folder = orv::GetParentPath(source.GetPath()); std::exchange(s_folder, folder) != folder)
            s_descriptions = FindDescriptions(folder);
        if (s_descriptions)
            description = s_descriptions->GetDescription(source.GetName());
    }
    if (!description.isEmpty() && copy->GetCaption(LoadMode::CatalogOrFile).isEmpty() && !copy->SetCaption(description))
        qWarning("a copy from a photo disc has no caption");
}
