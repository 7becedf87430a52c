// Archives and the private folder, as file operations and the catalog see them.
#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/EmbedCatalogData.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/SpecialFolders.h"

#include <QBuffer>

#include <unistd.h>

#include <future>

using namespace std::string_literals;
using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;

namespace {

class ArchiveFolders : public CatalogTest {
protected:
    static void SetUpTestSuite()
    {
        orv::CArchives::Start();
        orv::CArchives::Get().SetSecretFolder(CPrivateFolderRoot::GetDataFolder());
    }

    FileOpResult Run(FileOpKind kind, const std::vector<DirEntryRefCountPtr>& entries,
        const DirEntryRefCountPtr& target, const QString& newName = {})
    {
        CFileOpRequest request(kind);
        for (const DirEntryRefCountPtr& entry : entries)
            request.AddEntry(entry);
        request.targetFolder = target;
        request.newName = newName;
        request.deleteForEver = true;
        request.decide = decide;
        const FileOpResult result = request.Run();
        EXPECT_EQ(request.GetError().toStdString(), "");
        return result;
    }
    std::function<FileOpAnswer(FileOpContext&)> decide;
    static std::set<std::string> Names(const DirEntryRefCountPtr& folder)
    {
        std::set<std::string> names;
        CDirRefTable children;
        folder->EnumerateChildren(children);
        for (const DirEntryRefCountPtr& child : children)
            names.insert(orv::ToFileBytes(child->GetName()));
        return names;
    }
};

TEST_F(ArchiveFolders, AreListedBehindTheFoldersWhenWanted)
{
    WritePicture("a.jpg");
    WritePicture("below/b.jpg");
    Open();
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    const auto list = [&](const ListingSort& sort) {
        CDirRefTable children;
        Entry("")->EnumerateChildren(children);
        children.SortEntries(sort);
        std::vector<std::string> names;
        for (const DirEntryRefCountPtr& child : children)
            names.push_back(orv::ToFileBytes(child->GetName()));
        return names;
    };
    EXPECT_THAT(list({}), ElementsAre("below", "a.jpg", "x.zip"));
    for (const bool descending : {false, true})
        EXPECT_THAT(list({.descending = descending, .archivesFirst = true}), ElementsAre("below", "x.zip", "a.jpg"));
}

TEST_F(ArchiveFolders, PicturesGoInAndOutWithAllThatBelongsToThem)
{
    WritePicture("a.jpg");
    WritePicture("below/b.jpg");
    ASSERT_TRUE(orv::ReplaceFile(orv::FromFileBytes(Pictures("a.jpg.xmp")), "<x:xmpmeta/>"));
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));

    ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg"), Entry("below")}, Entry("x.zip")), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("")), ElementsAre("x.zip"));
    EXPECT_THAT(Names(Entry("x.zip")), UnorderedElementsAre("a.jpg", "a.jpg.xmp", "below"));
    EXPECT_EQ(Entry("x.zip/a.jpg")->GetRating(LoadMode::Catalog), 4);
    const auto countWaiting = [this] { return FindPendingEntries(*data, [] { return false; })->ofCatalog.GetCount(); };
    EXPECT_EQ(countWaiting(), 0); // nothing can be written there
    Scan();
    EXPECT_THAT(Find({.ratings = {4}}), ElementsAre("a.jpg"));
    EXPECT_EQ(Entry("x.zip/a.jpg")->GetWidth(LoadMode::CatalogOrFile), 60);

    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("y.zip")), {}, {}));
    for (const auto& [from, to] : {std::pair("x.zip", "y.zip"), {"y.zip", "x.zip"}}) {
        ASSERT_EQ(Run(FileOpKind::Move, {Entry(from + "/below"s)}, Entry(to)), FileOpResult::Done);
        EXPECT_FALSE(Entry(from + "/below"s)->Exists(true));
        EXPECT_THAT(Names(Entry(to + "/below"s)), ElementsAre("b.jpg"));
    }
    ASSERT_TRUE(orv::DeleteFile(orv::FromFileBytes(Pictures("y.zip"))));

    ASSERT_EQ(Run(FileOpKind::Rename, {Entry("x.zip/a.jpg")}, nullptr, u"c.jpg"_s), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("x.zip")), UnorderedElementsAre("c.jpg", "c.jpg.xmp", "below"));
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("x.zip/c.jpg"), Entry("x.zip/below")}, Entry("")), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("")), UnorderedElementsAre("c.jpg", "c.jpg.xmp", "below", "x.zip"));
    EXPECT_THAT(Names(Entry("x.zip")), IsEmpty());
    EXPECT_EQ(Entry("c.jpg")->GetRating(LoadMode::Catalog), 4);
    EXPECT_EQ(countWaiting(), 1);

    ASSERT_EQ(Run(FileOpKind::Copy, {Entry("c.jpg")}, Entry("x.zip")), FileOpResult::Done);
    ASSERT_EQ(Run(FileOpKind::Delete, {Entry("x.zip/c.jpg")}, nullptr), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("x.zip")), IsEmpty());
    EXPECT_TRUE(Entry("c.jpg")->Exists(true));

    ASSERT_EQ(Run(FileOpKind::Copy, {Entry("c.jpg")}, Entry("x.zip")), FileOpResult::Done);
    decide = [](const FileOpContext& context) {
        EXPECT_LT(context.index, context.count); // else nobody is offered to skip one
        return FileOpAnswer::Continue;
    };
    ASSERT_EQ(
        Run(FileOpKind::Delete, {Entry("x.zip/c.jpg"), Entry("c.jpg"), Entry("below")}, nullptr), FileOpResult::Done);
}

