// What a directory entry reads from the catalog and writes into it.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/CDirEntry.h"
#include "Common/Catalog/Model/AssetFields.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/ResourceLibrary.h"

using namespace Qt::StringLiterals;

namespace {

bool CanEmbedLater(const IDirEntry& entry)
{
    const DirEntryRefCountPtr parent = entry.GetParent();
    const auto folder = parent ? parent->GetFolder() : nullptr;
    return !entry.IsXmpFile()
        && !(folder && (!folder->IsFileSystem() || folder->GetVolumeType(*parent) == orv::VolumeType::Optical));
}

} // namespace

CAsset& CDirEntry::Asset() const
{
    const std::lock_guard lock(m_lock);
    if (!m_pAsset)
        m_pAsset = std::make_unique<CAsset>(*this);
    return *m_pAsset;
}

CAsset* CDirEntry::LoadedAsset() const
{
    const std::lock_guard lock(m_lock);
    return m_pAsset.get();
}

// ---- ids

int64_t CDirEntry::GetAssetID(LoadMode mode) const
{
    return OfTarget<int64_t>([&](const CDirEntry& entry) -> int64_t {
        CAsset* const asset = mode == LoadMode::Loaded ? entry.LoadedAsset() : &entry.Asset();
        return asset ? asset->GetAssetID(mode) : 0;
    });
}

int64_t CDirEntry::GetFolderID(bool create) const
{
    const DirEntryRefCountPtr parent = GetParent();
    return parent ? parent->GetCatalogFolderID(create) : 0;
}

int64_t CDirEntry::GetFileTypeID() const
{
    if (IsFolder())
        return FolderItemType;
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    return database ? database->GetFileTypeIDByExtension(orv::GetExtension(GetName())) : 0;
}

int64_t CDirEntry::GetCatalogFolderID(bool create) const
{
    const auto folder = GetFolder();
    return folder ? folder->GetFolderRecord(*this, create).FOLDER_ID : 0;
}

bool CDirEntry::IsExcluded() const
{
    if (const auto folder = GetFolder())
        return folder->IsExcluded(*this);
    const DirEntryRefCountPtr parent = GetParent();
    return parent && parent->IsExcluded();
}

bool CDirEntry::SetExclusionState(bool excluded)
{
    const auto folder = GetFolder();
    if (!folder || (IsExcluded() != excluded && !folder->SetExclusionState(*this, excluded)))
        return false;
    m_pDataManager->ForgetRecords(Self());
    return IsExcluded() == excluded; // its drive may keep it out all the same
}

FolderSortOrder CDirEntry::GetFolderSortOrder() const
{
    const auto folder = GetFolder();
    return folder ? folder->GetSortOrder(*this) : FolderSortOrder();
}

bool CDirEntry::SetFolderSortOrder(FolderSortOrder order)
{
    const auto folder = GetFolder();
    return folder && folder->SetSortOrder(*this, order);
}

bool CDirEntry::IsCatalogable() const
{
    return m_pDataManager->GetDatabase() && !IsExcluded();
}

// ---- numbers of the picture

std::optional<int> CDirEntry::GetWidth(LoadMode mode) const
{
    return OfRecord<std::optional<int>>(AssetField::WIDTH, mode,
        [](const CDBAssetRec& record) { return record.WIDTH > 0 ? std::optional(record.WIDTH) : std::nullopt; });
}

std::optional<int> CDirEntry::GetHeight(LoadMode mode) const
{
    return OfRecord<std::optional<int>>(AssetField::HEIGHT, mode,
        [](const CDBAssetRec& record) { return record.HEIGHT > 0 ? std::optional(record.HEIGHT) : std::nullopt; });
}

std::optional<int> CDirEntry::GetBitDepth(LoadMode mode) const
{
    return OfRecord<std::optional<int>>(AssetField::BPP, mode,
        [](const CDBAssetRec& record) { return record.BPP > 0 ? std::optional(record.BPP) : std::nullopt; });
}

std::optional<int> CDirEntry::GetPageCount(LoadMode mode) const
{
    return OfRecord<std::optional<int>>(AssetField::NUM_PAGES, mode, [](const CDBAssetRec& record) {
        return record.NUM_PAGES > 0 ? std::optional(record.NUM_PAGES) : std::nullopt;
    });
}

