// Searches one file for faces, recognizes them, and stores what it found.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Browse/FileFacts.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/CPersonDataManager.h"
#include "Common/Faces/Engine/CDLibFaceRecognition.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceImages.h"
#include "Common/Faces/FaceShift.h"
#include "Common/Faces/Private/CPage.h"
#include "Common/Faces/TurnFaces.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/CDIB.h"
#include "Common/RImage/Image.h"

using Request = CDatabaseRequestManager;
using Callbacks = FDH_Callbacks;

namespace {

// The picture was turned, edited or restored while somebody worked on what it showed before.
bool HaveMoved(const CFaceCatalog& catalog, const std::vector<CDBFaceRec>& before, int64_t assetID)
{
    std::vector<CDBFaceRec> faces;
    return !catalog.Read(Request::GetAssetFaceList, faces, assetID)
        || std::ranges::any_of(before, [&](const CDBFaceRec& old) {
               const auto now = std::ranges::find(faces, old.FACE_ID, &CDBFaceRec::FACE_ID);
               if (now == faces.end())
                   return false;
               const ORVCore::CRectRelative &one = old.display, &other = now->display;
               return std::abs(one.x - other.x) + std::abs(one.y - other.y) + std::abs(one.width - other.width)
                   + std::abs(one.height - other.height)
                   > 1e-6; // false for what is no number: a damaged catalog may say anything
           });
}

} // namespace

CDBDetectedFaceRec CFaceDataManager::CPage::MakeRecord(const ORVCore::CRectRelative& found) const
{
    CDBDetectedFaceRec face;
    face.PAGE_NUM = number;
    face.alignment = found;
    face.display = MakeDisplayBox(found);
    PutThumbnail(CropDetectedFaceThumbnail(pixels, found), face.thumbnail);
    return face;
}

CDBNewFaceRec CFaceDataManager::CPage::MakeMoved(const CDBFaceRec& old, const Place& now) const
{
    CDBNewFaceRec face;
    static_cast<CDBFaceRec&>(face) = old;
    face.alignment = old.ISMANUAL ? old.alignment : now.found;
    face.display = now.shown;
    PutThumbnail(
        old.ISMANUAL ? CropManualFaceThumbnail(pixels, now.shown) : CropDetectedFaceThumbnail(pixels, now.found),
        face.thumbnail);
    return face;
}

auto CFaceDataManager::CPage::Find(const CDBFaceRec& face, const CFaceCatalog& catalog) const -> std::optional<Place>
{
    const orv::CDIBPtr before = catalog.GetFaceThumbnail(face.FACE_ID);
    if (!before)
        return Place{face.alignment, face.display};
    const ORVCore::CRectRelative shown = face.ISMANUAL ? face.display : AddHairAndNeck(face.alignment);
    for (int quarters = 0; quarters < 4 && IsInPicture(face); ++quarters)
        if (const auto now = CropFaceImage(pixels, TurnBox(shown, quarters)); now && LookAlike(before, now, quarters))
            return Place{TurnBox(face.alignment, quarters), TurnBox(face.display, quarters)};
    const auto part = FindPart(pixels, before);
    if (!part)
        return {};
    const ORVCore::CRectRelative found = RemoveHairAndNeck(*part);
    return Place{found, face.ISMANUAL ? *part : MakeDisplayBox(found)};
}

bool CFaceDataManager::AskForNewSearch(const DirEntryRefCountPtr& entry)
{
    std::vector<CDBFaceRec> stored;
    if (!GetCatalog() || !GetCatalog()->Read(Request::GetAssetFaceList, stored, entry->GetAssetID(LoadMode::Catalog))
        || stored.empty())
        return false;
    const bool isNoted = entry->Exists(true) && entry->CommitRecord(true); // the file was written by us
    if (!isNoted || !SetSearched(entry, FileTime::None) || !SetQueued(entry, true))
        qWarning("a picture with new pixels is only searched until the program ends");
    return true;
}