TEST_F(ArchiveFolders, WhatComesIntoAFolderWhileItLeavesStays)
{
    WritePicture("below/a.jpg");
    WritePicture("b.jpg");
    Open();
    const QString archive = orv::FromFileBytes(Pictures("x.zip"));
    ASSERT_TRUE(orv::CArchives::Get().Create(archive, {}, {}));
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("below")}, Entry("x.zip")), FileOpResult::Done);
    const orv::ContainedChange add{
        orv::ContainedChange::Kind::Add, u"below/b.jpg"_s, orv::FromFileBytes(Pictures("b.jpg"))};
    bool isAdded = false;
    decide = [&](const FileOpContext&) {
        if (!isAdded && Entry("below")->Exists(true))
            isAdded = bool(orv::CArchives::Get().Apply(archive, {&add, 1}));
        return FileOpAnswer::Continue;
    };
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("x.zip/below")}, Entry("")), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("below")), ElementsAre("a.jpg"));
    EXPECT_THAT(Names(Entry("x.zip/below")), ElementsAre("b.jpg"));
}

TEST_F(ArchiveFolders, WhatIsPrivateIsFoundWithItsPasswordOnly)
{
    WritePicture("below/b.jpg");
    Open();
    ASSERT_TRUE(Entry("below/b.jpg")->SetRating(5));
    const auto root = CPrivateFolderRoot::Get(*data);
    const DirEntryRefCountPtr entry = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    EXPECT_FALSE(root->FindStorageFolder(u"sesame"_s));
    ASSERT_TRUE(root->CreateStorageFolder(u"sesame"_s));
    EXPECT_EQ(root->CreateStorageFolder(u"sesame"_s).error().code, EEXIST);

    CPrivateFolderRoot::SetHasTraces(false);
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("below")}, entry), FileOpResult::Done);
    EXPECT_TRUE(CPrivateFolderRoot::HasTraces());
    EXPECT_THAT(Names(Entry("")), IsEmpty());
    EXPECT_THAT(Names(entry), ElementsAre("below"));
    EXPECT_THAT(Find({.ratings = {5}}), IsEmpty());
    CDirRefTable things;
    entry->EnumerateChildren(things);
    ASSERT_EQ(things.GetCount(), 1);
    const QString picture = things[0]->GetPath() + u"/b.jpg"_s;
    EXPECT_EQ(data->GetEntryForPath(picture)->GetParent(), things[0]);
    EXPECT_EQ(GetShownParent(*things[0]), entry);
    EXPECT_FALSE(data->GetEntryForPath(picture)->SetRating(3)); // the catalog would learn of it
    EXPECT_TRUE(orv::OpenFile(picture));

    root->ClearPassword();
    EXPECT_THAT(Names(entry), IsEmpty());
    EXPECT_TRUE(CPrivateFolderRoot::IsPrivate(*things[0])) << "a list that is written now would name it";
    EXPECT_FALSE(orv::OpenFile(picture));
    EXPECT_FALSE(root->FindStorageFolder(u"Sesame"_s));
    ASSERT_TRUE(root->FindStorageFolder(u"sesame"_s));

    things.RemoveAll();
    entry->EnumerateChildren(things);
    EXPECT_EQ(root->GetRestorePath(*things[0]), Entry("below")->GetPath());
    ASSERT_EQ(Run(FileOpKind::Move, {things[0]}, Entry("")), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("below")), ElementsAre("b.jpg"));
    EXPECT_THAT(Names(entry), IsEmpty());

    // After a restart the archives get the numbers of deleted ones, whose notes are still there.
    const DirEntryRefCountPtr first = root->CreateFolder(entry, u"First"_s, nullptr);
    const QString archive = orv::GetParentPath(first->GetPath()), storage = orv::GetParentPath(archive);
    const int number = orv::GetFileNamePart(archive).section(u'.', 0, 0).toInt();
    const orv::ContainedChange note{
        orv::ContainedChange::Kind::Add, u"%1.zip.txt"_s.arg(number + 1), Entry("below/b.jpg")->GetPath()};
    ASSERT_TRUE(orv::CArchives::Get().Apply(orv::PathCombine(storage, u"Restore.zip"_s), {&note, 1}));
    const DirEntryRefCountPtr second = root->CreateFolder(entry, u"Second"_s, nullptr);
    EXPECT_EQ(root->GetRestorePath(*second), QString());
    EXPECT_TRUE(root->DeletePrivateFolders());
    EXPECT_FALSE(root->FindStorageFolder(u"sesame"_s));
}

