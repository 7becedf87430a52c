// DeletionRule: which originals an import may delete on a card. It only chooses among them: one goes no sooner than
// its copies are proven, whatever the rule says.
#pragma once

#include "Common/Platform/Volumes.h"
#include "Products/Mirell/Devices/IImportController.h"

#include <QDateTime>
#include <QSet>

struct DeletionRule {
    // The last three take pictures alone, too, the oldest first.
    enum class Which { All, Pictures, OlderThan, UntilPercentFree, UntilRoomFor };
    Which which = Which::All;
    QDateTime limit{}; // OlderThan
    int number = 0;    // of per cent, or of pictures
};

// The paths of those that stay. What belongs to one shot stays or goes as a whole.
[[nodiscard]] QSet<QString> FindOriginalsToKeep(
    const std::vector<ImportItem>& items, const DeletionRule& rule, const orv::DiskSpace& card);
