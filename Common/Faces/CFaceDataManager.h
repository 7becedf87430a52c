// CFaceDataManager: the faces of one catalog: finds them in pictures, recognizes them, and keeps what people change.
//
// Any thread may use it, but none that may not wait: the catalog is asked, pictures are decoded. What needs the
// networks loads them when it comes to the first picture; everything else works without them. All changes of one file's
// faces take turns. The listeners hear what was stored, on the thread that did it.
//
// Who a face is, CPersonDataManager says and changes.
#pragma once

#include "Common/Faces/CallbackRegistry.h"
#include "Common/Faces/CPathLockMap.h"
#include "Common/Faces/FaceData.h"
#include "Common/Faces/FaceThresholds.h"
#include "Common/Faces/TestSettings.h"
#include "Common/Metadata/CRegions.h"
#include "Common/Vision/IFaceNetworks.h"

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>

class CDataManager;
class CDLibFaceRecognition;
class CFaceCatalog;
class CFaceDetection;
class CFaceModels;
class CPersonDataManager;
namespace orv {
class Image;
}

struct FDH_Callbacks {
    enum class ScanContext { Detection, Regions };
    std::function<void(const DirEntryRefCountPtr&, ScanContext)> workStarted{};
    std::function<void(const DirEntryRefCountPtr&, bool completed, ScanContext)> workEnded{};
    // All faces of a file were compared with its pixels again
    std::function<void(const DirEntryRefCountPtr&, const std::shared_ptr<orv::Image>&)> facesReplaced{};
    std::function<void(const DirEntryRefCountPtr&)> nothingStored{}; // it was up to date, or can't be read
    std::function<void(
        const DirEntryRefCountPtr&, FaceID, const orv::CDIBPtr& thumbnail, const ORVCore::CRectRelative&)>
        faceBoxChanged{};
    std::function<void(const DirEntryRefCountPtr&, const ORVCore::CRectRelative&, int page, FaceID, PersonID)>
        manualFaceAdded{};
    std::function<void(const DirEntryRefCountPtr&, FaceID)> faceRemoved{};
    std::function<void(const std::vector<FacesOfEntry>&)> facesRemoved{};
    std::function<void(const std::vector<int64_t>& descriptorIDs)> descriptorsRemoved{}; // no face has them any more
    std::function<void(const std::vector<int64_t>& descriptorIDs)> descriptorsChanged{}; // other faces or persons
    std::function<void(const DirEntryRefCountPtr&, const std::vector<DBH_FaceIDFaceThumb>&)> thumbnailsMade{};
    std::function<void()> modelProblemChanged{};
};

class CFaceDataManager {
public:
    using CRectRelative = ORVCore::CRectRelative;

    CFaceDataManager(CDataManager& dataManager, CPersonDataManager& people, const FaceSettings& settings);
    ~CFaceDataManager();
    CFaceDataManager(const CFaceDataManager&) = delete;
    CFaceDataManager& operator=(const CFaceDataManager&) = delete;

    ObserverHandle AddListener(FDH_Callbacks callbacks) { return m_listeners.Add(std::move(callbacks)); }
    bool RemoveListener(ObserverHandle handle) { return m_listeners.Remove(handle); }

    // ---- settings; these never wait
    void SetSettings(const FaceSettings& settings);
    [[nodiscard]] FaceSettings GetSettings() const;
    [[nodiscard]] FaceAssignment ClassifyDistance(double distance) const; // Automatic or Suggested
    // Why no faces can be found on this computer, and what to do, in words for people. Empty: they can.
    [[nodiscard]] QString GetModelProblem() const;

    // ---- jobs on one file
    enum class JobResult { NothingDone = 0, Done = 1, Cancelled = 2 };
    struct DetectionJob {
        bool force = false;     // also when the file was searched already
        bool onRequest = false; // also while detection is switched off
        bool recognize = false; // also while recognition is switched off
    };
    JobResult DetectFacesInFile(const DirEntryRefCountPtr& entry, DetectionJob job, const Cancelled& cancelled);
    // Its pixels are new. False when no faces of it are stored; else it counts as never searched, and waits for that
    // also after a restart.
    bool AskForNewSearch(const DirEntryRefCountPtr& entry);
    JobResult GenerateFaceThumbnails(const DirEntryRefCountPtr& entry, const Cancelled& cancelled); // the missing ones

