#include "Common/Faces/FaceNameCheck.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/CFaceDataManager.h"
#include "Common/Faces/CPersonDataManager.h"
#include "Common/Faces/FaceImages.h"
#include "Common/Metadata/Fields.h"
#include "Common/Metadata/MetadataValue.h"

#include <QRegularExpression>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

constexpr METADATA_TAG ConfirmedNames = MDSF_IPTC_HEADLINE, AllNames = MDSF_IPTC_OBJECTNAME;

struct RecordedFace {
    QString name;
    int occurrence = 0; // of this name in all the pictures
    ORVCore::CRectRelative box;
};

std::vector<CDBFaceRec> GetFoundFaces(const DirEntryRefCountPtr& entry)
{
    std::vector<CDBFaceRec> faces;
    if (CDatabaseAccess* const database = entry->GetDataManager()->GetDatabase())
        (void)CFaceCatalog(*database).Read(Request::GetAssetFaceList, faces, entry->GetAssetID(LoadMode::Catalog));
    std::erase_if(faces, [](const CDBFaceRec& face) { return face.ISMANUAL; });
    return faces;
}

bool WriteSummary(const CDirRefTable& entries, CPersonDataManager& people, METADATA_TAG field)
{
    std::unordered_map<QString, int> counts;
    bool succeeded = true;
    for (const DirEntryRefCountPtr& entry : entries) {
        QStringList items;
        const CFaceCatalog catalog(*entry->GetDataManager()->GetDatabase());
        for (const CDBFaceRec& face : GetFoundFaces(entry)) {
            CDBRecognizedPersonRec link;
            const QString name = people.GetPersonNameOfFace(face.DESC_ID);
            const bool counted = field == AllNames
                || (catalog.Do(Request::GetRecognizedPersonRec, face.DESC_ID, link)
                    && link.ISAUTO == FaceAssignment::ByUser);
            if (counted && !name.isEmpty())
                items << QString::asprintf("%s c: %d x: %f y: %f w: %f h: %f", qUtf8Printable(name), ++counts[name],
                    face.alignment.x, face.alignment.y, face.alignment.width, face.alignment.height);
        }
        MetadataValue value;
        value.SetString(&entry->GetDataManager()->GetFieldDefinition(field), items.join(u", "_s));
        if (!items.isEmpty() && !entry->SetMetadata(field, value))
            succeeded = false;
    }
    return succeeded;
}

std::vector<RecordedFace> ReadSummary(const DirEntryRefCountPtr& entry, METADATA_TAG field)
{
    static const QRegularExpression s_item(
        u"(.+?) c: (\\d+) x: ([\\d.-]+) y: ([\\d.-]+) w: ([\\d.-]+) h: ([\\d.-]+)(?:, |$)"_s);
    MetadataValue value;
    QString text;
    std::vector<RecordedFace> faces;
    if (!entry->GetMetadata(field, value, LoadMode::Catalog) || !value.GetText(text))
        return faces;
    for (const QRegularExpressionMatch& item : s_item.globalMatch(text)) {
        const auto number = [&](int part) { return item.captured(part).toDouble(); };
        faces.push_back({item.captured(1), item.captured(2).toInt(), {number(3), number(4), number(5), number(6)}});
    }
    return faces;
}

const RecordedFace* FindRecorded(const std::vector<RecordedFace>& recorded, const CDBFaceRec& face)
{
    constexpr double Tolerance = 0.001;
    const auto found = std::ranges::find_if(
        recorded, [&](const RecordedFace& one) { return FaceRectsNearlyEqual(face.alignment, one.box, Tolerance); });
    return found == recorded.end() ? nullptr : &*found;
}

} // namespace

bool WriteFaceNameSummaries(const CDirRefTable& entries, CPersonDataManager& people)
{
    const bool confirmed = WriteSummary(entries, people, ConfirmedNames);
    return WriteSummary(entries, people, AllNames) && confirmed;
}

bool VerifyFaceNames(const CDirRefTable& entries, CFaceDataManager& faces, CPersonDataManager& people, bool apply)
{
    const METADATA_TAG field = apply ? ConfirmedNames : AllNames;
    if (apply)
        for (const DirEntryRefCountPtr& entry : entries) {
            const std::vector<RecordedFace> recorded = ReadSummary(entry, field);
            for (const CDBFaceRec& face : GetFoundFaces(entry))
                if (const RecordedFace* const known = FindRecorded(recorded, face); known && known->occurrence == 1)
                    if (const PersonID person = people.FindOrAddPerson(known->name);
                        person.value != 0 && people.AssignPersonToFace(face.DESC_ID, {}, person))
                        faces.PropagateLabelToNeighbours(face.DESC_ID, person);
        }
    bool agrees = true;
    for (const DirEntryRefCountPtr& entry : entries) {
        const std::vector<RecordedFace> recorded = ReadSummary(entry, field);
        for (const CDBFaceRec& face : recorded.empty() ? std::vector<CDBFaceRec>() : GetFoundFaces(entry)) {
            const RecordedFace* const known = FindRecorded(recorded, face);
            const QString name = people.GetPersonNameOfFace(face.DESC_ID);
            if (name == (known ? known->name : QString()))
                continue;
            agrees = false;
            qWarning("%s: a face is %s, not %s", qUtf8Printable(entry->GetName()),
                name.isEmpty() ? "nobody" : qUtf8Printable(name), known ? qUtf8Printable(known->name) : "nobody");
        }
    }
    return agrees;
}