auto CFaceDataManager::DetectFacesInFile(
    const DirEntryRefCountPtr& listed, DetectionJob job, const Cancelled& cancelled) -> JobResult
{
    const DirEntryRefCountPtr entry = listed && listed->IsLink() ? listed->GetLinkTarget() : listed;
    if (!entry || !GetCatalog())
        return JobResult::NothingDone;
    if (!CanDetectFaces(*entry) || !entry->Exists(true)) {
        if (entry->GetAssetID(LoadMode::Catalog) != 0)
            SetQueued(entry, false);
        return JobResult::Done;
    }
    const FaceSettings settings = GetSettings();
    if (!job.onRequest && !settings.detection)
        return JobResult::NothingDone;

    const CPathLockGuard turn(m_jobFileLocks, entry->GetPath(), cancelled);
    if (!turn.IsHeld())
        return JobResult::Cancelled;
    const FileTime stamp = GetScanStamp(*entry);
    if (!job.force && IsFaceDetectionUpToDate(entry, settings.detectsInChangedFiles)) {
        SetQueued(entry, false);
        m_listeners.Tell({}, &Callbacks::nothingStored, entry);
        return JobResult::NothingDone;
    }
    std::vector<CDBFaceRec> stored;
    if (!GetRecognition()
        || !GetCatalog()->Read(Request::GetAssetFaceList, stored, entry->GetAssetID(LoadMode::CatalogOrFile)))
        return JobResult::NothingDone;
    // Without models nothing is written: the file is searched as soon as they are there.
    const auto detection = m_pModels->Borrow(cancelled);
    if (!detection)
        return IsCancelled(cancelled) ? JobResult::Cancelled : JobResult::NothingDone;

    using enum Callbacks::ScanContext;
    m_listeners.Tell({}, &Callbacks::workStarted, entry, Detection);
    const auto began = std::chrono::steady_clock::now();
    Findings findings;
    PageResult result = PageResult::Unreadable;
    const auto image = OpenImageForFaces(entry);
    const int pages = image ? GetPageCountForFaces(*image) : 0;
    for (int page = 0; page < pages; ++page) {
        bool isWhole = true;
        const orv::CDIBPtr pixels = DecodeImagePageForFaces(*image, page, cancelled, &isWhole);
        image->ClearPages(false);
        result = IsCancelled(cancelled) ? PageResult::Cancelled
            : !pixels                   ? PageResult::Unreadable
                                        : DetectFacesOnPage({page, pixels, isWhole, *detection}, stored,
                                            job.recognize || settings.recognition, findings, cancelled);
        if (result != PageResult::Done)
            break;
    }
    bool isSaved = false;
    if (result == PageResult::Done) {
        const CPathLockGuard guard(m_fileLocks, entry->GetPath());
        if (!stored.empty() && HaveMoved(*GetCatalog(), stored, entry->GetAssetID(LoadMode::Catalog))) {
            findings.moved.clear(); // whoever moved them knows better
            findings.lost.clear();
        }
        isSaved = SaveDetectedFaces(entry, stamp, findings);
    }
    if (!isSaved)
        TakeBack(findings);
    for (const auto& [descriptorID, personID] : findings.learnt)
        if (!IsCancelled(cancelled))
            PropagateLabelToNeighbours(descriptorID, personID, cancelled);
    // A damaged one keeps its old faces, and isn't tried for ever. One whose drive has gone waits for that.
    if (result == PageResult::Unreadable && ReadFileMetadata(entry->GetPath(), 0))
        SetSearched(entry, stamp);

    if (m_showsTimes)
        qInfo("%s: faces in %d pages took %lld ms", qUtf8Printable(entry->GetDisplayName()), pages,
            static_cast<long long>(
                std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - began)
                    .count()));
    if (isSaved)
        m_listeners.Tell({}, &Callbacks::facesReplaced, entry, image);
    m_listeners.Tell({}, &Callbacks::workEnded, entry, result != PageResult::Cancelled, Detection);
    if (result == PageResult::Unreadable || result == PageResult::Refused)
        m_listeners.Tell({}, &Callbacks::nothingStored, entry);
    return result == PageResult::Cancelled ? JobResult::Cancelled : isSaved ? JobResult::Done : JobResult::NothingDone;
}