TEST_F(ArchiveFolders, NobodyIsShownByAFaceFromAPrivatePicture)
{
    using Request = CDatabaseRequestManager;
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    Scan();
    const CDatabaseAccess& database = *data->GetDatabase();
    CDBPersonRec person{.NAME = u"Lena"_s};
    ASSERT_TRUE(database.Do(Request::AddPerson, person));
    const auto draw = [](Qt::GlobalColor colour) {
        QImage face(100, 100, QImage::Format_RGB32);
        face.fill(colour);
        return face;
    };
    const auto encode = [](const QImage& image) {
        QByteArray bytes;
        QBuffer buffer(&bytes);
        image.save(&buffer, "JPG", 90);
        return bytes;
    };
    QByteArray herFace;
    for (const auto& [name, colour] : {std::pair("a.jpg", Qt::red), {"b.jpg", Qt::yellow}}) {
        std::vector<CDBManualFaceRec> drawn(1);
        drawn[0].ASSET_ID = Entry(name)->GetAssetID(LoadMode::Catalog);
        drawn[0].ISMANUAL = true;
        drawn[0].personID = person.PERSON_ID;
        std::vector<CDBDetectedFaceRec> found;
        CDBIDVector unused;
        ASSERT_TRUE(database.Do(Request::ReplaceFacesForAsset, drawn[0].ASSET_ID, drawn, found, unused));
        std::vector<CDBFaceThumbnailRec> faces(1);
        faces[0].FACE_ID = drawn[0].FACE_ID.value;
        faces[0].WIDTH = faces[0].HEIGHT = 100;
        faces[0].THUMBNAIL = herFace = encode(draw(colour));
        ASSERT_TRUE(database.Do(Request::SetFaceThumbnailInfos, faces, false));
    }
    CDBPersonThumbnailRec picture; // chosen by hand
    picture.PERSON_ID = person.PERSON_ID.value;
    picture.THUMBNAIL = encode(QImage::fromData(herFace));
    ASSERT_TRUE(database.Do(Request::SetPersonThumbnailInfo, picture));

    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"sesame"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    for (const auto& [name, isShown] : {std::pair("a.jpg", true), {"b.jpg", false}}) {
        ASSERT_EQ(Run(FileOpKind::Move, {Entry(name)}, secrets), FileOpResult::Done);
        bool exists = !isShown;
        EXPECT_TRUE(database.Do(Request::DoesPersonThumbnailExist, person.PERSON_ID, exists));
        EXPECT_EQ(exists, isShown) << name;
    }
    EXPECT_TRUE(root->DeletePrivateFolders());
}

