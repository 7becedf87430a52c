// Settings, and who looks like whom. FaceDetectionJob.cpp searches files, FaceRegions.cpp takes over what files say,
// FaceEdits.cpp does what people want.
#include "Common/Faces/CFaceDataManager.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/CPersonDataManager.h"
#include "Common/Faces/Engine/CDLibFaceRecognition.h"
#include "Common/Faces/Engine/CFaceModels.h"

using Request = CDatabaseRequestManager;

CFaceDataManager::CFaceDataManager(CDataManager& dataManager, CPersonDataManager& people, const FaceSettings& settings)
    : m_dataManager(dataManager)
    , m_people(people)
    , m_pModels(std::make_unique<CFaceModels>([this] { m_listeners.Tell({}, &FDH_Callbacks::modelProblemChanged); }))
    , m_settings(settings)
{
}

CFaceDataManager::~CFaceDataManager() = default;

void CFaceDataManager::SetSettings(const FaceSettings& settings)
{
    const std::lock_guard lock(m_lock);
    m_settings = settings;
}

FaceSettings CFaceDataManager::GetSettings() const
{
    const std::lock_guard lock(m_lock);
    return m_settings;
}

FaceAssignment CFaceDataManager::ClassifyDistance(double distance) const
{
    return distance < GetSettings().thresholds.autoLabel ? FaceAssignment::Automatic : FaceAssignment::Suggested;
}

QString CFaceDataManager::GetModelProblem() const
{
    return m_pModels->GetProblem();
}

CFaceCatalog* CFaceDataManager::GetCatalog()
{
    const std::lock_guard lock(m_loading);
    if (!m_pCatalog)
        if (CDatabaseAccess* const database = m_dataManager.GetDatabase())
            m_pCatalog = std::make_unique<CFaceCatalog>(*database);
    return m_pCatalog.get();
}

std::shared_ptr<CDLibFaceRecognition> CFaceDataManager::GetRecognition()
{
    const CFaceCatalog* const catalog = GetCatalog();
    const std::lock_guard lock(m_loading); // whoever comes meanwhile waits
    if (!m_pRecognition && catalog) {
        auto recognition = std::make_shared<CDLibFaceRecognition>(*catalog);
        if (recognition->LoadDescriptors())
            m_pRecognition = std::move(recognition);
        else
            qWarning("the descriptors of the faces can't be read");
    }
    return m_pRecognition;
}

std::optional<LabelMatch> CFaceDataManager::FindBestLabelMatch(
    int64_t descriptorID, double threshold, const Cancelled& cancelled)
{
    const auto recognition = GetRecognition();
    return recognition ? m_people.FindBestMatchingPerson(
               recognition->FindSimilarFaces(descriptorID, threshold, cancelled), threshold, cancelled)
                       : std::nullopt;
}

std::optional<LabelMatch> CFaceDataManager::FindLabelMatchForDescriptor(int64_t descriptorID, const CDBIDSet& ignored)
{
    const auto recognition = GetRecognition();
    if (!recognition)
        return {};
    const double threshold = GetSettings().thresholds.suggestion;
    DistanceDescriptorIDVector similar = recognition->FindSimilarFaces(descriptorID, threshold, {});
    std::erase_if(similar, [&](const SimilarDescriptor& face) { return ignored.contains(face.descriptorID); });
    return m_people.FindBestMatchingPerson(similar, threshold, {});
}

bool CFaceDataManager::WasNamed(const CDBFaceRec& face)
{
    CDBRecognizedPersonRec link;
    if (face.ISMANUAL)
        return !m_people.GetPersonNameOfFace(0, face.FACE_ID).isEmpty();
    return GetCatalog()->Do(Request::GetRecognizedPersonRec, face.DESC_ID, link)
        && link.ISAUTO == FaceAssignment::ByUser;
}

DistanceDescriptorIDVector CFaceDataManager::FindNeighbourDescriptors(int64_t descriptorID, const Cancelled& cancelled)
{
    const FaceSettings settings = GetSettings();
    const auto recognition = settings.recognition ? GetRecognition() : nullptr;
    return recognition ? recognition->FindSimilarFaces(descriptorID, settings.thresholds.suggestion, cancelled)
                       : DistanceDescriptorIDVector();
}

std::optional<std::vector<DistanceDescriptorIDVector>> CFaceDataManager::SearchDescriptors(
    const std::vector<int64_t>& descriptorIDs, double limit, size_t wanted, const Cancelled& cancelled)
{
    const auto recognition = GetRecognition();
    return recognition ? recognition->FindSimilarFacesInSubset(descriptorIDs, limit, wanted, cancelled) : std::nullopt;
}

bool CFaceDataManager::PropagateLabelToNeighbours(int64_t descriptorID, PersonID personID, const Cancelled& cancelled)
{
    const CFaceCatalog* const catalog = GetCatalog();
    if (!catalog)
        return false;
    std::vector<CPersonDataManager::Assignment> unnamed;
    bool succeeded = true;
    for (const SimilarDescriptor& near : FindNeighbourDescriptors(descriptorID, cancelled)) {
        if (IsCancelled(cancelled))
            return false;
        const FaceAssignment state = ClassifyDistance(near.distance);
        CDBRecognizedPersonRec link;
        if (!catalog->Do(Request::GetRecognizedPersonRec, near.descriptorID, link))
            unnamed.push_back({near.descriptorID, near.distance, state});
        else if ((link.ISAUTO == FaceAssignment::NotAutomatic || link.ISAUTO == FaceAssignment::Suggested)
            && link.DISTANCE > near.distance)
            succeeded = m_people.RenameFace(near.descriptorID, {}, personID, state, near.distance) && succeeded;
    }
    if (unnamed.empty())
        return succeeded;
    const auto assigned = m_people.AssignPersonToFaces(unnamed, personID);
    if (!assigned)
        return false;
    DistanceDescriptorIDVector named;
    for (const CPersonDataManager::Assignment& face : unnamed)
        if (std::ranges::find(*assigned, face.descriptorID, &CDBDescriptorIDRPS::descriptorID) != assigned->end())
            named.push_back({face.distance, face.descriptorID});
    m_report.Write(m_dataManager, m_people.GetPersonName(personID).value_or(QString()), descriptorID, named);
    return succeeded;
}
