#include "Common/Catalog/Model/EmbedCatalogData.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/EntryAssets.h"
#include "Common/Metadata/AssignedPaths.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Sidecar.h"
#include "Common/Platform/ContainedFiles.h"
#include "Common/Utils/PathUtils.h"

using Request = CDatabaseRequestManager;

namespace {

constexpr AssetField::Mask s_fields = AssetField::NAME | AssetField::FILE_TP_ID | AssetField::RATING | AssetField::LABEL
    | AssetField::CAPTION | AssetField::AUTHOR | AssetField::NOTES | AssetField::ORVDATE | AssetField::TAGGED
    | AssetField::HASORVDBSC;
constexpr AssetField::Mask s_pending = AssetField::ORVDBUPOFF | AssetField::FACEEBDPD;

DirEntryRefCountPtr OwnerOf(const DirEntryRefCountPtr& entry)
{
    return entry && entry->IsLink() ? entry->GetLinkTarget() : entry;
}

// Nothing when the catalog can't tell all of it: the file then keeps what it has.
std::optional<QStringList> ReadPaths(CDataManager& dataManager, int64_t assetID, METADATA_TAG tag, const auto& request)
{
    std::map<int64_t, LinkStatus> status;
    if (dataManager.GetDatabase()->Insist(request, CDBIDVector{assetID}, status) != CatalogResult::Done)
        return {};
    MetadataValue::Assignments assignments;
    for (const auto& [id, how] : status)
        assignments.push_back({id, static_cast<int64_t>(how)});
    QStringList paths;
    MetadataValue value;
    if (!assignments.empty()
        && !(value.SetKeywordList(&dataManager.GetFieldDefinition(tag), assignments, &dataManager)
            && (tag == MDSF_DB_KEYWORDS ? value.GetKeywordPaths(paths) : value.GetStrings(paths))))
        return {};
    if (paths.size() != static_cast<qsizetype>(assignments.size()) || paths.contains(QString()))
        return {};
    paths.sort();
    return paths;
}

struct Said {
    CDBAssetRec record;
    OrvMetadata values; // an item without texts removes what the file has
};

std::optional<Said> ReadWhatPeopleSaid(CDataManager& dataManager, int64_t assetID)
{
    Said said;
    if (dataManager.GetDatabase()->Insist(Request::GetAssetInfo, assetID, s_fields, CDBIDVector(), said.record)
        != CatalogResult::Done)
        return {};
    const auto keywords = ReadPaths(dataManager, assetID, MDSF_DB_KEYWORDS, Request::GetKeywordStatusList);
    const auto categories = ReadPaths(dataManager, assetID, MDSF_DB_CATEGORIES, Request::GetCategoryStatusList);
    const auto collections = ReadPaths(dataManager, assetID, MDSF_DB_COLLECTIONS, Request::GetCollectionStatusList);
    if (!keywords || !categories || !collections)
        return {};

    const CDBAssetRec& record = said.record;
    const auto set = [&](OwnKey key, const QString& text) {
        said.values.Set(key, text.isEmpty() ? QStringList() : QStringList{text});
    };
    set(OwnKey::Rating, record.RATING > 0 ? QString::number(record.RATING) : QString());
    set(OwnKey::Label, record.LABEL);
    set(OwnKey::Caption, record.CAPTION);
    set(OwnKey::Author, record.AUTHOR);
    set(OwnKey::Notes, record.NOTES);
    set(OwnKey::Date, IsFileTimeEmpty(record.ORVDATE) ? QString() : FormatIsoDate(record.ORVDATE));
    set(OwnKey::Tagged, record.TAGGED == TriState::Yes ? QString::number(1) : QString());
    said.values.Set(OwnKey::Keywords, *keywords);
    set(OwnKey::Categories, categories->join(u','));
    set(OwnKey::Collections, collections->join(u','));
    return said;
}

bool HasSameValues(const OrvMetadata& one, const OrvMetadata& other)
{
    return std::equal(one.begin(), one.end(), other.begin(), other.end(),
        [](const OrvMetadataItem& a, const OrvMetadataItem& b) { return a.key == b.key && a.texts == b.texts; });
}

QStringList GetSorted(const OrvMetadata& values, OwnKey key)
{
    const OrvMetadataItem* const item = values.FindItem(key);
    QStringList texts = item ? item->texts : QStringList();
    if (key == OwnKey::Categories || key == OwnKey::Collections)
        texts = ReadAssignedPaths(texts.value(0));
    texts.removeAll(QString());
    texts.sort();
    return texts;
}

QString JoinPaths(const QString& one, const QString& other)
{
    QStringList paths = ReadAssignedPaths(one) + ReadAssignedPaths(other);
    paths.removeDuplicates();
    return paths.join(u',');
}

// No scan has taken over yet what this file says: the catalog's silence means nothing, and both lists count.
OrvMetadata JoinWithFile(const OrvMetadata& values, const OrvMetadata& ofFile)
{
    OrvMetadata joined;
    for (const OrvMetadataItem& item : values) {
        const OrvMetadataItem* const known = ofFile.FindItem(item.key);
        QStringList texts = item.texts;
        if (known && item.key == OwnKey::Keywords)
            texts += known->texts;
        else if (known && (item.key == OwnKey::Categories || item.key == OwnKey::Collections))
            texts = {JoinPaths(item.GetText(), known->GetText())};
        texts.removeAll(QString());
        texts.removeDuplicates();
        if (!texts.isEmpty())
            joined.Set(item.key, texts);
    }
    return joined;
}

orv::Result<> Write(const QString& path, const OrvMetadata& values, IfNoRoom ifNoRoom)
{
    if (values.IsEmpty())
        return {};
    const MetadataChanges changes{.own = &values};
    auto written = WriteFileMetadata(path, changes);
    if (written || ifNoRoom == IfNoRoom::Fail || written.error().code != static_cast<int>(orv::MetaResult::Format))
        return written;
    return WriteSidecar(path, changes);
}

// False when the catalog couldn't note it. What was changed since it was read goes on waiting.
bool EndWaiting(CDataManager& dataManager, int64_t assetID, const OrvMetadata& written)
{
    for (int attempt = 0; attempt < 20; ++attempt) {
        std::optional<Said> now = ReadWhatPeopleSaid(dataManager, assetID);
        if (!now)
            return false;
        if (!HasSameValues(now->values, written))
            return true;
        now->record.ASSET_ID = assetID;
        now->record.ORVDBUPOFF = TriState::No;
        now->record.ChangedFields = AssetField::ORVDBUPOFF;
        // What was left out of the catalog can't be told from ours any more: the next scan takes it over.
        if (now->record.HASORVDBSC == TriState::No) {
            now->record.HASORVDBSC = TriState::Unset;
            now->record.ChangedFields |= AssetField::HASORVDBSC;
        }
        const CatalogResult result = dataManager.GetDatabase()->Insist(Request::EditAsset, now->record);
        if (result != CatalogResult::RecordChanged) // else somebody was faster, perhaps with a new rating
            return result == CatalogResult::Done;
    }
    return false;
}

// Files that are there, and aren't members of an archive or the like: nothing can be written into those.
CDirRefTable GetFilesOfDisks(const CDirRefTable& entries)
{
    return entries.Filter([](const IDirEntry& entry) {
        return !entry.IsFolder() && entry.Exists(true) && !orv::FindContainer(orv::GetParentPath(entry.GetPath()));
    });
}

} // namespace

