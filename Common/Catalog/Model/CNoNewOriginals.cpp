#include "Common/Catalog/Model/CNoNewOriginals.h"

#include "Common/Catalog/Model/DevelopState.h"
#include "Common/Metadata/KeptOriginals.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/SpecialFolders.h"

orv::Result<> CNoNewOriginals::KeepOriginal(const QString& path)
{
    const QString file = orv::GetRealPath(path).value_or(path), original = GetOriginalPathOf(file);
    m_hasOwn = orv::FileExists(original) && IsSurelyOriginalOf(original, file);
    return {};
}

void CNoNewOriginals::OnReplaced(const QString& path)
{
    if (m_hasOwn && !WritePixelSum(orv::GetRealPath(path).value_or(path)))
        qWarning("a changed picture will count as the work of others");
}
