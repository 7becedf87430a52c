#include "Common/Utils/SpecialFolders.h"

#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QDate>

QString GetOriginalsFolderName()
{
    return orv::Str(18116, "[Originals]");
}

QString GetDevelopedFolderName()
{
    return orv::Str(18304, "[Developed]");
}

bool IsSpecialFolderName(const QString& name)
{
    static const QString originals = GetOriginalsFolderName(), developed = GetDevelopedFolderName();
    return name == originals || name == developed;
}

bool IsUsuallyHidden(const QString& name)
{
    return orv::IsHiddenName(name) || IsSpecialFolderName(name) || name == u"lost+found";
}

bool IsBackupFolderName(const QString& name)
{
    const QString begin = QStringLiteral("MirellBK_");
    return name.startsWith(begin) && QDate::fromString(name.mid(begin.size(), 10), Qt::ISODate).isValid();
}

QString GetOriginalPathOf(const QString& picture)
{
    const QString folder = orv::PathCombine(orv::GetParentPath(picture), GetOriginalsFolderName());
    return orv::PathCombine(folder, orv::GetFileNamePart(picture));
}

QString GetDevelopedPathOf(const QString& picture)
{
    const QString folder = orv::PathCombine(orv::GetParentPath(picture), GetDevelopedFolderName());
    return orv::PathCombine(folder, orv::GetFileNamePart(picture) + QStringLiteral(".jpg"));
}
