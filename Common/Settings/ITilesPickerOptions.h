// ITilesPickerOptions: the properties that tiles, thumbnails and info tips show, chosen in the tiles picker.
#pragma once

#include "Common/Settings/COptionsTemplate.h"

#include <array>
#include <string>

namespace orv {

// One property below a thumbnail, by its number within its group, and how many lines it may take.
struct CTilesInfo {
    int tag = 0;
    int group = 0;
    int lineCount = 1;

    bool operator==(const CTilesInfo&) const = default;
};

enum class ItemView { Tiles, Thumbs, InfoTips };

class ITilesPickerOptions {
public:
    virtual ~ITilesPickerOptions() = default;

    [[nodiscard]] const std::vector<CTilesInfo>& GetItems(ItemView view) const { return m_items[Index(view)]; }
    void SetItems(ItemView view, const std::vector<CTilesInfo>& items);
    [[nodiscard]] int GetLineCount(ItemView view) const;                                 // of all its rows together
    [[nodiscard]] bool HasItems(ItemView view) const { return m_isStored[Index(view)]; } // false: nobody has chosen yet

protected:
    // The prefix stands before the names of the stored values: "Photos", "MediaMode".
    ITilesPickerOptions(COptionsTemplate* group, const char* prefix)
        : m_prefix(prefix)
        , m_ownValues{{group, m_items[0], m_isStored[0]}, {group, m_items[1], m_isStored[1]},
              {group, m_items[2], m_isStored[2]}}
    {
    }
    void LoadItems(const RegKey& key);
    void SaveItems(const RegKey& key);

private:
    static size_t Index(ItemView view) { return static_cast<size_t>(view); }
    [[nodiscard]] QString ValueName(ItemView view, const char* rest) const;

    std::string m_prefix;
    std::array<std::vector<CTilesInfo>, 3> m_items;
    std::array<bool, 3> m_isStored{};
    OwnValues m_ownValues[3];
};

} // namespace orv
