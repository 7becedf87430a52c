// The commands of the Online window, and those by which other windows reach the online storage.
#pragma once

#include "Products/Mirell/Chrome/CommandInfo.h"

// clang-format off
ORV_COMMAND(21790, OnlinePages, "Show the pages of the online storage\n&Web pages", .icon = "globe2", .keys = "F7")
ORV_COMMAND(21791, OnlineFolders, "Show online folders beside those of this computer\nF&olders", .icon = "folder-symlink", .keys = "F8")
ORV_COMMAND(295201, OnlineHome, "Show the first page of the online storage\nFirst &page", .icon = "house", .keys = "Alt+Home")
ORV_COMMAND(22209, OnlineTransfers, "See what is being uploaded and downloaded\nTransfers", .icon = "arrow-down-up")
ORV_COMMAND(29348, OnlineSignOut, "Leave the online storage on this computer\nSign &out", .icon = "box-arrow-right")
ORV_COMMAND(295203, OnlinePane, "Online folders")
ORV_COMMAND(295202, HelpOnOnline, "Help on the online storage\nHelp on the online &storage")
ORV_COMMAND(22078, UploadSelection, "Copy the selected files into the online folder that is shown\n&Upload", .icon = "cloud-arrow-up")
ORV_COMMAND(22072, DownloadSelection, "Copy the selected online files into the folder that is shown\n&Download", .icon = "cloud-arrow-down")
ORV_COMMAND(21892, OpenOnline, "Open the folder, or show the picture large\n&Open")
ORV_COMMAND(22206, SyncedFolders, "Choose the folders that are kept the same here and online\nS&ynchronised folders…", .icon = "arrow-repeat")
ORV_COMMAND(22207, SyncAllFolders, "Bring all synchronised folders up to date\nSynchronise &all folders")
ORV_COMMAND(22285, SyncFolder, "Keep this folder the same here and online\nS&ynchronise…", .icon = "arrow-repeat")
ORV_COMMAND(22286, StopSyncing, "Leave this folder as it is, here and online\nSto&p synchronising")
ORV_COMMAND(22009, FolderAccess, "Choose whether others can see this online folder\nMake &public")
ORV_COMMAND(22088, CopyPublicLink, "Copy the address at which others can see this folder\nCopy public lin&k", .icon = "link-45deg")
ORV_COMMAND(22239, ShareFolder, "Send others a link to this folder\n&Share…", .icon = "share")
ORV_COMMAND(22214, ShareOnline, "Upload the selected files to your online storage, and send a link to them\nShare online…", .icon = "share")
ORV_COMMAND(47661, SendToSharingProgram, "Give copies of the selected files to the program that shares them\nSend to the sharing program…", .icon = "send")

namespace Topic {
inline constexpr int OnlineMode = 15;
}
