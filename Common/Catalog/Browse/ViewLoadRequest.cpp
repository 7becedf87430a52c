#include "Common/Catalog/Browse/ViewLoadRequest.h"

#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Metadata/MetadataValue.h"

namespace {

using namespace AssetField;

// Always read: one look at a row gives them all.
constexpr Mask Always
    = ForList | SIZE | FTMODIFIED | LMTSCNCMPL | HASEXIFSCN | WIDTH | HEIGHT | ORVDBUPOFF | ISORPHAN | ISTHMBROT;
constexpr Mask Overlays
    = Memberships | HasText | RATING | TAGGED | LABEL | DEVELOPED | IMGEDITED | SNAPSHOTS | HASASAUDIO | FACEEBDPD;

bool IsOfFile(int field)
{
    return field < 0 || (field >= MDSF_FILE_NAME && field <= MDSF_FILE_HIDDEN) || field == MDSF_FILE_PARENTFOLDER;
}

} // namespace

CMetadataHandler::LoadRequest MakeLoadRequest(const CMetadataHandler& fields, const ViewDataRequest& view)
{
    CMetadataHandler::LoadRequest request = MakeOrderLoadRequest(fields, view);
    request.fields |= Always;
    for (const int property : view.properties)
        fields.AddToLoadRequest(property, request);
    if (view.showOverlays) {
        request.fields |= Overlays;
        fields.AddToLoadRequest(MDSF_EXIF_GPSLATITUDE, request);
        fields.AddToLoadRequest(MDSF_EXIF_GPSLONGITUDE, request);
    }
    return request;
}

CMetadataHandler::LoadRequest MakeOrderLoadRequest(const CMetadataHandler& fields, const ViewDataRequest& view)
{
    CMetadataHandler::LoadRequest request;
    for (const int field : {view.sort.field, view.groupProperty})
        if (!IsOfFile(field))
            fields.AddToLoadRequest(field, request);
    if (view.sort.manual == ListingSort::Manual::Folder)
        request.fields |= SORT_ORDER;
    if (view.groupProperty == MDSF_DB_ISDEVELOPED)
        request.fields |= IMGEDITED;
    return request;
}

bool OrderNeedsFileFacts(const ViewDataRequest& view)
{
    const auto isFact = [](int field) { return field >= MDSF_FILE_SIZE && field <= MDSF_FILE_HIDDEN; };
    return isFact(view.sort.field) || isFact(view.groupProperty);
}

void LoadRecordsInParts(CDataManager& dataManager, const CDirRefTable& entries,
    const CMetadataHandler::LoadRequest& request, const std::stop_token& quit, KnownFacts known)
{
    const CReadWhileWanted reading(quit);
    const auto isLoaded = [&](const IDirEntry& entry) {
        const CDBAssetRec& record = *entry.LockRecord();
        const bool hasAll = record.ASSET_ID != 0 && (record.LoadedFields & request.fields) == request.fields
            && std::ranges::all_of(request.fieldIDs, [&](int64_t id) { return record.FieldValues.Find(id); });
        entry.UnlockRecord();
        return hasAll;
    };
    constexpr int atOnce = 1000;
    for (int next = 0; next < entries.GetCount() && !quit.stop_requested();) {
        CDirRefTable some;
        for (; next < entries.GetCount() && some.GetCount() < atOnce && !quit.stop_requested(); ++next)
            if (known == KnownFacts::AreRenewed || !isLoaded(*entries[next]))
                some.Add(entries[next]);
        some.LoadRecords(dataManager, request.fields, request.fieldIDs);
    }
}

void LoadValuesBesideRecords(const CDirRefTable& entries, const std::set<int>& fields, const std::stop_token& quit)
{
    for (const int field : fields) {
        const bool isAssigned
            = field == MDSF_DB_KEYWORDS || field == MDSF_DB_CATEGORIES || field == MDSF_DB_COLLECTIONS;
        if (!isAssigned
            && (field < 0 || field >= MetadataTagCount || GetFieldInfo(field).source != FieldSource::MakerNote))
            continue;
        MetadataValue value;
        for (const DirEntryRefCountPtr& entry : entries)
            if (!quit.stop_requested() && entry->GetAssetID(LoadMode::Loaded) != 0)
                entry->GetMetadata(field, value, LoadMode::Catalog);
    }
}
