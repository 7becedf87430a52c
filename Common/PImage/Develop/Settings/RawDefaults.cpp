#include "Common/PImage/Develop/Settings/RawDefaults.h"

#include "Common/PImage/Develop/Settings/DevelopText.h"

#include <mutex>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

struct Defaults {
    std::recursive_mutex lock; // reading a text of the old form asks for the defaults itself
    bool isLoaded = false;
    DevelopGroupSelection groups;
    CDevelopParams params;
};

Defaults& Kept()
{
    static Defaults s_defaults;
    return s_defaults;
}

RegKey Key()
{
    return {RegRoot::User, uR"(Software\Orv Systems\Develop Mode\Default Raw Settings)"_s};
}

template<typename Work>
auto WithDefaults(Work work)
{
    Defaults& kept = Kept();
    const std::scoped_lock lock(kept.lock);
    if (!std::exchange(kept.isLoaded, true)) {
        DevelopGroupSelection found;
        DeserializeDevelopParams(Key().GetString(u"Generic"_s, {}), kept.params, &found);
        kept.groups = found;
    }
    return work(kept);
}

bool Store(const Defaults& defaults)
{
    CRegistryTransaction told;
    Key().SetString(u"Generic"_s, SerializeDevelopParams(defaults.params, defaults.groups));
    return told.Commit() == RegResult::Done;
}

} // namespace

DevelopGroupSelection LoadGenericRawSettings(CDevelopParams& params, DevelopGroupSelection wanted)
{
    return WithDefaults([&](const Defaults& defaults) {
        params.CopySelectedGroups(defaults.params, wanted & defaults.groups);
        return wanted & defaults.groups;
    });
}

bool SaveGenericRawSettings(DevelopGroupSelection groups, const CDevelopParams& params)
{
    return WithDefaults([&](Defaults& defaults) {
        defaults.params.CopySelectedGroups(params, groups);
        defaults.params.ReleaseSelectiveMasks();
        defaults.groups = defaults.groups | groups;
        return Store(defaults);
    });
}

bool RemoveGenericRawSettings(DevelopGroupSelection groups)
{
    return WithDefaults([&](Defaults& defaults) {
        defaults.groups = defaults.groups & ~groups;
        return Store(defaults);
    });
}

RegKey GetDevelopKey()
{
    return {RegRoot::User, uR"(Software\Orv Systems\ZozuDez\Version 1.0\Develop)"_s};
}

CDevelopParams GetDevelopDefaults(bool isRaw)
{
    CDevelopParams params(isRaw ? CDevelopParams::Defaults::Raw : CDevelopParams::Defaults::Plain);
    if (const QString space = GetDevelopKey().GetString(DefaultOutputSpaceValue, {});
        isRaw && IsKnownColorProfileName(space))
        params.ColorProfile = {{{true}}, space};
    return params;
}

bool IsOnlyTurned(CDevelopParams params, const CDevelopParams& defaults)
{
    params.Rotation.Active = defaults.Rotation.Active;
    params.Rotation.Rotate90 = defaults.Rotation.Rotate90;
    return params.IsEqual(&defaults);
}

} // namespace orv
