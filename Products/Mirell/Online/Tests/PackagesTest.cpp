#include "Common/ArchiveFiles/CArchives.h"
#include "Common/Archives/CZipReader.h"
#include "Common/Catalog/Model/CatalogNames.h"
#include "Common/Catalog/Model/COriginalsController.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/PImage/Develop/Settings/DevelopText.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/Online/Packages/COnlineUploadPackager.h"
#include "Products/Mirell/Online/Packages/CPackageManifest.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/Properties/FieldEdit.h"

#include <QColorSpace>
#include <QPainter>
#include <QProcess>
#include <QXmlStreamReader>

#include <fstream>
#include <future>

using enum COnlineMetadataXml::Ratings;

class OnlinePackages : public CatalogTest {
protected:
    OnlinePackages()
    {
        InstallCatalogNames();
        Open();
    }
    // Names of keywords come later on the window's thread.
    template<class Work>
    static auto OnWorker(const Work& work)
    {
        return std::async(std::launch::async, work).get();
    }

    [[nodiscard]] static QStringList Read(const DirEntryRefCountPtr& entry, METADATA_TAG tag)
    {
        return OnWorker([&] {
            MetadataValue value;
            QStringList texts;
            if (entry->GetMetadata(tag, value) && !value.GetKeywordPaths(texts))
                value.GetStrings(texts);
            texts.sort();
            return texts;
        });
    }
};

TEST_F(OnlinePackages, WhatTheCatalogKnowsTravelsAlong)
{
    WritePicture("a & \"b\".jpg");
    WritePicture("back.jpg");
    Scan();
    const DirEntryRefCountPtr entry = Entry("a & \"b\".jpg"), back = Entry("back.jpg");
    ASSERT_TRUE(entry->SetRating(4));
    ASSERT_TRUE(entry->SetCaption(u"Dawn <at> \"Lake\" &\u00a0more"_s));
    ASSERT_TRUE(entry->SetAuthor(u"An\vn"_s));
    ASSERT_TRUE(entry->SetLabel(u"Red"_s));
    const CDirRefTable one({entry});
    ASSERT_TRUE(ApplyAssignments(one,
        {.tag = MDSF_DB_KEYWORDS, .added = {u"Boat<Lakes"_s, u"two words"_s, u"a,b"_s, u"Black & White"_s, u"f_2.8"_s}},
        *data));
    const QStringList places{u"5\" \"x\\"_s, u"Bern: Thun, Spiez"_s, u"Paris, France"_s};
    ASSERT_TRUE(ApplyEdits(entry,
        {{.tag = MDSF_IPTC_CITY, .text = u"Z\u00fcrich"_s},
            {.tag = MDSF_IPTC_KEYWORDS, .added = {u"f:2.8"_s}}, // the same, as another program writes it
            {.tag = MDSF_IPTC_SUPPLEMENTALCATEGORIES, .added = places}}));

    const COnlineMetadataXml reversed(OneIsBest);
    const QString text = OnWorker([&] { return reversed.Write(*entry).value_or(QString()); });
    QXmlStreamReader reader(text);
    while (!reader.atEnd())
        reader.readNext();
    EXPECT_FALSE(reader.hasError()) << reader.errorString().toStdString() << text.toStdString();
    EXPECT_TRUE(text.contains(u"<MDSF_DB_RATING type=\"int\" value=\"2\">2</MDSF_DB_RATING>"));

    EXPECT_TRUE(text.contains(u"Bern: Thun\\, Spiez")); // as others write and read it, but for the comma

    ASSERT_TRUE(reversed.Apply(text, back));
    EXPECT_EQ(back->GetRating(), 4);
    EXPECT_EQ(back->GetCaption(), entry->GetCaption());
    EXPECT_EQ(back->GetAuthor(), u"Ann");
    EXPECT_EQ(back->GetLabel(), u"Red");
    EXPECT_EQ(Read(back, MDSF_DB_KEYWORDS), Read(entry, MDSF_DB_KEYWORDS));
    EXPECT_EQ(Read(back, MDSF_DB_KEYWORDS).size(), 5);
    EXPECT_EQ(Read(back, MDSF_IPTC_CITY), QStringList(u"Z\u00fcrich"_s));
    EXPECT_EQ(Read(back, MDSF_IPTC_SUPPLEMENTALCATEGORIES), places);
    ASSERT_TRUE(
        reversed.Apply(QString(text).replace(u"France"_s, u"Texas"_s), back)); // which this catalog doesn't know
    EXPECT_TRUE(Read(back, MDSF_IPTC_SUPPLEMENTALCATEGORIES).contains(u"Paris, Texas"_s));

    for (const QString& other : {QString(), u"<online-metadata version='1.0'><file/></online-metadata>"_s,
             u"<a><file><MDSF_DB_RATING value='1'/></file></a>"_s})
        EXPECT_FALSE(reversed.Apply(other, back));
    EXPECT_EQ(back->GetRating(), 4);
}

