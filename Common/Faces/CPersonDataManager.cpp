#include "Common/Faces/CPersonDataManager.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Records/CDBSearchCriteria.h"
#include "Common/Faces/CFaceCatalog.h"

#include <cmath>

using namespace std::chrono_literals;
using Request = CDatabaseRequestManager;
using Callbacks = PersonDataCallbacks;

CPersonDataManager::CPersonDataManager(CDataManager& dataManager)
    : m_dataManager(dataManager)
{
}

CPersonDataManager::~CPersonDataManager()
{
    if (m_loading.joinable())
        m_loading.join();
}

// ---- loading

void CPersonDataManager::StartLoading()
{
    constexpr auto Pause = 2s; // after a failure: a whole list of faces may ask
    const std::lock_guard lock(m_lock);
    if (m_state != State::Idle && (m_state != State::Failed || std::chrono::steady_clock::now() - m_failedAt < Pause))
        return;
    if (m_loading.joinable())
        m_loading.join();
    m_state = State::Loading;
    m_loading = std::thread([this] { Load(); });
}

void CPersonDataManager::Reload()
{
    if (!WaitUntilLoaded())
        return;
    std::vector<CDBPersonRec> persons;
    if (!m_pCatalog->Read(Request::GetPersonList, persons))
        return;
    {
        const std::lock_guard lock(m_lock);
        m_byName.clear();
        m_byID.clear();
        for (CDBPersonRec& person : persons)
            Remember(std::make_shared<const CDBPersonRec>(std::move(person)));
    }
    m_listeners.Tell({}, &Callbacks::personsLoaded);
}

void CPersonDataManager::Load()
{
    CDatabaseAccess* const database = m_dataManager.GetDatabase();
    auto catalog = database ? std::make_unique<CFaceCatalog>(*database) : nullptr;
    std::vector<CDBPersonRec> persons;
    const bool isRead = catalog && catalog->Read(Request::GetPersonList, persons);
    {
        const std::lock_guard lock(m_lock);
        for (CDBPersonRec& person : persons)
            Remember(std::make_shared<const CDBPersonRec>(std::move(person)));
        m_pCatalog = std::move(catalog);
        m_state = isRead ? State::Loaded : State::Failed;
        m_failedAt = std::chrono::steady_clock::now();
        m_settled.notify_all();
    }
    if (isRead)
        m_listeners.Tell({}, &Callbacks::personsLoaded);
    else
        qWarning("the persons of the catalog can't be read");
}

bool CPersonDataManager::WaitUntilLoaded(const std::stop_token& stop)
{
    if (m_state == State::Idle || m_state == State::Failed)
        StartLoading();
    if (m_state == State::Loading) {
        std::unique_lock lock(m_lock);
        const auto isSettled = [this] { return m_state != State::Loading; };
        while (!stop.stop_requested() && !m_settled.wait_for(lock, 50ms, isSettled)) { }
    }
    return m_state == State::Loaded;
}

// ---- the names, under the lock

void CPersonDataManager::Remember(Person person)
{
    m_byName.try_emplace(person->NAME.toLower(), person); // the first of two that only differ in letter case
    m_byID[person->PERSON_ID] = std::move(person);
}

void CPersonDataManager::Forget(const CDBPersonRec& person)
{
    const auto named = m_byName.find(person.NAME.toLower());
    if (named != m_byName.end() && named->second->PERSON_ID == person.PERSON_ID)
        m_byName.erase(named);
    m_byID.erase(person.PERSON_ID);
}

auto CPersonDataManager::GetPerson(PersonID personID) const -> Person
{
    const std::lock_guard lock(m_lock);
    const auto found = m_byID.find(personID);
    return found == m_byID.end() ? nullptr : found->second;
}

PersonID CPersonDataManager::FindPerson(const QString& name) const
{
    const std::lock_guard lock(m_lock);
    const auto found = m_byName.find(name.trimmed().toLower());
    return found == m_byName.end() ? PersonID() : found->second->PERSON_ID;
}

