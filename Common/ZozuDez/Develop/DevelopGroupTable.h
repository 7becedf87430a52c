// The tabs of Develop's panel and their groups, in the order in which they stand.
#pragma once

#include "Common/PImage/Develop/Settings/RawDefaults.h"
#include "Common/Presets/CORVPreset.h"
#include "Common/Utils/ResourceLibrary.h"

namespace orv {

class CDevelopGroup;
class CDevelopSession;

enum class DevelopTab { Tune, Detail, Geometry, Repair };
inline constexpr DevelopTab AllDevelopTabs[]
    = {DevelopTab::Tune, DevelopTab::Detail, DevelopTab::Geometry, DevelopTab::Repair};

struct DevelopGroupInfo {
    DevelopTab tab;
    int title;
    void (*fill)(CDevelopGroup&);
    CDevelopParamBase& (*state)(CDevelopParams&); // that its switch switches; null: it has no tools in its title
    DevelopGroupSelection groups;
    CORVPreset::PresetTypes presets;
    bool (*isListed)(const CDevelopSession&) = nullptr; // null: always
    bool startsOpen = false;
    bool hasRawDefault = false;
    const char* icon = nullptr; // of a button above the groups, which fetches it and starts its tool
};

[[nodiscard]] std::span<const DevelopGroupInfo> GetDevelopGroups();
[[nodiscard]] QString GetTabTitle(DevelopTab tab);
[[nodiscard]] DevelopGroupSelection GetTabGroups(DevelopTab tab);

struct DevelopGroupState {
    bool isOn, startsOn, isChanged;
};
// A group that nobody has touched may be off in the settings; that is no change.
[[nodiscard]] DevelopGroupState GetGroupState(const DevelopGroupInfo& group, const CDevelopSession& session);

// Neither grey nor developed to black and white.
[[nodiscard]] bool KeepsColours(const CDevelopSession& session);

} // namespace orv
