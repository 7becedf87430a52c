// What people change about the faces of a file.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/CFaceDataManager.h"
#include "Common/Faces/Engine/CDLibFaceRecognition.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceImages.h"
#include "Common/Faces/TurnFaces.h"

using Request = CDatabaseRequestManager;
using Callbacks = FDH_Callbacks;

FaceID CFaceDataManager::AddManualFace(const DirEntryRefCountPtr& entry, const CRectRelative& box, int page,
    const orv::CDIBPtr& thumbnail, ObserverHandle source)
{
    std::vector<CDBNewFaceRec> faces(1);
    faces[0].PAGE_NUM = page;
    faces[0].display = box;
    faces[0].ISMANUAL = true;
    PutThumbnail(thumbnail, faces[0].thumbnail);
    {
        const CPathLockGuard guard(m_fileLocks, entry->GetPath());
        faces[0].ASSET_ID = entry->GetAssetID(LoadMode::CatalogOrFile);
        if (!GetCatalog() || !GetCatalog()->Do(Request::AddFaces, faces))
            return {};
        SetFacesPending(entry);
    }
    m_listeners.Tell(source, &Callbacks::manualFaceAdded, entry, box, page, faces[0].FACE_ID, PersonID());
    return faces[0].FACE_ID;
}

bool CFaceDataManager::UpdateFaceBox(const DirEntryRefCountPtr& entry, FaceID faceID, const CRectRelative& box,
    const orv::CDIBPtr& thumbnail, ObserverHandle source)
{
    CDBFaceThumbnailRec record;
    PutThumbnail(thumbnail, record);
    {
        const CPathLockGuard guard(m_fileLocks, entry->GetPath());
        if (!GetCatalog() || !GetCatalog()->Do(Request::UpdateFaceDisplayBoundingBox, faceID, box, record))
            return false;
        SetFacesPending(entry);
    }
    m_listeners.Tell(source, &Callbacks::faceBoxChanged, entry, faceID, thumbnail, box);
    return true;
}

bool CFaceDataManager::TurnFaces(const DirEntryRefCountPtr& entry, int degrees)
{
    const auto tell = [&](FaceID faceID, const CRectRelative& box) {
        m_listeners.Tell({}, &Callbacks::faceBoxChanged, entry, faceID, orv::CDIBPtr(), box);
    };
    const CPathLockGuard guard(m_fileLocks, entry->GetPath()); // what is just being found there follows, too
    return GetCatalog() && TurnStoredFaces(GetCatalog()->Database(), entry, degrees, {}, tell);
}

bool CFaceDataManager::MoveFaces(const DirEntryRefCountPtr& entry, const FaceMove& move)
{
    const auto tell = [&](FaceID faceID, const CRectRelative& box) {
        m_listeners.Tell({}, &Callbacks::faceBoxChanged, entry, faceID, orv::CDIBPtr(), box);
    };
    const CPathLockGuard guard(m_fileLocks, entry->GetPath()); // what is just being found there follows, too
    return GetCatalog() && MoveStoredFaces(GetCatalog()->Database(), entry, move, {}, tell);
}

bool CFaceDataManager::DeleteFaces(
    const std::vector<FaceID>& faceIDs, std::vector<FaceID>& deleted, std::vector<int64_t>& changed)
{
    std::vector<int64_t> unused;
    for (const FaceID faceID : faceIDs) {
        int64_t descriptorID = 0;
        bool isUnused = false;
        if (!GetCatalog()->Do(Request::DeleteFace, faceID, descriptorID, isUnused))
            continue;
        deleted.push_back(faceID);
        if (descriptorID > 0)
            changed.push_back(descriptorID);
        if (isUnused)
            unused.push_back(descriptorID);
    }
    if (!unused.empty())
        if (const auto recognition = GetRecognition())
            recognition->RemoveFaceDescriptors(unused);
    return deleted.size() == faceIDs.size();
}

