#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

ORV_COMMAND(29412, ChooseIndexedFolders, "Choose folders that are catalogued while you are away")