// A pair of RAW and JPEG, with a sidecar that one of them has alone and one that both RAW files need.
TEST_F(ArchiveFolders, PairsStayTogetherAndKeepTheirSidecarsAndRatings)
{
    const auto write = [&](const std::string& name, const char* bytes) {
        ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(orv::FromFileBytes(Pictures(name)))));
        ASSERT_TRUE(orv::ReplaceFile(orv::FromFileBytes(Pictures(name)), bytes));
    };
    const auto read = [&](const DirEntryRefCountPtr& entry) {
        return orv::ReadWholeFile(entry->GetPath()).value_or("(none)").toStdString();
    };
    const std::string originals = orv::ToFileBytes(GetOriginalsFolderName()), original = originals + "/a.jpg";
    WritePicture("a.jpg");
    for (const std::string& name : {"a.CR2"s, "a.dng"s, "a.xmp"s, "a.jpg.xmp"s, original})
        write(name, name.c_str());
    write("other/a.nef", "other raw");
    write("other/a.xmp", "other sidecar");
    ASSERT_EQ(symlink("..", Pictures("other/up").c_str()), 0);
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    const std::set<std::string> all{"a.jpg", "a.CR2", "a.dng", "a.xmp", "a.jpg.xmp", originals};

    for (const DirEntryRefCountPtr& place : {data->GetSpecialEntry(EntryKind::PrivateFolderRoot), Entry("x.zip")}) {
        SCOPED_TRACE(place->GetPath().toStdString());
        ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg"), Entry("a.CR2"), Entry("a.dng")}, place), FileOpResult::Done);
        EXPECT_EQ(Names(Entry("")), (std::set<std::string>{originals, "below", "other", "x.zip"}));
        EXPECT_EQ(Names(place), all);

        // What is there already isn't moved onto itself, and nobody gets the sidecar of another picture.
        CDirRefTable there;
        place->EnumerateChildren(there);
        ASSERT_EQ(Run(FileOpKind::Move, {there.begin(), there.end()}, place), FileOpResult::Done);
        EXPECT_EQ(Names(place), all);
        int asked = 0;
        decide = [&](FileOpContext& context) {
            asked += context.state == FileOpContext::State::SidecarTaken;
            return context.state == FileOpContext::State::Progress ? FileOpAnswer::Continue : FileOpAnswer::Skip;
        };
        if (place == Entry("x.zip")) {
            ASSERT_EQ(Run(FileOpKind::Move, {Entry("other/a.nef")}, place), FileOpResult::Done);
            EXPECT_EQ(asked, 1);
            EXPECT_EQ(read(Entry("x.zip/a.xmp")), "a.xmp");
        }
        decide = {};

        std::vector<DirEntryRefCountPtr> pictures;
        for (const DirEntryRefCountPtr& entry : there)
            if (!entry->IsFolder() && !entry->IsXmpFile())
                pictures.push_back(entry);
        ASSERT_EQ(Run(FileOpKind::Move, pictures, Entry("")), FileOpResult::Done);
        EXPECT_EQ(read(Entry("a.xmp")), "a.xmp");
        EXPECT_EQ(read(Entry("a.jpg.xmp")), "a.jpg.xmp");
        EXPECT_EQ(read(Entry(original)), original);
        EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::Catalog), 4);
        EXPECT_FALSE(Names(place).contains("a.xmp"));
    }
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("other")}, Entry("x.zip")), FileOpResult::Done);
    EXPECT_EQ(Names(Entry("x.zip/other")), (std::set<std::string>{"a.nef", "a.xmp"}));
    EXPECT_THAT(Names(Entry("other")), ElementsAre("up"));
    EXPECT_TRUE(root->DeletePrivateFolders());
}

// The private folder knows pictures by their contents.
TEST_F(ArchiveFolders, CopiesOfOnePictureLeaveThePrivateFolderWithTheirOwnRatings)
{
    const std::map<std::string, int> ratings{{"a.jpg", 4}, {"below/a.jpg", 2}, {"below/c.jpg", 3}};
    for (const char* name : {"a.jpg", "below/a.jpg", "c.jpg"})
        WritePicture(name);
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    ASSERT_TRUE(Entry("below/a.jpg")->SetRating(2));
    ASSERT_TRUE(Entry("c.jpg")->SetRating(3));
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg"), Entry("below")}, secrets), FileOpResult::Done);
    const DirEntryRefCountPtr below = data->GetEntryForPath(root->GetChildPath(*secrets, u"below"_s));
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("c.jpg")}, below), FileOpResult::Done);
    CDirRefTable hidden;
    secrets->EnumerateChildren(hidden);
    ASSERT_EQ(hidden.GetCount(), 2);
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    ASSERT_EQ(Run(FileOpKind::Copy, {hidden.begin(), hidden.end()}, Entry("x.zip")), FileOpResult::Done);
    for (const DirEntryRefCountPtr& entry : hidden)
        ASSERT_EQ(Run(FileOpKind::Move, {entry}, Entry("")), FileOpResult::Done);
    for (const auto& [name, rating] : ratings)
        EXPECT_EQ(Entry(name)->GetRating(LoadMode::Catalog), rating) << name;
    EXPECT_TRUE(root->GetNotes().value().isEmpty());
    EXPECT_TRUE(root->DeletePrivateFolders());
}

