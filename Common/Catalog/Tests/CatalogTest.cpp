// A real catalog over a real folder, through everything above the tables.
#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/ThumbnailMaker.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Model/CFolderRoots.h"
#include "Common/Catalog/Model/CKeywordHelper.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Records/ClockTime.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Requests/CMemoryCatalog.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/MakerNotes.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Volumes.h"
#include "Common/PlugIns/PlugInManager.h"

#include <sys/mount.h>

#include <barrier>
#include <filesystem>
#include <fstream>
#include <future>
#include <thread>

using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

TEST_F(CatalogTest, WhatPeopleSaySurvivesARestart)
{
    WritePicture("a.jpg");
    Open();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4)); // before any scan
    ASSERT_TRUE(Entry("a.jpg")->SetCaption(u"Lake"_s));
    Close();

    Open();
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::Catalog), 4);
    EXPECT_EQ(Entry("a.jpg")->GetCaption(LoadMode::Catalog), u"Lake"_s);
}

TEST_F(CatalogTest, AddsALongKeywordOnce)
{
    const QString keyword = u"ż"_s.repeated(200); // the catalog has room for 127
    std::set<int64_t> items;
    for (int session = 0; session < 2; ++session) {
        Open();
        const auto item = data->GetMetadataHandler()->ObtainLookupItem(MDSF_IPTC_KEYWORDS, keyword);
        ASSERT_TRUE(item);
        EXPECT_EQ(item->VALUE, keyword);
        items.insert(item->LLITEM_ID);
        Close();
    }
    EXPECT_EQ(items.size(), 1U);
}

TEST_F(CatalogTest, FindsWhatWasScanned)
{
    WritePicture("a.jpg");
    WritePicture("below/b.jpg", 90);
    OrvMetadata own;
    own.Set(OwnKey::Rating, 3);
    own.Set(OwnKey::Keywords, {u"beach"_s, u"sun"_s});
    own.Set(OwnKey::Caption, u"A day at the sea"_s);
    ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures("below/b.jpg")), {.own = &own}));
    Open();
    Scan();

    EXPECT_THAT(Find({.special = SpecialImageWell}), UnorderedElementsAre("a.jpg", "b.jpg"));
    EXPECT_THAT(Find({.ratings = {3}}), ElementsAre("b.jpg"));
    EXPECT_THAT(Find({.text = u"sea"_s}), ElementsAre("b.jpg"));
    CatalogQuery inFolder;
    inFolder.folders.Add(Entry("below"));
    EXPECT_THAT(Find(inFolder), ElementsAre("b.jpg"));

    const auto trees = data->GetKeywordHelper()->GetKeywordTrees();
    ASSERT_EQ(trees.size(), 2U);
    EXPECT_THAT(Find({.keywords = {trees[0].GetAt(0).KW_ID}}), ElementsAre("b.jpg"));
    const DirEntryRefCountPtr picture = Entry("below/b.jpg");
    std::async(std::launch::async, [&] {
        MetadataValue value;
        EXPECT_TRUE(picture->GetMetadata(MDSF_DB_KEYWORDS, value, LoadMode::Catalog));
    }).wait();
    MetadataValue keywords; // the window's thread never asks
    QStringList names;
    ASSERT_TRUE(picture->GetMetadata(MDSF_DB_KEYWORDS, keywords, LoadMode::Loaded));
    EXPECT_TRUE(keywords.GetStrings(names));
    EXPECT_THAT(names, UnorderedElementsAre(u"beach"_s, u"sun"_s));
    EXPECT_EQ(Entry("below/b.jpg")->GetWidth(LoadMode::Catalog), 90);
    MetadataValue type;
    QString text;
    ASSERT_TRUE(picture->GetMetadata(MDSF_IMAGE_TYPE, type, LoadMode::Loaded));
    EXPECT_TRUE(type.FormatForDisplay(text));
    EXPECT_EQ(text, u"JPEG"_s);
}

TEST_F(CatalogTest, ADiskThatIsMountedInAFolderBelongsToIt)
{
    const QTemporaryDir disk(u"/dev/shm/XXXXXX"_s);
    WritePicture("a.jpg");
    Open();
    Scan();
    ASSERT_TRUE(QFile::copy(Entry("a.jpg")->GetPath(), disk.filePath(u"b.jpg"_s)));
    Scan(data->GetEntryForPath(disk.path()));

    CatalogQuery below;
    below.folders.Add(data->GetEntryForPath(u"/"_s));
    EXPECT_THAT(Find(below), UnorderedElementsAre("a.jpg", "b.jpg"));
    below.withSubfolders = false;
    EXPECT_TRUE(Find(below).empty());
}

TEST_F(CatalogTest, FindsWhatIsProtectedNow)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    const auto findProtected = [&] {
        const int64_t field = data->GetMetadataHandler()->GetCatalogFieldID(MDSF_FILE_READONLY);
        CatalogQuery query;
        query.phrases.push_back(
            std::make_shared<CDBQueryPhraseRec>(CDBQueryPhraseRec{.FieldName = std::to_string(field), .Operator = 1}));
        return Find(query);
    };
    EXPECT_TRUE(Entry("a.jpg")->SetReadOnly(true));
    EXPECT_THAT(findProtected(), ElementsAre("a.jpg"));
    EXPECT_TRUE(Entry("a.jpg")->SetReadOnly(false));
    EXPECT_THAT(findProtected(), ElementsAre());
    ASSERT_TRUE(orv::SetReadOnly(Entry("a.jpg")->GetPath(), true)); // as others do
    Scan();
    EXPECT_THAT(findProtected(), ElementsAre("a.jpg"));
}

