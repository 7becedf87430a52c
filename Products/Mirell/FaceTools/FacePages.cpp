#include "Products/Mirell/FaceTools/FacePages.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Faces/CFaceCatalog.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/CMirellMarqueeProgressDialog.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FaceTools/FaceCommands.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/PeopleService/CPeopleService.h"
#include "Products/Mirell/Shell/IApplication.h"
#include "Products/Mirell/Shell/Services.h"

using namespace orv;
using Page = COptionsDlgTemplate;

namespace {

bool Ask(QWidget* owner, const QString& question, const QString& title, const QString& action)
{
    return MirellMessageBox(owner, question, MessageButtons::OkCancel, MessageIcon::Warning,
               {.action = action, .title = title, .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok;
}

void TellRefusal(QWidget* owner)
{
    MirellMessageBox(owner,
        Str(225018, "The catalog couldn't take every change. It may be read-only or in use, or its disk full."),
        MessageButtons::Ok, MessageIcon::Error);
}

// With the level that is chosen on the page, whether it is saved or not.
void ApplyLevel(QWidget* owner, int level)
{
    if (!Ask(owner, Str(32255, "Look for matching names again? Suggestions and automatic names may change."),
            Str(32256, "Looking for matching names"), Str(225019, "Look again")))
        return;
    const std::shared_ptr<CCatalogPeople> people = Service<CPeopleService>()->People();
    CDataManager& dataManager = Application()->GetDataManager();
    bool succeeded = false;
    const auto work = [&](MP_Callbacks& progress) {
        const CFaceWorkPause pause(people);
        const FaceSettings before = people->Faces().GetSettings();
        FaceSettings now = before;
        now.thresholds = GetThresholdsForLevel(static_cast<FaceRecognitionLevel>(std::clamp(level, 0, 2)));
        people->Faces().SetSettings(now);
        CDBIDVector descriptorIDs;
        succeeded = dataManager.GetDatabase()
            && CFaceCatalog(*dataManager.GetDatabase())
                   .Read(CDatabaseRequestManager::GetAllDescriptorIDs, descriptorIDs)
            && RecognizeAgain(*people, dataManager, descriptorIDs, [&](int done) {
                   progress.SetPos(done, static_cast<int>(descriptorIDs.GetCount()));
                   return !progress.IsCancelled();
               });
        people->Faces().SetSettings(before);
        return true;
    };
    CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(32256, "Looking for matching names"),
            .text = Str(32257, "This may take a few minutes."),
            .work = work});
    if (!succeeded)
        TellRefusal(owner);
}

void DeleteFaceData(QWidget* owner)
{
    if (!Ask(owner, Str(32237, "Delete all face data? All names given to faces will be lost."),
            Str(32238, "Deleting the face data"), Str(225020, "Delete")))
        return;
    bool succeeded = false;
    const auto work = [&, people = Service<CPeopleService>()->People()](MP_Callbacks&) {
        succeeded = people->RemoveAllFaceData();
        return true;
    };
    CMirellMarqueeProgressDialog::Run(owner,
        {.title = Str(32238, "Deleting the face data"),
            .text = Str(32239, "This may take a few minutes."),
            .work = work,
            .canCancel = false});
    if (!succeeded)
        TellRefusal(owner);
}

void FillFaceDetection(Page& page)
{
    page.AddHeading(Str(225021, "Finding faces"));
    const auto detects = page.Bind(&CFaceDetectionOptions::enableFaceDetection);
    const auto detectsInIndexer = page.Bind(&CFaceDetectionOptions::enableFaceDetectionInIndexer);
    page.AddCheck(Str(225022, "Find the faces in new pictures"), detects);
    page.AddCheck(Str(225023, "Also while pictures are indexed in the background"), detectsInIndexer);
    page.EnabledIf(page.AddCheck(Str(225024, "Look again when a picture was changed"),
                       page.Bind(&CFaceDetectionOptions::runFaceDetectionIfFileModified)),
        [=] { return detects.get() || detectsInIndexer.get(); });

    page.AddHeading(Str(225025, "Recognising people"));
    const auto recognizes = page.Bind(&CFaceDetectionOptions::faceRecognitionEnabled);
    const auto level = page.Bind(&CFaceDetectionOptions::faceRecognitionSliderPos);
    page.AddCheck(Str(225026, "Give names to faces that look alike"), recognizes);
    page.EnabledBy(page.AddRadios(Str(225027, "Names are given"), level,
                       {{Str(225028, "Carefully: fewer names, hardly a wrong one"), 0}, {Str(225029, "As usual"), 1},
                           {Str(225030, "Readily: more names, some of them wrong"), 2}}),
        recognizes);
    if (!Application())
        return;
    page.EnabledBy(page.AddButton(Str(225031, "Use this for the whole catalog…"),
                       [&page, level] { ApplyLevel(page.window(), level.get()); }),
        recognizes);
    page.AddHeading(Str(18392, "Face data"));
    page.AddButton(Str(225032, "Delete all face data…"), [&page] { DeleteFaceData(page.window()); });
}

void FillFaceSearch(Page& page)
{
    page.AddRadios(Str(225033, "A person's name finds"), page.Bind(&CFaceDetectionSearchOptions::faceSearchByNameType),
        {{Str(225034, "Faces that have the name"), 0}, {Str(225035, "Faces for which it is only suggested"), 1},
            {Str(225036, "Both"), 2}});
}

} // namespace

void AddFaceOptionsPages()
{
    AddOptionsPage(OptionsPage::FaceDetection, FillFaceDetection);
    AddOptionsPage(OptionsPage::FaceSearch, FillFaceSearch);
}