// People keep several catalogs, and all have this one folder.
TEST_F(ArchiveFolders, WhatLeavesThePrivateFolderForAnotherCatalogHasItsOwnKeywordsThere)
{
    const auto move = [this](bool in) {
        const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
        CDirRefTable pictures({Entry("a.jpg")});
        if (!in)
            secrets->EnumerateChildren(pictures = {});
        ASSERT_EQ(pictures.GetCount(), 1);
        std::async(std::launch::async,
            [&] { // the window's thread asks for no names
                EXPECT_EQ(Run(FileOpKind::Move, {pictures[0]}, in ? secrets : Entry("")), FileOpResult::Done);
            })
            .wait();
    };
    WritePicture("a.jpg");
    Open();
    CDirRefTable picture({Entry("a.jpg")});
    const int64_t cats = ObtainKeyword(*data, u"Animals|Cats"_s);
    ASSERT_TRUE(data->GetKeywordHelper()->AssignKeywords({cats}, picture));
    ASSERT_TRUE(data->GetCategoryHelper()->AssignEntries(ObtainCategory(*data, u"Trips:Rome"_s), picture));
    ASSERT_TRUE(CPrivateFolderRoot::Get(*data)->CreateStorageFolder(u"sesame"_s));
    move(true);
    ASSERT_TRUE(data->GetKeywordHelper()->RenameKeyword(cats, u"Pets"_s));
    move(false);
    EXPECT_THAT(Find({.keywords = {cats}}), ElementsAre("a.jpg"));
    ASSERT_TRUE(data->GetKeywordHelper()->RenameKeyword(cats, u"Cats"_s));
    move(true);
    picture.RemoveAll();
    Close();
    std::filesystem::rename(home.path().toStdString() + "/catalog", home.path().toStdString() + "/first");

    Open();
    const int64_t dogs = ObtainKeyword(*data, u"Animals|Dogs"_s); // has the number of the cats
    ASSERT_TRUE(CPrivateFolderRoot::Get(*data)->FindStorageFolder(u"sesame"_s));
    move(false);
    EXPECT_THAT(Find({.keywords = {dogs}}), IsEmpty());
    EXPECT_THAT(Find({.keywords = {ObtainKeyword(*data, u"Animals|Cats"_s)}}), ElementsAre("a.jpg"));
    EXPECT_THAT(Find({.categories = {ObtainCategory(*data, u"Trips:Rome"_s)}}), ElementsAre("a.jpg"));
    EXPECT_TRUE(CPrivateFolderRoot::Get(*data)->DeletePrivateFolders());
}

TEST_F(ArchiveFolders, PicturesThatExchangeTheirNamesInThePrivateFolderKeepTheirRatings)
{
    WritePicture("a.jpg", 61);
    WritePicture("b.jpg", 62);
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    ASSERT_TRUE(Entry("b.jpg")->SetRating(2));
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    const auto secret = [&](const QString& name) { return data->GetEntryForPath(root->GetChildPath(*secrets, name)); };
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg"), Entry("b.jpg")}, secrets), FileOpResult::Done);
    for (const auto& [name, newName] :
        {std::pair(u"a.jpg"_s, u"c.jpg"_s), {u"b.jpg"_s, u"a.jpg"_s}, {u"c.jpg"_s, u"b.jpg"_s}})
        ASSERT_EQ(Run(FileOpKind::Rename, {secret(name)}, nullptr, newName), FileOpResult::Done);
    ASSERT_EQ(Run(FileOpKind::Move, {secret(u"a.jpg"_s), secret(u"b.jpg"_s)}, Entry("")), FileOpResult::Done);
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::Catalog), 2);
    EXPECT_EQ(Entry("b.jpg")->GetRating(LoadMode::Catalog), 4);
    EXPECT_TRUE(root->DeletePrivateFolders());
}