TEST_F(CatalogTest, ThePictureWithWhichAProgramStartsTellsItsTextsAtOnce)
{
    WritePicture("a.jpg");
    MetadataValue title;
    title.SetFromText(&CMetadataFieldDefn::GetBuiltIn(MDSF_IPTC_OBJECTNAME), u"Lake"_s);
    CFieldChanges changes;
    changes.Add(title);
    ASSERT_TRUE(WriteFieldChanges(orv::FromFileBytes(Pictures("a.jpg")), changes));
    for (const bool isInCatalog : {false, true}) {
        if (isInCatalog) {
            Open();
            Scan();
            Close();
        }
        data = std::make_unique<CDataManager>(DataManagerInit{home.path() + u"/catalog"_s}); // not connected yet
        EXPECT_TRUE(Entry("a.jpg")->GetMetadata(MDSF_IPTC_OBJECTNAME, title)) << isInCatalog;
        Close();
    }
}

TEST_F(CatalogTest, FollowsWhatOtherProgramsWriteIntoFilesAndTakeOut)
{
    WritePicture("a.jpg");
    Open();
    const auto write = [&](const QString& title) { // as another program: the catalog isn't told
        MetadataValue value;
        if (title.isEmpty())
            value.SetEmpty(&CMetadataFieldDefn::GetBuiltIn(MDSF_IPTC_OBJECTNAME));
        else
            value.SetFromText(&CMetadataFieldDefn::GetBuiltIn(MDSF_IPTC_OBJECTNAME), title);
        CFieldChanges changes;
        changes.Add(value);
        ASSERT_TRUE(WriteFieldChanges(orv::FromFileBytes(Pictures("a.jpg")), changes));
    };
    const auto read = [&] {
        MetadataValue value;
        QString text;
        Entry("a.jpg")->GetMetadata(MDSF_IPTC_OBJECTNAME, value, LoadMode::CatalogAgain);
        value.GetText(text);
        return text;
    };
    for (const QString& title : {u"Lake"_s, u"Sea"_s, QString()}) {
        write(title);
        Close();
        Open();
        Scan();
        EXPECT_EQ(read(), title);
    }
    write(u"Lake"_s);
    MetadataValue value;
    Entry("a.jpg")->GetMetadata(MDSF_EXIF_MAKE, value, LoadMode::FileAndStore);
    EXPECT_EQ(read(), u"Lake"_s);
    write({});
    Entry("a.jpg")->GetMetadata(MDSF_EXIF_MAKE, value, LoadMode::FileAndStore);
    EXPECT_EQ(read(), QString());
}

TEST_F(CatalogTest, KnowsWhichPicturesWereDevelopedOrHaveSnapshots)
{
    WritePicture("a.jpg");
    const QString path = orv::FromFileBytes(Pictures("a.jpg"));
    OrvMetadata own;
    own.Set(OwnKey::DevelopSettings, u"<settings/>"_s);
    own.Set(OwnKey::Snapshots, {u"<s>1</s>"_s, u"<s>2</s>"_s});
    ASSERT_TRUE(WriteFileMetadata(path, {.own = &own}));
    for (const bool has : {true, false}) {
        Open();
        Scan();
        EXPECT_EQ(Entry("a.jpg")->IsDeveloped(LoadMode::CatalogAgain), has);
        EXPECT_EQ(Entry("a.jpg")->HasSnapshots(LoadMode::CatalogAgain), has);
        Close();
        own.Set(OwnKey::DevelopSettings, QStringList());
        own.Set(OwnKey::Snapshots, QStringList());
        ASSERT_TRUE(WriteFileMetadata(path, {.own = &own}));
    }
}

TEST_F(CatalogTest, TypedKeywordsFindTheirPlaceInTheTree)
{
    Open();
    const int64_t dogs = ObtainTypedKeyword(*data, u"Dogs<Animals"_s);
    EXPECT_EQ(ObtainTypedKeyword(*data, u" dogs < animals <"_s), dogs);
    EXPECT_EQ(ObtainTypedKeyword(*data, u"Dogs"_s), dogs);
    EXPECT_NE(ObtainTypedKeyword(*data, u"Dogs<Toys"_s), dogs);
    EXPECT_EQ(ObtainTypedKeyword(*data, u" < "_s), 0);
    CDBKeywordRec keyword, parent;
    ASSERT_TRUE(data->GetKeywordHelper()->GetKeywordInfo(dogs, keyword));
    ASSERT_TRUE(data->GetKeywordHelper()->GetKeywordInfo(keyword.PRNT_ID, parent));
    EXPECT_EQ(QString(parent.NAME), u"Animals"_s);
    EXPECT_EQ(ObtainTypedKeyword(*data, u"AC/DC|x"_s), ObtainKeyword(*data, u"AC_DC_x"_s));

    WritePicture("a.jpg"); // files get them with their parents
    MetadataValue value;
    value.SetKeywordList(&data->GetFieldDefinition(MDSF_DB_KEYWORDS), {{dogs, 0}}, data.get());
    CFieldChanges changes;
    std::jthread([&] { changes.Add(value); }).join(); // the window's thread asks no catalog
    ASSERT_TRUE(WriteFieldChanges(Entry("a.jpg")->GetPath(), changes));
    EXPECT_THAT(ReadPictureSummary(Entry("a.jpg")->GetPath())->keywords, ElementsAre(u"Animals|Dogs"_s));
}

