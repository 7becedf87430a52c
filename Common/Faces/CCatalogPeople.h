// CCatalogPeople: everything about the people of one catalog, and the work that finds them in the background.
//
//     auto people = std::make_shared<CCatalogPeople>(dataManager, settings);
//     people->Start();
//     people->Persons().FindOrAddPerson(u"Anna"_s);
//
// Needs no window. Its parts may be used from any thread as their headers say.
#pragma once

#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Faces/CFaceRecognitionClusteringManager.h"
#include "Common/Faces/CPersonDataManager.h"
#include "Common/Faces/FaceJobs.h"
#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/CThreadStore.h"

class CCatalogPeople
    : public IFaceWork
    , public std::enable_shared_from_this<CCatalogPeople> {
public:
    CCatalogPeople(CDataManager& dataManager, const FaceSettings& settings);
    ~CCatalogPeople() override;

    void Start(); // scans hand over their files from now on, and what waited at the last end goes on in a moment
    void Stop();  // asks all work to end, and waits for it; the catalog remembers what is left

    CPersonDataManager& Persons() { return m_persons; }
    CFaceDataManager& Faces() { return m_faces; }
    CFaceRecognitionClusteringManager& Groups() { return m_groups; }

    void SetSettings(const FaceSettings& settings);

    // ---- searching pictures for faces
    CFaceDetectionBackgroundEngine& Detection() { return m_detection; }
    // Those that need it. On request they come first, whatever the settings and the last search say.
    void QueueDetection(const CDirRefTable& files, CFaceDataManager::DetectionJob how = {}, bool readRegions = false);
    // Of the picture that somebody looks at: before all others
    void QueueFirst(const DirEntryRefCountPtr& entry, CFaceDataManager::DetectionJob how = {});
    void CancelDetection(); // forgets all that waits, for good. Waits for the catalog
    struct Progress {
        size_t waiting = 0; // with those in work
        bool isLoading = false;
        bool operator==(const Progress&) const = default;
    };
    [[nodiscard]] Progress GetProgress() const;

    // ---- making missing thumbnails of faces
    CFaceThumbGenBackgroundEngine& Thumbnails() { return m_thumbnails; }

    // The faces and names as the catalog has them. What the file says itself is taken over before, when nobody has read
    // it yet.
    bool WriteFacesIntoFile(const DirEntryRefCountPtr& entry, const Cancelled& cancelled = {});

    // Every face, person and thumbnail of one. The pictures count as never searched.
    bool RemoveAllFaceData();

    // Both kinds of work. Nests.
    void Suspend() override;
    void Resume() override;
    void OnFilesScanned(const CDirRefTable& files, bool isNew) override;
    void OnFilesChanged(const CDirRefTable& gone, const CDirRefTable& written) override;
    void OnPictureTurned(const DirEntryRefCountPtr& entry, int degrees) override;
    void OnPixelsMoved(const DirEntryRefCountPtr& entry, const PlaceMove& move) override;
    void OnPixelsChanged(const CDirRefTable& pictures) override;
    void MakeThumbnails(const DirEntryRefCountPtr& entry) override { m_thumbnails.AddJob(entry); }

private:
    ORVThread::JobRet Detect(const DirEntryJob& job, const std::atomic<bool>& cancel);
    void Queue(const CDirRefTable& files, CFaceDataManager::DetectionJob how, bool readRegions);
    void TakeNames(const CDirRefTable& files, bool areNew);
    void LoadWaiting(const std::stop_token& quit);
    void StopLoading();

    CDataManager& m_dataManager;
    CPersonDataManager m_persons;
    CFaceDataManager m_faces;
    CFaceRecognitionClusteringManager m_groups;
    CFaceDetectionBackgroundEngine m_detection;
    CFaceThumbGenBackgroundEngine m_thumbnails;

    std::atomic<bool> m_isOn = true;
    std::atomic<size_t> m_changed = 0;   // pictures with new pixels that aren't in the queue yet
    orv::CThreadStore m_notes;           // has the catalog remember them
    std::mutex m_loaderLock;             // guards the one below
    orv::CancellableTaskRunner m_loader; // last
};
