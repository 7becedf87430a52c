#include "Common/PlugIns/PlugInSettings.h"

#include "Common/Utils/RegKey.h"

#include <unistd.h>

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

DecodeLimits DecodeLimits::Load()
{
    const RegKey key = Key(u"V2"_s);
    const auto machineMB = uint32_t(uint64_t(sysconf(_SC_PHYS_PAGES)) * uint64_t(sysconf(_SC_PAGESIZE)) >> 20);
    return {.pixels = key.GetDWORD(u"MaxMegapixels"_s, 1000) * 1'000'000ULL,
        .side = key.GetDWORD(u"MaxSide"_s, 262'000),
        .memory = uint64_t(key.GetDWORD(u"MaxMemoryMB"_s, machineMB / 4)) << 20,
        .patience = std::chrono::seconds(key.GetDWORD(u"HangSeconds"_s, 30))};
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