TEST_F(CatalogTest, RecordsFollowTheirFiles)
{
    const std::vector<std::string> names{"plain.jpg", "bad\xff.jpg", "back\\slash.jpg", "a:b>c.jpg", "blank .jpg"};
    Open();
    for (const std::string& name : names) {
        WritePicture(name);
        ASSERT_TRUE(Entry(name)->SetRating(5));
    }
    Scan();
    EXPECT_EQ(Find({.ratings = {5}}).size(), names.size());

    CFileOpRequest move(FileOpKind::Move);
    for (const std::string& name : names)
        move.AddEntry(Entry(name));
    move.targetFolder = Entry("below");
    ASSERT_EQ(move.Run(), FileOpResult::Done);
    CFileOpRequest rename(FileOpKind::Rename);
    rename.AddEntry(Entry("below"));
    rename.newName = u"moved"_s;
    ASSERT_EQ(rename.Run(), FileOpResult::Done);
    Close();

    Open();
    CatalogQuery query{.ratings = {5}};
    query.folders.Add(Entry("moved"));
    EXPECT_EQ(Find(query).size(), names.size());
    for (const std::string& name : names)
        EXPECT_EQ(Entry("moved/" + name)->GetRating(LoadMode::Catalog), 5) << name;

    CFileOpRequest remove(FileOpKind::Delete);
    remove.deleteForEver = true;
    remove.AddEntry(Entry("moved"));
    ASSERT_EQ(remove.Run(), FileOpResult::Done);
    EXPECT_THAT(Find({.ratings = {5}}), testing::IsEmpty());
}

TEST_F(CatalogTest, AnyNameIsCatalogedFoundRenamedAndFoundAgain)
{
    const std::vector<std::string> names{
        "lake.jpg", "Lake.jpg", "lake\xff.jpg", "lake.jpg ", "lake\\:>.jpg", "lake" + std::string(247, 'n') + ".jpg"};
    for (const std::string& name : names)
        WritePicture(name);
    Open();
    Scan();
    EXPECT_THAT(Find({.text = u"lake"_s}), testing::UnorderedElementsAreArray(names));

    std::vector<std::string> renamed;
    for (const std::string& name : names) {
        ASSERT_TRUE(Entry(name)->SetCaption(QString::number(renamed.size())));
        renamed.push_back(name.substr(0, 1) + "ime" + name.substr(4));
        CFileOpRequest rename(FileOpKind::Rename);
        rename.AddEntry(Entry(name));
        rename.newName = orv::FromFileBytes(renamed.back());
        ASSERT_EQ(rename.Run(), FileOpResult::Done);
    }
    Close();
    Open();
    EXPECT_THAT(Find({.text = u"lime"_s}), testing::UnorderedElementsAreArray(renamed));
    EXPECT_THAT(Find({.text = u"lake"_s}), testing::IsEmpty());
    for (size_t i = 0; i < renamed.size(); ++i)
        EXPECT_EQ(Entry(renamed[i])->GetCaption(LoadMode::Catalog), QString::number(i));
}

TEST_F(CatalogTest, WhatHappensToALinkLeavesItsPictureAlone)
{
    WritePicture("a.jpg");
    Open();
    const auto run = [&](FileOpKind kind, const std::string& name, const QString& newName = {}) {
        CFileOpRequest request(kind);
        request.AddEntry(Entry(name));
        request.targetFolder = Entry("below");
        request.newName = newName;
        request.deleteForEver = true;
        EXPECT_EQ(request.Run(), FileOpResult::Done);
    };
    run(FileOpKind::Link, "a.jpg");
    const DirEntryRefCountPtr link = Entry("below/a.jpg");
    ASSERT_TRUE(link->Exists() && link->SetRating(3));
    run(FileOpKind::Rename, "below/a.jpg", u"b.jpg"_s);
    run(FileOpKind::Copy, "below/b.jpg");
    Scan();
    run(FileOpKind::Delete, "below/b.jpg");
    EXPECT_THAT(Find({.special = SpecialImageWell}), ElementsAre("a.jpg"));
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 3);

    std::filesystem::create_directory_symlink(Pictures(""), Pictures("below/up"));
    EXPECT_EQ(Entry("below/up/a.jpg")->GetRating(LoadMode::Catalog), 3); // one picture, however people came to it
}

TEST_F(CatalogTest, AScanFillsOnlyWhatPeopleLeftEmpty)
{
    WritePicture("a.jpg");
    OrvMetadata own;
    own.Set(OwnKey::Rating, 2);
    own.Set(OwnKey::Caption, u"Lake"_s);
    ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures("a.jpg")), {.own = &own}));
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    ASSERT_TRUE(picture->SetRating(5));
    CScanParam again;
    again.refresh = true;
    again.dbDateMode = 1;
    Scan("", again);
    EXPECT_EQ(picture->GetRating(LoadMode::CatalogAgain), 5);
    EXPECT_EQ(picture->GetCaption(), u"Lake"_s);
    EXPECT_TRUE(SameTimeInMilliseconds(picture->GetCatalogDate(), picture->GetModifiedTime()));

    ASSERT_TRUE(picture->SetCaption({}));
    Scan("", again);
    EXPECT_EQ(picture->GetCaption(LoadMode::CatalogAgain), QString());
}

TEST_F(CatalogTest, OnlyRealChangesWaitToBeWrittenIntoFiles)
{
    WritePicture("a.jpg");
    OrvMetadata own;
    own.Set(OwnKey::Keywords, {u"beach"_s});
    ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures("a.jpg")), {.own = &own}));
    Open();
    Scan();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    ASSERT_TRUE(picture->SetRating(0));
    ASSERT_TRUE(picture->SetRating(4, StoreMode::FileAndCatalog));
    EXPECT_EQ(ReadPictureSummary(picture->GetPath())->rating, 4);
    EXPECT_EQ(picture->GetRating(LoadMode::CatalogAgain), 4);
    EXPECT_FALSE(picture->IsMetadataPending());
    ASSERT_TRUE(data->GetKeywordHelper()->RenameKeyword(ObtainKeyword(*data, u"beach"_s), u"coast"_s));
    EXPECT_TRUE(picture->IsMetadataPending());
}

