#include "Common/Faces/Tests/PeopleFixture.h"
#include "Common/Settings/COptions.h"
#include "Products/Mirell/People/CFaceListCtrl.h"
#include "Products/Mirell/People/CFaceListSource.h"
#include "Products/Mirell/People/CMirellMergePeopleDlg.h"
#include "Products/Mirell/People/CPeopleFolderTreeDlg.h"
#include "Products/Mirell/People/CPeopleModeDocument.h"
#include "Products/Mirell/People/FaceChanges.h"
#include "Products/Mirell/People/FaceQueries.h"

#include <QApplication>
#include <QBuffer>
#include <QComboBox>
#include <QDialog>
#include <QLineEdit>
#include <QSignalSpy>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>

#include <gmock/gmock.h>

using enum FaceAssignment;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

class PeopleModeTest : public PeopleTest {
protected:
    using List = std::function<bool(const FaceQuery&)>;

    // "Anna 2?": two faces, and suggestions. Unnamed ones by their number of faces.
    std::vector<std::string> Ask(const List& list, const std::vector<int64_t>& folders = {})
    {
        FaceListItems last;
        const std::function<void(FaceListItems)> take = [&](FaceListItems items) { last = std::move(items); };
        EXPECT_TRUE(list({*people, *data->GetDatabase(), folders, {}, take, false}));
        std::vector<std::string> texts;
        for (const FaceListItem& item : last)
            texts.push_back(item.name.toStdString()
                + std::to_string(item.faces.empty() ? item.count.value_or(-1) : int64_t(item.faces.size()))
                + (item.hasSuggestions || item.isSuggested ? "?" : ""));
        return texts;
    }
    PersonID Name(int64_t descriptorID, const char* name, FaceAssignment state = ByUser)
    {
        const PersonID person = people->Persons().FindOrAddPerson(QString::fromLatin1(name));
        EXPECT_TRUE(people->Persons().AssignPersonToFace(descriptorID, {}, person, state, 0.45));
        return person;
    }
};

TEST_F(PeopleModeTest, TheListsShowWhoIsInTheChosenFolders)
{
    const int64_t one = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    AddFace("b.jpg", MakeDescriptor(1)); // the same descriptor
    const int64_t below = AddFace("below/c.jpg", MakeDescriptor(2)).DESC_ID;
    const int64_t maybe = AddFace("below/c.jpg", MakeDescriptor(3), 0.6).DESC_ID;
    AddFace("below/c.jpg", MakeDescriptor(4), 0.8);
    const PersonID anna = Name(one, "Anna"), bert = Name(below, "bert");
    Name(maybe, "Anna", Suggested);
    people->Persons().FindOrAddPerson(u"Zoe"_s);

    PictureFolders folders;
    ASSERT_TRUE(ReadPeopleFolders(
        *data->GetDatabase(), [] { return false; }, folders));
    const auto found = std::ranges::find(folders, u"below"_s, &PictureFolder::name);
    ASSERT_NE(found, folders.end());
    EXPECT_TRUE(found->isListed);
    EXPECT_TRUE(folders[size_t(found->parent)].isListed) << "the one with a.jpg, without the long way to it";
    const std::vector<int64_t> onlyBelow{found->id};

    EXPECT_THAT(Ask(ListNamedPeople), ElementsAre("Anna2?", "bert1", "Zoe0"));
    EXPECT_THAT(Ask(ListNamedPeople, onlyBelow), ElementsAre("bert1"));
    const auto faces = [](PersonID person, PersonFaces which) {
        return [=](const FaceQuery& query) { return ListPersonFaces(query, person, which); };
    };
    EXPECT_THAT(Ask(faces(anna, PersonFaces::Named)), ElementsAre("Anna1", "Anna1"));
    EXPECT_THAT(Ask(faces(anna, PersonFaces::Suggested)), ElementsAre("Anna1?"));
    EXPECT_THAT(Ask(faces(anna, PersonFaces::Named), onlyBelow), ElementsAre());
    EXPECT_THAT(Ask(faces(bert, PersonFaces::Named), onlyBelow), ElementsAre("bert1"));
    EXPECT_THAT(Ask(ListUnnamedFaces), ElementsAre("1", "1")) << "a suggested name is none";
}