TEST_F(OnlinePackages, WaitForACatalogThatCantBeRead)
{
    WritePicture("a.jpg");
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    Close();
    Open();
    CConnectionManager::Get().Retire(data->GetCatalogPath());
    const auto package = COnlineUploadPackager(FiveIsBest)
                             .BuildPackage(Entry("a.jpg"), UploadType::Original, home.filePath(u"work"_s));
    ASSERT_FALSE(package);
    EXPECT_EQ(package.error().code, EBUSY);
}

TEST_F(OnlinePackages, HoldThePictureAndSmallOnes)
{
    QImage picture(3000, 1000, QImage::Format_RGB32);
    picture.fill(Qt::blue);
    ASSERT_TRUE(picture.save(QString::fromStdString(Pictures("wide & low.jpg"))));
    Scan();
    const DirEntryRefCountPtr entry = Entry("wide & low.jpg");
    const COnlineUploadPackager packager(FiveIsBest);
    const QString folder = home.filePath(u"work"_s);
    const struct {
        UploadType type;
        QSize size;
        std::set<std::string> notThere; // the picture stands in for them
        bool isSameFile;
    } cases[] = {{UploadType::Original, {3000, 1000}, {"4kxla.jpg"}, true},
        {UploadType::Large, {3000, 1000}, {"4kxla.jpg"}, true},
        {UploadType::Medium, {1920, 640}, {"4kxla.jpg", "2kxla.jpg"}, false}};
    for (const auto& [type, size, notThere, isSameFile] : cases) {
        const auto package = packager.BuildPackage(entry, type, folder);
        ASSERT_TRUE(package) << package.error().message;
        EXPECT_EQ(package->size, size);
        EXPECT_EQ(package->name, u"wide & low.jpg");
        orv::CZipReader zip;
        ASSERT_TRUE(zip.Open(package->path));
        std::set<std::string> missing{
            "manifest.xml", "meta.xml", "orig.bin", "4kxla.jpg", "2kxla.jpg", "mini.jpg", "thum.jpg", "squa.jpg"};
        for (const orv::CZipReader::Member& member : zip.GetMembers())
            missing.erase(member.name.toStdString());
        EXPECT_EQ(missing, notThere);
        const auto read = [&zip](QStringView name) { return *zip.Read(*zip.Find(name), 1 << 24); };
        QFile original(entry->GetPath());
        ASSERT_TRUE(original.open(QFile::ReadOnly));
        EXPECT_EQ(read(u"orig.bin") == original.readAll(), isSameFile);
        EXPECT_EQ(QImage::fromData(read(u"orig.bin")).size(), size);
        EXPECT_EQ(QImage::fromData(read(u"mini.jpg")).size(), QSize(240, 80));
        EXPECT_TRUE(read(u"manifest.xml").contains("<original-filename>wide &#038; low.jpg</original-filename>\n\r"));
        EXPECT_TRUE(read(u"manifest.xml")
                        .contains(type == UploadType::Medium ? "<use-orig-for-2kxla>1<" : "<use-orig-for-2kxla>0<"));
    }
    EXPECT_EQ(QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size(), 3); // nothing but the packages

    std::filesystem::remove(Pictures("wide & low.jpg"));
    EXPECT_FALSE(packager.BuildPackage(entry, UploadType::Original, folder));
}

