#include "Products/Mirell/Batch/Pipeline/BatchFolder.h"

#include "Common/Platform/KnownFolders.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDir>

using namespace orv;

Result<QString> BatchFolder::For(const QString& picture, const QString& firstPicture) const
{
    const QString first = GetParentPath(firstPicture);
    const QString base = folder.isEmpty() ? GetParentPath(picture)
        : folder.startsWith(u'/')         ? folder
                                          : PathCombine(first, folder);
    if (subfolder.isEmpty())
        return QDir::cleanPath(base);
    const QString inside = QDir::cleanPath(PathCombine(base, subfolder));
    if (subfolder.contains(QChar(0)) || !IsBelowFolder(inside, QDir::cleanPath(base)))
        return Failure(Str(133002, "The subfolder “%1” would lie outside its folder.").arg(subfolder).toStdString());
    return inside;
}

BatchTarget::BatchTarget()
    : folder(GetKnownFolder(KnownFolder::Pictures))
{
}

BatchFolder BatchTarget::ToFolder() const
{
    return {place == Folder ? folder : QString(), place != Originals && hasSubfolder ? subfolder : QString()};
}

bool BatchTarget::LacksSubfolder() const
{
    const QString inside = QDir::cleanPath(QStringLiteral("./") + subfolder.trimmed());
    return place != Originals && hasSubfolder && inside == QStringLiteral(".");
}

Result<QString> BatchTarget::For(const QString& picture, const QString& firstPicture) const
{
    if (LacksSubfolder())
        return Failure(Str(133016, "Enter a name for the subfolder.").toStdString());
    return ToFolder().For(picture, firstPicture);
}

QString GetBatchBaseName(const QString& picture)
{
    const QString name = GetFileNamePart(picture);
    return PlugInManager::GetInstance().HasDecoderForPath(name) ? ReplaceFileExtension(name, {}) : name;
}

QString GetBatchExtension(const QString& picture, uint32_t format)
{
    const PlugInManager& plugIns = PlugInManager::GetInstance();
    const QString own = GetExtension(GetFileNamePart(picture));
    return !own.isEmpty() && plugIns.GetFormatIdForExtension(own) == format ? own
                                                                            : plugIns.GetExtensionForFormat(format);
}
