#include "Products/Mirell/People/FaceChanges.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/CCatalogPeople.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/PersonMerge.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/LongWork.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/People/CMirellMergePeopleDlg.h"
#include "Products/Mirell/People/CPeopleModeDocument.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Start/EndSignals.h"

using namespace orv;
using Request = CDatabaseRequestManager;

namespace {

struct Work {
    CCatalogPeople& people;
    CPersonDataManager& persons;
    CDatabaseAccess& database;
    MP_Callbacks& progress;
    int failed = 0; // faces or persons that stayed as they were

    [[nodiscard]] Cancelled AskCancel() const
    {
        return [&progress = progress] { return progress.IsCancelled(); };
    }
};

// The work holds copies: the lists change while it goes on.
void RunWork(QWidget* owner, CPeopleModeDocument& document, const QString& title, const QString& text,
    const std::function<void(Work&)>& change)
{
    int failed = 0;
    bool isCancelled = false;
    CMirellMarqueeProgressDialog::Run(
        owner, {.title = title, .text = text, .work = [&](MP_Callbacks& progress) {
                    CDatabaseAccess* const database = document.GetDataManager().GetDatabase();
                    if (!database) {
                        failed = 1;
                        return true;
                    }
                    Work work{*document.People(), document.People()->Persons(), *database, progress};
                    change(work);
                    failed = work.failed;
                    isCancelled = progress.IsCancelled();
                    return true;
                }});
    if (isCancelled
        && (AreDialogsDismissed() || (Application() && Application()->GetModeRegistry().GetGroups().empty())))
        NoteCutOffWork({title}); // not by a person: the program ends
    document.AnnounceChange();
    if (failed > 0)
        MirellMessageBox(owner,
            Str(224010,
                "The catalog couldn't take every change. It may be read-only or in use, or its disk full. What is "
                "shown "
                "is what it has; try again in a moment."));
}

CDBIDSet GetDescriptors(const FaceListItems& items)
{
    CDBIDSet descriptorIDs;
    for (const FaceListItem& item : items)
        for (const ListedFace& face : item.faces)
            if (face.descriptorID != 0)
                descriptorIDs.insert(face.descriptorID);
    return descriptorIDs;
}

std::vector<ListedFace> GetManualFaces(const FaceListItems& items)
{
    std::vector<ListedFace> faces;
    for (const FaceListItem& item : items)
        std::ranges::copy_if(
            item.faces, std::back_inserter(faces), [](const ListedFace& face) { return face.descriptorID == 0; });
    return faces;
}

// The first of the faces that has a picture lends it to a new person.
void GivePicture(Work& work, PersonID personID, const FaceListItems& items)
{
    const CFaceCatalog catalog(work.database);
    for (const FaceListItem& item : items)
        for (const ListedFace& face : item.faces)
            if (const CDIBPtr picture = catalog.GetFaceThumbnail(face.faceID)) {
                work.persons.SetPersonThumbnail(personID, picture);
                return;
            }
}

enum class Named { StayAsTheyAre, GetTheNameToo };

bool GiveName(Work& work, int64_t descriptorID, PersonID personID, const QString& name, Named named)
{
    QString oldName;
    FaceAssignment state = FaceAssignment::NotAutomatic;
    double distance = 0;
    if (!work.database.Do(Request::FindPersonNameByDescriptorID, descriptorID, oldName, state, distance))
        return work.persons.AssignPersonToFace(descriptorID, {}, personID);
    if (state == FaceAssignment::NotAutomatic && oldName.isEmpty())
        return work.persons.AssignPersonToFace(descriptorID, {}, personID);
    if (NamesFace(state) && named == Named::StayAsTheyAre)
        return true; // somebody was quicker
    return oldName.compare(name, Qt::CaseInsensitive) == 0 ? work.persons.ConfirmFace(descriptorID, personID)
                                                           : work.persons.RenameFace(descriptorID, {}, personID);
}

void NameOrMove(
    QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items, const QString& name, Named named)
{
    RunWork(owner, document, Str(41800, "Naming faces"), {}, [&](Work& work) {
        bool isNew = false;
        const PersonID personID = work.persons.FindOrAddPerson(name, &isNew);
        if (personID.value == 0) {
            ++work.failed;
            return;
        }
        if (isNew)
            GivePicture(work, personID, items);
        const CDBIDSet descriptorIDs = GetDescriptors(items);
        const std::vector<ListedFace> manual = GetManualFaces(items);
        const int count = static_cast<int>(descriptorIDs.size() + manual.size());
        int done = 0;
        const auto step = [&] {
            work.progress.SetPos(done, count);
            work.progress.SetText(count == 1 ? Str(41793, "Naming the face…")
                                             : Str(41794, "Naming face %1 of %2…").arg(done + 1).arg(count));
            ++done;
            return !work.progress.IsCancelled();
        };
        for (const int64_t descriptorID : descriptorIDs) {
            if (!step())
                return;
            if (GiveName(work, descriptorID, personID, name, named))
                SuggestSimilarFaces(work.people, work.database, descriptorID, personID, descriptorIDs);
            else
                ++work.failed;
        }
        for (const ListedFace& face : manual) {
            if (!step())
                return;
            if (!(named == Named::GetTheNameToo ? work.persons.RenameFace(0, face.faceID, personID)
                                                : work.persons.AssignPersonToFace(0, face.faceID, personID)))
                ++work.failed;
        }
    });
}

} // namespace

