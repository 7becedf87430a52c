// KnownCard: what a person has set for one card or drive. Its import begins with that, however it was opened; the rest
// is as it was used last.
#pragma once

#include "Common/Settings/CAcquireOptions.h"
#include "Products/Mirell/Devices/ImportSource.h"
#include "Products/Mirell/Import/Run/DeletionRule.h"

struct KnownCard {
    QString name;            // for people
    bool letsChoose = false; // nothing is chosen yet; else all that is new

    struct Place {
        QString folder;
        bool hasDateFolders = false;
    };
    std::optional<Place> place{};
    std::optional<orv::TRenameTemplate> names{}; // without a text: they keep their own
    std::optional<bool> turnsUpright{}, deletes{};
    DeletionRule deletion{};
};

// Called on a worker. Nothing: the card isn't known, or nothing was set for it.
using FindKnownCard = std::function<std::optional<KnownCard>(CDataManager&, const ImportSource&)>;
void SetKnownCards(FindKnownCard find); // once, before the first window
