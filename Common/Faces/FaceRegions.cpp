#include "Common/Faces/FaceRegions.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Catalog/Model/CDevelopedMarks.h"
#include "Common/Catalog/Model/CImageProxyUtil.h"
#include "Common/Catalog/Model/RecordMoves.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/CPersonDataManager.h"
#include "Common/Faces/Engine/CDLibFaceRecognition.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceImages.h"
#include "Common/Faces/Private/CPage.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/CKnownFile.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/CDIB.h"
#include "Common/RImage/DevelopSource.h"
#include "Common/RImage/Image.h"

#include <array>
#include <cmath>

using Request = CDatabaseRequestManager;
using Callbacks = FDH_Callbacks;
using enum FaceAssignment;

namespace {

// Regions count from the top, the catalog from the bottom.
ORVCore::CRectRelative ToBox(const FaceRegion& region)
{
    return {.x = region.x, .y = 1 - region.y - region.height, .width = region.width, .height = region.height};
}

// Files may say anything.
bool IsUsable(const FaceRegion& region)
{
    const auto isPart = [](double value) { return std::isfinite(value) && value > -1 && value < 2; };
    return region.page >= 0 && isPart(region.x) && isPart(region.y) && isPart(region.width) && isPart(region.height)
        && region.width > 0 && region.height > 0 && region.x < 1 && region.y < 1 && region.x + region.width > 0
        && region.y + region.height > 0;
}

FaceAssignment GetState(const CRegions& regions, const FaceRegion& region)
{
    if (regions.kind != CRegions::Kind::Own)
        return ByUser;
    const auto state = static_cast<FaceAssignment>(region.state);
    return state == ByUser || state == Automatic || state == Denied ? state : NotAutomatic;
}

} // namespace

std::optional<CRegions> ReadFaceRegions(const DirEntryRefCountPtr& entry, std::optional<CRegions::Kind> kind)
{
    const auto image = entry->GetImage();
    if (!image || !image->CanOpen())
        return {};
    OrvMetadata metadata = orv::GetMetadataOfPixels(*image)->GetOwn();
    if (metadata.IsEmpty()) // formats that hold no texts
        if (const auto list = ReadFileMetadata(entry->GetPath(), 1U << orv::kXmp))
            metadata = (*list)->GetOwn();
    for (const auto [key, its] :
        {std::pair(OwnKey::Regions, CRegions::Kind::Own), std::pair(OwnKey::ForeignRegions, CRegions::Kind::Foreign)})
        if (const OrvMetadataItem* const item = metadata.FindItem(key); item && (!kind || kind == its))
            if (CRegions regions = CRegions::Parse(item->GetText(), its); regions.IsValid())
                return regions.regions.empty() ? std::nullopt : std::optional(regions); // ours may say: nobody
    return {};
}