TEST_F(OnlinePackages, HoldWhatLiesInAnArchive)
{
    orv::CArchives::Start();
    WritePicture("a.jpg");
    const orv::ContainedChange picture{orv::ContainedChange::Kind::Add, u"a.jpg"_s, Entry("a.jpg")->GetPath()};
    ASSERT_TRUE(orv::CArchives::Get().Create(orv::FromFileBytes(Pictures("x.zip")), {&picture, 1}, {}));
    QFile original(picture.source);
    ASSERT_TRUE(original.open(QFile::ReadOnly));
    const QByteArray bytes = original.readAll();
    for (const UploadType type : {UploadType::Original, UploadType::Medium}) { // it is small enough for both
        const auto package
            = COnlineUploadPackager(FiveIsBest).BuildPackage(Entry("x.zip/a.jpg"), type, home.filePath(u"work"_s));
        ASSERT_TRUE(package) << package.error().message;
        orv::CZipReader zip;
        ASSERT_TRUE(zip.Open(package->path));
        EXPECT_EQ(*zip.Read(*zip.Find(u"orig.bin"), 1 << 24), bytes);
    }

    // No disk gets it in the clear when that is the private folder.
    const QString memory = home.filePath(u"memory"_s), disk = home.filePath(u"disk"_s);
    ASSERT_TRUE(orv::CreateFolders(memory));
    const QByteArray before = qgetenv("XDG_RUNTIME_DIR");
    qputenv("XDG_RUNTIME_DIR", memory.toUtf8());
    orv::CArchives::Get().SetSecretFolder(home.filePath(u"pictures"_s));
    const auto package = COnlineUploadPackager(FiveIsBest).BuildPackage(Entry("x.zip/a.jpg"), UploadType::Medium, disk);
    ASSERT_TRUE(package) << package.error().message;
    EXPECT_TRUE(package->path.startsWith(memory));
    EXPECT_FALSE(orv::FileExists(disk));
    const auto closed = COnlineUploadPackager(FiveIsBest).BuildPackage(Entry("x.zip/b.jpg"), UploadType::Medium, disk);
    ASSERT_FALSE(closed);
    EXPECT_NE(closed.error().message.find("until the private folder is open"), std::string::npos)
        << closed.error().message;
    orv::CArchives::Get().SetSecretFolder({});
    before.isNull() ? qunsetenv("XDG_RUNTIME_DIR") : qputenv("XDG_RUNTIME_DIR", before);
}

TEST_F(OnlinePackages, SmallerPicturesKeepTheirColours)
{
    QImage picture(90, 60, QImage::Format_RGB32);
    picture.fill(QColor(130, 180, 130));
    picture.setColorSpace(QColorSpace::AdobeRgb);
    ASSERT_TRUE(picture.save(QString::fromStdString(Pictures("wide.jpg")), nullptr, 100));
    Scan();
    const auto package = COnlineUploadPackager(FiveIsBest)
                             .BuildPackage(Entry("wide.jpg"), UploadType::Medium, home.filePath(u"work"_s));
    ASSERT_TRUE(package) << package.error().message;
    orv::CZipReader zip;
    ASSERT_TRUE(zip.Open(package->path));
    for (const QStringView name : {u"orig.bin", u"mini.jpg"}) {
        QImage sent = QImage::fromData(*zip.Read(*zip.Find(name), 1 << 24));
        if (!sent.colorSpace().isValid())
            sent.setColorSpace(QColorSpace::SRgb);
        const QColor got = sent.convertedToColorSpace(QColorSpace::AdobeRgb).pixelColor(40, 30);
        EXPECT_NEAR(got.red(), 130, 4) << name.toString().toStdString();
        EXPECT_NEAR(got.green(), 180, 4) << name.toString().toStdString();
    }
}

