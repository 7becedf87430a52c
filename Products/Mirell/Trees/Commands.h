// The commands of the trees of folders and of the catalog.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2001, FoldersPane, "Folders")
ORV_COMMAND(1997, FavoritesPane, "Favourites")
ORV_COMMAND(2002, CatalogPane, "Catalog")
ORV_COMMAND(23400, CollectionsPane, "Collections")

ORV_COMMAND(2027, AddToFavorites, "Keep it at hand in the favourites pane\nAdd to fa&vourites", .icon = "bookmark-star")

ORV_COMMAND(2083, NewCategory, "Make a category below the selected one\n&New category…", .icon = "plus-square")
ORV_COMMAND(9502, NewTopCategory, "Make a category at the top\nNew &top category…", .icon = "plus-square")
ORV_COMMAND(124034, NewKeyword, "Make a keyword at the top\nNew &keyword…", .icon = "plus-square")
ORV_COMMAND(2084, GiveToPictures, "Give it to the selected pictures\n&Assign to the selected pictures", .icon = "check2-square")
ORV_COMMAND(2086, TakeFromPictures, "Take it from the selected pictures\nTake &from the selected pictures", .icon = "dash-square")
ORV_COMMAND(124035, CategoryIcon, "Choose the picture that stands before the name\nIcon…")
ORV_COMMAND(124031, MergeInto, "Give its pictures to another one, and delete it\nMerge &into…")
ORV_COMMAND(22630, ExpandTree, "E&xpand all")
ORV_COMMAND(22631, CollapseTree, "C&ollapse all")

ORV_COMMAND(21476, NewSavedSearch, "Put a search together and keep it\n&New saved search…", .icon = "bookmark-plus")
ORV_COMMAND(21473, OpenSavedSearch, "Open this search in the search pane\n&Open in the search pane")
ORV_COMMAND(124032, MatchAllSearches, "Pictures that all selected searches find\nMatch a&ll selected searches")
ORV_COMMAND(124033, MatchAnySearch, "Pictures that one of the selected searches finds\nMatch an&y selected search")

ORV_COMMAND(23406, NewCollection, "&New collection…", .icon = "collection")
ORV_COMMAND(23407, NewSmartCollection, "It finds its pictures by rules\nNew &smart collection…", .icon = "magic")
ORV_COMMAND(23405, NewCollectionSet, "New collection s&et…", .icon = "box")
ORV_COMMAND(23409, RenameCollection, "Rena&me…", .icon = "input-cursor-text")
ORV_COMMAND(23408, DeleteCollection, "&Delete", .icon = "trash3")
ORV_COMMAND(23410, TargetCollection, "Pictures go into it without a question\nTar&get collection")