std::optional<QString> CPersonDataManager::GetPersonName(PersonID personID) const
{
    const Person person = GetPerson(personID);
    return person ? std::optional(person->NAME) : std::nullopt;
}

QStringList CPersonDataManager::GetAllPersonNames() const
{
    QStringList names;
    {
        const std::lock_guard lock(m_lock);
        for (const auto& [id, person] : m_byID)
            names.push_back(person->NAME);
    }
    names.sort(Qt::CaseInsensitive); // fields offer them
    return names;
}

std::vector<CDBPersonRec> CPersonDataManager::GetAllPersons() const
{
    const std::lock_guard lock(m_lock);
    std::vector<CDBPersonRec> persons;
    for (const auto& [id, person] : m_byID)
        persons.push_back(*person);
    return persons;
}

// ---- questions

auto CPersonDataManager::FindPersonOfFace(int64_t descriptorID, FaceID manualFaceID) -> Person
{
    PersonID personID;
    const bool asked = descriptorID > 0 ? m_pCatalog->Do(Request::FindPersonByDescriptorID, descriptorID, personID)
        : manualFaceID.value != 0       ? m_pCatalog->Do(Request::FindPersonByManualFaceID, manualFaceID, personID)
                                        : false;
    return asked && personID.value != 0 ? GetPerson(personID) : nullptr;
}

std::optional<CDBPersonRec> CPersonDataManager::GetPersonOfFace(int64_t descriptorID, FaceID manualFaceID)
{
    const Person person = WaitUntilLoaded() ? FindPersonOfFace(descriptorID, manualFaceID) : nullptr;
    return person ? std::optional(*person) : std::nullopt;
}

QString CPersonDataManager::GetPersonNameOfFace(int64_t descriptorID, FaceID manualFaceID)
{
    const auto person = GetPersonOfFace(descriptorID, manualFaceID);
    return person ? person->NAME : QString();
}

bool CPersonDataManager::PersonThumbnailExists(PersonID personID)
{
    bool exists = false;
    return WaitUntilLoaded() && personID.value != 0
        && m_pCatalog->Do(Request::DoesPersonThumbnailExist, personID, exists) && exists;
}

orv::CDIBPtr CPersonDataManager::GetPersonThumbnail(PersonID personID)
{
    return WaitUntilLoaded() ? m_pCatalog->GetPersonThumbnail(personID) : orv::CDIBPtr();
}

std::optional<LabelMatch> CPersonDataManager::FindBestMatchingPerson(
    const DistanceDescriptorIDVector& candidates, double threshold, const Cancelled& cancelled)
{
    constexpr double AsGoodAsEqual = 1e-4; // in parts of the smaller one
    if (!WaitUntilLoaded())
        return {};
    for (const SimilarDescriptor& candidate : candidates) {
        if (candidate.distance > threshold
            || threshold - candidate.distance <= std::min(threshold, candidate.distance) * AsGoodAsEqual
            || IsCancelled(cancelled))
            return {};
        CDBRecognizedPersonRec link;
        if (!m_pCatalog->Do(Request::GetRecognizedPersonRec, candidate.descriptorID, link)
            || link.ISAUTO == FaceAssignment::Suggested || link.ISAUTO == FaceAssignment::Denied)
            continue; // nobody, or nobody for sure
        if (const Person person = GetPerson(link.PERSON_ID); person && !person->NAME.isEmpty())
            return LabelMatch{candidate, person->PERSON_ID, person->NAME};
    }
    return {};
}

// ---- persons