QString CDirEntry::GetPixelSizeText(LoadMode mode) const
{
    const int width = GetWidth(mode).value_or(0), height = GetHeight(mode).value_or(0);
    return width && height ? u"%1x%2"_s.arg(width).arg(height) : QString();
}

QString CDirEntry::GetImageInfoText(LoadMode mode) const
{
    const QString size = GetPixelSizeText(mode);
    const int pages = GetPageCount(mode).value_or(0), depth = GetBitDepth(mode).value_or(0);
    if (size.isEmpty() || pages <= 0 || depth <= 0)
        return {};
    return (pages == 1 ? QString() : u"%1@"_s.arg(pages)) + size + u'x'
        + (depth > 8 ? u"%1b"_s.arg(depth) : QString::number(1 << depth));
}

QString CDirEntry::GetOrientationText(LoadMode mode) const
{
    const int width = GetWidth(mode).value_or(0), height = GetHeight(mode).value_or(0);
    return width && height
        ? orv::Str(height >= width ? orv::TextId(18093, "Portrait") : orv::TextId(18092, "Landscape"))
        : QString();
}

QString CDirEntry::GetUncompressedSizeText(LoadMode mode) const
{
    const int64_t bits = int64_t{GetWidth(mode).value_or(0)} * GetHeight(mode).value_or(0)
        * GetBitDepth(mode).value_or(0) * GetPageCount(mode).value_or(0);
    return bits > 0 ? orv::FormatNumberForLocale((bits / 8 + 1023) / 1024) + u' ' + orv::Str(18232, "KB") : QString();
}

bool CDirEntry::HasFlag(AssetField::Mask field, TriState CDBAssetRec::*member, LoadMode mode) const
{
    return OfRecord<bool>(field, mode, [=](const CDBAssetRec& record) { return record.*member == TriState::Yes; });
}

bool CDirEntry::HasEmbeddedColorProfile(LoadMode mode) const
{
    return HasFlag(AssetField::HASEMCPROF, &CDBAssetRec::HASEMCPROF, mode);
}

bool CDirEntry::IsThumbnailRotated(LoadMode mode) const
{
    return HasFlag(AssetField::ISTHMBROT, &CDBAssetRec::ISTHMBROT, mode);
}

orv::FileTime CDirEntry::GetExifDate(LoadMode mode) const
{
    return OfRecord<orv::FileTime>(
        AssetField::EXIFDATE, mode, [](const CDBAssetRec& record) { return record.EXIFDATE; });
}

// ---- what people say about it

int CDirEntry::GetRating(LoadMode mode) const
{
    return OfRecord<int>(AssetField::RATING, mode, [](const CDBAssetRec& record) { return record.RATING; });
}

QString CDirEntry::GetLabel(LoadMode mode) const
{
    return OfRecord<QString>(AssetField::LABEL, mode, [](const CDBAssetRec& record) { return record.LABEL; });
}

bool CDirEntry::IsTagged(LoadMode mode) const
{
    return HasFlag(AssetField::TAGGED, &CDBAssetRec::TAGGED, mode);
}

QString CDirEntry::GetCaption(LoadMode mode) const
{
    return OfRecord<QString>(AssetField::CAPTION, mode, [](const CDBAssetRec& record) { return record.CAPTION; });
}

QString CDirEntry::GetAuthor(LoadMode mode) const
{
    return OfRecord<QString>(AssetField::AUTHOR, mode, [](const CDBAssetRec& record) { return record.AUTHOR; });
}

QString CDirEntry::GetNotes(LoadMode mode) const
{
    return OfRecord<QString>(AssetField::NOTES, mode, [](const CDBAssetRec& record) { return record.NOTES; });
}

orv::FileTime CDirEntry::GetCatalogDate(LoadMode mode) const
{
    return OfRecord<orv::FileTime>(AssetField::ORVDATE, mode, [](const CDBAssetRec& record) { return record.ORVDATE; });
}