    // The faces that a file names become the picture's.
    enum class RegionResult {
        Failed, // may be tried again: the catalog's disk is full, for instance
        Done,
        OtherCrop,  // they mean another part of the picture: nothing done
        Unreadable, // the picture
        Cancelled
    };
    RegionResult ImportFaceRegions(
        const DirEntryRefCountPtr& entry, const CRegions& regions, const Cancelled& cancelled);

    // Each of them is a face with this name already, or the catalog knows better than the file.
    [[nodiscard]] bool KnowsRegions(const DirEntryRefCountPtr& entry, const CRegions& regions);

    // ---- faces
    // 0 when it couldn't be stored. The thumbnail is CropManualFaceThumbnail's.
    FaceID AddManualFace(const DirEntryRefCountPtr& entry, const CRectRelative& box, int page,
        const orv::CDIBPtr& thumbnail, ObserverHandle source = {});
    bool UpdateFaceBox(const DirEntryRefCountPtr& entry, FaceID faceID, const CRectRelative& box,
        const orv::CDIBPtr& thumbnail, ObserverHandle source = {});

    bool TurnFaces(const DirEntryRefCountPtr& entry, int degrees); // with their picture: full quarters, clockwise
    bool MoveFaces(const DirEntryRefCountPtr& entry, const std::function<CRectRelative(const CRectRelative&)>& move);

    struct Removal {
        bool manualToo = false;
        bool searchAgain = true; // the file counts as never searched
        bool markFile = true;    // what it says of its faces is out of date
    };
    bool RemoveFacesOfFile(
        const DirEntryRefCountPtr& entry, Removal how, bool* manualLeft = nullptr, ObserverHandle source = {});
    bool RemoveManualFacesOfFile(const DirEntryRefCountPtr& entry, ObserverHandle source = {});
    bool RemoveFace(const DirEntryRefCountPtr& entry, FaceID faceID, ObserverHandle source = {});
    // By the id of their picture. False when some are left.
    bool RemoveFaces(const std::unordered_map<int64_t, std::vector<FaceID>>& faces, const Cancelled& cancelled = {},
        ObserverHandle source = {});
    // Of the whole catalog, with all persons; CCatalogPeople::RemoveAllFaceData does the rest.
    bool RemoveAllFaceData();

    // ---- who looks like whom
    // The nearest named face within the range of suggestions that isn't among the ignored ones.
    [[nodiscard]] std::optional<LabelMatch> FindLabelMatchForDescriptor(
        int64_t descriptorID, const CDBIDSet& ignored = {});
    // All within the range of suggestions, the nearest first. Nothing while recognition is switched off.
    [[nodiscard]] DistanceDescriptorIDVector FindNeighbourDescriptors(
        int64_t descriptorID, const Cancelled& cancelled = {});
    // For each of them those others of them that are closer than the limit, the nearest first; at most as many as are
    // wanted. Nothing when it was cancelled.
    [[nodiscard]] std::optional<std::vector<DistanceDescriptorIDVector>> SearchDescriptors(
        const std::vector<int64_t>& descriptorIDs, double limit, size_t wanted, const Cancelled& cancelled);
    // The name that a face was given goes to those that look alike: as a name when they are close, else as a
    // suggestion. What people said stays. Needs recognition to be switched on.
    bool PropagateLabelToNeighbours(int64_t descriptorID, PersonID personID, const Cancelled& cancelled = {});

private:
    // What a search of one file found, until it is stored.
    struct Findings {
        std::vector<CDBDetectedFaceRec> faces;
        std::vector<CDBManualFaceRec> manual; // from regions
        std::vector<CDBNewFaceRec> moved;     // stored faces that are elsewhere in a picture that was cropped
        std::vector<CDBFaceRec> lost;         // those of them that people named, and that can't be found any more
        std::vector<CDBFaceRec> stale;        // stored faces that aren't there any more
        std::vector<int64_t> added;           // descriptors that are new in the catalog
        struct Rename {
            int64_t descriptorID;
            LabelMatch match;
        };
        std::vector<Rename> renames;                      // suggestions that have a better one
        std::vector<std::pair<int64_t, PersonID>> learnt; // descriptors that have the name of a drawn face now
        bool namesChanged = false;                        // what the file says is out of date
    };
    class CPage;
    enum class PageResult { Done, Unreadable, Refused, Cancelled }; // refused by the catalog

