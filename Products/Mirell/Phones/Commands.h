// The commands for phones.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(41377, ConnectMobileSync, "Receive pictures and videos from a phone in your network\nFrom a &phone by Wi-Fi…", .icon = "phone")
ORV_COMMAND(29843, MobileSyncOptions, "Choose where pictures from phones go\nOptions for phones…")