PersonID CPersonDataManager::FindOrAddPerson(const QString& name, bool* added, ObserverHandle source)
{
    if (added)
        *added = false;
    CDBPersonRec person{.NAME = name.trimmed()};
    if (person.NAME.isEmpty() || !WaitUntilLoaded())
        return {};
    {
        const std::lock_guard editing(m_editing);
        if (const PersonID known = FindPerson(person.NAME); known.value != 0)
            return known;
        // Another program may have been quicker.
        const bool isNew = m_pCatalog->Do(Request::AddPerson, person);
        if (!isNew && !m_pCatalog->Do(Request::GetPersonIDByName, person.NAME, person.PERSON_ID))
            return {};
        if (added)
            *added = isNew;
        const std::lock_guard lock(m_lock);
        Remember(std::make_shared<const CDBPersonRec>(person));
    }
    m_listeners.Tell(source, &Callbacks::personAdded, person.PERSON_ID, person.NAME);
    return person.PERSON_ID;
}

bool CPersonDataManager::Rename(const Person& person, const QString& newName, ObserverHandle source)
{
    CDBPersonRec renamed = *person;
    renamed.NAME = newName.trimmed();
    if (renamed.NAME.isEmpty())
        return false;
    {
        const std::lock_guard editing(m_editing);
        CatalogResult result = m_pCatalog->Database().Insist(Request::EditPerson, renamed);
        if (result == CatalogResult::RecordChanged) { // by another program: what the person says now counts
            std::vector<CDBPersonRec> persons;
            if (m_pCatalog->Read(Request::GetPersonList, persons))
                for (const CDBPersonRec& stored : persons)
                    if (stored.PERSON_ID == renamed.PERSON_ID)
                        renamed.TS = stored.TS;
            result = m_pCatalog->Database().Insist(Request::EditPerson, renamed);
        }
        if (result != CatalogResult::Done)
            return false;
        const std::lock_guard lock(m_lock);
        Forget(*person);
        Remember(std::make_shared<const CDBPersonRec>(renamed));
    }
    m_pCatalog->MarkAssets(GetFaces(renamed.PERSON_ID));
    m_listeners.Tell(source, &Callbacks::personRenamed, renamed.PERSON_ID, person->NAME, renamed.NAME);
    return true;
}

bool CPersonDataManager::RenamePerson(PersonID personID, const QString& newName, ObserverHandle source)
{
    const Person person = WaitUntilLoaded() ? GetPerson(personID) : nullptr;
    return person && Rename(person, newName, source);
}

bool CPersonDataManager::RenamePersonOfFace(
    int64_t descriptorID, FaceID manualFaceID, const QString& newName, ObserverHandle source)
{
    const Person person = WaitUntilLoaded() ? FindPersonOfFace(descriptorID, manualFaceID) : nullptr;
    return person && Rename(person, newName, source);
}

// Those that files know
std::vector<CDBFaceAssetRec> CPersonDataManager::GetFaces(PersonID personID) const
{
    std::vector<CDBFaceAssetRec> faces;
    const Request::WhichFaces named{
        .personID = personID, .links = SearchFlag::ConfirmedLinks | SearchFlag::OtherLinks, .withWaiting = true};
    if (!m_pCatalog->Read(Request::GetPersonFaceAssetList, faces, named))
        qWarning("the faces of a person can't be listed");
    return faces;
}

bool CPersonDataManager::DeletePerson(PersonID personID, ObserverHandle source)
{
    const Person person = WaitUntilLoaded() ? GetPerson(personID) : nullptr;
    if (!person)
        return false;
    std::vector<CDBFaceAssetRec> faces;
    {
        const std::lock_guard editing(m_editing);
        faces = GetFaces(personID);
        if (!m_pCatalog->Do(Request::DeletePerson, personID))
            return false;
        const std::lock_guard lock(m_lock);
        Forget(*person);
    }
    m_pCatalog->MarkAssets(faces);
    m_listeners.Tell(source, &Callbacks::personDeleted, personID, person->NAME, faces);
    return true;
}

