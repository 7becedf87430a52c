#include "Common/Catalog/Model/CMetadataUtility.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CCollectionHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/EmbedCatalogData.h"

namespace {

std::set<int64_t> IdsOf(const std::map<int64_t, LinkStatus>& links)
{
    std::set<int64_t> ids;
    for (const auto& link : links)
        ids.insert(link.first);
    return ids;
}

bool ForEachMissing(
    const std::set<int64_t>& these, const std::set<int64_t>& in, const std::function<bool(int64_t)>& change)
{
    return std::ranges::all_of(these, [&](int64_t id) { return in.contains(id) || change(id); });
}

} // namespace

bool CMetadataUtility::TakesCatalogMetadata(const DirEntryRefCountPtr& entry)
{
    const CCatalogAnswers answers;
    return entry && (entry->IsCatalogable() || !answers.AreComplete()); // one that is busy would take it
}

std::optional<CMetadataUtility::Snapshot> CMetadataUtility::ReadCatalogMetadata(const DirEntryRefCountPtr& entry)
{
    if (!TakesCatalogMetadata(entry) || !entry->GetDataManager()->GetDatabase())
        return {};
    constexpr LoadMode mode = LoadMode::CatalogOrFile;
    CDataManager& data = *entry->GetDataManager();
    const CDirRefTable one({entry});
    const CCatalogAnswers answers;
    Snapshot snapshot{entry->GetCaption(mode), entry->GetNotes(mode), entry->GetAuthor(mode), entry->GetLabel(mode),
        entry->GetRating(mode), entry->GetCatalogDate(mode), IdsOf(data.GetCategoryHelper()->GetEntryCategories(one)),
        IdsOf(data.GetCollectionHelper()->GetEntryCollections(one)),
        IdsOf(data.GetKeywordHelper()->GetEntryKeywords(one))};
    return answers.AreComplete() ? std::optional(std::move(snapshot)) : std::nullopt; // else others would lose theirs
}

bool CMetadataUtility::ApplyCatalogMetadata(const DirEntryRefCountPtr& entry, const Snapshot& snapshot)
{
    const std::optional<Snapshot> has = ReadCatalogMetadata(entry);
    if (!has)
        return false;
    const auto write = [&](auto value, auto set) {
        return (*has).*value == snapshot.*value || ((*entry).*set)(snapshot.*value, StoreMode::Catalog);
    };
    const auto link = [&](auto ids, const auto& give, const auto& take) {
        return ForEachMissing(snapshot.*ids, (*has).*ids, give) && ForEachMissing((*has).*ids, snapshot.*ids, take);
    };
    CCategoryHelper& categories = *entry->GetDataManager()->GetCategoryHelper();
    CCollectionHelper& collections = *entry->GetDataManager()->GetCollectionHelper();
    CKeywordHelper& keywords = *entry->GetDataManager()->GetKeywordHelper();
    const CDirRefTable one({entry});
    return write(&Snapshot::caption, &IDirEntry::SetCaption) && write(&Snapshot::notes, &IDirEntry::SetNotes)
        && write(&Snapshot::author, &IDirEntry::SetAuthor) && write(&Snapshot::label, &IDirEntry::SetLabel)
        && write(&Snapshot::rating, &IDirEntry::SetRating) && write(&Snapshot::catalogDate, &IDirEntry::SetCatalogDate)
        && link(
            &Snapshot::categories, [&](int64_t id) { return categories.AssignEntries(id, one); },
            [&](int64_t id) { return categories.RemoveEntries(id, one); })
        && link(
            &Snapshot::collections, [&](int64_t id) { return collections.AssignEntries(id, one); },
            [&](int64_t id) { return collections.RemoveEntries(id, one); })
        && link(
            &Snapshot::keywords, [&](int64_t id) { return keywords.AssignKeywords({id}, one); },
            [&](int64_t id) { return keywords.RemoveKeyword(id, one); });
}

bool CMetadataUtility::CopyCatalogMetadata(const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& target)
{
    const std::optional<Snapshot> snapshot = source == target ? std::nullopt : ReadCatalogMetadata(source);
    if (!snapshot || !ApplyCatalogMetadata(target, *snapshot))
        return false;
    if (!source->IsMetadataPending(LoadMode::Catalog))
        EndWaitingIfWritten(target);
    return true;
}

bool CMetadataUtility::ClearCatalogMetadata(const DirEntryRefCountPtr& entry)
{
    if (!TakesCatalogMetadata(entry))
        return true; // it has nothing
    const std::optional<Snapshot> has = ReadCatalogMetadata(entry);
    return has && ApplyCatalogMetadata(entry, {.label = has->label});
}

CDBAssetRec CMetadataUtility::ReadLastWords(const IDirEntry& entry)
{
    using namespace AssetField;
    constexpr Mask fields = CAPTION | NOTES | AUTHOR | LABEL | RATING | ORVDBLMT;
    CDBAssetRec record;
    const int64_t assetID = entry.GetAssetID(LoadMode::Catalog);
    const bool isRead = assetID != 0
        && entry.GetDataManager()->GetDatabase()->Insist(
               CDatabaseRequestManager::GetAssetInfo, assetID, fields, CDBIDVector(), record)
            == CatalogResult::Done;
    return isRead ? record : CDBAssetRec();
}

CMetadataUtility::LastWords CMetadataUtility::CopyLastWords(
    const DirEntryRefCountPtr& source, const DirEntryRefCountPtr& copy, std::optional<CDBAssetRec>& heard)
{
    if (!TakesCatalogMetadata(source) || !TakesCatalogMetadata(copy)
        || !source->IsMetadataPending(LoadMode::CatalogAgain))
        return LastWords::None;
    // The catalog may have been busy: what it gets now may have been said before the copy's record was made.
    const CDBAssetRec last = ReadLastWords(*source);
    if (last.ORVDBLMT == orv::FileTime::None)
        return LastWords::Refused;
    const bool isLater = last.ORVDBLMT > ReadLastWords(*copy).ORVDBLMT;
    if (heard ? last.ORVDBLMT == heard->ORVDBLMT : !isLater)
        return LastWords::None;
    const CDBAssetRec before = std::exchange(heard, last).value_or(CDBAssetRec());
    const std::optional<Snapshot> said = ReadCatalogMetadata(source);
    std::optional<Snapshot> all = ReadCatalogMetadata(copy);
    if (!said || !all)
        return LastWords::Refused;
    const auto take = [&](auto& value, auto column) {
        if (last.*column != before.*column && (isLater || value == before.*column))
            value = last.*column;
    };
    take(all->caption, &CDBAssetRec::CAPTION);
    take(all->notes, &CDBAssetRec::NOTES);
    take(all->author, &CDBAssetRec::AUTHOR);
    take(all->label, &CDBAssetRec::LABEL);
    take(all->rating, &CDBAssetRec::RATING);
    for (const auto ids : {&Snapshot::categories, &Snapshot::collections, &Snapshot::keywords})
        ((*all).*ids).insert(((*said).*ids).begin(), ((*said).*ids).end());
    return ApplyCatalogMetadata(copy, *all) ? LastWords::Copied : LastWords::Refused;
}