// Whenever the person cancels, and whatever fails: nothing is in both places, or in none.
TEST_F(ArchiveFolders, APictureIsEitherPrivateOrNot)
{
    const std::vector<std::string> names{"a.jpg", "below/b.jpg", "below/c.jpg", "other/d.jpg"};
    std::filesystem::create_directory(Pictures("other"));
    for (const std::string& name : names)
        WritePicture(name);
    Open();
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    const auto setWritable = [](bool isWritable) {
        for (const auto& file :
            std::filesystem::directory_iterator(orv::ToFileBytes(CPrivateFolderRoot::GetDataFolder() + u"/1"_s)))
            std::filesystem::permissions(file, std::filesystem::perms(isWritable ? 0600 : 0400));
    };
    int left = 0;
    decide = [&](const FileOpContext& context) {
        EXPECT_TRUE(root->IsInUse());            // nobody closes it now
        EXPECT_LT(context.index, context.count); // as people see how far it is
        if (context.state != FileOpContext::State::Failed)
            return left-- > 0 ? FileOpAnswer::Continue : FileOpAnswer::Cancel;
        EXPECT_FALSE(context.canCancel); // the person hears of it also after a cancel
        EXPECT_TRUE(context.hasArrived);
        setWritable(true);
        return FileOpAnswer::Retry;
    };
    for (const bool hides : {true, false}) {
        FileOpResult result = FileOpResult::Cancelled;
        for (int cancelledAt = 0; result == FileOpResult::Cancelled; ++cancelledAt) {
            SCOPED_TRACE(testing::Message() << (hides ? "in, " : "out, ") << cancelledAt);
            CDirRefTable here;
            (hides ? Entry("") : secrets)->EnumerateChildren(here);
            setWritable(hides);
            left = cancelledAt;
            result = Run(FileOpKind::Move, {here.begin(), here.end()}, hides ? secrets : Entry(""));
            for (const std::string& name : names) {
                const QString path = root->GetChildPath(*secrets, orv::FromFileBytes(name));
                EXPECT_NE(orv::FileExists(path), orv::FileExists(orv::FromFileBytes(Pictures(name)))) << name;
            }
        }
        EXPECT_EQ(result, FileOpResult::Done);
        EXPECT_FALSE(root->IsInUse());
    }
    EXPECT_TRUE(root->DeletePrivateFolders());
}

// Large folders take minutes.
TEST_F(ArchiveFolders, APictureThatOthersSaveMeanwhileStaysWithItsSidecar)
{
    WritePicture("b.jpg");
    Open();
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    std::vector<std::string> failed;
    int width = 60;
    decide = [&](const FileOpContext& context) {
        if (context.state != FileOpContext::State::Failed) {
            WritePicture("a.jpg", ++width); // the last time when it is being packed
            return FileOpAnswer::Continue;
        }
        failed.push_back(orv::ToFileBytes(context.entry->GetName()));
        return FileOpAnswer::Skip;
    };
    for (const DirEntryRefCountPtr& place : {Entry("x.zip"), data->GetSpecialEntry(EntryKind::PrivateFolderRoot)}) {
        SCOPED_TRACE(place->GetPath().toStdString());
        WritePicture("a.jpg");
        WritePicture("b.jpg");
        ASSERT_TRUE(orv::ReplaceFile(orv::FromFileBytes(Pictures("a.jpg.xmp")), "sidecar"));
        ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg"), Entry("b.jpg")}, place), FileOpResult::Done);
        EXPECT_THAT(Names(Entry("")), UnorderedElementsAre("a.jpg", "a.jpg.xmp", "below", "x.zip"));
        EXPECT_THAT(Names(place), ElementsAre("b.jpg"));
    }
    EXPECT_THAT(failed, ElementsAre("a.jpg", "a.jpg"));
    EXPECT_TRUE(root->DeletePrivateFolders());
}

TEST_F(ArchiveFolders, APictureThatMayNotBeHiddenByNowStays)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    CFileOpRequest request(FileOpKind::Move);
    request.AddEntries(CDirRefTable({Entry("a.jpg"), Entry("b.jpg")}));
    request.targetFolder = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    request.mayHide = [&](const IDirEntry& entry) {
        return &entry == Entry("a.jpg").Get() ? orv::Result<>(orv::Failure("somebody edits it")) : orv::Result<>();
    };
    request.decide = [](const FileOpContext& context) {
        return context.state == FileOpContext::State::Failed ? FileOpAnswer::Skip : FileOpAnswer::Continue;
    };
    EXPECT_EQ(request.Run(), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("")), UnorderedElementsAre("a.jpg", "below"));
    EXPECT_THAT(Names(request.targetFolder), ElementsAre("b.jpg"));
    EXPECT_TRUE(root->DeletePrivateFolders());
}