    // The stored descriptors, read at the first call. Null when the catalog can't be read.
    std::shared_ptr<CDLibFaceRecognition> GetRecognition();
    [[nodiscard]] CFaceCatalog* GetCatalog(); // null likewise
    [[nodiscard]] std::optional<LabelMatch> FindBestLabelMatch(
        int64_t descriptorID, double threshold, const Cancelled& cancelled);
    // By a person, whose word counts more than what is found or what files say.
    [[nodiscard]] bool WasNamed(const CDBFaceRec& face);

    // ---- FaceDetectionJob.cpp
    PageResult DetectFacesOnPage(const CPage& page, const std::vector<CDBFaceRec>& stored, bool recognize,
        Findings& findings, const Cancelled& cancelled);
    void AddAndAssignDescriptor(const orv::FaceDescriptor& descriptor, bool recognize, CDBDetectedFaceRec& face,
        Findings& findings, const Cancelled& cancelled);
    void ReviseSuggestion(int64_t descriptorID, Findings& findings, const Cancelled& cancelled);
    bool SaveDetectedFaces(const DirEntryRefCountPtr& entry, FileTime stamp, Findings& findings);
    void JoinDrawnFaces(int64_t assetID, Findings& findings);
    void TakeBack(const Findings& findings); // what was added for a search that came to nothing

    // ---- FaceRegions.cpp
    bool LeaveOutNamedFaces(const DirEntryRefCountPtr& entry, CRegions& regions); // false: the catalog can't be read
    struct NamedFace {
        int64_t descriptorID;
        PersonID personID;
        FaceAssignment state;
        double distance;
        bool isNews = false; // people named it, and the catalog didn't know
    };
    RegionResult MatchFaceRegionsOnPage(int number, const orv::CDIBPtr& pixels, CFaceDetection* detection,
        const CRegions& regions, Findings& findings, std::vector<NamedFace>& named, const Cancelled& cancelled);
    // Without a stamp the file counts as not searched yet.
    bool SaveRegions(const DirEntryRefCountPtr& entry, FileTime stamp, CRegions::Kind kind, Findings& findings,
        std::vector<NamedFace>& named);
    bool TakeRegionName(NamedFace& face);
    void GivePicture(const std::optional<CDBPersonRec>& person, FaceID faceID); // when the person has none

    // ---- FaceEdits.cpp
    // Those that could be, with the descriptors that nobody has any more. `changed` gets all of their descriptors.
    bool DeleteFaces(const std::vector<FaceID>& faceIDs, std::vector<FaceID>& deleted, std::vector<int64_t>& changed);
    bool RemoveWhich(const DirEntryRefCountPtr& entry, const std::function<bool(const CDBFaceRec&)>& which,
        const Removal& how, ObserverHandle source);

    const CAssignmentReport m_report;
    const bool m_showsTimes = IsTestSettingOn(QStringLiteral("ShowFaceDetectionTimes"));
    CDataManager& m_dataManager;
    CPersonDataManager& m_people;
    CallbackRegistry<FDH_Callbacks> m_listeners;
    CPathLockMap m_jobFileLocks; // one job on a file at a time
    CPathLockMap m_fileLocks;    // around each change of a file's faces
    const std::unique_ptr<CFaceModels> m_pModels;

    std::mutex m_loading; // guards the two below
    std::unique_ptr<CFaceCatalog> m_pCatalog;
    std::shared_ptr<CDLibFaceRecognition> m_pRecognition;

    mutable std::mutex m_lock; // guards the one below
    FaceSettings m_settings;
};
