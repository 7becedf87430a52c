#include "Products/Mirell/FaceTools/FaceCommands.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Faces/FaceEntries.h"
#include "Common/Faces/FaceNameCheck.h"
#include "Common/Faces/FaceRegions.h"
#include "Common/Settings/COptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/RegKey.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/FaceTools/Commands.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/Services.h"

using namespace orv;
using Request = CDatabaseRequestManager;

namespace {

enum class Outcome { Done, NothingThere, OtherCrop, Refused };

struct FaceCommand {
    int id;
    int question; // for several files
    int title, progress;
    Outcome (*run)(CCatalogPeople& people, const DirEntryRefCountPtr& file, const Cancelled& cancelled);
};

Outcome ToOutcome(bool succeeded)
{
    return succeeded ? Outcome::Done : Outcome::Refused;
}

template<CRegions::Kind kind>
Outcome ReadRegions(CCatalogPeople& people, const DirEntryRefCountPtr& file, const Cancelled& cancelled)
{
    const auto regions = ReadFaceRegions(file, kind);
    if (!regions)
        return Outcome::NothingThere;
    switch (people.Faces().ImportFaceRegions(file, *regions, cancelled)) {
    case CFaceDataManager::RegionResult::Failed:
    case CFaceDataManager::RegionResult::Unreadable:
        return Outcome::Refused;
    case CFaceDataManager::RegionResult::OtherCrop:
        return Outcome::OtherCrop;
    default:
        return Outcome::Done;
    }
}

Outcome RecognizeFile(CCatalogPeople& people, const DirEntryRefCountPtr& file, const Cancelled& cancelled)
{
    CDataManager& dataManager = *file->GetDataManager();
    std::vector<CDBFaceRec> faces;
    if (!dataManager.GetDatabase()
        || !CFaceCatalog(*dataManager.GetDatabase())
                .Read(Request::GetAssetFaceList, faces, file->GetAssetID(LoadMode::Catalog)))
        return Outcome::Refused;
    CDBIDVector descriptorIDs;
    for (const CDBFaceRec& face : faces)
        if (face.DESC_ID != 0)
            descriptorIDs.Add(face.DESC_ID);
    return ToOutcome(
        RecognizeAgain(people, dataManager, descriptorIDs, [&](int /*done*/) { return !IsCancelled(cancelled); }));
}

constexpr FaceCommand s_commands[] = {
    {Cmd::RecognizeFacesAgain,
        TextId(32267, "Look for matching names in %1 pictures again? Names that you gave or confirmed stay."),
        TextId(32268, "Recognising faces"), TextId(32269, "Recognising faces: picture %1 of %2"), RecognizeFile},
    {Cmd::RemoveFacesOfFiles,
        TextId(32230, "Remove all faces from %1 pictures? Their names are lost. The pictures aren't changed."),
        TextId(31183, "Removing faces"), TextId(31184, "Removing faces: picture %1 of %2"),
        [](CCatalogPeople& people, const DirEntryRefCountPtr& file, const Cancelled&) {
            return ToOutcome(people.Faces().RemoveFacesOfFile(file, {.manualToo = true, .searchAgain = false}));
        }},
    {Cmd::ReadOwnFaceRegions, TextId(32591, "Take over the faces that MirellDesk has written into %1 files?"),
        TextId(32592, "Reading faces"), TextId(32593, "Reading faces: picture %1 of %2"),
        ReadRegions<CRegions::Kind::Own>},
    {Cmd::ReadForeignFaceRegions, TextId(41350, "Take over the faces that other programs have written into %1 files?"),
        TextId(41349, "Reading faces"), TextId(41352, "Reading faces: picture %1 of %2"),
        ReadRegions<CRegions::Kind::Foreign>},
    {Cmd::EmbedFaceNames, TextId(225010, "Write the faces and their names into %1 files?"),
        TextId(225011, "Writing names"), TextId(225012, "Writing names: picture %1 of %2"),
        [](CCatalogPeople& people, const DirEntryRefCountPtr& file, const Cancelled& cancelled) {
            const CPictureTurn turn(file);
            return ToOutcome(people.WriteFacesIntoFile(file, cancelled));
        }},
};

void TellProblems(QWidget* owner, int command, const CDirRefTable& files, const std::vector<Outcome>& outcomes)
{
    const auto count = [&](Outcome outcome) { return static_cast<int>(std::ranges::count(outcomes, outcome)); };
    const auto name = [&](Outcome outcome) {
        return files[static_cast<int>(std::ranges::find(outcomes, outcome) - outcomes.begin())]->GetDisplayName();
    };
    const auto tell = [&](Outcome outcome, const QString& text, MessageIcon icon) {
        const int others = count(outcome) - 1;
        MirellMessageBox(owner,
            others > 0 ? text + u' ' + Str(129067, "The same holds for %1 more.").arg(others) : text,
            MessageButtons::Ok, icon);
    };
    if (count(Outcome::Refused) > 0)
        tell(Outcome::Refused,
            (command == Cmd::EmbedFaceNames
                    ? Str(
                        225013, "The names couldn't be written into “%1”. The file may be read-only, or its disk full.")
                    : Str(225014,
                        "The faces of “%1” stay as they were. The picture can't be read, or the catalog is read-only "
                        "or its disk full."))
                .arg(name(Outcome::Refused)),
            MessageIcon::Error);
    else if (count(Outcome::OtherCrop) > 0)
        tell(Outcome::OtherCrop,
            (command == Cmd::ReadOwnFaceRegions
                    ? Str(32594,
                        "“%1” was cropped after its faces had been written into it. Find the faces again instead.")
                    : Str(41353,
                        "“%1” was cropped after another program had marked its faces. Find the faces again instead."))
                .arg(name(Outcome::OtherCrop)),
            MessageIcon::Warning);
    else if (!outcomes.empty() && count(Outcome::NothingThere) == static_cast<int>(outcomes.size()))
        MirellMessageBox(owner,
            outcomes.size() == 1 ? Str(225015, "No faces are written in “%1”.").arg(name(Outcome::NothingThere))
                                 : Str(225016, "No faces are written in these files."),
            MessageButtons::Ok, MessageIcon::Information);
}

// For those who test recognition: with this setting two commands note who is on the pictures, and hold what the program
// finds by itself against that.
bool RunTestCommand(int id, QWidget* owner, const std::shared_ptr<CCatalogPeople>& people, const CDirRefTable& pictures)
{
    const RegKey settings(RegRoot::User, QString::fromUtf16(ApplicationKeyPath));
    if (settings.GetDWORD(QStringLiteral("EnableFaceDataTesting"), 0) == 0
        || (id != Cmd::FindFacesAgain && id != Cmd::RemoveFacesOfFiles))
        return false;
    bool succeeded = false;
    const auto work = [&](MP_Callbacks&) {
        succeeded = id == Cmd::FindFacesAgain ? WriteFaceNameSummaries(pictures, people->Persons())
                                              : VerifyFaceNames(pictures, people->Faces(), people->Persons(), true);
        return true;
    };
    CMirellMarqueeProgressDialog::Run(owner, {.title = Str(225037, "Testing recognition"), .work = work});
    MirellMessageBox(owner,
        id == Cmd::FindFacesAgain
            ? succeeded ? Str(225038, "The names were noted.") : Str(225039, "Not all names could be noted.")
            : succeeded ? Str(225040, "All faces have the names that were noted.")
                        : Str(225041, "Some faces have other names than those that were noted."),
        MessageButtons::Ok, succeeded ? MessageIcon::Information : MessageIcon::Warning);
    return true;
}

} // namespace

