// CFaceRecognitionClusteringManager: groups the faces that nobody has named yet, so that a person is named at once.
//
//     m_observer = groups.AddObserver({.end = [port](bool completed, bool ran) { port.Post(...); }});
//     groups.RequestClustering();         // while the list is seen; StopClustering when it goes
//     if (const Clusters clusters = groups.GetClusters()) ...
//
// The work is done on a thread of its own; what changes meanwhile and afterwards is brought into the groups at once.
// Any thread may call everything.
#pragma once

#include "Common/Faces/CallbackRegistry.h"
#include "Common/Faces/FaceData.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <thread>

class CDataManager;
class CDirRefTable;
class CFaceDataManager;
class CPersonDataManager;

struct CClusterItem {
    int64_t descriptorID = 0;
    std::vector<CDBFaceRelatedInfo> faces; // that have this descriptor; never none
    bool operator==(const CClusterItem&) const = default;
};
using FaceCluster = std::vector<CClusterItem>;
// The first has the single faces, which look like nobody else, and may be empty; the others are the groups.
using FaceClusters = std::vector<FaceCluster>;

struct ClusteringObserver {
    std::function<void()> begin{};
    // `ran`: there was something to do. Both true: GetClusters has the new groups.
    std::function<void(bool completed, bool ran)> end{};
    // Faces came or went; GetClusters has the groups without another run.
    std::function<void()> changed{};
};

class CFaceRecognitionClusteringManager {
public:
    CFaceRecognitionClusteringManager(CDataManager& dataManager, CFaceDataManager& faces, CPersonDataManager& people);
    ~CFaceRecognitionClusteringManager();
    CFaceRecognitionClusteringManager(const CFaceRecognitionClusteringManager&) = delete;
    CFaceRecognitionClusteringManager& operator=(const CFaceRecognitionClusteringManager&) = delete;

    void RequestClustering();     // from now on the groups are kept up to date
    void StopClustering();        // nobody looks at them; they are kept until faces come that they don't have
    void ForceFullReclustering(); // the next run starts from nothing

    // Null while there are none, also during a run. What was handed out never changes.
    [[nodiscard]] std::shared_ptr<const FaceClusters> GetClusters();
    [[nodiscard]] bool IsBusy() const;

    ObserverHandle AddObserver(ClusteringObserver observer) { return m_observers.Add(std::move(observer)); }
    bool RemoveObserver(ObserverHandle handle) { return m_observers.Remove(handle); }

    void OnDirEntriesDeleted(const CDirRefTable& entries);
    // Written again, moved or renamed: their faces may be others, or in other folders.
    void OnDirEntriesReplaced(const CDirRefTable& entries);

private:
    using Edit = std::function<void(FaceClusters&)>;
    struct Loaded; // what a run works on

    enum class Brings { Nothing, Faces };

    void Subscribe();
    void Change(Edit edit, Brings brings);
    void Outdate();                        // under the lock
    void AddFacesOf(int64_t descriptorID); // it is nobody's again
    void ApplyEntriesScanned(const CDirRefTable& entries);
    void Work();
    std::shared_ptr<FaceClusters> Run(std::unique_ptr<Loaded>& loaded, const Cancelled& cancelled);
    std::unique_ptr<Loaded> Load(const Cancelled& cancelled);

    CDataManager& m_dataManager;
    CFaceDataManager& m_faces;
    CPersonDataManager& m_people;
    CallbackRegistry<ClusteringObserver> m_observers;
    ObserverHandle m_faceListener, m_personListener;

    mutable std::mutex m_lock; // guards what follows
    std::condition_variable m_changed;
    bool m_isActivated = false; // from the first request on
    bool m_isWanted = false, m_isStopping = false;
    bool m_isRequested = false; // the worker has to look
    bool m_isOutdated = true;   // faces came since the last run began
    bool m_isRunning = false;
    std::atomic<bool> m_isCancelled = false;
    std::vector<Edit> m_edits; // that the groups don't have yet
    std::shared_ptr<const FaceClusters> m_clusters;

    std::thread m_worker; // last; from the first request on
};