auto CFaceDataManager::ImportFaceRegions(
    const DirEntryRefCountPtr& listed, const CRegions& given, const Cancelled& cancelled) -> RegionResult
{
    const DirEntryRefCountPtr entry = listed && listed->IsLink() ? listed->GetLinkTarget() : listed;
    if (!entry || entry->IsExcluded() || !given.IsValid() || !GetCatalog() || !GetRecognition())
        return RegionResult::Failed;
    const CPathLockGuard turn(m_jobFileLocks, entry->GetPath(), cancelled);
    if (!turn.IsHeld())
        return RegionResult::Cancelled;

    using enum Callbacks::ScanContext;
    m_listeners.Tell({}, &Callbacks::workStarted, entry, Regions);
    const FileTime stamp = GetScanStamp(*entry);
    const CKnownFile file(orv::GetFileInfo(entry->GetPath()).value_or(orv::FileInfo()));
    const QString settings = CImageProxyUtil::GetSettings(*entry); // which turn and crop camera files
    Findings findings;
    std::vector<NamedFace> named;
    const auto image = OpenImageForFaces(entry);
    RegionResult result = image ? RegionResult::Done : RegionResult::Failed;
    CRegions regions = given;
    std::erase_if(regions.regions, [](const FaceRegion& region) { return !IsUsable(region); });
    std::set<int> pages;
    for (const FaceRegion& region : regions.regions)
        pages.insert(region.page);
    if (image && !pages.empty() && *pages.rbegin() >= GetPageCountForFaces(*image))
        result = RegionResult::Unreadable;

    // They were measured on the first page. A camera's preview, which is searched, may lack a few of its rows, and
    // other programs go by that.
    const QSize shown = image ? QSize(image->GetNativeWidth(0), image->GetNativeHeight(0)) : QSize();

    // Null: all of them become faces that were drawn by hand.
    const auto detection = m_pModels->Borrow(cancelled);
    if (IsCancelled(cancelled))
        result = RegionResult::Cancelled;
    for (auto page = pages.begin(); page != pages.end() && result == RegionResult::Done; ++page) {
        const orv::CDIBPtr pixels = DecodeImagePageForFaces(*image, *page, cancelled);
        if (!pixels) {
            result = IsCancelled(cancelled) ? RegionResult::Cancelled : RegionResult::Unreadable;
            break;
        }
        const auto fits = [&](bool isOnItsSide) {
            return std::ranges::any_of(std::array{shown, pixels->GetSize()},
                [&](QSize size) { return regions.HasShapeOf(isOnItsSide ? size.transposed() : size); });
        };
        // Other programs mark the picture as it is stored; here it stands upright.
        int degrees = 0;
        bool isMirrored = false;
        if (page == pages.begin() && regions.kind == CRegions::Kind::Foreign && image->GetRotation(degrees, isMirrored)
            && image->GetRemainingOrientation(*page) == 1) {
            const auto summary = ReadPictureSummary(entry->GetPath());
            const int orientation = summary ? summary->orientation : 1;
            const bool isTurnedAlready = orientation > 4 && !fits(true);
            if (orientation > 1 && !isTurnedAlready)
                regions.Turn(orientation);
        }
        image->ClearPages(false);
        if (!fits(false)) {
            result = RegionResult::OtherCrop;
            break;
        }
        MetadataValue pending;
        const bool isOlder = regions.kind == CRegions::Kind::Foreign
            || entry->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::Catalog);
        if (isOlder && !LeaveOutNamedFaces(entry, regions)) {
            result = RegionResult::Failed;
            break;
        }
        result = MatchFaceRegionsOnPage(*page, pixels, detection.get(), regions, findings, named, cancelled);
    }
    if (result == RegionResult::Done) {
        const CPathLockGuard guard(m_fileLocks, entry->GetPath()); // who edits the picture now moves them afterwards
        const auto now = orv::GetFileInfo(entry->GetPath());
        const auto last = ReadFaceRegions(entry, given.kind); // it may have been edited since they were read, too
        const bool isEdited = (now && (!file.IsStill(*now) || settings != CImageProxyUtil::GetSettings(*entry)))
            || (last && last->ToText() != given.ToText());
        if (isEdited || !SaveRegions(entry, detection ? stamp : FileTime::None, regions.kind, findings, named))
            result = RegionResult::Failed; // they may lie elsewhere
    }
    if (result != RegionResult::Done)
        TakeBack(findings);
    else
        for (const NamedFace& face : named)
            if (face.isNews && !IsCancelled(cancelled))
                PropagateLabelToNeighbours(face.descriptorID, face.personID, cancelled);

    if (result == RegionResult::Done)
        m_listeners.Tell({}, &Callbacks::facesReplaced, entry, image);
    m_listeners.Tell({}, &Callbacks::workEnded, entry, result != RegionResult::Cancelled, Regions);
    return result;
}

// A phone marks faces without a name, and another program, or a file that waits to be written, may still have one that
// was corrected here: none of them may take the place of what people said.
bool CFaceDataManager::LeaveOutNamedFaces(const DirEntryRefCountPtr& entry, CRegions& regions)
{
    std::vector<CDBFaceRec> stored;
    if (!GetCatalog()->Read(Request::GetAssetFaceList, stored, entry->GetAssetID(LoadMode::CatalogOrFile)))
        return false;
    std::erase_if(stored, [this](const CDBFaceRec& face) { return !WasNamed(face); });
    std::erase_if(regions.regions, [&](const FaceRegion& region) {
        return std::ranges::any_of(stored, [&](const CDBFaceRec& face) {
            return face.PAGE_NUM == region.page && FaceRectsOverlap(face.display, ToBox(region));
        });
    });
    return true;
}

