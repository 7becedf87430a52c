#include "Common/PlugIns/PlugInSettings.h"

#include "Common/Utils/RegKey.h"

using namespace Qt::StringLiterals;

namespace orv {

namespace {

RegKey Key(const QString& name)
{
    return {RegRoot::User, u"Software\\Orv Systems\\PlugIns\\"_s + name};
}

} // namespace

bool IsExifAutoRotateEnabled()
{
    return Key(u"IDE_OrvStd"_s).GetDWORD(u"ExifRotate"_s, 1) != 0;
}

PlugInSettings PlugInSettings::Load()
{
    const RegKey key = Key(u"V2"_s);
    PlugInSettings settings;
    settings.turnsUpright = IsExifAutoRotateEnabled();
    settings.ignoresExtension = key.GetDWORD(u"IgnoreFileExtension"_s, 0) != 0;
    (void)key.GetMultiString(u"DisabledPlugIns"_s, settings.disabledModules); // none, when it is missing
    return settings;
}

void PlugInSettings::Save() const
{
    const CRegistryTransaction together;
    const RegKey key = Key(u"V2"_s);
    Key(u"IDE_OrvStd"_s).SetDWORD(u"ExifRotate"_s, turnsUpright);
    key.SetDWORD(u"IgnoreFileExtension"_s, ignoresExtension);
    key.SetMultiString(u"DisabledPlugIns"_s, disabledModules);
}

bool PlugInSettings::IsEnabled(const QString& fileName) const
{
    return !disabledModules.contains(fileName, Qt::CaseInsensitive);
}

void PlugInSettings::SetEnabled(const QString& fileName, bool enabled)
{
    disabledModules.removeIf([&](const QString& name) { return name.compare(fileName, Qt::CaseInsensitive) == 0; });
    if (!enabled)
        disabledModules += fileName;
}

} // namespace orv
