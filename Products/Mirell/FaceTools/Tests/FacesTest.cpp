#include "Common/Faces/Tests/PeopleFixture.h"
#include "Products/Mirell/FaceTools/CFaceDetectionController.h"
#include "Products/Mirell/FaceTools/CFaceOverlayItem.h"
#include "Products/Mirell/FaceTools/CFaceRow.h"
#include "Products/Mirell/FaceTools/FaceCommands.h"
#include "Products/Mirell/FaceTools/FaceNaming.h"
#include "Products/Mirell/FaceTools/OfferNames.h"

#include <QSignalSpy>

using enum FaceAssignment;

namespace {

class FacesTest : public PeopleTest {
protected:
    StoredFace Read(const std::string& picture, size_t index = 0)
    {
        const auto faces = ReadFaces(Entry(picture), 0, people->Persons());
        return faces && index < faces->size() ? (*faces)[index] : StoredFace();
    }
    static bool WaitForFaces(CFaceDetectionController& controller, size_t count)
    {
        return QTest::qWaitFor([&] {
            return controller.GetFaces().size() == count
                && controller.GetState() == CFaceDetectionController::State::Searched;
        });
    }
};

TEST_F(FacesTest, WhatIsTypedDependsOnWhoTheFaceWas)
{
    const struct {
        FaceAssignment before; // to Anna; NotAutomatic: nobody
        QString typed;
        FaceAssignment after;
        QString name;
    } cases[] = {
        {NotAutomatic, u" bert "_s, ByUser, u"Bert"_s}, // the stored letter case
        {NotAutomatic, u"Cleo"_s, ByUser, u"Cleo"_s}, {Suggested, u"anna"_s, ByUser, u"Anna"_s},
        {Suggested, u""_s, Denied, u""_s}, {Suggested, u"Bert"_s, ByUser, u"Bert"_s},
        {Denied, u"Anna"_s, ByUser, u"Anna"_s}, {Automatic, u"Bert"_s, ByUser, u"Bert"_s},
        {ByUser, u""_s, NotAutomatic, u""_s},
        {ByUser, u"ANNA"_s, ByUser, u"ANNA"_s}, // the person is written so from now on
    };
    const PersonID anna = people->Persons().FindOrAddPerson(u"Anna"_s);
    people->Persons().FindOrAddPerson(u"Bert"_s);
    std::vector<int64_t> descriptorIDs;
    for (int i = 0; i < static_cast<int>(std::size(cases)); ++i)
        descriptorIDs.push_back(AddFace("a.jpg", MakeDescriptor(i)).DESC_ID);
    for (size_t i = 0; i < std::size(cases); ++i) {
        const auto& [before, typed, after, name] = cases[i];
        SCOPED_TRACE(i);
        if (before != NotAutomatic)
            ASSERT_TRUE(people->Persons().AssignPersonToFace(descriptorIDs[i], {}, anna, before, 0.3));
        ASSERT_TRUE(NameFace(*people, Entry("a.jpg"), Read("a.jpg", i), typed));
        EXPECT_EQ(Read("a.jpg", i).name, name);
        EXPECT_EQ(GetLink(descriptorIDs[i]).ISAUTO, after);
    }
}

TEST_F(FacesTest, AMistypedNameLeavesNobodyBehind)
{
    AddFace("a.jpg", MakeDescriptor(1));
    AddFace("b.jpg", MakeDescriptor(2));
    for (const char* const picture : {"a.jpg", "b.jpg"})
        ASSERT_TRUE(NameFace(*people, Entry(picture), Read(picture), u"Ana"_s));
    ASSERT_TRUE(NameFace(*people, Entry("a.jpg"), Read("a.jpg"), u"Anna"_s));
    EXPECT_EQ(people->Persons().GetAllPersonNames().size(), 2) << "she is still in the other picture";
    ASSERT_TRUE(NameFace(*people, Entry("b.jpg"), Read("b.jpg"), u"Anna"_s));
    EXPECT_EQ(people->Persons().GetAllPersonNames(), QStringList(u"Anna"_s));
}

TEST_F(FacesTest, ALongNameFromAFileIsNotCutWhereItCanBeTyped)
{
    const QString name = u"Great-aunt Margarete von Hohenstein, beside her the gardener and his dog"_s;
    AddFace("a.jpg", MakeDescriptor(1));
    ASSERT_TRUE(NameFace(*people, Entry("a.jpg"), Read("a.jpg"), name));
    CFaceDetectionController controller(people);
    controller.SetPicture(Entry("a.jpg"));
    ASSERT_TRUE(WaitForFaces(controller, 1));
    const ShownFace face = controller.GetFaces()[0];
    CFaceRow row(controller, face.id, nullptr);
    row.Show(face);
    for (const auto type : {QEvent::FocusIn, QEvent::FocusOut}) { // somebody only clicks into it
        QFocusEvent event(type, Qt::MouseFocusReason);
        QApplication::sendEvent(row.findChild<QLineEdit*>(), &event);
    }
    EXPECT_EQ(controller.FindFace(face.id)->name, name);

    QLineEdit another; // where the name is chosen for another face
    another.setMaxLength(LongestPersonName);
    OfferNames(another, controller.GetPersonNames());
    another.setText(name);
    EXPECT_EQ(another.text(), name);
}

TEST_F(FacesTest, WhoGoesOnAtOnceAfterDrawingAndNamingLosesNothing)
{
    CFaceDetectionController controller(people);
    controller.SetPicture(Entry("a.jpg"));
    const FaceID drawn = controller.AddFace({0.1, 0.05, 0.2, 0.1}); // near the top left corner
    controller.NameFace(drawn, u"Anna"_s);
    controller.MoveFace(drawn, {0.15, 0.05, 0.2, 0.1});
    controller.SetPicture(Entry("b.jpg"));
    controller.SetPicture(Entry("a.jpg"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return controller.GetFaces().size() == 1; }));
    EXPECT_EQ(controller.GetFaces()[0].name, u"Anna"_s);
    EXPECT_EQ(controller.GetFaces()[0].place, QRectF(0.15, 0.05, 0.2, 0.1));

