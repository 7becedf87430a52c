// DeletionRule: which originals an import may delete on a card. It only chooses among them: one goes no sooner than
// its copies are proven, whatever the rule says.
#pragma once

#include "Common/Platform/Volumes.h"
#include "Products/Mirell/Devices/IImportController.h"
#include "Products/Mirell/Devices/ImportSource.h"

#include <QSet>

#include <array>

struct DeletionRule {
    // The last three take pictures alone, too, the oldest first.
    enum class Which { All, Pictures, OlderThan, UntilPercentFree, UntilRoomFor };
    Which which = Which::All;
    QString limit{}; // OlderThan: an ISO day, which begins at midnight here
    int number = 0;  // of per cent, or of pictures

    [[nodiscard]] bool SparesAny() const { return which != Which::All; }

    template<class Self, class Visitor>
    static void VisitFields(Self& self, Visitor& visit)
    {
        visit("Which", self.which, std::array{"All", "Pictures", "OlderThan", "UntilPercentFree", "UntilRoomFor"});
        visit("Limit", self.limit);
        visit("Number", self.number);
    }
};

// The paths of those that stay. What belongs to one shot stays or goes as a whole.
[[nodiscard]] QSet<QString> FindOriginalsToKeep(
    const std::vector<ImportItem>& items, const DeletionRule& rule, const orv::DiskSpace& card);
// With the room that is in this folder now. Asks its disk: on a worker.
[[nodiscard]] QSet<QString> FindOriginalsToKeep(
    const std::vector<ImportItem>& items, const DeletionRule& rule, const QString& card);

// What was imported before, and the rule takes by now, counts as new while its copy is in its place: so it goes with
// the next import. On a worker.
void OfferWhatMayGo(std::vector<ImportItem>& items, const DeletionRule& rule, const ImportSource& source);
