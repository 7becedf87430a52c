// CPersonDataManager: the persons of one catalog, and the one door through which faces get and lose their names.
//
//     if (const PersonID anna = people.FindOrAddPerson(u"Anna"_s); anna.value != 0)
//         people.AssignPersonToFace(descriptorID, {}, anna);
//
// Any thread may use it. The questions about names never wait, so the window may ask them; all else waits for the
// catalog. A change answers whether the catalog took it, and only then are the listeners told.
//
// A detected face is meant by its descriptor, one that was drawn by hand by its face id; where both can be given, the
// other one is 0.
#pragma once

#include "Common/Faces/CallbackRegistry.h"
#include "Common/Faces/FaceData.h"

#include <QStringList>

#include <atomic>
#include <condition_variable>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <thread>
#include <unordered_set>

class CDataManager;
class CFaceCatalog;

// A face drawn by hand that is nobody's any more.
struct NameUnassignedData {
    int64_t assetID = 0;
    int64_t folderID = 0;
    FaceID faceID{};
};

struct PersonDataCallbacks {
    std::function<void()> personsLoaded{}; // the names are known from now on, or others
    std::function<void(PersonID, const QString& name)> personAdded{};
    // With the faces that were the person's
    std::function<void(PersonID, const QString& name, const std::vector<CDBFaceAssetRec>&)> personDeleted{};
    std::function<void(PersonID, const QString& oldName, const QString& newName)> personRenamed{};
    std::function<void(PersonID, const orv::CDIBPtr& picture)> thumbnailSet{};
    std::function<void(int64_t descriptorID)> faceUnassigned{};
    std::function<void(const NameUnassignedData&)> manualFaceUnassigned{};
    std::function<void(int64_t descriptorID, PersonID, FaceAssignment)> faceAssigned{};
    std::function<void(const std::vector<CDBDescriptorIDRPS>&, PersonID)> facesAssigned{};
    std::function<void(FaceID, PersonID)> manualFaceAssigned{};
    std::function<void(const std::vector<FaceID>&, PersonID)> manualFacesAssigned{};
    std::function<void(const CDBIDSet& descriptorIDs, PersonID, FaceAssignment)> statesChanged{}; // confirmed, denied
};

class CPersonDataManager {
public:
    explicit CPersonDataManager(CDataManager& dataManager);
    ~CPersonDataManager();
    CPersonDataManager(const CPersonDataManager&) = delete;
    CPersonDataManager& operator=(const CPersonDataManager&) = delete;

    // Reads the persons on a thread of its own; whoever needs them sooner waits. Once.
    void StartLoading();
    // False: there are none, since the catalog can't be read.
    bool WaitUntilLoaded(const std::stop_token& stop = {});
    void Reload(); // everything in the catalog changed; waits for it

    ObserverHandle AddListener(PersonDataCallbacks callbacks) { return m_listeners.Add(std::move(callbacks)); }
    bool RemoveListener(ObserverHandle handle) { return m_listeners.Remove(handle); }

    // ---- names; these never wait, and know nobody until the persons are loaded
    [[nodiscard]] bool IsLoaded() const { return m_state == State::Loaded; }
    [[nodiscard]] PersonID FindPerson(const QString& name) const; // in any letter case; 0: nobody
    [[nodiscard]] std::optional<QString> GetPersonName(PersonID personID) const;
    [[nodiscard]] QStringList GetAllPersonNames() const;
    [[nodiscard]] std::vector<CDBPersonRec> GetAllPersons() const;

    // ---- questions
    [[nodiscard]] std::optional<CDBPersonRec> GetPersonOfFace(int64_t descriptorID, FaceID manualFaceID = {});
    [[nodiscard]] QString GetPersonNameOfFace(int64_t descriptorID, FaceID manualFaceID = {});
    [[nodiscard]] bool PersonThumbnailExists(PersonID personID);
    [[nodiscard]] orv::CDIBPtr GetPersonThumbnail(PersonID personID); // empty: none
    // The nearest of the candidates, which come sorted, that has a name and is closer than the threshold.
    [[nodiscard]] std::optional<LabelMatch> FindBestMatchingPerson(
        const DistanceDescriptorIDVector& candidates, double threshold, const Cancelled& cancelled = {});

    // ---- persons
    // 0 for an empty name, and when the catalog refused.
    PersonID FindOrAddPerson(const QString& name, bool* added = nullptr, ObserverHandle source = {});
    bool RenamePerson(PersonID personID, const QString& newName, ObserverHandle source = {});
    bool RenamePersonOfFace(
        int64_t descriptorID, FaceID manualFaceID, const QString& newName, ObserverHandle source = {});
    bool DeletePerson(PersonID personID, ObserverHandle source = {}); // the faces stay, without a name
    // All faces of the one become the other's. The one stays, without faces; false when some couldn't be moved.
    bool MergePersons(PersonID from, PersonID to, ObserverHandle source = {});
    bool SetPersonThumbnail(PersonID personID, const orv::CDIBPtr& picture, ObserverHandle source = {});