// What is changed here waits from then on to be written into the file, unless that is done at once.
template<class Value>
bool CDirEntry::SetOwnValue(METADATA_TAG tag, Value CDBAssetRec::*member, const Value& value, StoreMode mode) const
{
    return OfTarget<bool>([&](const CDirEntry& entry) {
        if (mode != StoreMode::Record && !SetApartBeforeScan(CDirRefTable({entry.Self()})))
            return false;
        const AssetField::Mask field = GetFieldInfo(tag).assetBit;
        CAsset& asset = entry.Asset();
        const CCatalogAnswers answers;
        const Value before
            = asset.Get<Value>(field, mode == StoreMode::Record ? LoadMode::Loaded : LoadMode::CatalogAgain,
                [=](const CDBAssetRec& record) { return record.*member; });
        const bool isSame = answers.AreComplete() && before == value;
        const auto change = [&](CDBAssetRec& record) { record.*member = value; };

        if (mode == StoreMode::FileAndCatalog) {
            asset.Set(field, StoreMode::Record, change);
            if (const_cast<CDirEntry&>(entry).WriteMetadataFields({tag}))
                return true;
            asset.Set(field, StoreMode::Record, [&](CDBAssetRec& record) { record.*member = before; });
            return false;
        }
        const auto& marksTags = BrowseHost().GetEmbedPendingForTagged;
        if (isSame || !CanEmbedLater(entry) || (tag == MDSF_DB_ISTAGGED && !(marksTags && marksTags())))
            return asset.Set(field, mode, change);
        return asset.Set(field | AssetField::ORVDBUPOFF | AssetField::ORVDBLMT, mode, [&](CDBAssetRec& record) {
            change(record);
            record.ORVDBUPOFF = TriState::Yes;
            record.ORVDBLMT = GetCurrentFileTime();
        });
    });
}

bool CDirEntry::SetRating(int rating, StoreMode mode)
{
    return SetOwnValue(MDSF_DB_RATING, &CDBAssetRec::RATING, std::clamp(rating, 0, 5), mode);
}

bool CDirEntry::SetLabel(const QString& label, StoreMode mode)
{
    return SetOwnValue(MDSF_DB_LABEL, &CDBAssetRec::LABEL, label, mode);
}

bool CDirEntry::SetTagged(bool tagged, StoreMode mode)
{
    return SetOwnValue(MDSF_DB_ISTAGGED, &CDBAssetRec::TAGGED, ToTriState(tagged), mode);
}

bool CDirEntry::SetCaption(const QString& text, StoreMode mode)
{
    return SetOwnValue(MDSF_DB_CAPTION, &CDBAssetRec::CAPTION, text, mode);
}

bool CDirEntry::SetAuthor(const QString& text, StoreMode mode)
{
    return SetOwnValue(MDSF_DB_AUTHOR, &CDBAssetRec::AUTHOR, text, mode);
}

bool CDirEntry::SetNotes(const QString& text, StoreMode mode)
{
    return SetOwnValue(MDSF_DB_NOTES, &CDBAssetRec::NOTES, text, mode);
}

bool CDirEntry::SetCatalogDate(orv::FileTime time, StoreMode mode)
{
    return SetOwnValue(MDSF_DB_DATE, &CDBAssetRec::ORVDATE, time, mode);
}

// ---- its places in the catalog

bool CDirEntry::IsCategorized(LoadMode mode) const
{
    return OfRecord<bool>(AssetField::Memberships, mode, [](const CDBAssetRec& record) { return record.InCategory; });
}

bool CDirEntry::IsInCollection(LoadMode mode) const
{
    return OfRecord<bool>(AssetField::Memberships, mode, [](const CDBAssetRec& record) { return record.InCollection; });
}

bool CDirEntry::HasKeywords(LoadMode mode) const
{
    return OfRecord<bool>(AssetField::Memberships, mode, [](const CDBAssetRec& record) { return record.HasKeywords; });
}

bool CDirEntry::HasDescription(LoadMode mode) const
{
    return OfRecord<bool>(AssetField::HasText, mode, [](const CDBAssetRec& record) { return record.HasText; });
}