auto CFaceDataManager::DetectFacesOnPage(const CPage& page, const std::vector<CDBFaceRec>& stored, bool recognize,
    Findings& findings, const Cancelled& cancelled) -> PageResult
{
    const auto found = page.detection.DetectFaces(page.pixels, cancelled);
    if (!found) {
        if (found.error().code != orv::IVision::Stopped)
            qWarning("a picture can't be searched for faces: %s", found.error().message.c_str());
        return found.error().code == orv::IVision::Stopped ? PageResult::Cancelled : PageResult::Unreadable;
    }
    std::vector<CDBFaceRec> known, drawn;
    for (const CDBFaceRec& face : stored)
        if (face.PAGE_NUM == page.number)
            (face.ISMANUAL ? drawn : known).push_back(face);

    struct Seen {
        ORVCore::CRectRelative box;
        orv::FaceDescriptor descriptor;
    };
    std::vector<Seen> seen;
    for (const DetectedFace& face : *found) {
        if (IsCancelled(cancelled))
            return PageResult::Cancelled;
        if (const auto descriptor = page.detection.GetFaceDescriptor(page.pixels, face))
            seen.push_back({face.box, *descriptor});
        else
            qWarning("a face has no descriptor: %s", descriptor.error().message.c_str());
    }

    // The same face again: what people said of it stays, though its pixels changed a little, or the picture was
    // cropped.
    std::vector<FaceShift::Found> again;
    const auto findAgain = [&](const auto& isSame) {
        std::erase_if(seen, [&](const Seen& face) {
            const auto same = std::ranges::find_if(known, [&](const CDBFaceRec& old) { return isSame(old, face); });
            if (same == known.end())
                return false;
            if (recognize)
                ReviseSuggestion(same->DESC_ID, findings, cancelled);
            if (again.emplace_back(same->alignment, face.box).IsElsewhere())
                findings.moved.push_back(page.MakeMoved(*same, {face.box, MakeDisplayBox(face.box)}));
            known.erase(same);
            return true;
        });
    };
    const auto isThere = [](const CDBFaceRec& old, const Seen& face) {
        return FaceRectsOverlap(old.alignment, face.box) || FaceRectsOverlap(old.display, face.box);
    };
    const auto recognition = GetRecognition();
    if (!recognition) // the face data was removed meanwhile, and can't be read now
        return PageResult::Refused;
    const auto looksAlike = [&, limit = GetSettings().thresholds.autoLabel](const CDBFaceRec& old, const Seen& face) {
        return recognition->IsNear(face.descriptor, old.DESC_ID, limit);
    };
    findAgain([&](const auto& old, const auto& face) { return isThere(old, face) && looksAlike(old, face); });
    findAgain(looksAlike);
    findAgain([&](const auto& old, const auto& face) { return isThere(old, face) && WasNamed(old); });

    for (const Seen& face : seen) {
        CDBDetectedFaceRec record = page.MakeRecord(face.box);
        AddAndAssignDescriptor(face.descriptor, recognize, record, findings, cancelled);
        if (record.DESC_ID == 0)
            return PageResult::Refused; // as with a full disk: the picture is searched again later
        findings.faces.push_back(std::move(record));
    }

    if (!page.isWhole)
        return PageResult::Done; // the others may be in the part that can't be read
    std::erase_if(known, [&](const CDBFaceRec& gone) {
        const bool goes = !WasNamed(gone); // else it stays, also when nothing is found there any more
        if (goes)
            findings.stale.push_back(gone);
        return goes;
    });
    known.insert(known.end(), drawn.begin(), drawn.end());

    // Where the others are that nobody finds: those that were found again tell where everything went, else their own
    // pictures do.
    const bool isAsBefore = !again.empty() && std::ranges::none_of(again, &FaceShift::Found::IsElsewhere);
    const auto shift = FaceShift::Judge(again);
    for (const CDBFaceRec& face : known) {
        if (isAsBefore && IsInPicture(face))
            continue;
        std::optional<CPage::Place> now;
        if (!shift || !IsInPicture(face))
            now = page.Find(face, *GetCatalog());
        else if (const auto shown = shift->Move(face.display))
            now = {shift->Move(face.alignment).value_or(*shown), *shown};
        if (now && !FaceRectsNearlyEqual(now->shown, face.display, 1e-6))
            findings.moved.push_back(page.MakeMoved(face, *now));
        else if (!now && !WasNamed(face))
            findings.stale.push_back(face);
        else if (!now && IsInPicture(face))
            findings.lost.push_back(face);
    }
    return PageResult::Done;
}