void SuggestSimilarFaces(
    CCatalogPeople& people, CDatabaseAccess& database, int64_t descriptorID, PersonID personID, const CDBIDSet& except)
{
    std::vector<CPersonDataManager::Assignment> free;
    for (const SimilarDescriptor& similar : people.Faces().FindNeighbourDescriptors(descriptorID)) {
        if (similar.descriptorID == descriptorID || except.contains(similar.descriptorID))
            continue;
        CDBRecognizedPersonRec link;
        if (!database.Do(Request::GetRecognizedPersonRec, similar.descriptorID, link) || link.PERSON_ID.value == 0)
            free.push_back({similar.descriptorID, similar.distance, FaceAssignment::Suggested});
        else if ((link.ISAUTO == FaceAssignment::Suggested || link.ISAUTO == FaceAssignment::NotAutomatic)
            && similar.distance < link.DISTANCE)
            people.Persons().RenameFace(
                similar.descriptorID, {}, personID, FaceAssignment::Suggested, similar.distance);
    }
    if (!free.empty())
        people.Persons().AssignPersonToFaces(free, personID);
}

void NameFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items, const QString& name)
{
    if (!name.isEmpty() && !items.empty())
        NameOrMove(owner, document, items, name, Named::StayAsTheyAre);
}

void MoveFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items, const QString& name)
{
    if (!name.isEmpty() && !items.empty())
        NameOrMove(owner, document, items, name, Named::GetTheNameToo);
}

void UnnameFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items)
{
    RunWork(owner, document, Str(41800, "Naming faces"), {}, [&](Work& work) {
        std::vector<NameUnassignedData> manual;
        for (const ListedFace& face : GetManualFaces(items))
            manual.push_back({.assetID = face.assetID, .faceID = face.faceID});
        const CDBIDSet descriptorIDs = GetDescriptors(items);
        work.failed += !manual.empty() && !work.persons.UnassignPersonFromManualFaces(manual);
        work.failed += !descriptorIDs.empty() && !work.persons.UnassignPersonFromFaces(descriptorIDs);
    });
}

void DeleteFaces(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items)
{
    std::unordered_map<int64_t, std::vector<FaceID>> faces;
    for (const FaceListItem& item : items)
        for (const ListedFace& face : item.faces)
            faces[face.assetID].push_back(face.faceID);
    const bool isOne = items.size() == 1 && items[0].faces.size() == 1;
    RunWork(owner, document, Str(41792, "Deleting faces"),
        isOne ? Str(41795, "Deleting the face…") : Str(41796, "Deleting the faces…"), [&](Work& work) {
            work.failed += !work.people.Faces().RemoveFaces(faces, work.AskCancel()) && !work.progress.IsCancelled();
        });
}

