// What the catalog has to tell of each entry so that a window can show it.
#pragma once

#include "Common/Catalog/Browse/CBrowseParam.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Model/CMetadataHandler.h"

[[nodiscard]] CMetadataHandler::LoadRequest MakeLoadRequest(
    const CMetadataHandler& fields, const ViewDataRequest& view);

// Only what the order and the groups of the listing need; empty when the files themselves tell it.
[[nodiscard]] CMetadataHandler::LoadRequest MakeOrderLoadRequest(
    const CMetadataHandler& fields, const ViewDataRequest& view);

// Whether the listing is sorted or grouped by what LoadFileFacts reads.
[[nodiscard]] bool OrderNeedsFileFacts(const ViewDataRequest& view);

// Keywords, categories, collections and what a camera's maker notes come one by one; other fields are left alone.
void LoadValuesBesideRecords(const CDirRefTable& entries, const std::set<int>& fields, const std::stop_token& quit);

// Ends soon when the token asks for that.
void LoadRecordsInParts(CDataManager& dataManager, const CDirRefTable& entries,
    const CMetadataHandler::LoadRequest& request, const std::stop_token& quit, KnownFacts known = KnownFacts::AreKept);
