// The commands for the burn basket.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"
#include "Products/Mirell/Chrome/Help.h"

// clang-format off
ORV_COMMAND(2000, BurnBasketPane, "Burn basket")
ORV_COMMAND(1575, GoToBurnBasket, "Go to the burn basket")
ORV_COMMAND(102, AddToBurnBasket, "Put the selected files and folders into the burn basket\nAdd to the burn basket", .icon = "disc")
ORV_COMMAND(2060, BurnSelection, "Empty the burn basket and put the selected files into it\nReplace the burn basket by these")
ORV_COMMAND(3881, Burn, "Write the basket onto a disc or into an image file\nBurn…", .icon = "fire")
ORV_COMMAND(3882, RemoveFromBurnBasket, "Take the selected files or the folder out of the basket. They stay where they are\nTake out of the burn basket")
ORV_COMMAND(3883, EmptyBurnBasket, "Take everything out of the burn basket. The files stay\nEmpty the burn basket…")
ORV_COMMAND(10411, NewBurnFolder, "Make a folder on the disc\nNew folder on the disc", .icon = "folder-plus")
ORV_COMMAND(10414, SaveBurnBasket, "Keep the list of the basket in a file\nSave the burn basket…")
ORV_COMMAND(10528, LoadBurnBasket, "Fill the basket from a saved list\nOpen a saved burn basket…")
ORV_COMMAND(10417, StopBurning, "Stop burning the disc\nStop burning")
ORV_COMMAND(10405, DiscSizeBluRay50, "Blu-ray, 50 GB")
ORV_COMMAND(10406, DiscSizeCD650, "CD, 650 MB")
ORV_COMMAND(10407, DiscSizeBluRay25, "Blu-ray, 25 GB")
ORV_COMMAND(10408, DiscSizeDVD9, "DVD, 8.5 GB")
ORV_COMMAND(10409, DiscSizeDVD5, "DVD, 4.7 GB")
ORV_COMMAND(10410, DiscSizeCD700, "CD, 700 MB")

ORV_COMMAND(11171, AddPictureToBurnBasket, "Put this picture into the burn basket\nAdd to the burn basket")
ORV_COMMAND(11173, RemovePictureFromBurnBasket, "Take this picture out of the burn basket. Its file stays\nTake out of the burn basket")
// clang-format on

namespace Topic {
inline constexpr int BurnBasket = 1023;
}
