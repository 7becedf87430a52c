// ContentsTable: what a list shows, as a text: a line for each file, a column for each property.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QDateTime>

#include <functional>
#include <vector>

struct ContentsTable {
    QString source; // "Rome"
    QDateTime time;
    CDirRefTable entries;
    std::vector<int> fields; // the columns; their values are loaded
};

// Sizes may be asked of the disk: for a worker. `goOn` answers false to stop; what was written until then is no table.
[[nodiscard]] orv::Result<> WriteContents(const ContentsTable& table,
    const std::function<orv::Result<>(QByteArrayView part)>& write, const std::function<bool(int done)>& goOn);
