// The commands of the People window.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(41720, RefreshPeople, "Read the people and faces again\n&Refresh", .icon = "arrow-repeat", .keys = "F5")
ORV_COMMAND(41725, NameFaces, "Give the selected faces or the selected person a name\n&Name…", .icon = "input-cursor-text", .keys = "F2")
ORV_COMMAND(41726, RemoveFaces, "Take the selection away\n&Remove", .icon = "x-lg", .keys = "Del")
ORV_COMMAND(41727, ConfirmSuggestions, "The selected faces are this person\n&Yes, this is the person", .icon = "check-lg", .keys = "Ctrl+Return")
ORV_COMMAND(41728, DeleteFaces, "Forget the selected faces; the pictures stay as they are\n&Delete faces…", .icon = "trash3", .keys = "Shift+Del")
ORV_COMMAND(41430, MergePeople, "Make one person of the selected ones\n&Merge…", .icon = "union", .keys = "Ctrl+M")
ORV_COMMAND(41427, UseAsPersonPicture, "Show the person with this face\nUse as the person's &picture", .icon = "person-square")
ORV_COMMAND(41733, ConfirmAllSuggestions, "All suggested faces are this person\nConfirm &all suggestions", .icon = "check2-all")
ORV_COMMAND(41734, DenyAllSuggestions, "None of the suggested faces is this person\nRe&ject all suggestions", .icon = "x-circle")

ORV_COMMAND(41730, NamedPeople, "Show the people who have a name\n&Named people", .icon = "person-check", .keys = "Ctrl+1")
ORV_COMMAND(41731, UnnamedFaces, "Show the faces that have no name yet\n&Unnamed faces", .icon = "person-dash", .keys = "Ctrl+2")
ORV_COMMAND(41403, BackToPeople, "Go back to all people\n&Back", .icon = "arrow-left", .keys = "Alt+Left; Backspace")
ORV_COMMAND(41729, WholePictures, "Show the pictures in place of the faces alone\nWhole &pictures", .icon = "image", .keys = "Ctrl+T")
ORV_COMMAND(41761, GroupUnnamedFaces, "Show faces that look alike as one group\n&Group unnamed faces", .icon = "collection", .keys = "Ctrl+G")
ORV_COMMAND(41747, PeopleFoldersAsTree, "Show the folders as a tree in place of a list\nFolders as a &tree", .icon = "diagram-3")
ORV_COMMAND(41732, AllPeopleFolders, "Show the faces of all folders\n&All folders", .icon = "folder2-open")

ORV_COMMAND(31174, FacesInPeopleMode, "Go to the faces of this picture in People mode\nFaces in Peop&le mode", .icon = "people")
ORV_COMMAND(29528, PeopleFoldersPane, "Folders")
ORV_COMMAND(41741, SuggestionsPane, "Suggestions")
ORV_COMMAND(41762, SimilarFacesPane, "Similar faces")
ORV_COMMAND(224100, HelpOnPeople, "Help on people\nHelp on &people")

namespace Topic {
inline constexpr int PeopleMode = 17;
}