orv::Result<> EmbedCatalogData(const DirEntryRefCountPtr& listed, IfNoRoom ifNoRoom)
{
    const DirEntryRefCountPtr entry = OwnerOf(listed);
    if (!entry || !entry->Exists(true))
        return orv::Failure("the file isn't there", ENOENT);
    CDataManager& dataManager = *entry->GetDataManager();
    const int64_t assetID = dataManager.GetDatabase() ? entry->GetAssetID(LoadMode::Catalog) : 0;
    if (assetID == 0)
        return {}; // nobody has said anything
    const std::optional<Said> said = ReadWhatPeopleSaid(dataManager, assetID);
    if (!said)
        return orv::Failure("the catalog doesn't answer", EBUSY);

    const QString path = entry->GetPath();
    OrvMetadata values = said->values;
    if (said->record.HASORVDBSC != TriState::Yes) {
        const auto list = ReadFileMetadata(path, 1U << orv::kXmp);
        if (!list)
            return tl::unexpected(list.error());
        values = JoinWithFile(values, (*list)->GetOwn());
    }
    if (auto written = Write(path, values, ifNoRoom); !written)
        return written;
    entry->WriteMetadataFields({}); // nothing more: its record learns the file's new size and time
    if (!EndWaiting(dataManager, assetID, said->values))
        return orv::Failure("the catalog couldn't note that the file was written", EBUSY);
    CDirRefTable({entry}).LoadRecords(dataManager, AssetField::ORVDBUPOFF);
    return {};
}