// Amid an import, several scans look at the same picture.
TEST_F(CatalogTest, WhatScansReadBeforeAChangeNeverHidesIt)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    WritePicture("new.jpg");
    DirEntryRefCountPtr picture = Entry("new.jpg");
    const auto ask = [&] {
        std::vector<CDBAssetRec> records(1);
        records[0].ASSET_ID = picture->GetAssetID(LoadMode::Catalog);
        records[0].FOLDER_ID = picture->GetFolderID(false);
        records[0].NAME = picture->GetName();
        EXPECT_EQ(data->GetDatabase()->Insist(
                      CDatabaseRequestManager::LookUpAssets, records, AssetField::ForReading, CDBIDVector()),
            CatalogResult::Done);
        records[0].LoadedFields |= AssetField::ForReading;
        return std::move(records[0]);
    };
    const CDBAssetRec none = ask();
    ASSERT_TRUE(picture->SetRating(4));
    picture->MergeRecord(none);
    EXPECT_EQ(picture->GetRating(), 4) << "it wasn't in the catalog";

    picture = Entry("a.jpg");
    const CDBAssetRec one = ask(), other = ask();
    ASSERT_TRUE(picture->SetRating(4));
    picture->MergeRecord(one);
    picture->MergeRecord(other);
    EXPECT_EQ(picture->GetRating(), 4);
    EXPECT_TRUE(picture->IsMetadataPending());
    ASSERT_TRUE(picture->SetRating(3));
    EXPECT_EQ(picture->GetRating(LoadMode::CatalogAgain), 3);
}

TEST_F(CatalogTest, AWindowThatClosesDoesntWaitForABusyCatalog)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg", "below/d.jpg"})
        WritePicture(name);
    Open();
    CDBConnection other;
    ASSERT_TRUE(QTest::qWaitFor([&] {
        CConnectionManager::Get().CloseCatalog(data->GetCatalogPath());
        return other.Connect(data->GetCatalogPath(), CatalogAccess::Exclusive) == CatalogResult::Success;
    }));
    CBrowseParam folder;
    folder.entries.Add(Entry(""));
    const auto job = manager->BrowseAndScan({folder}, {}, {});
    ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Scanning; }));
    QTest::qWait(200); // it asks for the first picture
    const auto closed = std::chrono::steady_clock::now();
    manager.reset();
    EXPECT_LT(std::chrono::steady_clock::now() - closed, std::chrono::seconds(4));

    ASSERT_EQ(other.Disconnect(), CatalogResult::Success);
    const CCatalogAnswers answers;
    EXPECT_EQ(Entry("below")->GetCatalogFolderID(false), 0);
    EXPECT_TRUE(answers.AreComplete()) << "others don't wait any more, either";
    manager = std::make_unique<CBrowseAndScanManager>(*data);
    Scan();
    EXPECT_NE(Entry("c.jpg")->GetAssetID(LoadMode::CatalogAgain), 0);
}

