#include "Common/Catalog/Folders/SpecialFolders.h"

#include "Common/Utils/ResourceLibrary.h"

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