bool CDirEntry::HasGpsPosition(LoadMode mode) const
{
    MetadataValue value;
    return GetMetadata(MDSF_EXIF_GPSLATITUDE, value, mode) && GetMetadata(MDSF_EXIF_GPSLONGITUDE, value, mode);
}

bool CDirEntry::IsMetadataPending(LoadMode mode) const
{
    return HasFlag(AssetField::ORVDBUPOFF, &CDBAssetRec::ORVDBUPOFF, mode);
}

bool CDirEntry::IsOrphan(LoadMode mode) const
{
    return HasFlag(AssetField::ISORPHAN, &CDBAssetRec::ISORPHAN, mode);
}

bool CDirEntry::IsScanned() const
{
    return OfRecord<bool>(AssetField::LMTSCNCMPL, LoadMode::Loaded,
        [](const CDBAssetRec& record) { return !IsFileTimeEmpty(record.LMTSCNCMPL); });
}

int CDirEntry::GetSortOrder() const
{
    const auto order = OfRecord<std::optional<int>>(AssetField::SORT_ORDER, LoadMode::Loaded,
        [](const CDBAssetRec& record) { return std::optional(record.SORT_ORDER); });
    return order.value_or(-1);
}

int CDirEntry::GetCategorySortOrder() const
{
    const CAsset* const asset = LoadedAsset();
    return asset ? asset->categorySortOrder.load() : -1;
}

int CDirEntry::GetCollectionSortOrder() const
{
    const CAsset* const asset = LoadedAsset();
    return asset ? asset->collectionSortOrder.load() : -1;
}

bool CDirEntry::SetSortOrder(int order, StoreMode mode)
{
    return Asset().Set(AssetField::SORT_ORDER, mode, [=](CDBAssetRec& record) { record.SORT_ORDER = order; });
}

bool CDirEntry::SetCategorySortOrder(int order, int64_t categoryId, StoreMode mode)
{
    Asset().categorySortOrder = order;
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    return mode == StoreMode::Record
        || (database
            && database->Do(CDatabaseRequestManager::SetSortOrder, categoryId, GetAssetID(LoadMode::Catalog), order));
}

bool CDirEntry::SetCollectionSortOrder(int order, int64_t collectionId, StoreMode mode)
{
    Asset().collectionSortOrder = order;
    CDatabaseAccess* const database = m_pDataManager->GetDatabase();
    return mode == StoreMode::Record
        || (database
            && database->Do(
                CDatabaseRequestManager::SetCollectionSortOrder, collectionId, GetAssetID(LoadMode::Catalog), order));
}

// ---- its record

CDBAssetRec* CDirEntry::LockRecord() const
{
    return Asset().Lock();
}

void CDirEntry::UnlockRecord() const
{
    Asset().Unlock();
}

void CDirEntry::MergeRecord(const CDBAssetRec& record)
{
    Asset().Merge(record, record.LoadedFields);
}

bool CDirEntry::CommitRecord(bool addIfMissing)
{
    return Asset().Commit(addIfMissing, CAsset::FileFacts::AreRenewed);
}

bool CDirEntry::NoteInCatalog(AssetField::Mask fields, const std::function<void(CDBAssetRec&)>& change)
{
    return Asset().Set(fields, StoreMode::Catalog, change);
}

void CDirEntry::ClearScanTime()
{
    NoteInRecord(AssetField::LMTSCNCMPL, [](CDBAssetRec& record) { record.LMTSCNCMPL = FileTime::None; });
}

void CDirEntry::ForgetRecord()
{
    std::unique_lock lock(m_lock);
    const std::shared_ptr<CVirtualFolder> folder = m_pFolder;
    CAsset* const asset = m_pAsset.get();
    lock.unlock();
    if (folder)
        folder->ForgetRecord();
    if (asset)
        asset->Reset();
}

void CDirEntry::NoteInRecord(AssetField::Mask fields, const std::function<void(CDBAssetRec&)>& change) const
{
    RefreshFileInfo();
    Asset().Set(fields, StoreMode::Record, change);
    if (IsCatalogable() && !Asset().Commit(true, CAsset::FileFacts::AreRenewed))
        qWarning("the catalog learns of a changed file with its next scan");
}