bool CPersonDataManager::MergePersons(PersonID from, PersonID to, ObserverHandle source)
{
    if (from.value == 0 || to.value == 0 || from == to || !WaitUntilLoaded())
        return false;
    std::vector<CDBDescriptorIDRPS> descriptors;
    std::vector<FaceID> manual;
    const bool moved = m_pCatalog->Do(Request::ReassignDescriptorsFromPersonToPerson, from, to, descriptors);
    const bool manualMoved = m_pCatalog->Do(Request::ReassignManualFacesFromPersonToPerson, from, to, manual);
    m_pCatalog->MarkDescriptors(descriptors);
    m_pCatalog->MarkManualFaces(manual);
    if (!descriptors.empty())
        m_listeners.Tell(source, &Callbacks::facesAssigned, descriptors, to);
    if (!manual.empty())
        m_listeners.Tell(source, &Callbacks::manualFacesAssigned, manual, to);
    return moved && manualMoved;
}

bool CPersonDataManager::SetPersonThumbnail(PersonID personID, const orv::CDIBPtr& picture, ObserverHandle source)
{
    if (!WaitUntilLoaded() || !m_pCatalog->SetPersonThumbnail(personID, picture))
        return false;
    m_listeners.Tell(source, &Callbacks::thumbnailSet, personID, picture);
    return true;
}

// ---- who is on a face

bool CPersonDataManager::AssignPersonToFace(int64_t descriptorID, FaceID manualFaceID, PersonID personID,
    FaceAssignment state, double distance, ObserverHandle source)
{
    if (!WaitUntilLoaded())
        return false;
    if (descriptorID != 0) {
        if (!m_pCatalog->Do(Request::AssignPersonToFace, descriptorID, personID, distance, state))
            return false;
        m_pCatalog->MarkDescriptors({{descriptorID, state}});
        m_listeners.Tell(source, &Callbacks::faceAssigned, descriptorID, personID, state);
        return true;
    }
    if (manualFaceID.value == 0 || !m_pCatalog->Do(Request::AssignPersonToManualFace, manualFaceID, personID))
        return false;
    m_pCatalog->MarkManualFaces({manualFaceID});
    m_listeners.Tell(source, &Callbacks::manualFaceAssigned, manualFaceID, personID);
    return true;
}

bool CPersonDataManager::RenameFace(int64_t descriptorID, FaceID manualFaceID, PersonID personID, FaceAssignment state,
    double distance, ObserverHandle source)
{
    if (!WaitUntilLoaded())
        return false;
    if (descriptorID != 0) {
        if (!m_pCatalog->Do(Request::RenameAFace, descriptorID, personID, distance, state))
            return false;
        m_pCatalog->MarkDescriptors(CDBIDVector{descriptorID}); // also when it had a name and has only a suggestion now
        m_listeners.Tell(source, &Callbacks::faceAssigned, descriptorID, personID, state);
        return true;
    }
    if (manualFaceID.value == 0 || !m_pCatalog->Do(Request::RenameAManualFace, manualFaceID, personID))
        return false;
    m_pCatalog->MarkManualFaces({manualFaceID});
    m_listeners.Tell(source, &Callbacks::manualFaceAssigned, manualFaceID, personID);
    return true;
}

std::optional<std::vector<CDBDescriptorIDRPS>> CPersonDataManager::AssignPersonToFaces(
    const std::vector<Assignment>& faces, PersonID personID, ObserverHandle source)
{
    std::vector<CDBRecognizedPersonRec> links;
    for (const Assignment& face : faces)
        links.push_back({.DESC_ID_R = face.descriptorID, .ISAUTO = face.state, .DISTANCE = face.distance});
    std::vector<CDBDescriptorIDRPS> assigned;
    if (!WaitUntilLoaded() || !m_pCatalog->Read(Request::AssignPersonToFaces, assigned, links, personID))
        return {};
    m_pCatalog->MarkDescriptors(assigned);
    if (!assigned.empty())
        m_listeners.Tell(source, &Callbacks::facesAssigned, assigned, personID);
    return assigned;
}

