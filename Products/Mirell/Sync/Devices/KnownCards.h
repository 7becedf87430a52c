// What was set for the cards and drives of an older catalog, for the imports from them.
#pragma once

#include "Products/Mirell/Import/KnownCard.h"

struct AcquireSyncSettings;

[[nodiscard]] std::optional<KnownCard> ToKnownCard(const QString& name, const AcquireSyncSettings& settings);
[[nodiscard]] std::optional<KnownCard> FindCardOfCatalog(CDataManager& data, const ImportSource& source);
[[nodiscard]] std::optional<KnownCard> GetCardOfCatalog(CDataManager& data, int64_t id); // of several for one volume