void EndWaitingIfWritten(const DirEntryRefCountPtr& entry)
{
    CDataManager& dataManager = *entry->GetDataManager();
    const int64_t assetID = entry->GetAssetID(LoadMode::Catalog);
    const std::optional<Said> said = assetID == 0 ? std::nullopt : ReadWhatPeopleSaid(dataManager, assetID);
    const auto list = ReadFileMetadata(entry->GetPath(), 1U << orv::kXmp);
    if (!said || !list)
        return;
    const OrvMetadata ofFile = (*list)->GetOwn();
    const bool isWritten = std::ranges::all_of(said->values, [&](const OrvMetadataItem& item) {
        return item.key == OwnKey::Date || GetSorted(said->values, item.key) == GetSorted(ofFile, item.key);
    });
    if (isWritten && EndWaiting(dataManager, assetID, said->values))
        CDirRefTable({entry}).LoadRecords(dataManager, AssetField::ORVDBUPOFF);
}

std::optional<PendingEntries> FindPendingEntries(CDataManager& dataManager, const std::function<bool()>& isCancelled)
{
    CDatabaseAccess* const database = dataManager.GetDatabase();
    CDBIDVector ofCatalog, ofFaces, ofBoth;
    if (!database
        || database->Insist(Request::GetAssetIDsForEmbedPending, ofCatalog, ofFaces, ofBoth) != CatalogResult::Done)
        return {};
    std::map<int64_t, DirEntryRefCountPtr> folders;
    const auto find = [&](const CDBIDVector& ids) {
        CDirRefTable entries;
        for (const int64_t id : ids) {
            CDBAssetRec record;
            if (isCancelled())
                break;
            if (!database->Do(Request::GetAssetInfo, id, AssetField::Mask(AssetField::FOLDER_ID | AssetField::NAME),
                    CDBIDVector(), record)
                || record.FOLDER_ID == 0)
                continue;
            DirEntryRefCountPtr& folder = folders[record.FOLDER_ID];
            if (!folder)
                folder = dataManager.GetEntryForFolderId(record.FOLDER_ID);
            entries.Add(dataManager.GetEntryFactory().GetChildEntry(folder, record.NAME));
        }
        return GetFilesOfDisks(entries);
    };
    PendingEntries pending{find(ofCatalog), find(ofFaces)};
    const CDirRefTable both = find(ofBoth);
    pending.ofCatalog.AppendTable(both);
    pending.ofFaces.AppendTable(both);
    for (CDirRefTable* const entries : {&pending.ofCatalog, &pending.ofFaces})
        if (!entries->LoadRecords(dataManager, s_pending))
            return {};
    return isCancelled() ? std::nullopt : std::optional(pending);
}

std::optional<PendingEntries> FindPendingEntries(CDataManager& dataManager, const CDirRefTable& among)
{
    if (!CDirRefTable(among).LoadRecords(dataManager, s_pending))
        return {};
    const CDirRefTable known = GetFilesOfDisks(FindAssets(among).entries);
    return PendingEntries{.ofCatalog = known.Filter([](const IDirEntry& entry) { return entry.IsMetadataPending(); }),
        .ofFaces = known.Filter([](const IDirEntry& entry) {
            MetadataValue value;
            return entry.GetMetadata(MDSF_DB_FACEDATAPENDING, value, LoadMode::Loaded);
        })};
}

bool SetMetadataPending(const CDirRefTable& entries, bool isPending)
{
    if (entries.IsEmpty())
        return true;
    CDataManager& dataManager = *entries[0]->GetDataManager();
    CatalogedEntries assets = FindAssets(entries);
    return assets.areWhole
        && (assets.ids.IsEmpty()
            || (dataManager.GetDatabase()->ChangeAssets(
                    assets.ids, {.ORVDBUPOFF = ToTriState(isPending), .ChangedFields = AssetField::ORVDBUPOFF})
                && assets.entries.LoadRecords(dataManager, AssetField::ORVDBUPOFF)));
}