// Large folders take minutes, and people go on with the next one.
TEST_F(ArchiveFolders, WhatGoesToThePrivateFolderDoesNotWaitForOthers)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        WritePicture(name);
    Open();
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    std::future<FileOpResult> other;
    decide = [&](const FileOpContext& context) {
        if (context.count == 1 && !other.valid()) { // they are being packed
            other = std::async(std::launch::async, [&] {
                CFileOpRequest request(FileOpKind::Move);
                request.AddEntry(Entry("b.jpg"));
                request.targetFolder = secrets;
                return request.Run();
            });
            EXPECT_EQ(other.wait_for(std::chrono::seconds(20)), std::future_status::ready);
        }
        return FileOpAnswer::Continue;
    };
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg"), Entry("c.jpg")}, secrets), FileOpResult::Done);
    EXPECT_EQ(other.get(), FileOpResult::Done);
    EXPECT_THAT(Names(secrets), UnorderedElementsAre("a.jpg", "b.jpg", "c.jpg"));
    EXPECT_TRUE(root->DeletePrivateFolders());
}

TEST_F(ArchiveFolders, NoPictureLeavesThePrivateFolderWithoutItsRating)
{
    for (const char* name : {"a.jpg", "copy.jpg"})
        WritePicture(name);
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    const auto secret = [&](const QString& name) { return data->GetEntryForPath(root->GetChildPath(*secrets, name)); };
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg"), Entry("copy.jpg")}, secrets), FileOpResult::Done);

    const QString notes = CPrivateFolderRoot::GetDataFolder() + u"/1/Restore.zip"_s, away = notes + u".away"_s;
    ASSERT_TRUE(orv::RenameFile(notes, away));
    std::vector<std::string> failed;
    decide = [&](const FileOpContext& context) {
        if (context.state != FileOpContext::State::Failed)
            return FileOpAnswer::Continue;
        failed.push_back(orv::ToFileBytes(context.entry->GetName()));
        return FileOpAnswer::Skip;
    };
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    for (const char* target : {"", "x.zip"})
        ASSERT_EQ(Run(FileOpKind::Move, {secret(u"a.jpg"_s)}, Entry(target)), FileOpResult::Done);
    EXPECT_THAT(failed, ElementsAre("a.jpg", "a.jpg"));
    EXPECT_THAT(Names(Entry("")), UnorderedElementsAre("below", "x.zip"));
    EXPECT_THAT(Names(secrets), UnorderedElementsAre("a.jpg", "copy.jpg"));
    EXPECT_THAT(Names(Entry("x.zip")), IsEmpty()); // where everybody could see it

    // A copy that nobody rated doesn't take it, however the rated one is called now.
    ASSERT_TRUE(orv::RenameFile(away, notes));
    ASSERT_EQ(Run(FileOpKind::Move, {secret(u"copy.jpg"_s)}, Entry("")), FileOpResult::Done);
    ASSERT_EQ(Run(FileOpKind::Rename, {secret(u"a.jpg"_s)}, nullptr, u"b.jpg"_s), FileOpResult::Done);
    ASSERT_EQ(Run(FileOpKind::Move, {secret(u"b.jpg"_s)}, Entry("")), FileOpResult::Done);
    EXPECT_EQ(Entry("copy.jpg")->GetRating(LoadMode::Catalog), 0);
    EXPECT_EQ(Entry("b.jpg")->GetRating(LoadMode::Catalog), 4);
    EXPECT_TRUE(root->GetNotes().value().isEmpty());
    EXPECT_TRUE(root->DeletePrivateFolders());
}

// Large files take minutes.
TEST_F(ArchiveFolders, ARatingThatIsGivenWhileAPictureIsHiddenGoesWithIt)
{
    WritePicture("a.jpg");
    Open();
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    const DirEntryRefCountPtr secrets = data->GetSpecialEntry(EntryKind::PrivateFolderRoot);
    int rating = 0;
    decide = [&](const FileOpContext&) { // the last time when it is being packed
        rating = rating % 5 + 1;
        EXPECT_TRUE(Entry("a.jpg")->SetRating(rating));
        return FileOpAnswer::Continue;
    };
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("a.jpg")}, secrets), FileOpResult::Done);
    EXPECT_THAT(Find({.ratings = {1, 2, 3, 4, 5}}), IsEmpty());
    decide = {};
    ASSERT_EQ(Run(FileOpKind::Move, {data->GetEntryForPath(root->GetChildPath(*secrets, u"a.jpg"_s))}, Entry("")),
        FileOpResult::Done);
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::Catalog), rating);
    EXPECT_TRUE(root->DeletePrivateFolders());
}

