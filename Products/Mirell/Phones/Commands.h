// The command that connects phones.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(41377, ConnectMobileSync, "Receive pictures and videos from a phone in your network\nFrom a &phone by Wi-Fi…", .icon = "phone")
