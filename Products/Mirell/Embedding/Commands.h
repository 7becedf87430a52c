// The commands for what pictures' files say of themselves, and what only the catalog knows.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(21813, EmbedSelected, "Write the ratings, keywords and texts of the selected pictures into their files\nWrite into &files…", .icon = "arrow-repeat")
ORV_COMMAND(21570, EmbedAll, "Write everything that only the catalog knows into the files\nWrite &all into files…")
ORV_COMMAND(22814, ForgetPending, "Leave the selected files as they are, and don't offer to write into them until something changes\n&Don't write these…")
ORV_COMMAND(22480, RemoveMetadata, "Take camera data, texts, keywords or faces out of the selected files\n&Remove metadata…")
