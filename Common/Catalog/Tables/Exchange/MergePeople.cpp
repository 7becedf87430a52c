// The people of another catalog. The order is: persons, descriptors, their persons, faces, the persons of those drawn
// by hand.
#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Catalog/Tables/Faces/PersonTables.h"
#include "Common/Catalog/Tables/Thumbnails/ThumbnailTables.h"

#include <algorithm>
#include <mutex>

using enum CatalogResult;

namespace {

std::mutex s_lock; // guards the one below
CDBFaceDescriptorTable::Comparison s_comparison;

// Such a name is written into the picture's file; a mere suggestion isn't.
bool IsEmbedded(FaceAssignment state)
{
    return state != FaceAssignment::NotAutomatic && state != FaceAssignment::Suggested;
}

// What somebody said counts more than what was found.
int GetWeight(FaceAssignment state)
{
    return state == FaceAssignment::ByUser ? 3 : state == FaceAssignment::Denied ? 2 : IsEmbedded(state) ? 1 : 0;
}

// Each frame holds the other's middle. That of a child may well lie in the frame of its mother.
bool ShowSameFace(const CDBFaceRec& one, const CDBFaceRec& other)
{
    const auto isClose = [](double at, double length, double otherAt, double otherLength) {
        return std::abs(at + length / 2 - otherAt - otherLength / 2) < std::min(length, otherLength) / 2;
    };
    const CDBFaceBox &a = one.display, &b = other.display;
    return one.PAGE_NUM == other.PAGE_NUM && isClose(a.x, a.width, b.x, b.width)
        && isClose(a.y, a.height, b.y, b.height);
}

// Success when the catalog has a person for the descriptor, else NotFound.
CatalogResult FindPerson(CDBTableManager& tables, int64_t descriptorID, CDBRecognizedPersonRec& link)
{
    return tables.Get<CDBRecognizedPersonTable>().GetRecordByDescriptorID(descriptorID, link);
}

bool HasName(CDBTableManager& tables, const CDBFaceRec& face)
{
    CDBRecognizedPersonRec link;
    return face.ISMANUAL ? tables.Get<CDBManualFacePersonTable>().HasFace(face.FACE_ID)
                         : Succeeded(FindPerson(tables, face.DESC_ID, link)) && IsEmbedded(link.ISAUTO);
}

} // namespace

CatalogResult CDBPersonTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    return MatchKey("NAME_TAG", NameKey(Of<QString>(source, "NAME")), id);
}

// --- Descriptors

void CDBFaceDescriptorTable::SetComparison(Comparison comparison)
{
    const std::lock_guard guard(s_lock);
    s_comparison = std::move(comparison);
}

// Those with a name, and those of a face whose picture comes along.
CatalogResult CDBFaceDescriptorTable::AcceptMergeRecord(CDBTableBase& source, uint32_t)
{
    const auto descriptorID = Of<int64_t>(source, "DESC_ID");
    CDBRecognizedPersonRec link;
    if (const CatalogResult named = FindPerson(TablesOf(source), descriptorID, link); named != NotFound)
        return named;
    xbase::IdSet assets;
    CATALOG_TRY(TablesOf(source).Get<CDBFaceTable>().GetAssetIDsForDescriptorIDs({descriptorID}, assets));
    if (assets.ids.empty())
        return NoSuchRecord;
    const auto isLeftOut
        = [&](int64_t assetID) { return Tables().Get<CDBAssetTable>().GetMergedID(assetID) == LeftOut; };
    return std::ranges::all_of(assets.ids, isLeftOut) ? MergeRefused : Success;
}

CatalogResult CDBFaceDescriptorTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    std::unique_lock guard(s_lock);
    const Comparison isSame = s_comparison;
    guard.unlock();
    if (!isSame)
        return Success;
    CDBFaceDescriptorRec theirs, ours;
    static_cast<CDBFaceDescriptorTable&>(source).ReadRecord(theirs);
    return VisitRows("HASH_V_TAG", theirs.HASH_VALUE, [&] {
        ReadRecord(ours);
        if (id == 0 && isSame(ours.DESCRIPTOR, theirs.DESCRIPTOR))
            id = ours.DESC_ID;
    });
}

// --- Their persons

CatalogResult CDBRecognizedPersonTable::MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress)
{
    m_markedDescriptors.Clear();
    m_keepsMatches = (flags & MergeFlag::KeepMatches) != 0;
    return CDBTableBase::MergeFromTable(source, flags & ~MergeFlag::KeepMatches, progress);
}

auto CDBRecognizedPersonTable::GetReferences() const -> std::vector<Reference>
{
    return {{"DESC_ID_R", &Tables().Get<CDBFaceDescriptorTable>()}, {"PERSON_ID", &Tables().Get<CDBPersonTable>()}};
}

CatalogResult CDBRecognizedPersonTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    const int64_t descriptorID = Translated(source, "DESC_ID_R");
    CATALOG_TRY(MatchKey("DESC_R_TAG", descriptorID, id));
    return id != 0 ? Success : MatchKey("DDEL_TAG", descriptorID, id);
}

