#include "Common/Faces/CFaceRecognitionClusteringManager.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/CFaceDataManager.h"
#include "Common/Faces/ClusterEdits.h"
#include "Common/Faces/CPersonDataManager.h"
#include "Common/Faces/Engine/FaceClusterer.h"
#include "Common/Faces/TestSettings.h"

using Request = CDatabaseRequestManager;
using Observer = ClusteringObserver;

struct CFaceRecognitionClusteringManager::Loaded {
    std::vector<ROFC::Face> faces;
    CDBFacesByDescriptor records;
    ROFC::Parameters parameters;
};

CFaceRecognitionClusteringManager::CFaceRecognitionClusteringManager(
    CDataManager& dataManager, CFaceDataManager& faces, CPersonDataManager& people)
    : m_dataManager(dataManager)
    , m_faces(faces)
    , m_people(people)
{
}

CFaceRecognitionClusteringManager::~CFaceRecognitionClusteringManager()
{
    m_faces.RemoveListener(m_faceListener);
    m_people.RemoveListener(m_personListener);
    {
        const std::lock_guard lock(m_lock);
        m_isStopping = m_isCancelled = true;
        m_changed.notify_all();
    }
    if (m_worker.joinable())
        m_worker.join();
}

// ---- what others want

void CFaceRecognitionClusteringManager::RequestClustering()
{
    bool isFirst = false;
    {
        const std::lock_guard lock(m_lock);
        isFirst = !std::exchange(m_isActivated, true);
        m_isWanted = m_isRequested = true;
        if (isFirst)
            m_worker = std::thread([this] { Work(); });
        m_changed.notify_all();
    }
    if (isFirst)
        Subscribe();
}

void CFaceRecognitionClusteringManager::StopClustering()
{
    const std::lock_guard lock(m_lock);
    m_isWanted = m_isRequested = false;
    m_isCancelled = m_isRunning;
    if (m_isOutdated)
        Outdate();
}

void CFaceRecognitionClusteringManager::ForceFullReclustering()
{
    const std::lock_guard lock(m_lock);
    m_clusters.reset();
    m_edits.clear();
    m_isOutdated = true;
}

std::shared_ptr<const FaceClusters> CFaceRecognitionClusteringManager::GetClusters()
{
    const std::lock_guard lock(m_lock);
    if (m_clusters && !m_edits.empty()) {
        auto changed = std::make_shared<FaceClusters>(*m_clusters);
        for (const Edit& edit : std::exchange(m_edits, {}))
            edit(*changed);
        m_clusters = std::move(changed);
    }
    return m_clusters;
}

bool CFaceRecognitionClusteringManager::IsBusy() const
{
    const std::lock_guard lock(m_lock);
    return m_isRunning || m_isRequested;
}

// ---- what happens to faces

void CFaceRecognitionClusteringManager::Outdate()
{
    m_isOutdated = true;
    if (m_isWanted)
        return;
    m_clusters.reset();
    m_edits.clear();
}

void CFaceRecognitionClusteringManager::Change(Edit edit, Brings brings)
{
    {
        const std::lock_guard lock(m_lock);
        if (brings == Brings::Faces)
            Outdate();
        if (m_isOutdated && !m_isWanted)
            return;
        m_edits.push_back(std::move(edit));
        if (!m_clusters)
            return;
    }
    m_observers.Tell({}, &Observer::changed);
}