void RunFaceCommand(int id, CModeFrameWnd& frame, const CDirRefTable& files)
{
    const std::shared_ptr<CCatalogPeople> people = Service<CPeopleService>()->People();
    const QString name = CommandName(id).remove(u'…');
    CDirRefTable pictures;
    const auto choose = [&](MP_Callbacks& progress) {
        for (int i = 0; i < files.GetCount() && !progress.IsCancelled(); ++i)
            if (const DirEntryRefCountPtr file = files[i]->IsLink() ? files[i]->GetLinkTarget() : files[i];
                file && CanDetectFaces(*file))
                pictures.Add(file);
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(&frame, {.title = name, .work = choose})
        != ORV_ProgressMarqueeResult::Succeeded)
        return;
    if (pictures.IsEmpty()) {
        MirellMessageBox(&frame,
            files.GetCount() == 1 ? Str(31143, "Faces aren't available for this file.")
                                  : Str(225042, "Faces aren't available for these files."),
            MessageButtons::Ok, MessageIcon::Information);
        return;
    }
    if (RunTestCommand(id, &frame, people, pictures))
        return;
    const bool losesNames = id == Cmd::RemoveFacesOfFiles;
    const auto ask = [&](int question) {
        const bool isOne = pictures.GetCount() == 1;
        if (isOne && !losesNames)
            return true;
        return MirellMessageBox(&frame,
                   isOne ? Str(225043, "Remove all faces from “%1”? Their names are lost. The picture isn't changed.")
                               .arg(pictures[0]->GetDisplayName())
                         : Str(question).arg(pictures.GetCount()),
                   MessageButtons::OkCancel, losesNames ? MessageIcon::Warning : MessageIcon::Question,
                   {.action = name,
                       .title = name,
                       .defaultAnswer = losesNames ? MessageAnswer::Cancel : MessageAnswer::None})
            == MessageAnswer::Ok;
    };
    if (id == Cmd::FindFacesAgain) { // goes on beside the person's own work
        if (ask(TextId(32231, "Look for faces in %1 pictures again? Names that you gave stay.")))
            frame.Workers().Start(QStringLiteral("Queue pictures for faces"),
                [=](auto&) { people->QueueDetection(pictures, {.force = true, .onRequest = true}); });
        return;
    }
    const FaceCommand& command = *std::ranges::find(s_commands, id, &FaceCommand::id);
    if (!ask(command.question))
        return;
    std::vector<Outcome> outcomes;
    const auto work = [&](MP_Callbacks& progress) {
        const CFaceWorkPause pause(people);
        const Cancelled cancelled = [&] { return progress.IsCancelled(); };
        for (int i = 0; i < pictures.GetCount() && !progress.IsCancelled(); ++i) {
            progress.SetPos(i, pictures.GetCount());
            progress.SetText(Str(command.progress).arg(i + 1).arg(pictures.GetCount()));
            outcomes.push_back(command.run(*people, pictures[i], cancelled));
        }
        return true;
    };
    if (CMirellMarqueeProgressDialog::Run(&frame, {.title = Str(command.title), .work = work})
        == ORV_ProgressMarqueeResult::Succeeded)
        TellProblems(&frame, id, pictures, outcomes);
}