void AnswerSuggestions(
    QWidget* owner, CPeopleModeDocument& document, const FaceListItems& items, SuggestionAnswer answer)
{
    if (items.empty())
        return;
    const PersonID personID = items[0].personID;
    RunWork(owner, document, Str(41800, "Naming faces"), {}, [&](Work& work) {
        const CDBIDSet descriptorIDs = GetDescriptors(items);
        const CDBIDSet answered = answer == SuggestionAnswer::Right
            ? work.persons.ConfirmFaceList(descriptorIDs, personID, work.AskCancel())
            : work.persons.DenyFaceList(descriptorIDs, personID);
        if (!work.progress.IsCancelled())
            work.failed += static_cast<int>(descriptorIDs.size() - answered.size());
        if (answer == SuggestionAnswer::Right)
            for (const int64_t descriptorID : answered)
                if (!work.progress.IsCancelled())
                    SuggestSimilarFaces(work.people, work.database, descriptorID, personID, descriptorIDs);
    });
}

// ---- Persons

void RenamePerson(QWidget* owner, CPeopleModeDocument& document, PersonID personID, const QString& name)
{
    CPersonDataManager& persons = document.People()->Persons();
    const QString newName = name.trimmed(), oldName = persons.GetPersonName(personID).value_or(QString());
    if (newName.isEmpty() || newName == oldName)
        return;
    if (const PersonID other = persons.FindPerson(newName); other.value != 0 && other != personID) {
        MirellMessageBox(
            owner, Str(32216, "There is already a person with this name. Enter another name, or merge the people."));
        return;
    }
    RunWork(owner, document, Str(224011, "Renaming the person"), {},
        [&](Work& work) { work.failed += !work.persons.RenamePerson(personID, newName); });
}

void DeletePersons(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& persons)
{
    const int count = static_cast<int>(persons.size());
    RunWork(owner, document, Str(41463, "Deleting people"), {}, [&](Work& work) {
        for (int i = 0; i < count && !work.progress.IsCancelled(); ++i) {
            work.progress.SetPos(i, count);
            work.progress.SetText(count == 1 ? Str(41464, "Deleting the person…")
                                             : Str(41465, "Deleting person %1 of %2…").arg(i + 1).arg(count));
            work.failed += !work.persons.DeletePerson(persons[static_cast<size_t>(i)].personID);
        }
    });
}

void MergePeople(QWidget* owner, CPeopleModeDocument& document, const FaceListItems& persons)
{
    if (persons.size() < 2)
        return;
    QStringList names;
    for (const FaceListItem& person : persons)
        names << person.name;
    const QString name = CMirellMergePeopleDlg::Ask(owner, names);
    if (name.isEmpty())
        return;
    PersonMerge merge{.persons = {}, .name = name};
    for (const FaceListItem& person : persons)
        merge.persons.push_back(person.personID);
    RunWork(owner, document, Str(32220, "Merging people"), {}, [&](Work& work) {
        merge.progress = [&](int position, int count) {
            work.progress.SetPos(position - 1, count);
            work.progress.SetText(Str(32221, "Merging person %1 of %2…").arg(position).arg(count));
        };
        work.failed += !::MergePeople(work.persons, merge, work.AskCancel()).isComplete && !work.progress.IsCancelled();
    });
}

void SetPersonPicture(QWidget* owner, CPeopleModeDocument& document, PersonID personID, const ListedFace& face)
{
    RunWork(owner, document, Str(224012, "Changing the picture"), {}, [&](Work& work) {
        const CDIBPtr picture = CFaceCatalog(work.database).GetFaceThumbnail(face.faceID);
        work.failed += !picture || !work.persons.SetPersonThumbnail(personID, picture);
    });
}