void CFaceRecognitionClusteringManager::Subscribe()
{
    const auto removeDescriptors = [this](CDBIDSet ids) {
        if (!ids.empty())
            Change(
                [ids = std::move(ids)](FaceClusters& clusters) { RemoveDescriptors(clusters, ids); }, Brings::Nothing);
    };
    const auto removeFaces = [this](const std::vector<FaceID>& faceIDs) {
        Change(
            [ids = std::unordered_set<FaceID>(faceIDs.begin(), faceIDs.end())](FaceClusters& clusters) {
                RemoveFaces(clusters, [&](const CDBFaceRelatedInfo& face) { return ids.contains(face.faceID); });
            },
            Brings::Nothing);
    };
    m_faceListener = m_faces.AddListener({
        .facesReplaced
        = [this](const DirEntryRefCountPtr& entry, const auto&) { ApplyEntriesScanned(CDirRefTable({entry})); },
        .faceRemoved = [=](const DirEntryRefCountPtr&, FaceID faceID) { removeFaces({faceID}); },
        .facesRemoved =
            [=](const std::vector<FacesOfEntry>& removed) {
                std::vector<FaceID> faceIDs;
                for (const FacesOfEntry& of : removed)
                    faceIDs.insert(faceIDs.end(), of.faceIDs.begin(), of.faceIDs.end());
                removeFaces(faceIDs);
            },
        .descriptorsRemoved =
            [=](const std::vector<int64_t>& ids) {
                removeDescriptors({ids.begin(), ids.end()});
            },
    });
    m_personListener = m_people.AddListener({
        .personDeleted =
            [this](PersonID, const QString&, const std::vector<CDBFaceAssetRec>& faces) {
                CDBIDSet descriptorIDs;
                for (const CDBFaceAssetRec& face : faces)
                    if (face.descriptorID > 0 && descriptorIDs.insert(face.descriptorID).second)
                        AddFacesOf(face.descriptorID);
            },
        .faceUnassigned = [this](int64_t descriptorID) { AddFacesOf(descriptorID); },
        .faceAssigned =
            [=](int64_t descriptorID, PersonID, FaceAssignment state) {
                if (NamesFace(state))
                    removeDescriptors({descriptorID});
            },
        .facesAssigned =
            [=](const std::vector<CDBDescriptorIDRPS>& faces, PersonID) {
                CDBIDSet named;
                for (const CDBDescriptorIDRPS& face : faces)
                    if (NamesFace(face.state))
                        named.insert(face.descriptorID);
                removeDescriptors(std::move(named));
            },
        .statesChanged =
            [=](const CDBIDSet& descriptorIDs, PersonID, FaceAssignment state) {
                if (NamesFace(state))
                    removeDescriptors(descriptorIDs);
            },
    });
}

void CFaceRecognitionClusteringManager::AddFacesOf(int64_t descriptorID)
{
    CDatabaseAccess* const database = m_dataManager.GetDatabase();
    std::vector<CDBFaceRecognitionInterface::AssetFace> found;
    if (!database || !CFaceCatalog(*database).Read(Request::GetAssetFaceIDPairsByDescriptorID, found, descriptorID))
        return;
    CDBFacesByDescriptor faces;
    for (const auto& [assetID, faceID] : found) {
        int64_t folderID = 0;
        if (database->Do(Request::GetAssetFolderID, assetID, folderID))
            faces[descriptorID].push_back({faceID, assetID, folderID});
    }
    Change([faces = std::move(faces)](FaceClusters& clusters) { AddDescriptorFaces(clusters, faces); }, Brings::Faces);
}

void CFaceRecognitionClusteringManager::ApplyEntriesScanned(const CDirRefTable& entries)
{
    CDatabaseAccess* const database = m_dataManager.GetDatabase();
    if (!database)
        return;
    CDBFacesByDescriptor unnamed;
    CDBIDSet named;
    std::unordered_map<int64_t, std::unordered_set<FaceID>> left; // by picture
    for (const DirEntryRefCountPtr& entry : entries) {
        const int64_t assetID = entry->IsFolder() ? 0 : entry->GetAssetID(LoadMode::Catalog);
        std::vector<CDBFaceRec> stored;
        int64_t folderID = 0;
        if (assetID == 0 || !CFaceCatalog(*database).Read(Request::GetAssetFaceList, stored, assetID)
            || !database->Do(Request::GetAssetFolderID, assetID, folderID))
            continue;
        std::unordered_set<FaceID>& faces = left[assetID];
        for (const CDBFaceRec& face : stored) {
            if (face.DESC_ID <= 0)
                continue;
            faces.insert(face.FACE_ID);
            CDBRecognizedPersonRec link;
            if (database->Do(Request::GetRecognizedPersonRec, face.DESC_ID, link) && NamesFace(link.ISAUTO))
                named.insert(face.DESC_ID);
            else
                unnamed[face.DESC_ID].push_back({face.FACE_ID, assetID, folderID});
        }
    }
    if (left.empty())
        return;
    const Brings brings = unnamed.empty() ? Brings::Nothing : Brings::Faces;
    Change(
        [named = std::move(named), unnamed = std::move(unnamed), left = std::move(left)](FaceClusters& clusters) {
            RemoveDescriptors(clusters, named);
            RemoveFaces(clusters, [&](const CDBFaceRelatedInfo& face) {
                const auto picture = left.find(face.assetID);
                return picture != left.end() && !picture->second.contains(face.faceID);
            });
            AddDescriptorFaces(clusters, unnamed);
        },
        brings);
}