void CFaceDataManager::AddAndAssignDescriptor(const orv::FaceDescriptor& descriptor, bool recognize,
    CDBDetectedFaceRec& face, Findings& findings, const Cancelled& cancelled)
{
    bool wasThere = false;
    const auto recognition = GetRecognition(); // as above
    face.DESC_ID = recognition ? recognition->AddFaceDescriptor(descriptor, &wasThere) : 0;
    if (face.DESC_ID == 0)
        return;
    if (!wasThere)
        findings.added.push_back(face.DESC_ID);
    CDBRecognizedPersonRec link;
    if (wasThere && GetCatalog()->Do(Request::GetRecognizedPersonRec, face.DESC_ID, link)) {
        findings.namesChanged = findings.namesChanged || IsEmbedded(link.ISAUTO);
        return; // as in the picture of which this is a copy
    }
    if (!recognize)
        return;
    const auto match = FindBestLabelMatch(face.DESC_ID, GetSettings().thresholds.suggestion, cancelled);
    if (!match)
        return;
    face.matchedDescriptorID = match->face.descriptorID;
    face.distance = match->face.distance;
    face.assignment = ClassifyDistance(face.distance);
    findings.namesChanged = findings.namesChanged || IsEmbedded(face.assignment);
}

// Somebody may have been named since who is nearer.
void CFaceDataManager::ReviseSuggestion(int64_t descriptorID, Findings& findings, const Cancelled& cancelled)
{
    CDBRecognizedPersonRec link;
    const bool isNamed = GetCatalog()->Do(Request::GetRecognizedPersonRec, descriptorID, link);
    if (isNamed && link.ISAUTO != FaceAssignment::Suggested)
        return;
    double threshold = GetSettings().thresholds.suggestion;
    if (isNamed)
        threshold = std::min(threshold, link.DISTANCE);
    if (auto match = FindBestLabelMatch(descriptorID, threshold, cancelled)) {
        findings.namesChanged
            = findings.namesChanged || ClassifyDistance(match->face.distance) == FaceAssignment::Automatic;
        findings.renames.push_back({descriptorID, *std::move(match)});
    }
}

