// The commands of the batch tools that turn, adjust and describe pictures.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(2044, BatchTurn, "Turn and mirror the selected pictures\nRotate an&d flip…", .icon = "arrow-clockwise")
ORV_COMMAND(2046, BatchExposure, "Change the exposure of the selected pictures\nE&xposure…", .icon = "brightness-high")
ORV_COMMAND(11169, BatchProfiles, "Convert the selected pictures to another colour profile\nColour prof&ile…", .icon = "palette")
ORV_COMMAND(2047, BatchDates, "Change the dates of the selected files\nAd&just dates…", .icon = "calendar-range")
ORV_COMMAND(2435, BatchMetadata, "Change the metadata of the selected files\nMe&tadata…", .icon = "card-list")

ORV_COMMAND(22808, MetadataPresets, "Make and change presets for metadata\nMetadata presets…", .icon = "card-list")

ORV_COMMAND(2285, TurnThisFile, "Turn or mirror this picture and save it\nRotate an&d flip the file…", .icon = "arrow-clockwise")
ORV_COMMAND(21851, ExposeThisFile, "Change the exposure of this picture and save it\nE&xposure…", .icon = "brightness-high")
ORV_COMMAND(21861, ConvertProfileOfThisFile, "Convert this picture to another colour profile\nColour prof&ile…", .icon = "palette")
ORV_COMMAND(2284, AdjustDatesOfThisFile, "Change the dates of this file\nAd&just dates…", .icon = "calendar-range")
ORV_COMMAND(21853, DescribeThisFile, "Change the metadata of this file\n&Metadata…", .icon = "card-list")