    // ---- who is on a face
    // For faces without a person
    bool AssignPersonToFace(int64_t descriptorID, FaceID manualFaceID, PersonID personID,
        FaceAssignment state = FaceAssignment::ByUser, double distance = 0, ObserverHandle source = {});
    // For faces that have another one
    bool RenameFace(int64_t descriptorID, FaceID manualFaceID, PersonID personID,
        FaceAssignment state = FaceAssignment::ByUser, double distance = 0, ObserverHandle source = {});
    struct Assignment {
        int64_t descriptorID = 0;
        double distance = 0;
        FaceAssignment state = FaceAssignment::ByUser;
    };
    // Those that are somebody else's are left alone. Nothing when the catalog refused.
    std::optional<std::vector<CDBDescriptorIDRPS>> AssignPersonToFaces(
        const std::vector<Assignment>& faces, PersonID personID, ObserverHandle source = {});

    // These answer the descriptors for which it was done. The first three are the user's word.
    CDBIDSet AssignPersonToFaceList(
        const CDBIDSet& descriptorIDs, PersonID personID, const Cancelled& cancelled = {}, ObserverHandle source = {});
    CDBIDSet RenameFaceList(
        const CDBIDSet& descriptorIDs, PersonID personID, const Cancelled& cancelled = {}, ObserverHandle source = {});
    CDBIDSet ConfirmFaceList(
        const CDBIDSet& descriptorIDs, PersonID personID, const Cancelled& cancelled = {}, ObserverHandle source = {});
    CDBIDSet DenyFaceList(const CDBIDSet& descriptorIDs, PersonID personID, ObserverHandle source = {});
    bool ConfirmFace(int64_t descriptorID, PersonID personID, ObserverHandle source = {});
    bool DenyFace(int64_t descriptorID, PersonID personID, ObserverHandle source = {});

    // The picture's ids are those that the listeners of a drawn face are told.
    bool UnassignFace(int64_t descriptorID, const NameUnassignedData& manualFace = {}, ObserverHandle source = {});
    bool UnassignPersonFromFaces(const CDBIDSet& descriptorIDs, ObserverHandle source = {});
    bool UnassignPersonFromManualFaces(const std::vector<NameUnassignedData>& faces, ObserverHandle source = {});
    // Only names that nobody confirmed; suggestions on request. Nothing: the catalog refused.
    std::optional<bool> UnassignPersonFromFaceIfAutoAssigned(int64_t descriptorID, bool suggestedToo);
    std::optional<CDBIDSet> UnassignAllAutoAssignedNames(bool suggestedToo, const Cancelled& cancelled = {});

private:
    enum class State { Idle, Loading, Loaded, Failed };
    using Person = std::shared_ptr<const CDBPersonRec>;

    void Load();
    [[nodiscard]] Person FindPersonOfFace(int64_t descriptorID, FaceID manualFaceID);
    [[nodiscard]] Person GetPerson(PersonID personID) const;
    void Remember(Person person);
    void Forget(const CDBPersonRec& person);
    bool Rename(const Person& person, const QString& newName, ObserverHandle source);
    [[nodiscard]] std::vector<CDBFaceAssetRec> GetFaces(PersonID personID) const;
    template<class Change>
    CDBIDSet ChangeEach(const CDBIDSet& descriptorIDs, const Cancelled& cancelled, const Change& change);
    CDBIDSet SetStates(const CDBIDSet& descriptorIDs, PersonID personID, FaceAssignment state,
        const Cancelled& cancelled, ObserverHandle source);
    void TellAssigned(const CDBIDSet& descriptorIDs, PersonID personID, ObserverHandle source);

    CDataManager& m_dataManager;
    std::unique_ptr<CFaceCatalog> m_pCatalog; // once loaded
    CallbackRegistry<PersonDataCallbacks> m_listeners;

    std::mutex m_editing; // held around changes of persons, so that a name is never added twice

    mutable std::mutex m_lock; // guards what follows; held for moments
    std::condition_variable m_settled;
    std::atomic<State> m_state = State::Idle;
    std::chrono::steady_clock::time_point m_failedAt{};
    std::unordered_map<QString, Person> m_byName; // in lower case
    std::unordered_map<PersonID, Person> m_byID;

    std::thread m_loading; // last
};