TEST_F(PeopleModeTest, ANameIsSuggestedForFacesThatLookAlikeButGivenToNone)
{
    const int64_t named = AddFace("a.jpg", MakeDescriptor(1)).DESC_ID;
    const int64_t near = AddFace("b.jpg", MakeDescriptor(1, 0.2)).DESC_ID;
    const int64_t far = AddFace("b.jpg", MakeDescriptor(1, 0.45), 0.6).DESC_ID;
    const int64_t chosen = AddFace("below/c.jpg", MakeDescriptor(1, 0.3)).DESC_ID;
    const int64_t confirmed = AddFace("below/c.jpg", MakeDescriptor(1, 0.25), 0.4).DESC_ID;
    const int64_t likelier = AddFace("below/c.jpg", MakeDescriptor(1, 0.4), 0.7).DESC_ID;
    const PersonID bert = Name(confirmed, "Bert"), anna = Name(named, "Anna");
    ASSERT_TRUE(people->Persons().AssignPersonToFace(likelier, {}, bert, Suggested, 0.1));
    SuggestSimilarFaces(*people, *data->GetDatabase(), named, anna, {chosen});

    for (const int64_t suggested : {near, far}) {
        EXPECT_EQ(GetLink(suggested).PERSON_ID, anna);
        EXPECT_EQ(GetLink(suggested).ISAUTO, Suggested);
    }
    EXPECT_EQ(GetLink(chosen).PERSON_ID, PersonID());
    EXPECT_EQ(GetLink(confirmed).PERSON_ID, bert);
    EXPECT_EQ(GetLink(likelier).PERSON_ID, bert);
}

TEST_F(PeopleModeTest, TheFoldersAreUpToDateAfterAnotherMode)
{
    AddFace("a.jpg", MakeDescriptor(1));
    orv::COptions options;
    CPeopleModeDocument document(*data, options, people);
    CPeopleFolderTreeDlg folders(document);
    const auto* const tree = folders.findChild<QTreeWidget*>(u"PeopleFolders"_s);
    const auto shows = [&](int count) { return QTest::qWaitFor([&] { return tree->topLevelItemCount() == count; }); };
    folders.show();
    ASSERT_TRUE(shows(1));
    folders.hide();
    AddFace("below/c.jpg", MakeDescriptor(2));
    document.AnnounceChange();
    QCoreApplication::processEvents();
    folders.show();
    EXPECT_TRUE(shows(2));
}

