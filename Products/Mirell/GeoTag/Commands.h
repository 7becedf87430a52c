// The commands of the map, in Manage and in View.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(22152, MapPane, "Map")
ORV_COMMAND(22153, ViewMapPane, "Map")
ORV_COMMAND(168400, GoToMap, "Go to the map")

ORV_COMMAND(22157, ShowOnMap, "Show where the selected pictures were taken\nShow on the map", .icon = "geo-alt")
ORV_COMMAND(22156, PlaceAtMapCentre, "Give the selected pictures the place in the middle of the map\nPlace in the &middle of the map", .icon = "pin-map")
ORV_COMMAND(22158, RemoveFromMap, "Remove the places of the selected pictures from their files\n&Remove the place…", .icon = "x-lg")
ORV_COMMAND(23357, FillInPlaceNames, "Write country, state and city of the selected pictures into their files\n&Fill in the names of the places", .icon = "signpost-2")
ORV_COMMAND(22314, KeepMapView, "Open the map here the next time\n&Keep this view of the map")

ORV_COMMAND(168402, NameThisPlace, "See what the place of the selected pictures is called, and write that into their files\n&What is this place called…", .icon = "signpost")
ORV_COMMAND(168403, SaveMapMoves, "Write all new places into the files\n&Save the new places")
ORV_COMMAND(168404, DiscardMapMoves, "Put all moved pictures back to where they were\nPut them all &back")
ORV_COMMAND(168405, StreetMap, "Get streets from the network, where the map is seen\nS&treets")
ORV_COMMAND(168406, BuiltInMap, "Show the map that comes with the program; nothing is asked on the network\nB&uilt-in map")
ORV_COMMAND(168407, MapSettings, "Choose whom the map asks for streets and for names\nMap ser&vices…")

namespace Topic {
inline constexpr int Map = 168401;
}
