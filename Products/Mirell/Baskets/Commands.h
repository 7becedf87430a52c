// The commands for baskets.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(2008, BasketsPane, "Baskets")
ORV_COMMAND(1574, GoToBaskets, "Go to the baskets")
ORV_COMMAND(2144, AddToBasket, "Put the selected pictures into the basket\nAdd to &basket", .icon = "basket", .keys = "Ctrl+Shift+B")
ORV_COMMAND(2384, RemoveFromBasket, "Take the selected pictures out of the basket. Their files stay\nTake &out of the basket")
ORV_COMMAND(2382, EmptyBasket, "Take everything out of the basket. The files stay\nE&mpty the basket…")
ORV_COMMAND(32504, NewBasket, "Make another basket\n&New basket", .icon = "plus-lg")
ORV_COMMAND(32560, RenameBasket, "Give the basket another name\n&Rename the basket…")
ORV_COMMAND(32558, DeleteBasket, "Delete the basket. The files in it stay\n&Delete the basket…")

ORV_COMMAND(2381, AddPictureToBasket, "Put this picture into the basket\nAdd to &basket", .icon = "basket", .keys = "Ctrl+Shift+B")
ORV_COMMAND(2385, RemovePictureFromBasket, "Take this picture out of the basket. Its file stays\nTake out of the ba&sket")
// clang-format on

namespace Topic {
inline constexpr int Baskets = 71;
}