bool CFaceDataManager::SaveDetectedFaces(const DirEntryRefCountPtr& entry, FileTime stamp, Findings& findings)
{
    const CFaceCatalog& catalog = *GetCatalog();
    const int64_t assetID = entry->GetAssetID(LoadMode::CatalogOrFile);
    for (CDBDetectedFaceRec& face : findings.faces)
        face.ASSET_ID = assetID;
    if (assetID == 0 || !catalog.Do(Request::AddDetectedFaces, findings.faces)) {
        std::vector<FaceID> added;
        for (const CDBDetectedFaceRec& face : findings.faces)
            if (face.FACE_ID.value != 0)
                added.push_back(face.FACE_ID);
        std::vector<FaceID> deleted;
        std::vector<int64_t> changed;
        DeleteFaces(added, deleted, changed);
        return false;
    }
    std::vector<int64_t> changed;
    for (const CDBDetectedFaceRec& face : findings.faces)
        changed.push_back(face.DESC_ID);
    for (const auto& [descriptorID, match] : findings.renames) {
        const FaceAssignment state = ClassifyDistance(match.face.distance);
        CDBRecognizedPersonRec link;
        const bool isNamed = catalog.Do(Request::GetRecognizedPersonRec, descriptorID, link);
        if (isNamed ? m_people.RenameFace(descriptorID, {}, match.personID, state, match.face.distance)
                    : m_people.AssignPersonToFace(descriptorID, {}, match.personID, state, match.face.distance))
            changed.push_back(descriptorID);
    }
    for (CDBNewFaceRec& face : findings.moved)
        if (!catalog.Do(Request::UpdateFaceBoxes, face))
            qWarning("a face stays where it was before its picture was cropped");
    for (const CDBFaceRec& face : findings.lost) { // with its picture: it shows who is meant, and finds the place again
        CDBNewFaceRec lost;
        static_cast<CDBFaceRec&>(lost) = face;
        lost.alignment = lost.display = {};
        if (!catalog.Do(Request::GetFaceThumbnail, face.FACE_ID, lost.thumbnail)
            || !catalog.Do(Request::UpdateFaceBoxes, lost))
            qWarning("a face stays where it was before it was cut off");
    }
    std::vector<FaceID> stale, deleted;
    for (const CDBFaceRec& face : findings.stale)
        if (!WasNamed(face)) // somebody may have said who it is while the picture was searched
            stale.push_back(face.FACE_ID);
    DeleteFaces(stale, deleted, changed);
    JoinDrawnFaces(assetID, findings);
    if (findings.namesChanged || !deleted.empty() || !findings.moved.empty() || !findings.lost.empty())
        SetFacesPending(entry);
    const bool isNoted = SetSearched(entry, stamp);
    if (!changed.empty())
        m_listeners.Tell({}, &Callbacks::descriptorsChanged, changed);
    return isNoted;
}

// Who draws a face before its picture is searched sees it once afterwards: in the own frame and with the own name,
// which others that look alike can have now.
void CFaceDataManager::JoinDrawnFaces(int64_t assetID, Findings& findings)
{
    const CFaceCatalog& catalog = *GetCatalog();
    std::vector<CDBFaceRec> faces;
    if (!catalog.Read(Request::GetAssetFaceList, faces, assetID))
        return;
    std::vector<CDBFaceRec> found;
    std::ranges::copy_if(faces, std::back_inserter(found), [](const CDBFaceRec& face) { return !face.ISMANUAL; });
    std::erase_if(faces, [](const CDBFaceRec& face) { return !face.ISMANUAL; });
    for (const CDBFaceRec& drawn : faces) {
        const auto isSame = [&](const CDBFaceRec& face) {
            return face.PAGE_NUM == drawn.PAGE_NUM && IsFrameOfFace(drawn.display, face.display);
        };
        const auto face = std::ranges::find_if(found, isSame);
        if (face == found.end() || std::find_if(face + 1, found.end(), isSame) != found.end())
            continue; // a frame around several is none of them
        const auto person = m_people.GetPersonOfFace(0, drawn.FACE_ID);
        CDBRecognizedPersonRec link;
        const bool isNamed = catalog.Do(Request::GetRecognizedPersonRec, face->DESC_ID, link);
        const bool isKnown = isNamed && link.ISAUTO == FaceAssignment::ByUser;
        if (person && isKnown && link.PERSON_ID != person->PERSON_ID)
            continue; // both names were given by people
        if (person && !isKnown
            && !(isNamed ? m_people.RenameFace(face->DESC_ID, {}, person->PERSON_ID)
                         : m_people.AssignPersonToFace(face->DESC_ID, {}, person->PERSON_ID)))
            continue;

        CDBNewFaceRec joined; // it keeps its id: somebody may just be typing its name
        static_cast<CDBFaceRec&>(joined) = drawn;
        joined.ISMANUAL = false;
        joined.DESC_ID = face->DESC_ID;
        joined.alignment = face->alignment;
        (void)catalog.Do(Request::GetFaceThumbnail, face->FACE_ID, joined.thumbnail); // else it is made later
        if (!catalog.Do(Request::UpdateFaceBoxes, joined))
            continue;
        std::vector<FaceID> deleted;
        std::vector<int64_t> changed;
        DeleteFaces({face->FACE_ID}, deleted, changed);
        if (person) {
            if (!catalog.Do(Request::UnassignPersonFromManualFace, drawn.FACE_ID))
                qWarning("a face that was drawn has its name twice");
            GivePicture(person, drawn.FACE_ID);
            findings.learnt.emplace_back(face->DESC_ID, person->PERSON_ID);
            findings.namesChanged = true;
        }
        found.erase(face);
    }
}