    const StoredFace stored = Read("a.jpg");
    EXPECT_DOUBLE_EQ(stored.record.display.y, 0.85) << "stored boxes count from the bottom";
    EXPECT_TRUE(stored.record.ISMANUAL);
    EXPECT_EQ(stored.name, u"Anna"_s);
}

TEST_F(FacesTest, AFaceGoesWithItsTurnedPicture)
{
    const FaceID face = people->Faces().AddManualFace(Entry("a.jpg"), ToBox({0.1, 0.2, 0.3, 0.1}), 0, {});
    ASSERT_NE(face, FaceID());
    const struct {
        int degrees;
        QRectF place;
    } turns[] = {{90, {0.7, 0.1, 0.1, 0.3}}, {180, {0.2, 0.6, 0.1, 0.3}}, {90, {0.1, 0.2, 0.3, 0.1}}};
    for (const auto& [degrees, place] : turns) {
        ASSERT_TRUE(people->Faces().TurnFaces(Entry("a.jpg"), degrees));
        const QRectF now = ToPlace(Read("a.jpg").record.display);
        EXPECT_NEAR(now.x(), place.x(), 1e-9);
        EXPECT_NEAR(now.y(), place.y(), 1e-9);
        EXPECT_NEAR(now.width(), place.width(), 1e-9);
    }
}