TEST_F(ArchiveFolders, APairKeepsOneName)
{
    for (const char* name : {"a.jpg", "below/a.jpg"})
        WritePicture(name);
    for (const char* name : {"a.nef", "a.xmp"})
        ASSERT_TRUE(orv::ReplaceFile(orv::FromFileBytes(Pictures(name)), name));
    Open();
    const auto root = CPrivateFolderRoot::Get(*data);
    ASSERT_TRUE(root->CreateStorageFolder(u"pässword"_s));
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    decide = [](FileOpContext& context) {
        return context.state == FileOpContext::State::Exists ? FileOpAnswer::KeepBoth : FileOpAnswer::Continue;
    };
    for (const DirEntryRefCountPtr& place : {data->GetSpecialEntry(EntryKind::PrivateFolderRoot), Entry("x.zip")}) {
        ASSERT_EQ(Run(FileOpKind::Copy, {Entry("below/a.jpg")}, place), FileOpResult::Done);
        ASSERT_EQ(Run(FileOpKind::Copy, {Entry("a.nef"), Entry("a.jpg")}, place), FileOpResult::Done);
        EXPECT_THAT(Names(place), UnorderedElementsAre("a.jpg", "a_2.jpg", "a_2.nef", "a_2.xmp"));
    }
    EXPECT_TRUE(root->DeletePrivateFolders());
}

TEST_F(ArchiveFolders, WhatDropsOutWithItsCardIsAskedAbout)
{
    WritePicture("below/a.jpg");
    Open();
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    const QString card = orv::FromFileBytes(Pictures("below")), away = card + u" away"_s;
    bool isOut = false;
    decide = [&](const FileOpContext& context) {
        if (context.state == FileOpContext::State::Failed) // it is back
            return orv::RenameFile(away, card) ? FileOpAnswer::Retry : FileOpAnswer::Cancel;
        if (context.entry->GetName() == u"a.jpg" && !std::exchange(isOut, true))
            EXPECT_TRUE(orv::RenameFile(card, away));
        return FileOpAnswer::Continue;
    };
    ASSERT_EQ(Run(FileOpKind::Copy, {Entry("below")}, Entry("x.zip")), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("x.zip/below")), ElementsAre("a.jpg"));
}

// There is no trash for it.
TEST_F(ArchiveFolders, NothingIsReplacedForEverUnasked)
{
    const auto write = [&](const char* bytes) {
        for (const char* name : {"a.jpg", "b.jpg"})
            ASSERT_TRUE(orv::ReplaceFile(orv::FromFileBytes(Pictures(name)), bytes));
    };
    write("old");
    Open();
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {}, {}));
    ASSERT_EQ(Run(FileOpKind::Copy, {Entry("a.jpg"), Entry("b.jpg")}, Entry("x.zip")), FileOpResult::Done);
    write("new");

    for (const auto& [answer, result, left] : {std::tuple(FileOpAnswer::Cancel, FileOpResult::Cancelled, "old"),
             {FileOpAnswer::Skip, FileOpResult::Done, "old"}, {FileOpAnswer::Replace, FileOpResult::Done, "new"}}) {
        CFileOpRequest request(FileOpKind::Copy);
        request.AddEntry(Entry("a.jpg"));
        request.AddEntry(Entry("b.jpg"));
        request.targetFolder = Entry("x.zip");
        int asked = 0;
        request.decide = [&asked, answer](FileOpContext& context) {
            asked += context.state == FileOpContext::State::NoTrash;
            return context.state == FileOpContext::State::Progress ? FileOpAnswer::Continue
                : context.state == FileOpContext::State::Exists    ? FileOpAnswer::Replace
                                                                   : answer;
        };
        EXPECT_EQ(request.Run(), result);
        EXPECT_EQ(orv::ReadWholeFile(Entry("x.zip/a.jpg")->GetPath()).value_or("(none)"), left);
        EXPECT_EQ(asked, answer == FileOpAnswer::Skip ? 2 : 1); // who agrees to one does so for hundreds
        const int replaced = answer == FileOpAnswer::Replace ? 2 : 0;
        EXPECT_EQ(request.GetReplaced().GetCount(), replaced) << "a window would show the old ones";
    }
}

} // namespace