void CFaceDataManager::TakeBack(const Findings& findings)
{
    std::vector<int64_t> unused;
    for (const int64_t descriptorID : findings.added)
        if (CDBIDVector assets;
            GetCatalog()->Read(Request::GetAssetIDsByDescriptorID, assets, descriptorID) && assets.IsEmpty())
            unused.push_back(descriptorID);
    if (const auto recognition = unused.empty() ? nullptr : GetRecognition())
        recognition->RemoveFaceDescriptors(unused);
}

auto CFaceDataManager::GenerateFaceThumbnails(const DirEntryRefCountPtr& listed, const Cancelled& cancelled)
    -> JobResult
{
    const DirEntryRefCountPtr entry = listed && listed->IsLink() ? listed->GetLinkTarget() : listed;
    std::vector<CDBFaceRec> faces;
    if (!entry || !GetCatalog()
        || !GetCatalog()->Read(Request::GetAssetFaceList, faces, entry->GetAssetID(LoadMode::Catalog)) || faces.empty())
        return JobResult::NothingDone;
    const std::vector<CDBFaceRec> before = faces;
    const auto image = OpenImageForFaces(entry);
    const int pages = image ? GetPageCountForFaces(*image) : 0;
    std::ranges::stable_sort(faces, {}, &CDBFaceRec::PAGE_NUM);

    std::vector<CDBFaceThumbnailRec> records;
    std::vector<DBH_FaceIDFaceThumb> thumbnails;
    orv::CDIBPtr pixels;
    int decoded = -1;
    std::erase_if(faces, [](const CDBFaceRec& face) { return !IsInPicture(face); });
    for (const CDBFaceRec& face : faces) {
        if (face.PAGE_NUM < 0 || face.PAGE_NUM >= pages)
            return JobResult::NothingDone;
        if (face.PAGE_NUM != decoded) {
            pixels = DecodeImagePageForFaces(*image, decoded = face.PAGE_NUM, cancelled);
            image->ClearPages(false);
        }
        if (IsCancelled(cancelled))
            return JobResult::Cancelled;
        const orv::CDIBPtr thumbnail = face.ISMANUAL ? CropManualFaceThumbnail(pixels, face.display)
                                                     : CropDetectedFaceThumbnail(pixels, face.alignment);
        CDBFaceThumbnailRec& record = records.emplace_back();
        record.FACE_ID = face.FACE_ID.value;
        PutThumbnail(thumbnail, record);
        if (record.THUMBNAIL.isEmpty())
            return JobResult::NothingDone;
        thumbnails.push_back({face.FACE_ID, thumbnail});
    }
    {
        const CPathLockGuard guard(m_fileLocks, entry->GetPath());
        if (!HaveMoved(*GetCatalog(), before, entry->GetAssetID(LoadMode::Catalog))) {
            if (!GetCatalog()->Do(Request::SetFaceThumbnailInfos, records, true))
                return JobResult::NothingDone;
            m_listeners.Tell({}, &Callbacks::thumbnailsMade, entry, thumbnails);
            return JobResult::Done;
        }
    }
    // Who moves faces asks for new ones, in vain while this runs. The next search would look for what these show.
    return GenerateFaceThumbnails(entry, cancelled);
}