auto CFaceDataManager::MatchFaceRegionsOnPage(int number, const orv::CDIBPtr& pixels, CFaceDetection* detection,
    const CRegions& regions, Findings& findings, std::vector<NamedFace>& named, const Cancelled& cancelled)
    -> RegionResult
{
    std::vector<DetectedFace> found;
    if (detection) {
        auto faces = detection->DetectFaces(pixels, cancelled);
        if (!faces)
            return faces.error().code == orv::IVision::Stopped ? RegionResult::Cancelled : RegionResult::Unreadable;
        found = std::move(*faces);
    }
    for (const FaceRegion& region : regions.regions) {
        if (region.page != number)
            continue;
        if (IsCancelled(cancelled))
            return RegionResult::Cancelled;
        const ORVCore::CRectRelative box = ToBox(region);
        const FaceAssignment state = GetState(regions, region);
        const PersonID personID = region.name.isEmpty() ? PersonID() : m_people.FindOrAddPerson(region.name);
        if (!region.name.trimmed().isEmpty() && personID.value == 0)
            return RegionResult::Failed;
        const bool isDrawn = regions.kind == CRegions::Kind::Own && region.isManual;
        const auto face = isDrawn
            ? found.end()
            : std::ranges::find_if(found, [&](const DetectedFace& one) { return FaceRectsOverlap(one.box, box); });
        if (face == found.end()) {
            CDBManualFaceRec& record = findings.manual.emplace_back();
            record.PAGE_NUM = number;
            record.display = box;
            record.ISMANUAL = true;
            record.personID = state == Denied ? PersonID() : personID;
            PutThumbnail(CropManualFaceThumbnail(pixels, box), record.thumbnail);
            continue;
        }
        const auto descriptor = detection->GetFaceDescriptor(pixels, *face);
        if (!descriptor)
            return RegionResult::Failed;
        CDBDetectedFaceRec record = CPage(number, pixels, true, *detection).MakeRecord(face->box);
        record.display = box;
        found.erase(face);
        AddAndAssignDescriptor(
            *descriptor, personID.value == 0 && GetSettings().recognition, record, findings, cancelled);
        if (record.DESC_ID == 0)
            return RegionResult::Failed;
        if (personID.value != 0)
            named.push_back({record.DESC_ID, personID, state, region.distance});
        findings.faces.push_back(std::move(record));
    }
    return RegionResult::Done;
}

bool CFaceDataManager::SaveRegions(const DirEntryRefCountPtr& entry, FileTime stamp, CRegions::Kind kind,
    Findings& findings, std::vector<NamedFace>& named)
{
    const CFaceCatalog& catalog = *GetCatalog();
    const int64_t assetID = entry->GetAssetID(LoadMode::CatalogOrFile);
    std::vector<CDBFaceRec> stored;
    if (assetID == 0 || !catalog.Read(Request::GetAssetFaceList, stored, assetID))
        return false;
    for (CDBDetectedFaceRec& face : findings.faces)
        face.ASSET_ID = assetID;
    for (CDBManualFaceRec& face : findings.manual)
        face.ASSET_ID = assetID;
    const std::vector<CDBDetectedFaceRec> detected = findings.faces;
    const size_t newManual = findings.manual.size();
    MetadataValue pending;
    const bool hasNews = entry->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::Catalog);
    bool isOutdated = false; // the catalog knows better than the file
    for (const CDBFaceRec& face : stored) {
        const bool isNews = kind == CRegions::Kind::Own && hasNews && WasNamed(face); // since the file was written
        if (kind == CRegions::Kind::Foreign || !IsInPicture(face) || isNews) { // others only mark some: the rest stays
            const auto isSame = [&](const CDBFaceRec& one) {
                return one.PAGE_NUM == face.PAGE_NUM && FaceRectsOverlap(one.display, face.display);
            };
            if (std::ranges::any_of(detected, isSame) || std::ranges::any_of(findings.manual, isSame))
                continue;
            isOutdated = isOutdated || isNews;
            if (face.ISMANUAL)
                static_cast<CDBFaceRec&>(findings.manual.emplace_back()) = face;
            else
                static_cast<CDBFaceRec&>(findings.faces.emplace_back()) = face;
        }
    }
    CDBIDVector unused;
    if (!catalog.Do(Request::ReplaceFacesForAsset, assetID, findings.manual, findings.faces, unused))
        return false;

    const std::vector<int64_t> removed(unused.begin(), unused.end());
    if (const auto recognition = GetRecognition()) // gone if the face data was removed meanwhile
        recognition->RemoveFaceDescriptors(removed);
    for (NamedFace& face : named)
        isOutdated = !TakeRegionName(face) || isOutdated;
    for (const CDBDetectedFaceRec& face : findings.faces)
        if (CDBRecognizedPersonRec link;
            catalog.Do(Request::GetRecognizedPersonRec, face.DESC_ID, link) && NamesFace(link.ISAUTO))
            GivePicture(m_people.GetPersonOfFace(face.DESC_ID), face.FACE_ID);
    for (const CDBManualFaceRec& face : findings.manual)
        GivePicture(m_people.GetPersonOfFace(0, face.FACE_ID), face.FACE_ID);
    if (kind == CRegions::Kind::Own) {
        if (!IsFileTimeEmpty(stamp))
            SetSearched(entry, stamp); // ours name all
        SetFacesPending(entry, isOutdated);
    }
    SetNamesLeft(entry, false);

    std::vector<int64_t> changed;
    for (const CDBDetectedFaceRec& face : findings.faces)
        changed.push_back(face.DESC_ID);
    for (size_t i = 0; i < newManual; ++i) {
        const CDBManualFaceRec& face = findings.manual[i];
        m_listeners.Tell(
            {}, &Callbacks::manualFaceAdded, entry, face.display, face.PAGE_NUM, face.FACE_ID, face.personID);
    }
    if (!changed.empty())
        m_listeners.Tell({}, &Callbacks::descriptorsChanged, changed);
    if (!removed.empty())
        m_listeners.Tell({}, &Callbacks::descriptorsRemoved, removed);
    return true;
}