TEST_F(FacesTest, WhatTheCatalogRefusesIsToldAndShownAsItIs)
{
    const CDBDetectedFaceRec face = AddFace("a.jpg", MakeDescriptor(1)), other = AddFace("a.jpg", MakeDescriptor(2));
    const PersonID anna = people->Persons().FindOrAddPerson(u"Anna"_s);
    ASSERT_TRUE(people->Persons().AssignPersonToFace(other.DESC_ID, {}, anna, Suggested, 0.4));
    CFaceDetectionController controller(people);
    QSignalSpy refused(&controller, &CFaceDetectionController::Refused);
    controller.SetPicture(Entry("a.jpg"));
    ASSERT_TRUE(QTest::qWaitFor([&] { return controller.GetFaces().size() == 2; }));

    int64_t descriptorID = 0;
    bool isUnused = false;
    ASSERT_TRUE(catalog->Do(Request::DeleteFace, face.FACE_ID, descriptorID, isUnused)); // by another program
    controller.NameFace(face.FACE_ID, u"Bert"_s);
    ASSERT_TRUE(QTest::qWaitFor([&] { return refused.count() == 1 && controller.GetFaces().size() == 1; }));
    EXPECT_TRUE(controller.GetFaces()[0].isSuggested);
    EXPECT_EQ(people->Persons().FindPerson(u"Bert"_s), PersonID());
    controller.AnswerSuggestion(other.FACE_ID, true);
    EXPECT_TRUE(QTest::qWaitFor([&] { return !controller.GetFaces()[0].isSuggested; }));
    EXPECT_EQ(GetLink(other.DESC_ID).ISAUTO, ByUser);
}

TEST_F(FacesTest, RecognizingAgainForgetsOnlyWhatNobodySaid)
{
    const int64_t named = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    const int64_t near = AddFace("b.jpg", MakeDescriptor(1, 0.2)).DESC_ID; // was taken for Bert
    const int64_t alone = AddFace("b.jpg", MakeDescriptor(2)).DESC_ID;     // likewise, and is like nobody
    const int64_t denied = AddFace("b.jpg", MakeDescriptor(1, 0.1)).DESC_ID;
    CPersonDataManager& persons = people->Persons();
    const PersonID anna = persons.FindOrAddPerson(u"Anna"_s), bert = persons.FindOrAddPerson(u"Bert"_s);
    ASSERT_TRUE(persons.AssignPersonToFace(named, {}, anna));
    ASSERT_TRUE(persons.AssignPersonToFace(near, {}, bert, Automatic, 0.3));
    ASSERT_TRUE(persons.AssignPersonToFace(alone, {}, bert, Suggested, 0.4));
    ASSERT_TRUE(persons.AssignPersonToFace(denied, {}, anna, Denied));
    const CDBIDVector all{named, near, alone, denied};

    EXPECT_TRUE(RecognizeAgain(*people, *data, all, [](int) { return false; })); // cancelled at once
    EXPECT_EQ(GetLink(near).PERSON_ID, bert);
    EXPECT_EQ(GetLink(alone).ISAUTO, Suggested);

    EXPECT_TRUE(RecognizeAgain(*people, *data, all, [](int) { return true; }));
    EXPECT_EQ(GetLink(named).ISAUTO, ByUser);
    EXPECT_EQ(GetLink(near).PERSON_ID, anna);
    EXPECT_EQ(GetLink(near).ISAUTO, Automatic);
    EXPECT_EQ(GetLink(alone).PERSON_ID, PersonID());
    EXPECT_EQ(GetLink(denied).ISAUTO, Denied);
}

TEST(FaceOnAPicture, HasANameThatCanBeReadAndTypedAlsoAtTheEdge)
{
    const QRectF view(0, 0, 400, 300);
    for (const QRectF& frame : {QRectF(150, 50, 80, 100), QRectF(-20, 180, 90, 120), QRectF(350, -30, 60, 400)}) {
        const CFaceOverlayItem face({.name = u"Anna the elder"_s}, frame, true, view);
        EXPECT_TRUE(view.contains(face.NameRect().adjusted(1, 1, -1, -1)));
        EXPECT_EQ(face.HitTest(face.NameRect().center()).part, FaceHit::Part::Name);
    }
}

TEST(FaceOnAPicture, IsMovedByItsMiddleAndRemovedBesideItWhenItIsSmall)
{
    using enum FaceHit::Part;
    const CFaceOverlayItem face({.name = u"Anna"_s}, QRectF(100, 100, 24, 24), true, QRectF(0, 0, 400, 300));
    EXPECT_EQ(face.HitTest({112, 112}, true).part, Frame);
    EXPECT_EQ(face.HitTest({134, 90}, true).part, Remove);
    EXPECT_EQ(face.HitTest({134, 90}).part, None) << "a face can be drawn there";
}

} // namespace