template<class Change>
CDBIDSet CPersonDataManager::ChangeEach(const CDBIDSet& descriptorIDs, const Cancelled& cancelled, const Change& change)
{
    CDBIDSet changed;
    if (!WaitUntilLoaded())
        return changed;
    for (const int64_t descriptorID : descriptorIDs) {
        if (IsCancelled(cancelled))
            break;
        if (descriptorID > 0 && change(descriptorID))
            changed.insert(descriptorID);
    }
    if (!changed.empty())
        m_pCatalog->MarkDescriptors(CDBIDVector(std::vector<int64_t>(changed.begin(), changed.end())));
    return changed;
}

CDBIDSet CPersonDataManager::AssignPersonToFaceList(
    const CDBIDSet& descriptorIDs, PersonID personID, const Cancelled& cancelled, ObserverHandle source)
{
    const CDBIDSet assigned = ChangeEach(descriptorIDs, cancelled, [&](int64_t descriptorID) {
        return m_pCatalog->Do(Request::AssignPersonToFace, descriptorID, personID, 0.0, FaceAssignment::ByUser);
    });
    TellAssigned(assigned, personID, source);
    return assigned;
}

CDBIDSet CPersonDataManager::RenameFaceList(
    const CDBIDSet& descriptorIDs, PersonID personID, const Cancelled& cancelled, ObserverHandle source)
{
    const CDBIDSet renamed = ChangeEach(descriptorIDs, cancelled, [&](int64_t descriptorID) {
        return m_pCatalog->Do(Request::RenameAFace, descriptorID, personID, 0.0, FaceAssignment::ByUser);
    });
    TellAssigned(renamed, personID, source);
    return renamed;
}

void CPersonDataManager::TellAssigned(const CDBIDSet& descriptorIDs, PersonID personID, ObserverHandle source)
{
    std::vector<CDBDescriptorIDRPS> assigned;
    for (const int64_t descriptorID : descriptorIDs)
        assigned.push_back({descriptorID, FaceAssignment::ByUser});
    if (!assigned.empty())
        m_listeners.Tell(source, &Callbacks::facesAssigned, assigned, personID);
}

CDBIDSet CPersonDataManager::SetStates(const CDBIDSet& descriptorIDs, PersonID personID, FaceAssignment state,
    const Cancelled& cancelled, ObserverHandle source)
{
    const CDBIDSet changed = ChangeEach(descriptorIDs, cancelled, [&](int64_t descriptorID) {
        // Since the person was asked, a search may have found somebody who looks more like it, or taken the suggestion
        // back.
        CDBRecognizedPersonRec link;
        if (!m_pCatalog->Do(Request::GetRecognizedPersonRec, descriptorID, link))
            return state != FaceAssignment::ByUser
                || m_pCatalog->Do(Request::AssignPersonToFace, descriptorID, personID, 0.0, state);
        if (link.PERSON_ID != personID)
            return state != FaceAssignment::ByUser || link.ISAUTO == FaceAssignment::ByUser
                || m_pCatalog->Do(Request::RenameAFace, descriptorID, personID, 0.0, state);
        return m_pCatalog->Do(Request::SetIsAutoState, descriptorID, state);
    });
    if (!changed.empty())
        m_listeners.Tell(source, &Callbacks::statesChanged, changed, personID, state);
    return changed;
}

CDBIDSet CPersonDataManager::ConfirmFaceList(
    const CDBIDSet& descriptorIDs, PersonID personID, const Cancelled& cancelled, ObserverHandle source)
{
    return SetStates(descriptorIDs, personID, FaceAssignment::ByUser, cancelled, source);
}

CDBIDSet CPersonDataManager::DenyFaceList(const CDBIDSet& descriptorIDs, PersonID personID, ObserverHandle source)
{
    return SetStates(descriptorIDs, personID, FaceAssignment::Denied, {}, source);
}