TEST_F(CatalogTest, ThePlaceOfAPictureGoesFromFileAndCatalog)
{
    WritePicture("a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("a.jpg");
    for (const int field : {MDSF_EXIF_GPSLATITUDE, MDSF_EXIF_GPSLONGITUDE}) {
        const MetadataValue degrees(&data->GetFieldDefinition(field), u"52/1 31/1 12/1"_s);
        ASSERT_TRUE(picture->SetMetadata(field, degrees, StoreMode::FileAndCatalog));
    }
    ASSERT_TRUE(picture->HasGpsPosition(LoadMode::File));
    EXPECT_FALSE(picture->RemoveMetadataFields({MDSF_FILE_MODIFIED}));
    EXPECT_TRUE(picture->RemoveMetadataFields({MDSF_FILE_MODIFIED, MDSF_EXIF_GPSLATITUDE, MDSF_EXIF_GPSLONGITUDE}));
    picture->ForgetRecord();
    EXPECT_FALSE(picture->HasGpsPosition(LoadMode::Catalog));
    EXPECT_FALSE(picture->HasGpsPosition(LoadMode::File));
}

TEST_F(CatalogTest, FieldsOfAMakerComeFromTheStoredNote)
{
    WritePicture("a.jpg");
    Open();
    SetMakerNoteDecoder([](const MakerNote& note) {
        return std::vector<MakerNoteItem>{{MDSF_CANON_MACROMODE, {}, QString::fromLatin1(note.bytes)}};
    });
    const auto restore = qScopeGuard([] { SetMakerNoteDecoder({}); });
    const MetadataValue note(
        &data->GetFieldDefinition(MDSF_EXIF_STOREDMAKERNOTE), StoreMakerNote({"Macro", 1, {}, {}}, 0));
    ASSERT_TRUE(Entry("a.jpg")->SetMetadata(MDSF_EXIF_STOREDMAKERNOTE, note));
    ASSERT_TRUE(Entry("a.jpg")->SetMetadata(MDSF_EXIF_MAKE, {&data->GetFieldDefinition(MDSF_EXIF_MAKE), u"Maker"_s}));
    MetadataValue value;
    QString text;
    EXPECT_TRUE(Entry("a.jpg")->GetMetadata(MDSF_CANON_MACROMODE, value, LoadMode::Catalog) && value.GetText(text));
    EXPECT_EQ(text, u"Macro"_s);
}

TEST_F(CatalogTest, ARefusedCatalogMakesRoomForANewOne)
{
    WritePicture("a.jpg");
    data = std::make_unique<CDataManager>(DataManagerInit{home.filePath(u"pictures"_s)}); // somebody else's files
    EXPECT_FALSE(data->ConnectCatalog() || data->CreateDefaultCatalog());
    BrowseHostCallbacks host;
    host.GetDefaultCatalogFolder = [] { return orv::GetKnownFolder(orv::KnownFolder::LocalData); };
    InstallBrowseHostCallbacks(host);
    EXPECT_TRUE(data->CreateDefaultCatalog() && Entry("a.jpg")->SetRating(1));
    EXPECT_EQ(data->GetConnectError(), QString());
    Close();
    InstallBrowseHostCallbacks({});
}

TEST_F(CatalogTest, NothingIsMadeWhereADiskIsAway)
{
    const QString disk = home.filePath(u"disk"_s);
    CDataManager without({.catalogPath = disk + u"/catalogs/Trips"_s});
    EXPECT_FALSE(without.ConnectCatalog());
    EXPECT_FALSE(orv::FileExists(disk));
    const CCatalogAnswers answers;
    WritePicture("a.jpg");
    EXPECT_EQ(
        without.GetEntryForPath(orv::FromFileBytes(Pictures("a.jpg")))->GetCaption(LoadMode::CatalogOrFile), QString());
    EXPECT_TRUE(answers.AreComplete()) << "people can't make albums on the road";

    BrowseHostCallbacks host;
    host.GetDefaultCatalogFolder = [] { return orv::GetKnownFolder(orv::KnownFolder::LocalData); };
    InstallBrowseHostCallbacks(host);
    for (const QString& byHand : {disk, orv::GetKnownFolder(orv::KnownFolder::Home) + u"/vault"_s}) {
        ASSERT_TRUE(orv::CreateFolders(byHand));
        EXPECT_FALSE(CDataManager(DataManagerInit{byHand + u"/Trips"_s}).ConnectCatalog());
        EXPECT_TRUE(std::filesystem::is_empty(byHand.toStdString()));
    }
    InstallBrowseHostCallbacks({});
}

TEST_F(CatalogTest, ExcludingAFolderReachesWhatIsShownBelowIt)
{
    std::filesystem::create_directories(Pictures("below/deep"));
    WritePicture("below/deep/a.jpg");
    Open();
    const DirEntryRefCountPtr picture = Entry("below/deep/a.jpg");
    ASSERT_TRUE(picture->SetRating(1));
    ASSERT_TRUE(Entry("below")->SetExclusionState(true));
    EXPECT_TRUE(picture->IsExcluded());
    EXPECT_THAT(Find({.ratings = {1}}), testing::IsEmpty());
    EXPECT_FALSE(picture->SetRating(2));
    ASSERT_TRUE(Entry("below")->SetExclusionState(false));
    EXPECT_TRUE(picture->SetRating(2));
}

TEST_F(CatalogTest, WhatIsSaidAboutAPictureWhoseDriveHasJustGoneIsRefused)
{
    std::filesystem::create_directory(Pictures("drive"));
    WritePicture("drive/a.jpg");
    const std::string drive = Pictures("drive"), place = Pictures("below");
    const auto plugIn = [&] { return mount(drive.c_str(), place.c_str(), nullptr, MS_BIND, nullptr) == 0; };
    if (!plugIn())
        GTEST_SKIP() << "this user may not mount";
    Open();
    const DirEntryRefCountPtr picture = Entry("below/a.jpg");
    EXPECT_TRUE(picture->SetRating(3));
    umount2(place.c_str(), MNT_DETACH);
    EXPECT_TRUE(QTest::qWaitFor([&] { return picture->GetAssetID(LoadMode::Loaded) == 0; }));
    EXPECT_FALSE(picture->SetRating(5)); // else the disk below would have it
    EXPECT_THAT(Find({.ratings = {5}}), testing::IsEmpty());

    ASSERT_TRUE(plugIn());
    EXPECT_TRUE(QTest::qWaitFor([&] { return picture->GetRating(LoadMode::CatalogAgain) == 3; }));
    EXPECT_TRUE(picture->SetRating(5));
    umount2(place.c_str(), MNT_DETACH);
}

TEST_F(CatalogTest, PicturesOfADriveThatIsAwayCanBeBrowsedAndRated)
{
    using Request = CDatabaseRequestManager;
    Open();
    const CDatabaseAccess& database = *data->GetDatabase();
    CDBFolderRootRec root{
        .NAME = u"/media/a"_s, .DISC_ID = u"1234ABCD"_s, .ROOT_TYPE = u"Local"_s, .VOL_NAME = u"Trips"_s};
    int64_t top = 0, rome = 0;
    bool added = false;
    ASSERT_TRUE(database.Do(Request::AddFolderRoot, root, top));
    ASSERT_TRUE(
        database.Do(Request::GetFolderIDForPath, root.FOLD_RT_ID, u"Rome\\"_s, MissingFolders::AreAdded, added, rome));
    CDBAssetRec asset{.FILE_TP_ID = 2, .FOLDER_ID = rome, .SIZE = 1234, .NAME = u"a.jpg"_s};
    ASSERT_TRUE(database.Do(Request::AddAsset, asset));

    CDirRefTable all;
    CBrowseAndScanManager::BrowseEntry(data->GetSpecialEntry(EntryKind::OfflineContainer), all, true);
    ASSERT_EQ(all.GetCount(), 3);
    EXPECT_EQ(all[2]->GetDisplayPath(), u"Trips <Unmounted [%1]>/Rome/a.jpg"_s.arg(root.FOLD_RT_ID));
    EXPECT_TRUE(CBrowseAndScanManager::ScanEntries(*data, all, {}));
    EXPECT_EQ(all[2]->GetFileSize(), 1234);
    EXPECT_FALSE(all[2]->IsOrphan(LoadMode::CatalogAgain));
    EXPECT_TRUE(all[2]->SetRating(2));
    EXPECT_THAT(Find({.ratings = {2}}), ElementsAre("a.jpg"));
    CatalogQuery onDiscs{.folders = CDirRefTable({data->GetSpecialEntry(EntryKind::OfflineContainer)}), .text = u"a"_s};
    EXPECT_THAT(Find(onDiscs), ElementsAre("a.jpg"));
    WritePicture("a.jpg");
    QFile picture(orv::FromFileBytes(Pictures("a.jpg")));
    ASSERT_TRUE(picture.open(QIODevice::ReadOnly));
    CDBThumbnailRec thumbnail;
    thumbnail.THM_DEF_ID = 1;
    thumbnail.ASSET_ID = asset.ASSET_ID;
    thumbnail.WIDTH = 60;
    thumbnail.HEIGHT = 40;
    thumbnail.THUMBNAIL = picture.readAll();
    ASSERT_TRUE(database.Do(Request::AddThumbnail, thumbnail));
    EXPECT_FALSE(MakeThumbnail(*all[1], {60, 60}, {}).isNull());

    // Another program has the catalog alone for a moment: neither is that drive empty, nor is the present one away.
    CFolderRoots& roots = *data->GetFolderRoots();
    const int64_t here = roots.FindPlace(home.path(), true)->rootID;
    roots.Forget();
    AskWhileBusy(database, [&] { EXPECT_EQ(roots.GetFolderPath(here, {}), orv::FindMountPoint(home.path())); });
    CDirRefTable again;
    AskWhileBusy(database,
        [&] { CBrowseAndScanManager::BrowseEntry(data->GetSpecialEntry(EntryKind::OfflineContainer), again, true); });
    EXPECT_EQ(again.GetCount(), 3);
}

TEST_F(CatalogTest, NoNameIsAddedOnceMore)
{
    Open();
    const CDatabaseAccess& database = *data->GetDatabase();
    const QString longName(100, u'\u732B'); // 300 bytes
    for (const auto obtain : {ObtainKeyword, ObtainTypedKeyword, ObtainCategory, ObtainCollection}) {
        const int64_t id = obtain(*data, longName), trips = obtain(*data, u"Trips"_s);
        EXPECT_EQ(obtain(*data, longName), id);
        AskWhileBusy(database, [&] { EXPECT_EQ(obtain(*data, u"Trips"_s), trips); });
    }
    CDBKeywordRec beach{.NAME = u"Beach"_s}; // by another program
    ASSERT_TRUE(database.Do(CDatabaseRequestManager::AddKeyword, int64_t{0}, beach));
    EXPECT_EQ(ObtainTypedKeyword(*data, u"beach"_s), beach.KW_ID);
}

TEST_F(CatalogTest, ItsFieldsAreKnownAlsoWhenAnotherProgramHasItAtTheStart)
{
    Open();
    CDatabaseAccess& database = *data->GetDatabase();
    AskWhileBusy(database, [&] { EXPECT_NE(CMetadataHandler(database).GetCatalogFieldID(MDSF_EXIF_MAKE), 0); });
}

TEST_F(CatalogTest, ACategoryKeepsTheOrderThatAPersonGaveIt)
{
    Open();
    CDirRefTable pictures;
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"}) {
        WritePicture(name);
        pictures.Add(Entry(name));
    }
    const int64_t id = ObtainCategory(*data, u"Trips"_s);
    ASSERT_TRUE(data->GetCategoryHelper()->AssignEntries(id, pictures));
    pictures.Move(2, 0);
    for (int i = 0; i < pictures.GetCount(); ++i)
        pictures[i]->SetCategorySortOrder(i + 1, id);
    pictures.RemoveAll();
    Close();

    Open();
    CBrowseParam param;
    param.kind = CBrowseParam::Kind::Query;
    param.query.categories = {id};
    param.viewData.sort.manual = ListingSort::Manual::Category;
    const auto job = manager->Browse(param, {});
    ASSERT_TRUE(QTest::qWaitFor([&] { return job->GetState() == CFolderEnumJob::State::Listed; }, 20'000));
    EXPECT_TRUE(std::ranges::equal(job->GetEntries(), std::vector{Entry("c.jpg"), Entry("a.jpg"), Entry("b.jpg")}));
    const CDatabaseAccess& database = *data->GetDatabase(); // a list without them would be stored as the new order
    AskWhileBusy(database, [&] { EXPECT_TRUE(ReadPlaces(database, ListingSort::Manual::Category, id)); });
}

TEST_F(CatalogTest, PostedRequestsAnswerOnAnotherThread)
{
    Open();
    const int64_t id = ObtainKeyword(*data, u"beach"_s);
    QString name;
    {
        CAsyncDatabaseRequestManager service;
        const auto done
            = [&, asker = std::this_thread::get_id()](CatalogResult result, int64_t, CDBKeywordRec& keyword) {
                  if (result == CatalogResult::Done && std::this_thread::get_id() != asker)
                      name = keyword.NAME;
              };
        CDatabaseRequestManager::GetKeywordInfo.Post(service, CLocalDatabase(data->GetCatalogPath()), done, id, {});
    }
    EXPECT_EQ(name, u"beach"_s);
}

TEST_F(CatalogTest, CategoriesAndKeywordsGatherPictures)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    CCategoryHelper& categories = *data->GetCategoryHelper();
    EXPECT_EQ(categories.GetCategoryTrees().size(), 4U); // a new catalog has some
    CDBCategoryRec holidays, lake;
    ASSERT_TRUE(categories.CreateCategory(0, u"Holidays"_s, holidays));
    ASSERT_TRUE(categories.CreateCategory(holidays.CAT_ID, u"Lake"_s, lake));
    ASSERT_TRUE(categories.AssignEntries(lake.CAT_ID, CDirRefTable({Entry("a.jpg")})));
    EXPECT_TRUE(Entry("a.jpg")->IsCategorized(LoadMode::Catalog));
    EXPECT_THAT(Find({.categories = {holidays.CAT_ID}}), ElementsAre("a.jpg"));
    EXPECT_EQ(categories.GetEntryCategories(CDirRefTable({Entry("a.jpg"), Entry("b.jpg")})),
        (std::map<int64_t, LinkStatus>{{lake.CAT_ID, LinkStatus::All}}));

    ASSERT_TRUE(categories.MoveCategory(lake.CAT_ID, 0));
    EXPECT_THAT(Find({.categories = {holidays.CAT_ID}}), testing::IsEmpty());
    EXPECT_THAT(Find({.categories = {lake.CAT_ID}}), ElementsAre("a.jpg"));
    ASSERT_TRUE(categories.DeleteCategory(lake.CAT_ID));
    EXPECT_FALSE(Entry("a.jpg")->IsCategorized(LoadMode::CatalogAgain));
}

TEST_F(CatalogTest, AFormatThatWasCalledOtherwiseKeepsItsPictures)
{
    using Request = CDatabaseRequestManager;
    const QString key = QString::number(orv::FormatId("JPG"));
    WritePicture("a.jpg");
    Open();
    Scan();
    for (const auto& [oldKey, oldName] : {std::pair(key, u"JPEG picture"_s), {u"7"_s, u"JPEG"_s}}) {
        CMetadataHandler& fields = *data->GetMetadataHandler();
        auto item = fields.FindLookupItem(MDSF_IMAGE_TYPE, u"JPEG"_s);
        ASSERT_TRUE(item) << "no plug-ins";
        item->KEY = oldKey;
        item->VALUE = oldName;
        ASSERT_TRUE(fields.EditLookupListItem(MDSF_IMAGE_TYPE, *item));
        CollectionClass<CDBFileTypeRec> types;
        ASSERT_TRUE(data->GetDatabase()->Do(Request::GetFileTypeList, u"JPG"_s, types));
        CDBFileTypeRec type = *types.begin();
        type.NAME = u"JPEG picture"_s;
        ASSERT_TRUE(data->GetDatabase()->Do(Request::EditFileType, type));
        Close();

        Open();
        const auto now = data->GetMetadataHandler()->GetFieldDefinition(MDSF_IMAGE_TYPE).FindLookupItemByKey(key);
        ASSERT_TRUE(now) << oldName.toStdString();
        EXPECT_EQ(now->VALUE, u"JPEG"_s);
        CatalogQuery query;
        query.phrases.push_back(std::make_shared<CDBQueryPhraseRec>(CDBQueryPhraseRec{
            .FieldName = std::to_string(data->GetMetadataHandler()->GetCatalogFieldID(MDSF_IMAGE_TYPE)),
            .Operator = 8,
            .ValueText = QString::number(now->LLITEM_ID)}));
        EXPECT_THAT(Find(query), ElementsAre("a.jpg")) << oldName.toStdString();
    }
}

// Catalogs of before had one type for all camera files, and its item has the key that is now that of one of them.
TEST_F(CatalogTest, ATypeThatWasOneForAllCamerasBecomesOneForEach)
{
    using Request = CDatabaseRequestManager;
    for (const char* const name : {"a.NEF", "b.cr2", "c.nef"})
        std::ofstream(Pictures(name)) << "camera";
    WritePicture("d.jpg");
    Open();
    Scan();
    const QString keyOfCR2 = QString::number(orv::FormatId("CR2"));
    int64_t oldItem = 0;
    {
        const CDatabaseAccess& database = *data->GetDatabase();
        CMetadataHandler& fields = *data->GetMetadataHandler();
        CollectionClass<CDBFileTypeRec> types;
        ASSERT_TRUE(database.Do(Request::GetFileTypeList, QString(), types));
        CDBFileTypeRec old{.NAME = u"RAW"_s, .EXT_LIST = u"CR2,NEF"_s};
        ASSERT_TRUE(database.Do(Request::AddFileType, old));
        CDBLookupListItemRec item = *fields.FindLookupItem(MDSF_IMAGE_TYPE, u"RAW"_s);
        oldItem = item.LLITEM_ID;
        for (const CDBFileTypeRec& type : types)
            if (type.NAME == u"CR2" || type.NAME == u"NEF") {
                const CDBFileTypeChange change{.newFileTypeID = old.FILE_TP_ID, .imageTypeID = oldItem};
                ASSERT_TRUE(database.Do(Request::UpdateFileAndImageTypes,
                    CDBUpdateFileAndImageTypeRec{{type.FILE_TP_ID, {{type.NAME, change}}}}));
                if (type.NAME == u"CR2") // the other one is there already: the conversion was interrupted
                    ASSERT_TRUE(database.Do(Request::DeleteFileType, type.FILE_TP_ID));
            }
        const auto itemOfCR2 = fields.GetFieldDefinition(MDSF_IMAGE_TYPE).FindLookupItemByKey(keyOfCR2);
        ASSERT_TRUE(itemOfCR2) << "no plug-ins";
        ASSERT_TRUE(fields.DeleteLookupListItem(MDSF_IMAGE_TYPE, itemOfCR2->LLITEM_ID));
        item.KEY = keyOfCR2;
        ASSERT_TRUE(fields.EditLookupListItem(MDSF_IMAGE_TYPE, item));
    }
    for (int start = 0; start < 2; ++start) {
        Close();
        Open();
        const CMetadataHandler& fields = *data->GetMetadataHandler();
        const auto find = [&](int64_t item) {
            CatalogQuery query;
            query.phrases.push_back(std::make_shared<CDBQueryPhraseRec>(
                CDBQueryPhraseRec{.FieldName = std::to_string(fields.GetCatalogFieldID(MDSF_IMAGE_TYPE)),
                    .Operator = 8,
                    .ValueText = QString::number(item)}));
            return Find(query);
        };
        const auto itemOf = [&](uint32_t code) {
            const auto item = fields.GetFieldDefinition(MDSF_IMAGE_TYPE).FindLookupItemByKey(QString::number(code));
            return item ? item->LLITEM_ID : -1;
        };
        EXPECT_THAT(find(itemOf(orv::FormatId("NEF"))), ElementsAre("a.NEF", "c.nef"));
        EXPECT_THAT(find(itemOf(orv::FormatId("CR2"))), ElementsAre("b.cr2"));
        EXPECT_THAT(find(oldItem), ElementsAre("a.NEF", "b.cr2", "c.nef")) << "as rules ask for them";
        CollectionClass<CDBFileTypeRec> types;
        ASSERT_TRUE(data->GetDatabase()->Do(Request::GetFileTypeList, u"NEF"_s, types));
        ASSERT_EQ(types.GetCount(), 1U);
        EXPECT_EQ(types.begin()->NAME, u"NEF"_s);
    }
}

TEST_F(CatalogTest, PicturesThatNothingCouldReadAreReadOnceADecoderHasCome)
{
    using Request = CDatabaseRequestManager;
    WritePicture("a.jpg");
    ExifMetadata exif;
    exif.Add(ExifMetadataItem::Text(36867, u"2024:07:01 10:00:00"_s));
    ASSERT_TRUE(WriteFileMetadata(orv::FromFileBytes(Pictures("a.jpg")), {.exif = &exif}));
    CScanParam scan;
    scan.dbDateMode = 1;
    Open();
    Scan("", scan);
    const int64_t id = Entry("a.jpg")->GetAssetID(LoadMode::Catalog);
    const FileTime taken = Entry("a.jpg")->GetCatalogDate(LoadMode::Catalog);
    CollectionClass<CDBFileTypeRec> types;
    ASSERT_TRUE(data->GetDatabase()->Do(Request::GetFileTypeList, u"JPG"_s, types));
    CDBFileTypeRec jpeg = *types.begin();
    jpeg.EXT_LIST = u"JPE"_s; // all that the decoder of before could read
    ASSERT_TRUE(data->GetDatabase()->Do(Request::EditFileType, jpeg));
    CDBFileTypeRec before{.NAME = CDatabaseAccess::GetProvisionalTypeName(u"JPG"_s), .EXT_LIST = u"JPG"_s};
    ASSERT_TRUE(data->GetDatabase()->Do(Request::AddFileType, before));
    ASSERT_TRUE(data->GetDatabase()->ChangeAssets({id},
        {.FILE_TP_ID = before.FILE_TP_ID,
            .RATING = 4,
            .ORVDATE = ToClockTime(Entry("a.jpg")->GetModifiedTime(LoadMode::Catalog)),
            .LMTFACESCN = GetCurrentFileTime(),
            .ChangedFields = AssetField::FILE_TP_ID | AssetField::WIDTH | AssetField::IMAGE_TYPE | AssetField::RATING
                | AssetField::ORVDATE | AssetField::LMTFACESCN}));
    const auto isSearchedForFaces = [&] {
        CDBAssetRec record;
        EXPECT_TRUE(data->GetDatabase()->Do(
            Request::GetAssetInfo, id, AssetField::Mask(AssetField::LMTFACESCN), CDBIDVector(), record));
        return !IsFileTimeEmpty(record.LMTFACESCN);
    };
    for (const int width : {0, 60}) {
        EXPECT_EQ(Entry("a.jpg")->GetWidth(LoadMode::CatalogAgain).value_or(0), width);
        EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 4);
        EXPECT_EQ(Entry("a.jpg")->GetCatalogDate(LoadMode::CatalogAgain) == taken, width > 0);
        EXPECT_EQ(isSearchedForFaces(), width == 0);
        Close();
        Open();
        Scan("", scan);
    }
    EXPECT_EQ(data->GetDatabase()->GetFileTypeIDByExtension(u"JPG"_s), jpeg.FILE_TP_ID);
}

