// What the status bar tells of a list and its selection. For workers: sizes and dates may come from the disk.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <QStringList>

// "31.4 MB"; empty when there are only folders, or the token asked to stop.
[[nodiscard]] QString DescribeTotalSize(const CDirRefTable& entries, const std::stop_token& quit);

// Which date stands beside the size. The numbers are stored in settings.
enum class StatusDate : int { Modified = 0, Created = 1, Accessed = 2, Catalog = 3, Taken = 4 };

[[nodiscard]] QString DescribeDate(const IDirEntry& entry, StatusDate date); // "Date taken: …"

// One entry: its name, size and date, what kind of picture it is, and the type of its file. Several: how many files,
// and their size.
[[nodiscard]] QStringList DescribeSelection(
    const CDirRefTable& selection, StatusDate date, const std::stop_token& quit);
