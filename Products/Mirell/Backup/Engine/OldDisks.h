// The disks that a catalog brings from another machine, and where their files are on this one.
#pragma once

#include "Common/Catalog/Records/CDBFolderRec.h"

#include <functional>

struct OldDisk {
    int64_t rootID = 0;
    QString identity;         // GetDBRootPath
    QString label, lastPlace; // where it was mounted
    QString newPlace;         // folder here that has its files now; empty: none
};

// Those that neither this machine nor our own catalog knows, with a guess for each.
[[nodiscard]] std::vector<OldDisk> FindOldDisks(
    const std::vector<CDBFolderRootRec>& roots, const std::vector<CDBFolderRootRec>& ours = {});

// Every machine has one disk with the system, and it takes the place of the old one without a question. False when the
// person doesn't answer for the others.
using AskForDisks = std::function<bool(std::vector<OldDisk>&)>;
[[nodiscard]] bool FindTheirPlaces(std::vector<OldDisk>& disks, const AskForDisks& ask);