// A connection has some seventy tables; opening one for each of them kept the first thumbnails waiting.
TEST_F(CatalogTest, ThoseWhoAskAtOnceShareWhatIsOpen)
{
    constexpr int Threads = 8;
    Open();
    const CDatabaseAccess& database = *data->GetDatabase();
    CConnectionManager::Get().CloseCatalog(database.GetPath());
    std::barrier start(Threads);
    std::vector<std::jthread> threads;
    for (int i = 0; i < Threads; ++i)
        threads.emplace_back([&] {
            start.arrive_and_wait();
            CollectionClass<CDBFileTypeRec> types;
            EXPECT_TRUE(database.Do(CDatabaseRequestManager::GetFileTypeList, QString(), types));
        });
    threads.clear();
    const auto open = std::filesystem::directory_iterator("/proc/self/fd");
    EXPECT_LT(std::count_if(begin(open), end(open),
                  [&](const auto& file) {
                      std::error_code gone;
                      return read_symlink(file.path(), gone) == orv::ToFileBytes(database.GetPath()) + "/Asset.dbf";
                  }),
        Threads);
}

TEST(MemoryCatalog, TakesRequestsAndLeavesNothing)
{
    CConnectionManager::Get().Start();
    QString path;
    {
        CMemoryCatalog catalog;
        ASSERT_EQ(catalog.GetState(), CatalogResult::Done);
        path = catalog.GetPath();
        CDBFileTypeRec type{.NAME = u"PNG"_s, .EXT_LIST = u"PNG"_s};
        EXPECT_EQ(CDatabaseRequestManager::AddFileType(&catalog, type), CatalogResult::Done);
        CollectionClass<CDBFileTypeRec> types;
        EXPECT_EQ(CDatabaseRequestManager::GetFileTypeList(&catalog, u"PNG"_s, types), CatalogResult::Done);
        EXPECT_EQ(types.GetCount(), 1U);
    }
    EXPECT_FALSE(orv::IsFolder(path));
    CConnectionManager::Get().Stop();
}

} // namespace