void CFaceRecognitionClusteringManager::OnDirEntriesDeleted(const CDirRefTable& entries)
{
    std::unordered_set<int64_t> assetIDs;
    for (const DirEntryRefCountPtr& entry : entries)
        if (const int64_t assetID = entry->GetAssetID(LoadMode::Loaded); assetID != 0)
            assetIDs.insert(assetID);
    if (std::cmp_less(assetIDs.size(), entries.GetCount())) { // the record is gone already: the next run sees it
        const std::lock_guard lock(m_lock);
        Outdate();
    }
    if (!assetIDs.empty())
        Change(
            [assetIDs = std::move(assetIDs)](FaceClusters& clusters) {
                RemoveFaces(clusters, [&](const CDBFaceRelatedInfo& face) { return assetIDs.contains(face.assetID); });
            },
            Brings::Nothing);
}

void CFaceRecognitionClusteringManager::OnDirEntriesReplaced(const CDirRefTable& entries)
{
    {
        const std::lock_guard lock(m_lock);
        Outdate();
        if (!m_isWanted)
            return;
    }
    ApplyEntriesScanned(entries); // in one step: each goes through all groups
}

// ---- the worker

void CFaceRecognitionClusteringManager::Work()
{
    std::unique_ptr<Loaded> loaded; // of a run that was stopped; it is of use as long as nothing changes
    const Cancelled cancelled = [this] { return m_isCancelled.load(); };
    std::unique_lock lock(m_lock);
    while (true) {
        m_changed.wait(lock, [this] { return m_isRequested || m_isStopping; });
        if (m_isStopping)
            return;
        m_isRequested = false;
        const bool runs = m_isOutdated || !m_clusters;
        m_isRunning = true;
        m_isCancelled = false;
        if (runs) {
            if (m_isOutdated) {
                loaded.reset();
                m_edits.clear();
            }
            m_isOutdated = false;
            m_clusters.reset();
        }
        lock.unlock();

        m_observers.Tell({}, &Observer::begin);
        const std::shared_ptr<FaceClusters> clusters = runs ? Run(loaded, cancelled) : nullptr;
        if (clusters)
            DelayForTesting(QStringLiteral("ClusteringApplyTestingDelay"));
        lock.lock();
        const bool completed = !m_isCancelled && (!runs || clusters);
        if (runs && completed) {
            m_clusters = clusters;
            loaded.reset();
        }
        m_isRunning = false;
        lock.unlock();
        m_observers.Tell({}, &Observer::end, completed, runs);
        lock.lock();
    }
}

auto CFaceRecognitionClusteringManager::Load(const Cancelled& cancelled) -> std::unique_ptr<Loaded>
{
    CDatabaseAccess* const database = m_dataManager.GetDatabase();
    auto loaded = std::make_unique<Loaded>();
    if (!database || !database->Do(Request::GetUnnamedFaceDescriptors, loaded->records, cancelled)
        || IsCancelled(cancelled))
        return {};
    loaded->parameters = ROFC::ReadParameters();
    std::vector<int64_t> descriptorIDs;
    for (const auto& [descriptorID, faces] : loaded->records)
        descriptorIDs.push_back(descriptorID);
    std::ranges::sort(descriptorIDs); // the same faces give the same groups
    auto neighbours
        = m_faces.SearchDescriptors(descriptorIDs, loaded->parameters.thresh, ROFC::NeighbourCount, cancelled);
    if (!neighbours)
        return {};
    for (size_t i = 0; i < descriptorIDs.size(); ++i)
        loaded->faces.push_back({descriptorIDs[i], std::move((*neighbours)[i])});
    return loaded;
}

std::shared_ptr<FaceClusters> CFaceRecognitionClusteringManager::Run(
    std::unique_ptr<Loaded>& loaded, const Cancelled& cancelled)
{
    if (!loaded)
        loaded = Load(cancelled);
    if (!loaded)
        return {};
    const auto groups = ROFC::GroupFaces(loaded->faces, loaded->parameters, cancelled);
    if (!groups)
        return {};
    auto clusters = std::make_shared<FaceClusters>();
    for (const std::vector<size_t>& group : *groups) {
        FaceCluster& cluster = clusters->emplace_back();
        for (const size_t face : group) {
            const int64_t descriptorID = loaded->faces[face].id;
            cluster.push_back({descriptorID, loaded->records[descriptorID]});
        }
    }
    return clusters;
}