bool CPersonDataManager::ConfirmFace(int64_t descriptorID, PersonID personID, ObserverHandle source)
{
    return !ConfirmFaceList({descriptorID}, personID, {}, source).empty();
}

bool CPersonDataManager::DenyFace(int64_t descriptorID, PersonID personID, ObserverHandle source)
{
    return !DenyFaceList({descriptorID}, personID, source).empty();
}

// ---- nobody any more

bool CPersonDataManager::UnassignFace(int64_t descriptorID, const NameUnassignedData& manualFace, ObserverHandle source)
{
    if (!WaitUntilLoaded())
        return false;
    if (descriptorID == 0)
        return manualFace.faceID.value != 0 && UnassignPersonFromManualFaces({manualFace}, source);
    if (!m_pCatalog->Do(Request::UnassignPersonFromFace, descriptorID))
        return false;
    m_pCatalog->MarkDescriptors(CDBIDVector{descriptorID});
    m_listeners.Tell(source, &Callbacks::faceUnassigned, descriptorID);
    return true;
}

bool CPersonDataManager::UnassignPersonFromFaces(const CDBIDSet& descriptorIDs, ObserverHandle source)
{
    const CDBIDVector ids(std::vector<int64_t>(descriptorIDs.begin(), descriptorIDs.end()));
    if (!WaitUntilLoaded() || !m_pCatalog->Do(Request::UnassignPersonFromFaces, ids))
        return false;
    m_pCatalog->MarkDescriptors(ids);
    for (const int64_t descriptorID : descriptorIDs)
        m_listeners.Tell(source, &Callbacks::faceUnassigned, descriptorID);
    return true;
}

bool CPersonDataManager::UnassignPersonFromManualFaces(
    const std::vector<NameUnassignedData>& faces, ObserverHandle source)
{
    std::vector<FaceID> faceIDs;
    for (const NameUnassignedData& face : faces)
        faceIDs.push_back(face.faceID);
    if (!WaitUntilLoaded() || !m_pCatalog->Do(Request::UnassignPersonFromManualFaces, faceIDs))
        return false;
    m_pCatalog->MarkManualFaces(faceIDs);
    for (const NameUnassignedData& face : faces)
        m_listeners.Tell(source, &Callbacks::manualFaceUnassigned, face);
    return true;
}

std::optional<bool> CPersonDataManager::UnassignPersonFromFaceIfAutoAssigned(int64_t descriptorID, bool suggestedToo)
{
    bool removed = false, found = false;
    CDBRecognizedPersonRec was;
    if (!WaitUntilLoaded()
        || !m_pCatalog->Do(
            Request::UnassignPersonFromFaceIfAutoAssigned, descriptorID, suggestedToo, removed, found, was))
        return {};
    if (removed) {
        m_pCatalog->MarkDescriptors({{descriptorID, was.ISAUTO}});
        m_listeners.Tell({}, &Callbacks::faceUnassigned, descriptorID);
    }
    return removed;
}

std::optional<CDBIDSet> CPersonDataManager::UnassignAllAutoAssignedNames(bool suggestedToo, const Cancelled& cancelled)
{
    std::vector<CDBRecognizedPersonRec> removed;
    if (!WaitUntilLoaded() || !m_pCatalog->Do(Request::UnassignAllAutoAssignedNames, removed, suggestedToo, cancelled))
        return {};
    std::vector<CDBDescriptorIDRPS> known;
    CDBIDSet descriptorIDs;
    for (const CDBRecognizedPersonRec& link : removed) {
        known.push_back({link.DESC_ID_R, link.ISAUTO});
        descriptorIDs.insert(link.DESC_ID_R);
    }
    m_pCatalog->MarkDescriptors(known);
    for (const int64_t descriptorID : descriptorIDs)
        m_listeners.Tell({}, &Callbacks::faceUnassigned, descriptorID);
    return descriptorIDs;
}