TEST_F(OnlinePackages, BringAPictureBackWithItsOriginalAndRating)
{
    WritePicture("a.jpg");
    Scan();
    const auto read = [](const QString& path) {
        QFile file(path);
        return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
    };
    const DirEntryRefCountPtr entry = Entry("a.jpg");
    const QByteArray original = read(entry->GetPath());
    ASSERT_TRUE(COriginalsController::SaveOriginal(entry->GetPath()));
    WritePicture("a.jpg", 90);
    const QByteArray edited = read(entry->GetPath());
    ASSERT_TRUE(entry->SetImageEdited(true));
    ASSERT_TRUE(entry->SetRating(3));

    const COnlineUploadPackager packager(FiveIsBest);
    const auto package = packager.BuildPackage(entry, UploadType::Original, home.filePath(u"work"_s));
    ASSERT_TRUE(package) << package.error().message;
    const QString target = QString::fromStdString(Pictures("new/b.jpg")); // another name than the package says
    const auto back = packager.UnpackDownloadedPackage(package->path, target, *data);
    ASSERT_TRUE(back) << back.error().message;
    EXPECT_EQ(read(target), edited);
    EXPECT_EQ(read(COriginalsController::GetOriginalPath(target)), original);
    EXPECT_EQ((*back)->GetRating(), 3);
    EXPECT_TRUE((*back)->IsImageEdited(LoadMode::CatalogOrFile));

    const QString cameraFile = QString::fromStdString(Pictures("new/c.NEF"));
    for (const char* const name : {"new/c.jpg", "new/c.xmp"})
        std::ofstream(Pictures(name)) << "of the JPEG";
    EXPECT_FALSE(packager.UnpackDownloadedPackage(package->path, cameraFile, *data));
    EXPECT_FALSE(QFile::exists(cameraFile));

    QFile cut(package->path);
    ASSERT_TRUE(cut.resize(cut.size() / 2));
    EXPECT_FALSE(packager.UnpackDownloadedPackage(package->path, target, *data));
    EXPECT_EQ(read(target), edited);
}

TEST_F(OnlinePackages, WhatIsNeverWrittenBringsItsDevelopSettingsAndTheirTime)
{
    const QString path = QString::fromStdString(Pictures("phone.webp"));
    ASSERT_EQ(QProcess::execute(u"convert"_s, {u"-size"_s, u"90x60"_s, u"xc:blue"_s, path}), 0);
    Scan();
    const DirEntryRefCountPtr entry = Entry("phone.webp");
    ASSERT_TRUE(orv::SetModifiedTime(entry->GetPath(), orv::ToFileTime(QDateTime::currentDateTime().addDays(-1))));
    orv::CDevelopParams turned(orv::CDevelopParams::Defaults::Plain);
    turned.Rotation.Active = true;
    turned.Rotation.Rotate90 = 1;
    ASSERT_TRUE(entry->SaveDevelopSettings(orv::SerializeDevelopParams(turned)));

    const COnlineUploadPackager packager(FiveIsBest);
    const auto package = packager.BuildPackage(entry, UploadType::Original, home.filePath(u"work"_s));
    ASSERT_TRUE(package) << package.error().message;
    const QString target = QString::fromStdString(Pictures("new/back.webp"));
    const auto back = packager.UnpackDownloadedPackage(package->path, target, *data);
    ASSERT_TRUE(back) << back.error().message;
    EXPECT_EQ((*back)->GetDevelopSettings(LoadMode::File), entry->GetDevelopSettings(LoadMode::File));
    EXPECT_FALSE((*back)->GetDevelopSettings(LoadMode::File).isEmpty());
    for (const QString& each : {target, target + u".xmp"_s}) // else it would go up once more
        EXPECT_EQ(FormatFileTimeAsOnlineTime(orv::GetFileInfo(each)->modified),
            FormatFileTimeAsOnlineTime(GetLastChange(entry->GetPath())));

    // Nor does a preview that was made anew go up. Settings that were taken back do, or they would come down again.
    ASSERT_TRUE((*back)->SetDevelopSettingsUsed(true));
    const orv::FileTime before = orv::ToFileTime(QDateTime::currentDateTime().addSecs(-60));
    ASSERT_TRUE(orv::SetModifiedTime(target, before) && orv::SetModifiedTime(target + u".xmp"_s, before));
    ASSERT_TRUE((*back)->SetDevelopSettingsUsed(true));
    EXPECT_EQ(GetLastChange(target), before);
    ASSERT_TRUE((*back)->SaveDevelopSettings({}));
    EXPECT_GT(GetLastChange(target), before);
    EXPECT_FALSE((*back)->IsDeveloped(LoadMode::File));
}

