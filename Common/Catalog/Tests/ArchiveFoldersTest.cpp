// Archives and the private folder, as file operations and the catalog see them.
#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Platform/CFileReplacement.h"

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
        const FileOpResult result = request.Run();
        EXPECT_EQ(request.GetError().toStdString(), "");
        return result;
    }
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
    Scan();
    EXPECT_THAT(Find({.ratings = {4}}), ElementsAre("a.jpg"));
    EXPECT_EQ(Entry("x.zip/a.jpg")->GetWidth(LoadMode::CatalogOrFile), 60);

    ASSERT_EQ(Run(FileOpKind::Rename, {Entry("x.zip/a.jpg")}, nullptr, u"c.jpg"_s), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("x.zip")), UnorderedElementsAre("c.jpg", "c.jpg.xmp", "below"));
    ASSERT_EQ(Run(FileOpKind::Move, {Entry("x.zip/c.jpg"), Entry("x.zip/below")}, Entry("")), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("")), UnorderedElementsAre("c.jpg", "c.jpg.xmp", "below", "x.zip"));
    EXPECT_THAT(Names(Entry("x.zip")), IsEmpty());
    EXPECT_EQ(Entry("c.jpg")->GetRating(LoadMode::Catalog), 4);

    ASSERT_EQ(Run(FileOpKind::Copy, {Entry("c.jpg")}, Entry("x.zip")), FileOpResult::Done);
    ASSERT_EQ(Run(FileOpKind::Delete, {Entry("x.zip/c.jpg")}, nullptr), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("x.zip")), IsEmpty());
    EXPECT_TRUE(Entry("c.jpg")->Exists(true));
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

    ASSERT_EQ(Run(FileOpKind::Move, {Entry("below")}, entry), FileOpResult::Done);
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
    EXPECT_FALSE(orv::OpenFile(picture));
    EXPECT_FALSE(root->FindStorageFolder(u"Sesame"_s));
    ASSERT_TRUE(root->FindStorageFolder(u"sesame"_s));

    things.RemoveAll();
    entry->EnumerateChildren(things);
    EXPECT_EQ(root->GetRestorePath(*things[0]), Entry("below")->GetPath());
    ASSERT_EQ(Run(FileOpKind::Move, {things[0]}, Entry("")), FileOpResult::Done);
    EXPECT_THAT(Names(Entry("below")), ElementsAre("b.jpg"));
    EXPECT_THAT(Names(entry), IsEmpty());
    EXPECT_TRUE(root->DeletePrivateFolders());
    EXPECT_FALSE(root->FindStorageFolder(u"sesame"_s));
}

} // namespace