bool CFaceDataManager::RemoveWhich(const DirEntryRefCountPtr& entry,
    const std::function<bool(const CDBFaceRec&)>& which, const Removal& how, ObserverHandle source)
{
    std::vector<FaceID> wanted, deleted;
    std::vector<int64_t> changed;
    bool succeeded = false;
    {
        const CPathLockGuard guard(m_fileLocks, entry->GetPath());
        std::vector<CDBFaceRec> faces;
        const CCatalogAnswers answers;
        const int64_t assetID = entry->GetAssetID(LoadMode::Catalog);
        if (assetID == 0)
            return answers.AreComplete(); // else it may have some
        if (!GetCatalog() || !GetCatalog()->Read(Request::GetAssetFaceList, faces, assetID))
            return false;
        for (const CDBFaceRec& face : faces)
            if (which(face))
                wanted.push_back(face.FACE_ID);
        succeeded = DeleteFaces(wanted, deleted, changed);
        if (how.searchAgain)
            succeeded = SetSearched(entry, FileTime::None) && succeeded;
        if (how.markFile && !deleted.empty())
            succeeded = SetFacesPending(entry) && succeeded;
    }
    if (!deleted.empty())
        m_listeners.Tell(source, &Callbacks::facesRemoved, std::vector<FacesOfEntry>{{entry, deleted}});
    if (!changed.empty())
        m_listeners.Tell(source, &Callbacks::descriptorsChanged, changed);
    return succeeded;
}

bool CFaceDataManager::RemoveFacesOfFile(
    const DirEntryRefCountPtr& entry, Removal how, bool* manualLeft, ObserverHandle source)
{
    if (manualLeft)
        *manualLeft = false;
    const auto goes = [&](const CDBFaceRec& face) {
        if (face.ISMANUAL && !how.manualToo && manualLeft)
            *manualLeft = true;
        return how.manualToo || !face.ISMANUAL;
    };
    return RemoveWhich(entry, goes, how, source);
}

bool CFaceDataManager::RemoveManualFacesOfFile(const DirEntryRefCountPtr& entry, ObserverHandle source)
{
    return RemoveWhich(
        entry, [](const CDBFaceRec& face) { return face.ISMANUAL; }, {.searchAgain = false}, source);
}

bool CFaceDataManager::RemoveFace(const DirEntryRefCountPtr& entry, FaceID faceID, ObserverHandle source)
{
    std::vector<FaceID> deleted;
    std::vector<int64_t> changed;
    {
        const CPathLockGuard guard(m_fileLocks, entry->GetPath());
        if (!GetCatalog() || !DeleteFaces({faceID}, deleted, changed))
            return false;
        SetFacesPending(entry);
    }
    m_listeners.Tell(source, &Callbacks::faceRemoved, entry, faceID);
    if (!changed.empty())
        m_listeners.Tell(source, &Callbacks::descriptorsChanged, changed);
    return true;
}

bool CFaceDataManager::RemoveFaces(
    const std::unordered_map<int64_t, std::vector<FaceID>>& faces, const Cancelled& cancelled, ObserverHandle source)
{
    std::vector<FacesOfEntry> removed;
    std::vector<int64_t> changed;
    bool succeeded = GetCatalog();
    for (const auto& [assetID, faceIDs] : faces) {
        if (!succeeded || IsCancelled(cancelled)) {
            succeeded = false;
            break;
        }
        FacesOfEntry of{FindEntryOfAsset(m_dataManager, assetID), {}};
        const CPathLockGuard guard(m_fileLocks, of.entry ? of.entry->GetPath() : QString::number(assetID));
        succeeded = DeleteFaces(faceIDs, of.faceIDs, changed);
        if (of.entry && !of.faceIDs.empty())
            SetFacesPending(of.entry);
        removed.push_back(std::move(of));
    }
    if (!removed.empty())
        m_listeners.Tell(source, &Callbacks::facesRemoved, removed);
    if (!changed.empty())
        m_listeners.Tell(source, &Callbacks::descriptorsChanged, changed);
    return succeeded;
}

bool CFaceDataManager::RemoveAllFaceData()
{
    if (!GetCatalog() || !GetCatalog()->Do(Request::FaceDetectionRemoveAll))
        return false;
    const std::lock_guard lock(m_loading);
    m_pRecognition.reset(); // whoever asks next reads what is there
    return true;
}