TEST_F(OnlinePackages, OnlyANewerVersionOfAPictureKeepsWhatIsKnownHere)
{
    const auto take = [this](const std::string& name, const QString& date, QRect white) {
        QImage picture(90, 60, QImage::Format_RGB32);
        picture.fill(Qt::blue);
        QPainter(&picture).fillRect(white, Qt::white);
        ASSERT_TRUE(picture.save(QString::fromStdString(Pictures(name))));
        ExifMetadata exif;
        exif.Add(ExifMetadataItem::Text(36867, date));
        ASSERT_TRUE(WriteFileMetadata(QString::fromStdString(Pictures(name)), {.exif = &exif}));
    };
    const QString date = u"2024:05:01 12:00:00"_s;
    for (const char* const name : {"same.jpg", "other.jpg"})
        take(name, date, {0, 0, 40, 60});
    take("same2.jpg", date, {0, 0, 40, 50});
    take("other2.jpg", u"2024:06:01 12:00:00"_s, {25, 15, 40, 30});
    Scan();
    for (const std::string name : {"same", "other"}) {
        const DirEntryRefCountPtr here = Entry(name + ".jpg"), there = Entry(name + "2.jpg");
        ASSERT_TRUE(COriginalsController::SaveOriginal(here->GetPath()));
        ASSERT_TRUE(here->SetCaption(u"Dawn"_s) && there->SetRating(2) && here->SetImageEdited(true));
        ASSERT_TRUE(ApplyAssignments(CDirRefTable({here}), {.tag = MDSF_DB_KEYWORDS, .added = {u"Lake"_s}}, *data));
        OnWorker([&] {
            const COnlineUploadPackager packager(FiveIsBest);
            const auto package = packager.BuildPackage(there, UploadType::Original, home.filePath(u"work"_s));
            ASSERT_TRUE(package) << package.error().message;
            ASSERT_TRUE(packager.UnpackDownloadedPackage(package->path, here->GetPath(), *data));
        });
        EXPECT_EQ(here->GetRating(), 2) << name;
        EXPECT_EQ(here->GetCaption(), name == "same" ? u"Dawn"_s : QString()) << name;
        EXPECT_EQ(Read(here, MDSF_DB_KEYWORDS).size(), name == "same") << name;
        EXPECT_FALSE(here->IsImageEdited(LoadMode::CatalogAgain)) << name << " came without an original";
    }
}

// Without dates nobody can tell a newer version from another picture.
TEST_F(OnlinePackages, WhatWasSaidAboutAReplacedPictureComesBackWithItFromTheTrash)
{
    const std::filesystem::path trash = orv::ToFileBytes(orv::LocalDataPath(u"Trash"_s));
    std::filesystem::remove_all(trash);
    WritePicture("here.jpg");
    WritePicture("there.jpg", 90);
    Scan();
    const DirEntryRefCountPtr here = Entry("here.jpg");
    ASSERT_TRUE(here->SetCaption(u"Dawn"_s));
    OnWorker([&] {
        const COnlineUploadPackager packager(FiveIsBest);
        const auto package = packager.BuildPackage(Entry("there.jpg"), UploadType::Original, home.filePath(u"work"_s));
        ASSERT_TRUE(package) << package.error().message;
        ASSERT_TRUE(packager.UnpackDownloadedPackage(package->path, here->GetPath(), *data));
    });
    ASSERT_TRUE(here->SetCaption(u"Dusk"_s));
    std::filesystem::rename(trash / "files/here.jpg", Pictures("back.jpg"));
    Scan();
    EXPECT_EQ(Entry("back.jpg")->GetCaption(LoadMode::CatalogAgain), u"Dawn");
    EXPECT_EQ(here->GetCaption(LoadMode::CatalogAgain), u"Dusk");
}

TEST(PackageManifest, IsReadOnlyWhenItIsOne)
{
    const QByteArray good
        = "<download-manifest version='1.0'><original-filename>a&#038;b&amp;c.jpg</original-filename>"
          "<client-last-modified-time>20240131130509</client-last-modified-time>"
          "<optional><edited>1</edited></optional><filelist><file>orig.bin</file></filelist></download-manifest>";
    const auto manifest = ReadPackageManifest(good);
    ASSERT_TRUE(manifest);
    EXPECT_EQ(manifest->originalFileName, u"a&b&c.jpg");
    EXPECT_TRUE(manifest->isEdited && !manifest->isDeveloped);
    for (const char* const change : {"1.1", "9.0"})
        EXPECT_FALSE(ReadPackageManifest(QByteArray(good).replace("1.0", change)));
    EXPECT_FALSE(ReadPackageManifest(QByteArray(good).replace("file", "fill")));
    EXPECT_FALSE(ReadPackageManifest(good.first(good.size() - 30)));
}
