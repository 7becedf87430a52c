// The commands for the panes and menus of the catalog.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(1569, GoToCatalog, "Go to the catalog")
ORV_COMMAND(124030, CatalogItemKeys, "Choose the keys that give this to the selected pictures\nKe&ys…", .icon = "keyboard")

ORV_COMMAND(32623, ExportKeywords, "Write all keywords into a text file\nExport keywords…")
ORV_COMMAND(32624, ImportKeywords, "Add the keywords of a text file; what belongs to one stands below it, further in\nImport keywords…")
ORV_COMMAND(2225, ImportPictureList, "Make a category of the pictures that another program's list names\nImport a picture list…")

ORV_COMMAND(9501, RemoveAllCategories, "Take all categories from the selected pictures\n&Remove all categories")
ORV_COMMAND(23428, AddToTargetCollection, "Put the selected pictures into the collection that is marked as the target\n&Add to the target collection", .keys = "Ctrl+Shift+C")
ORV_COMMAND(23429, RemoveFromThisCollection, "Take the selected pictures out of the collection that is shown\nRemove from &this collection")
ORV_COMMAND(23430, RemoveFromAllCollections, "Take the selected pictures out of every collection\n&Remove from all collections")

ORV_COMMAND(2990, MatchAllCategories, "Pictures that are in all selected categories\n&All categories")
ORV_COMMAND(2991, MatchAnyCategory, "Pictures that are in one of the selected categories\nAn&y category")
ORV_COMMAND(2099, IncludeSubcategories, "Show the pictures of the categories below, too\n&Include subcategories")
ORV_COMMAND(22617, MatchAllKeywords, "Pictures with all selected keywords\nA&ll keywords")
ORV_COMMAND(22618, MatchAnyKeyword, "Pictures with one of the selected keywords\nAny &keyword")
ORV_COMMAND(31157, MatchAllPeople, "Pictures that show all selected people\nAll &people")
ORV_COMMAND(31158, MatchAnyPerson, "Pictures that show one of the selected people\nAny pers&on")
ORV_COMMAND(32657, PeopleByName, "Pictures in which the person has the name\n&Named")
ORV_COMMAND(32658, PeopleBySuggestion, "Pictures in which the name is only suggested\n&Suggested")
ORV_COMMAND(32659, PeopleByBoth, "Pictures in which the person has the name, or in which it is suggested\n&Both")

namespace Topic {
inline constexpr int Catalog = 22;
}
