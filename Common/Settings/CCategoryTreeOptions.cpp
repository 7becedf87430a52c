#include "Common/Settings/CCategoryTreeOptions.h"

#include "Common/Platform/KnownFolders.h"

using namespace Qt::StringLiterals;

namespace orv {

CCategoryTreeOptions::CCategoryTreeOptions(const QString& keyPath)
    : COptionsTemplate(keyPath)
{
}

QString CCategoryTreeOptions::DefaultBurnLocation()
{
    return LocalDataPath(u"Orv Systems/Mirell"_s);
}

void CCategoryTreeOptions::Load()
{
    COptionsTemplate::Load();
    if (categoryBurnImageLocation->isEmpty())
        categoryBurnImageLocation = DefaultBurnLocation();
    const RegKey key = OpenKey();
    commonlyUsed = key.GetDWORD(u"CommonlyUsedSize"_s, 0) != 0
        ? key.QueryValue(u"CommonlyUsedSizeBytes"_s).value_or(QByteArray())
        : QByteArray();
}

void CCategoryTreeOptions::Save()
{
    const CRegistryTransaction transaction;
    COptionsTemplate::Save();
    if (!m_ownValues.TakeChange())
        return;
    const RegKey key = OpenKey();
    key.SetDWORD(u"CommonlyUsedSize"_s, static_cast<uint32_t>(commonlyUsed.size()));
    if (!commonlyUsed.isEmpty())
        key.SetBinary(u"CommonlyUsedSizeBytes"_s, commonlyUsed);
}

} // namespace orv
