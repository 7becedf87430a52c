#include "Common/Faces/Engine/CDLibFaceRecognition.h"

#include "Common/Catalog/Tables/Faces/FaceTables.h"
#include "Common/Faces/CFaceCatalog.h"

#include <mutex>

using Request = CDatabaseRequestManager;

bool CDLibFaceRecognition::LoadDescriptors()
{
    // When another catalog is merged in, its faces are recognized by this.
    CDBFaceDescriptorTable::SetComparison([](const QByteArray& ours, const QByteArray& theirs) {
        const auto one = UnpackDescriptor(ours), other = UnpackDescriptor(theirs);
        return one && other && IsSameDescriptor(*one, *other);
    });
    std::vector<CDBFaceDescriptorRec> records;
    if (!m_catalog.Read(Request::GetFaceDescriptorList, records))
        return false;
    const std::unique_lock lock(m_lock);
    m_store.Clear();
    for (const CDBFaceDescriptorRec& record : records) {
        if (const auto descriptor = UnpackDescriptor(record.DESCRIPTOR))
            m_store.Add(*descriptor, record.DESC_ID);
        else
            qWarning("the descriptor %lld is damaged", static_cast<long long>(record.DESC_ID));
    }
    return true;
}

int64_t CDLibFaceRecognition::AddFaceDescriptor(const FaceDescriptor& descriptor, bool* wasThere)
{
    const std::unique_lock lock(m_lock);
    const int64_t equal = m_store.FindEqual(descriptor);
    if (wasThere)
        *wasThere = equal != 0;
    if (equal != 0)
        return equal;
    CDBFaceDescriptorRec record;
    record.HASH_VALUE = static_cast<int64_t>(HashDescriptor(descriptor));
    record.DESCRIPTOR = PackDescriptor(descriptor);
    if (!m_catalog.Do(Request::AddFaceDescriptor, record))
        return 0;
    m_store.Add(descriptor, record.DESC_ID);
    return record.DESC_ID;
}

void CDLibFaceRecognition::RemoveFaceDescriptors(const std::vector<int64_t>& ids)
{
    const std::unique_lock lock(m_lock);
    for (const int64_t id : ids)
        if (m_catalog.Do(Request::DeleteFaceDescriptor, id))
            m_store.Remove(id);
}

bool CDLibFaceRecognition::IsNear(const FaceDescriptor& descriptor, int64_t id, double limit) const
{
    const std::shared_lock lock(m_lock);
    const auto stored = m_store.Get(id);
    return stored && GetDistance(*stored, descriptor) < limit;
}

DistanceDescriptorIDVector CDLibFaceRecognition::FindSimilarFaces(
    int64_t id, double limit, const Cancelled& cancelled) const
{
    const std::shared_lock lock(m_lock);
    DistanceDescriptorIDVector found;
    return m_store.FindNear(id, limit, found, cancelled) ? found : DistanceDescriptorIDVector();
}

std::optional<std::vector<DistanceDescriptorIDVector>> CDLibFaceRecognition::FindSimilarFacesInSubset(
    const std::vector<int64_t>& ids, double limit, size_t wanted, const Cancelled& cancelled) const
{
    CFaceDescriptorStore subset; // so that nobody waits for a long search
    std::vector<size_t> places;
    {
        const std::shared_lock lock(m_lock);
        for (size_t i = 0; i < ids.size(); ++i)
            if (const auto descriptor = m_store.Get(ids[i]); descriptor && subset.Add(*descriptor, ids[i]))
                places.push_back(i);
    }
    std::vector<DistanceDescriptorIDVector> near;
    if (!subset.FindNearOfAll(limit, wanted, near, cancelled))
        return {};
    std::vector<DistanceDescriptorIDVector> found(ids.size());
    for (size_t i = 0; i < places.size(); ++i)
        found[places[i]] = std::move(near[i]);
    return found;
}
