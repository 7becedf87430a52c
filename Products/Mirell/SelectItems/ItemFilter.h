// ItemFilter: what a person isn't offered when choosing files. A value: workers get a copy.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

struct ItemFilter {
    // Plug-in modules know these numbers.
    enum LeaveOut : uint32_t {
        Volumes = 0x02,
        Folders = 0x04,
        Files = 0x08,
        AllButPictures = 0x10,
        NotWritable = 0x20, // of a format that no encoder writes
        Absent = 0x40,      // the catalog knows them, but the file isn't there
        OtherExtensions = 0x100,
    };

    uint32_t leaveOut = 0;
    QStringList extensions = {}; // those that pass, in lower case, with OtherExtensions

    [[nodiscard]] CDirRefTable Filter(const CDirRefTable& entries) const;
};