void CDBRecognizedPersonTable::CompleteMerged()
{
    if (const auto state = Get<FaceAssignment>("ISAUTO");
        state == FaceAssignment::ByUser || state == FaceAssignment::NotAutomatic)
        Set("DISTANCE", 0.0);
}

CatalogResult CDBRecognizedPersonTable::MergeUpdateRecord(CDBTableBase& source, int64_t id)
{
    const bool wasDeleted = Data().deleted(); // the match is the current row
    const CDBRecognizedPersonRec before = ReadLink();
    if (!wasDeleted && IsEmbedded(before.ISAUTO)
        && (m_keepsMatches || GetWeight(before.ISAUTO) > GetWeight(Of<FaceAssignment>(source, "ISAUTO"))))
        return Success; // what somebody said here
    CATALOG_TRY(OverwriteMerged(source, id, [&] { CompleteMerged(); }));
    const CDBRecognizedPersonRec now = ReadLink();
    if (IsEmbedded(now.ISAUTO) && (wasDeleted || now.PERSON_ID != before.PERSON_ID || now.ISAUTO != before.ISAUTO))
        m_markedDescriptors.Add(now.DESC_ID_R);
    return Success;
}

CatalogResult CDBRecognizedPersonTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    CATALOG_TRY(AppendMerged(source, id));
    if (const CDBRecognizedPersonRec added = ReadLink(); IsEmbedded(added.ISAUTO))
        m_markedDescriptors.Add(added.DESC_ID_R);
    return Success;
}

CatalogResult CDBRecognizedPersonTable::GetMergeMarkedAssets(xbase::IdSet& assetIDs)
{
    return Tables().Get<CDBFaceTable>().GetAssetIDsForDescriptorIDs(m_markedDescriptors, assetIDs);
}

// --- Faces

CatalogResult CDBFaceTable::MergeFromTable(CDBTableBase& source, uint32_t flags, CDBProgress* progress)
{
    m_markedAssets.clear();
    const CatalogResult merged = CDBRecordTable::MergeFromTable(source, flags, progress);
    m_markedAssets.settle();
    return merged;
}

auto CDBFaceTable::GetReferences() const -> std::vector<Reference>
{
    return {{"ASSET_ID", &Tables().Get<CDBAssetTable>()},
        {.column = "DESC_ID", .table = &Tables().Get<CDBFaceDescriptorTable>(), .optional = true}};
}

// A face that the picture has here, too, stays as it is, unless only the other catalog knows who it is.
CatalogResult CDBFaceTable::FindMergeMatch(CDBTableBase& source, int64_t&)
{
    CDBFaceRec theirs;
    static_cast<CDBFaceTable&>(source).ReadRecord(theirs);
    std::vector<CDBFaceRec> ours;
    CATALOG_TRY(GetFacesOfAsset(Translated(source, "ASSET_ID"), ours));
    for (const CDBFaceRec& face : ours) {
        if (!ShowSameFace(face, theirs))
            continue;
        if (HasName(Tables(), face) || !HasName(TablesOf(source), theirs))
            return MergeRefused;
        CATALOG_TRY(IgnoreNotFound(Tables().Get<CDBFaceThumbTable>().DeleteImages(face.FACE_ID.value)));
        CATALOG_TRY(DeleteRecordByID(face.FACE_ID.value));
    }
    return Success;
}

bool CDBFaceTable::LacksNamesOf(CDBFaceTable& source, int64_t sourceAssetID, int64_t assetID)
{
    std::vector<CDBFaceRec> theirs, ours;
    static_cast<void>(source.GetFacesOfAsset(sourceAssetID, theirs));
    static_cast<void>(GetFacesOfAsset(assetID, ours));
    std::erase_if(ours, [&](const CDBFaceRec& face) { return !HasName(Tables(), face); });
    return std::ranges::any_of(theirs, [&](const CDBFaceRec& face) {
        return HasName(source.Tables(), face)
            && std::ranges::none_of(ours, [&](const CDBFaceRec& our) { return ShowSameFace(our, face); });
    });
}

CatalogResult CDBFaceTable::MergeAddRecord(CDBTableBase& source, int64_t& id)
{
    CATALOG_TRY(AppendMerged(source, id));
    CDBRecognizedPersonRec link;
    if (const CatalogResult there = FindPerson(TablesOf(source), Of<int64_t>(source, "DESC_ID"), link);
        there != NotFound)
        return there;
    const CatalogResult here = FindPerson(Tables(), Get<int64_t>("DESC_ID"), link);
    if (Succeeded(here) && IsEmbedded(link.ISAUTO))
        m_markedAssets.add(Get<int64_t>("ASSET_ID"));
    return IgnoreNotFound(here);
}

auto CDBManualFacePersonTable::GetReferences() const -> std::vector<Reference>
{
    return {{"FACE_ID", &Tables().Get<CDBFaceTable>()}, {"PERSON_ID", &Tables().Get<CDBPersonTable>()}};
}

CatalogResult CDBManualFacePersonTable::FindMergeMatch(CDBTableBase& source, int64_t& id)
{
    return MatchKey("FPDEL_TAG", PairKey(Translated(source, "FACE_ID"), Translated(source, "PERSON_ID")), id);
}