bool CFaceDataManager::KnowsRegions(const DirEntryRefCountPtr& entry, const CRegions& regions)
{
    std::vector<CDBFaceRec> stored;
    const int64_t assetID = entry->GetAssetID(LoadMode::Catalog);
    if (assetID == 0 || !GetCatalog() || !GetCatalog()->Read(Request::GetAssetFaceList, stored, assetID))
        return false;
    if (MetadataValue pending; regions.kind == CRegions::Kind::Own
        && entry->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::Catalog)
        && (!stored.empty() || IsFaceDetectionUpToDate(entry, false))) // also that nobody is there
        return true;
    const auto getName = [&](const CDBFaceRec& face) {
        CDBRecognizedPersonRec link; // what was only guessed here isn't what the file knows
        const bool isGuess = !face.ISMANUAL && GetCatalog()->Do(Request::GetRecognizedPersonRec, face.DESC_ID, link)
            && (link.ISAUTO == Suggested || (link.ISAUTO == Automatic && regions.kind == CRegions::Kind::Foreign));
        return isGuess ? QString() : m_people.GetPersonNameOfFace(face.DESC_ID, face.FACE_ID);
    };
    return std::ranges::all_of(regions.regions, [&](const FaceRegion& region) {
        return !IsUsable(region) || std::ranges::any_of(stored, [&](const CDBFaceRec& face) {
            return face.PAGE_NUM == region.page && FaceRectsOverlap(face.display, ToBox(region))
                && getName(face).compare(region.name.trimmed(), Qt::CaseInsensitive) == 0;
        });
    });
}

// What people said here counts more than what a program guessed there; of two who were sure, the catalog is right.
// False: the file is wrong.
bool CFaceDataManager::TakeRegionName(NamedFace& face)
{
    CDBRecognizedPersonRec link;
    if (!GetCatalog()->Do(Request::GetRecognizedPersonRec, face.descriptorID, link)) {
        face.isNews = m_people.AssignPersonToFace(face.descriptorID, {}, face.personID, face.state, face.distance)
            && face.state == ByUser;
        return true;
    }
    const bool isOther = link.PERSON_ID != face.personID;
    if (link.ISAUTO == ByUser)
        return face.state == ByUser && !isOther;
    if (face.state == Automatic && link.ISAUTO == Denied)
        return false;
    const bool isBetter = face.state == ByUser || (face.state == Automatic && (link.ISAUTO != Automatic || isOther))
        || (face.state == Denied && (link.ISAUTO != Denied || isOther));
    if (isBetter && m_people.RenameFace(face.descriptorID, {}, face.personID, face.state, face.distance))
        face.isNews = face.state == ByUser;
    return true;
}

void CFaceDataManager::GivePicture(const std::optional<CDBPersonRec>& person, FaceID faceID)
{
    if (person && !m_people.PersonThumbnailExists(person->PERSON_ID))
        m_people.SetPersonThumbnail(person->PERSON_ID, GetCatalog()->GetFaceThumbnail(faceID));
}

// ---- back into the file

