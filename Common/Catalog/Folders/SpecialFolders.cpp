#include "Common/Catalog/Folders/SpecialFolders.h"

#include "Common/Utils/ResourceLibrary.h"

QString GetOriginalsFolderName()
{
    return orv::Str(18116);
}

QString GetDevelopedFolderName()
{
    return orv::Str(18304);
}

bool IsSpecialFolderName(const QString& name)
{
    static const QString originals = GetOriginalsFolderName(), developed = GetDevelopedFolderName();
    return name == originals || name == developed;
}