bool RecognizeAgain(CCatalogPeople& people, CDataManager& dataManager, const CDBIDVector& descriptorIDs,
    const std::function<bool(int done)>& goOn)
{
    CDatabaseAccess* const database = dataManager.GetDatabase();
    if (!database)
        return false;
    const CFaceCatalog catalog(*database);
    CPersonDataManager& persons = people.Persons();
    CFaceDataManager& faces = people.Faces();

    std::vector<CDBRecognizedPersonRec> open;
    CDBIDSet undecided; // names that were given automatically speak for others only after they were found again
    for (const int64_t descriptorID : descriptorIDs) {
        CDBRecognizedPersonRec link{.DESC_ID_R = descriptorID};
        if (catalog.Do(Request::GetRecognizedPersonRec, descriptorID, link) && link.ISAUTO != FaceAssignment::Automatic
            && link.ISAUTO != FaceAssignment::Suggested)
            continue; // people have said who it is, or isn't
        open.push_back(link);
        undecided.insert(descriptorID);
    }
    bool succeeded = true;
    for (int done = 0; const CDBRecognizedPersonRec& before : open) {
        if (!goOn(done++))
            break;
        const int64_t descriptorID = before.DESC_ID_R;
        const auto match = faces.FindLabelMatchForDescriptor(descriptorID, undecided);
        undecided.erase(descriptorID);
        const PersonID personID = match ? match->personID : PersonID();
        const double distance = match ? match->face.distance : 0;
        const FaceAssignment state = faces.ClassifyDistance(distance);
        if (personID == before.PERSON_ID
            && (personID.value == 0 || (state == before.ISAUTO && distance == before.DISTANCE)))
            continue;
        if ((before.PERSON_ID.value != 0
                && !persons.UnassignPersonFromFaceIfAutoAssigned(descriptorID, true).value_or(false))
            || (match && !persons.AssignPersonToFace(descriptorID, {}, personID, state, distance)))
            succeeded = false;
    }
    return succeeded;
}