std::optional<CRegions> MakeFaceRegions(const DirEntryRefCountPtr& entry, CPersonDataManager& people)
{
    CDatabaseAccess* const database = entry->GetDataManager()->GetDatabase();
    std::vector<CDBFaceRec> faces;
    if (!database)
        return {};
    const CFaceCatalog catalog(*database);
    const QSize size = entry->GetImageDimensions();
    if (size.isEmpty() || !catalog.Read(Request::GetAssetFaceList, faces, entry->GetAssetID(LoadMode::Catalog)))
        return {};
    // The file of a camera stays undeveloped, and so do its frames: other programs know nothing of our settings.
    const QString settings = entry->CanSave() ? QString() : entry->GetDevelopSettings(LoadMode::CatalogOrFile);
    const orv::CDevelopMove toFile(orv::ReadDevelopGeometry(settings), orv::ReadDevelopGeometry({}),
        settings.isEmpty() ? size : GetUndevelopedSize(*entry));
    CRegions regions;
    regions.appliedWidth = toFile.GetSize().width();
    regions.appliedHeight = toFile.GetSize().height();
    for (const CDBFaceRec& face : faces) {
        const QRectF place = toFile.Map(ToPlace(face.display));
        if (place.isEmpty() || !orv::IsInPicture(place))
            continue;
        FaceRegion& region = regions.regions.emplace_back();
        region.page = face.PAGE_NUM;
        place.getRect(&region.x, &region.y, &region.width, &region.height);
        region.isManual = face.ISMANUAL;
        region.state = static_cast<int>(face.ISMANUAL ? ByUser : NotAutomatic);
        CDBRecognizedPersonRec link;
        if (!face.ISMANUAL && catalog.Do(Request::GetRecognizedPersonRec, face.DESC_ID, link)) {
            region.state = static_cast<int>(link.ISAUTO);
            region.distance = link.DISTANCE;
            if (!IsEmbedded(link.ISAUTO))
                continue;
        }
        region.name = people.GetPersonNameOfFace(face.DESC_ID, face.FACE_ID);
    }
    return regions;
}

bool EmbedFaceRegions(const DirEntryRefCountPtr& entry, CPersonDataManager& people)
{
    const auto regions = MakeFaceRegions(entry, people);
    if (!regions)
        return false;
    MetadataValue value;
    const CMetadataFieldDefn& field = entry->GetDataManager()->GetFieldDefinition(MDSF_DB_FACEREGIONS);
    const auto isInFile = [&](const auto key) {
        const auto list = ReadFileMetadata(entry->GetPath(), 1U << orv::kXmp);
        return list && (*list)->GetOwn().FindItem(key);
    };
    MetadataValue pending;
    const bool areRemoved = regions->regions.empty()
        && (entry->GetMetadata(MDSF_DB_FACEDATAPENDING, pending, LoadMode::Catalog) || isInFile(OwnKey::Regions));
    if (regions->regions.empty())
        value.SetEmpty(&field);
    else
        value.SetString(&field, regions->ToText());
    CFieldChanges changes;
    if (!changes.Add(value))
        return false;
    CRegions stored = *regions;
    for (FaceRegion& region : stored.regions)
        if (region.state == static_cast<int>(Denied))
            region.name.clear(); // only we know that it says who it isn't
    if (const auto summary = ReadPictureSummary(entry->GetPath()))
        stored.Turn(GetOrientationBack(summary->orientation));
    changes.SetForeignRegions(stored);
    const bool isKnown = HasItsPicture(*entry);
    if (const auto written = WriteFieldChanges(entry->GetPath(), changes); !written) {
        qWarning("the names of the faces can't be written: %s", written.error().message.c_str());
        return false;
    }
    // Others may still name who was removed here: without a word of ours, they would come back.
    if (areRemoved && isInFile(OwnKey::ForeignRegions)) {
        CFieldChanges nobody;
        value.SetString(&field, regions->ToText());
        if (!nobody.Add(value) || !WriteFieldChanges(entry->GetPath(), nobody))
            return false;
    }
    if (isKnown)                        // else the next scan tells what others have done to it
        entry->WriteMetadataFields({}); // nothing more: its record learns the file's new size and time
    if (!SetFacesPending(entry, false))
        return false;
    auto now = MakeFaceRegions(entry, people);
    if (!now)
        return true;
    now->appliedWidth = regions->appliedWidth; // only names and places count
    now->appliedHeight = regions->appliedHeight;
    return now->ToText() == regions->ToText() || SetFacesPending(entry); // somebody was named while it was written
}
