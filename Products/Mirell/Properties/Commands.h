// The commands of the properties pane.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(1573, GoToProperties, "Go to the properties")
ORV_COMMAND(2029, Properties, "Show or hide what is known about the selection\nPropertie&s", .icon = "info-circle", .keys = "Alt+Return")
ORV_COMMAND(29574, KeywordsPane, "Keywords")
ORV_COMMAND(29575, CategoriesPane, "Categories")
ORV_COMMAND(2533, NextPropertyPage, "Next page of the properties", .keys = "Alt+.")
ORV_COMMAND(2534, PreviousPropertyPage, "Previous page of the properties", .keys = "Alt+,")

ORV_COMMAND(2436, EditFileKeywords, "Type the keywords that the files themselves keep\nKeywords in the &file")
ORV_COMMAND(22298, TypeKeywords, "Type keywords for the selected files\nT&ype keywords", .icon = "key", .keys = "Ctrl+K")
ORV_COMMAND(31095, CopyMetadata, "Copy the metadata of the selected picture\nCopy &metadata…", .icon = "clipboard-data")
ORV_COMMAND(31092, PasteMetadata, "Paste copied metadata into the selected files\nPaste m&etadata", .icon = "clipboard-plus")

namespace Topic {
inline constexpr int Properties = 26;
}