TEST_F(PeopleModeTest, AListComesAsSoonAsTheCatalogAnswersAgain)
{
    orv::COptions options;
    CPeopleModeDocument document(*data, options, people);
    CFaceListSource source(document);
    QSignalSpy ended(&source, &CFaceListSource::Ended);
    source.Show(
        [isFree = std::make_shared<std::atomic<bool>>(false)](const FaceQuery&) { return isFree->exchange(true); });
    ASSERT_TRUE(QTest::qWaitFor([&] { return ended.size() == 2; }, 20'000));
    EXPECT_FALSE(ended[0][0].toBool());
    EXPECT_TRUE(ended[1][0].toBool());
}

TEST_F(PeopleModeTest, AFolderInTheTreeIsChosenWithoutThoseAboveIt)
{
    AddFace("a.jpg", MakeDescriptor(1));
    AddFace("below/c.jpg", MakeDescriptor(2));
    orv::COptions options;
    CPeopleModeDocument document(*data, options, people);
    document.SetFolderViewType(PeopleFolderView::Tree);
    CPeopleFolderTreeDlg folders(document);
    const auto* const tree = folders.findChild<QTreeWidget*>(u"PeopleFolders"_s);
    const auto find = [&](const QString& name) { return tree->findItems(name, Qt::MatchRecursive).value(0); };
    ASSERT_TRUE(QTest::qWaitFor([&] { return find(u"below"_s) != nullptr; }));
    find(u"below"_s)->setCheckState(0, Qt::Checked);
    const std::vector<int64_t> below = document.GetFolderFilter();
    EXPECT_EQ(below.size(), 1);
    QTreeWidgetItem* const above = find(u"below"_s)->parent();
    EXPECT_EQ(above->checkState(0), Qt::Unchecked);
    above->setCheckState(0, Qt::Checked);
    EXPECT_EQ(document.GetFolderFilter().size(), 2);
    find(u"below"_s)->setCheckState(0, Qt::Unchecked);
    EXPECT_EQ(document.GetFolderFilter().size(), 1);
    EXPECT_NE(document.GetFolderFilter(), below);
}

TEST_F(PeopleModeTest, WholePicturesAreAsTheyAreNowAfterAnotherMode)
{
    orv::COptions options;
    CPeopleModeDocument document(*data, options, people);
    CFacePictures pictures(document, 1);
    const int64_t assetID = Entry("a.jpg")->GetAssetID(LoadMode::Catalog);
    const CFacePictures::Key key{CFacePictures::Kind::Picture, assetID};
    pictures.Load(key);
    const QSize before = pictures.Find(key).size();
    ASSERT_GT(before.width(), before.height());

    CDBThumbnailRec thumbnail;
    ASSERT_TRUE(data->GetDatabase()->Do(Request::GetThumbnailInfo, 1, assetID, thumbnail));
    QBuffer buffer(&thumbnail.THUMBNAIL);
    ASSERT_TRUE(QImage::fromData(thumbnail.THUMBNAIL).transformed(QTransform().rotate(90)).save(&buffer, "JPG"));
    std::swap(thumbnail.WIDTH, thumbnail.HEIGHT);
    ASSERT_TRUE(data->GetDatabase()->Do(Request::SetThumbnailInfo, thumbnail));
    pictures.ForgetWhatMayHaveChanged();
    pictures.Load(key);
    EXPECT_EQ(pictures.Find(key).size(), before.transposed());
}

TEST_F(PeopleModeTest, NobodyIsShownByAFaceThatBecamePrivate)
{
    orv::COptions options;
    CPeopleModeDocument document(*data, options, people);
    CFacePictures pictures(document, 1);
    const int64_t person = people->Persons().FindOrAddPerson(u"Anna"_s).value;
    const CFacePictures::Key key{CFacePictures::Kind::Person, person};
    CDBPersonThumbnailRec portrait;
    portrait.PERSON_ID = person;
    QBuffer buffer(&portrait.THUMBNAIL);
    QImage face(100, 100, QImage::Format_RGB32);
    face.fill(Qt::red);
    ASSERT_TRUE(face.save(&buffer, "JPG"));
    ASSERT_TRUE(data->GetDatabase()->Do(Request::SetPersonThumbnailInfo, portrait));
    pictures.Load(key);
    ASSERT_FALSE(pictures.Find(key).isNull());

    portrait.THUMBNAIL.clear();
    ASSERT_TRUE(data->GetDatabase()->Do(Request::SetPersonThumbnailInfo, portrait));
    pictures.ForgetWhatMayHaveChanged();
    pictures.Load(key);
    EXPECT_TRUE(pictures.Find(key).isNull());
}

TEST(FaceList, KeepsSelectionAndTypedNameWhenItIsFilledAnew)
{
    CFaceListCtrl list(nullptr, {.getNames = [] { return QStringList{u"Anna"_s}; }});
    list.resize(800, 600);
    list.show();
    const auto fill = [&](std::initializer_list<int> ids) {
        auto items = std::make_shared<FaceListItems>();
        for (const int id : ids)
            items->push_back({.id = id, .name = QString::number(id), .isSuggested = true});
        list.SetItems(items);
    };
    const auto chosen = [&] {
        std::vector<int64_t> ids;
        for (const FaceListItem& item : list.GetSelectedItems())
            ids.push_back(item.id);
        return ids;
    };
    fill({1, 2, 3, 4});
    list.SetSelection({1, 3}, 3);
    list.BeginLabelEdit(3);
    fill({2, 5, 3, 4, 6}); // one went, two came
    EXPECT_THAT(chosen(), ElementsAre(2, 4));
    EXPECT_EQ(list.GetEditedRow(), 3);
    fill({4, 3, 2}); // in another order
    EXPECT_THAT(chosen(), ElementsAre(4, 2));
    EXPECT_EQ(list.GetEditedRow(), 0);

    QSignalSpy typed(&list, &CFaceListCtrl::NameTyped);
    {
        QDialog progress; // takes the keyboard in the middle of a name
        progress.setModal(true);
        list.activateWindow();
        QTest::keyClicks(list.viewport()->findChild<QWidget*>(), u"x"_s);
        progress.show();
        progress.activateWindow();
        ASSERT_TRUE(QTest::qWaitForWindowActive(&progress));
        EXPECT_EQ(list.GetEditedRow(), 0);
        QTest::keyClick(list.viewport()->findChild<QWidget*>(), Qt::Key_Backspace);
        QTest::keyClicks(list.viewport()->findChild<QWidget*>(), u"4"_s);
    }
    QTest::keyClick(list.viewport()->findChild<QWidget*>(), Qt::Key_Return);
    ASSERT_TRUE(typed.wait());
    EXPECT_EQ(typed[0][1].toString(), u"4"_s) << "Enter says yes to the name as it is";
    EXPECT_TRUE(typed[0][2].toBool());
}

TEST(FaceList, AGroupKeepsItsHalfTypedNameWhenOneOfItsFacesGetsOne)
{
    CFaceListCtrl list(nullptr, {});
    list.show();
    const auto fill = [&](std::initializer_list<std::vector<int>> groups) {
        auto items = std::make_shared<FaceListItems>();
        for (const std::vector<int>& faces : groups) {
            items->push_back({.id = faces[0]});
            for (const int face : faces)
                items->back().faces.push_back({.faceID = FaceID(face)});
        }
        list.SetItems(items);
    };
    fill({{1, 2}, {3, 4, 5}, {6, 7}});
    list.SetSelection({1}, 1);
    list.BeginLabelEdit(1);
    for (const int first : {4, 5}) {
        fill({{6, 7}, {first, 5}, {8}});
        EXPECT_EQ(list.GetEditedRow(), 1) << first;
        EXPECT_THAT(list.GetSelectedRows(), ElementsAre(1)) << first;
    }
}

TEST(MergePeople, EnterTakesTheNameAsItStandsThere)
{
    const QString fromFile(70, u'a'); // longer than what can be typed
    for (const auto& [first, typed, expected] :
        {std::tuple(u"Anna"_s, QString(), u"Anna"_s), {u"Anna"_s, u"Ann"_s, u"Ann"_s}, {fromFile, {}, fromFile}}) {
        QTimer::singleShot(0, qApp, [typed = typed] {
            QWidget* const dialog = QApplication::activeModalWidget();
            auto* const name = dialog->findChild<QComboBox*>();
            name->lineEdit()->selectAll();
            if (typed.isEmpty()) // chosen among the names
                for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Up})
                    QTest::keyClick(name, key);
            QTest::keyClicks(name, typed);
            QTest::keyClick(name, Qt::Key_Return);
            if (dialog->isVisible())
                dialog->close();
        });
        EXPECT_EQ(CMirellMergePeopleDlg::Ask(nullptr, {first, u"Bea"_s}), expected);
    }
}

} // namespace
