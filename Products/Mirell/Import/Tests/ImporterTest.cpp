#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Browse/IFaceWork.h"
#include "Common/Catalog/Model/CCategoryHelper.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CPictureTurn.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/XmpPacket.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/QtValues.h"
#include "Products/Mirell/Import/Run/CImporter.h"
#include "Products/Mirell/Import/Run/CImportHistory.h"
#include "Products/Mirell/Import/Run/CImportLedger.h"
#include "Products/Mirell/Import/Source/CFolderImportController.h"
#include "Products/Mirell/Properties/FieldEdit.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QDirIterator>

#include <sys/resource.h>

#include <cerrno>
#include <fstream>
#include <future>
#include <random>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Field;
using testing::IsEmpty;
using testing::IsSupersetOf;
using testing::UnorderedElementsAre;

namespace {

// Some of its files can't be read to their end.
class BadCard final : public CFolderImportController {
public:
    using Hears = std::function<void(const QString& deleted)>;
    BadCard(CDataManager& data, const QString& path, QStringList badFiles, Hears hears)
        : CFolderImportController(data, path)
        , m_badFiles(std::move(badFiles))
        , m_hears(std::move(hears))
    {
    }
    orv::Result<> DeleteFile(const ImportFile& file) override
    {
        auto deleted = CFolderImportController::DeleteFile(file);
        if (m_hears)
            m_hears(file.path);
        return deleted;
    }
    orv::Result<> ReadFile(const ImportFile& file, const Take& take) override
    {
        if (!m_badFiles.contains(orv::GetFileNamePart(file.path)))
            return CFolderImportController::ReadFile(file, take);
        static_cast<void>(take("bad"));
        return orv::Failure("input/output error", EIO);
    }

private:
    const QStringList m_badFiles;
    const Hears m_hears;
};

struct FaceWork final : IFaceWork {
    void OnFilesScanned(const CDirRefTable& /*files*/, bool /*isNew*/) override { }
    void OnFilesChanged(const CDirRefTable& deleted, const CDirRefTable& /*written*/) override
    {
        deletedCount += deleted.GetCount();
    }
    void OnPictureTurned(const DirEntryRefCountPtr& /*entry*/, int /*degrees*/) override { }
    void OnPixelsMoved(const DirEntryRefCountPtr& /*entry*/, const PlaceMove& /*move*/) override { }
    void OnPixelsChanged(const CDirRefTable& /*pictures*/) override { }
    void MakeThumbnails(const DirEntryRefCountPtr& /*entry*/) override { }
    void Suspend() override { }
    void Resume() override { }
    int deletedCount = 0;
};

class ImporterTest : public CatalogTest {
protected:
    using Files = std::map<std::string, QByteArray>; // by their path below a folder

    [[nodiscard]] QString Path(const QString& below) const { return home.path() + u'/' + below; }
    void Put(const QString& below, const QByteArray& contents) const
    {
        ASSERT_TRUE(orv::CreateFolders(orv::GetParentPath(Path(below))));
        ASSERT_TRUE(orv::ReplaceFile(Path(below), contents));
    }
    [[nodiscard]] Files Read(const QString& folder) const
    {
        Files files;
        QDirIterator each(Path(folder), QDir::Files | QDir::Hidden, QDirIterator::Subdirectories);
        while (each.hasNext()) {
            const QString path = each.next();
            files[path.mid(Path(folder).size() + 1).toStdString()] = *orv::ReadWholeFile(path);
        }
        return files;
    }
    [[nodiscard]] std::vector<std::string> Names(const QString& folder) const
    {
        std::vector<std::string> names;
        for (const auto& [name, contents] : Read(folder))
            names.push_back(name);
        return names;
    }

    CImportSession::Outcome Import(
        const ImportSettings& settings, const QString& pattern = {},
        const std::function<bool()>& goOn = [] { return true; }, const QStringList& badFiles = {})
    {
        CImportSession session(*data);
        session.source = source;
        session.controller = std::make_shared<BadCard>(*data, session.source.path, badFiles, whenDeleted);
        session.items = session.controller->CollectItems([](int) { return true; }).value().items;
        session.settings = settings;
        session.namePattern = pattern;
        session.keepsFilmNames = pattern.startsWith(u'x');
        CImporter(session, goOn).Run();
        EXPECT_TRUE(session.GetProgress().hasEnded);
        return session.GetOutcome();
    }
    ImportSource source{ImportSource::Kind::Card, Path(u"card"_s), u"card"_s};
    BadCard::Hears whenDeleted;

    [[nodiscard]] CImportLedger OpenLedger() const { return CImportLedger(source); }
    // As if the program had been killed when the file had arrived.
    void ForgetLastSteps(const QString& original) const
    {
        const auto info = *orv::GetFileInfo(Path(original));
        const ImportFile file{Path(original), info.size, info.modified};
        CImportLedger ledger = OpenLedger();
        auto record = *ledger.Find(file);
        record.finalSize = 0;
        record.finalModified = orv::FileTime::None;
        record.finalContents = {};
        ledger.Note(file, record);
    }

    [[nodiscard]] static QString Describe(const std::vector<std::pair<METADATA_TAG, QString>>& texts)
    {
        ImportMetadata metadata;
        const auto fields = CMetadataPreset::GetFields();
        for (const auto& [tag, text] : texts)
            metadata.fields
                .values[size_t(std::ranges::find(fields, tag, &CMetadataPreset::Field::tag) - fields.begin())]
                .text
                = text;
        return metadata.ToText();
    }
    [[nodiscard]] static QString Describe(METADATA_TAG tag, const QString& text) { return Describe({{tag, text}}); }
    [[nodiscard]] ImportSettings Into(const QString& folder) const
    {
        ImportSettings settings;
        settings.destination = Path(folder);
        return settings;
    }
};

TEST_F(ImporterTest, WhatBelongsToOneShotStaysTogether)
{
    Open();
    Put(u"card/DCIM/100/IMG_1.CR2"_s, "raw");
    Put(u"card/DCIM/100/IMG_1.JPG"_s, "jpeg");
    Put(u"card/DCIM/100/IMG_1.xmp"_s, "sidecar");
    Put(u"card/DCIM/100/IMG_2.MP4"_s, "film");
    Put(u"card/DCIM/100/IMG_2.THM"_s, "frame");
    Put(u"card/DCIM/101/IMG_1.JPG"_s, "jpag"); // the same name and size, and another picture
    Put(u"card/DCIM/101/IMG_2.JPG"_s, "exported");
    Put(u"card/DCIM/101/IMG_2.xmp"_s, "by another program");
    Put(u"card/DCIM/100/notes.txt"_s, "stays");
    Put(u"in/Trip 2.MP4"_s, "mine"); // a name that is taken

    ImportSettings settings = Into(u"in"_s);
    settings.keepsBackup = settings.deletesOriginals = true;
    settings.backup = Path(u"backup"_s);
    settings.apart = ImportSettings::Apart::Raw;
    settings.apartFolder = u"RAW"_s;
    const auto outcome = Import(settings, u"Trip #"_s);
    EXPECT_THAT(outcome.problems, IsEmpty());
    const Files wanted{{"RAW/Trip 1.CR2", "raw"}, {"RAW/Trip 1.xmp", "sidecar"}, {"Trip 1.JPG", "jpeg"},
        {"Trip 3.MP4", "film"}, {"Trip 3.THM", "frame"}, {"Trip 4.JPG", "jpag"}, {"Trip 5.JPG", "exported"},
        {"Trip 5.xmp", "by another program"}};
    EXPECT_EQ(Read(u"backup"_s), wanted);
    Files there = Read(u"in"_s);
    EXPECT_EQ(there.extract("Trip 2.MP4").mapped(), "mine");
    EXPECT_EQ(there, wanted);
    EXPECT_THAT(Names(u"card"_s), ElementsAre("DCIM/100/notes.txt"));
    EXPECT_EQ(outcome.imported.GetCount(), 5);
    EXPECT_EQ(outcome.folders, QStringList(Path(u"in"_s)));
}

TEST_F(ImporterTest, AnInterruptedImportIsFinishedByTheNext)
{
    Open();
    for (int round = 0; round < 12; ++round) {
        SCOPED_TRACE(round);
        Files card;
        for (int i = 0; i < 5; ++i) {
            const QString name = u"DCIM/IMG_%1.JPG"_s.arg(i);
            card[name.toStdString()] = QByteArray::number(100 * round + i).repeated(1000);
            Put(u"card/"_s + name, card[name.toStdString()]);
        }
        const QString folder = u"in%1"_s.arg(round);
        ImportSettings settings = Into(folder);
        settings.deletesOriginals = round % 2;
        std::atomic<int> left = round * 4;
        Import(settings, u"Trip ##"_s, [&] { return --left > 0; });
        EXPECT_THAT(Import(settings, u"Trip ##"_s).problems, IsEmpty());

        std::vector<QByteArray> arrived, wanted;
        for (const auto& [name, contents] : Read(folder))
            arrived.push_back(contents);
        for (const auto& [name, contents] : card)
            wanted.push_back(contents);
        EXPECT_THAT(arrived, testing::UnorderedElementsAreArray(wanted));
        EXPECT_EQ(Read(u"card"_s), settings.deletesOriginals ? Files() : card);
    }
}

TEST_F(ImporterTest, AnOriginalThatWaitsOnAPulledDriveIsOfferedAgain)
{
    Open();
    source.kind = ImportSource::Kind::Folder; // it has a history
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    Put(u"card/a.jpg"_s, "protected");
    ASSERT_TRUE(orv::SetReadOnly(Path(u"card/a.jpg"_s), true));
    EXPECT_EQ(Import(settings).problems.size(), 1U);

    Put(u"card/b.jpg"_s, "second");
    Put(u"card/c.jpg"_s, "third");
    const std::string card = Path(u"card"_s).toStdString(), bag = Path(u"bag"_s).toStdString();
    whenDeleted = [&](const QString& path) {
        if (!path.endsWith(u"a.jpg") && !std::filesystem::exists(bag))
            std::filesystem::rename(card, bag);
    };
    EXPECT_EQ(Import(settings).problems.size(), 2U);
    std::filesystem::rename(bag, card);
    auto left = CFolderImportController(*data, source.path).CollectItems([](int) { return true; }).value().items;
    CImportHistory(*data, source).MarkImported(left);
    ASSERT_EQ(left.size(), 2U);
    EXPECT_TRUE(left[0].wasImported);
    EXPECT_FALSE(left[1].wasImported);
}

TEST_F(ImporterTest, AnOriginalOfWhichNothingCameStays)
{
    Open();
    Put(u"card/IMG_1.JPG"_s, {});
    Put(u"card/IMG_2.JPG"_s, "all of it");
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    EXPECT_EQ(Import(settings).problems.size(), 1U);
    EXPECT_THAT(Names(u"card"_s), ElementsAre("IMG_1.JPG"));
}

TEST_F(ImporterTest, TextsCountThePicturesThatArrive)
{
    Open();
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"}) {
        WritePicture(name);
        Put(u"card/"_s + name, *orv::ReadWholeFile(Path(u"pictures/"_s + name)));
    }
    ImportSettings settings = Into(u"in"_s);
    settings.ownMetadata = Describe(MDSF_IPTC_HEADLINE, u"Trip <01>"_s);
    EXPECT_EQ(Import(settings, {}, [] { return true; }, {u"b.jpg"_s}).problems.size(), 1U);
    for (const auto& [name, headline] : {std::pair(u"in/a.jpg"_s, u"Trip 01"_s), {u"in/c.jpg"_s, u"Trip 02"_s}}) {
        QString read;
        EXPECT_TRUE(ReadFromFile(*data->GetEntryForPath(Path(name)), MDSF_IPTC_HEADLINE).GetText(read));
        EXPECT_EQ(read, headline);
    }
}

TEST_F(ImporterTest, WhatIsEmptiedInAPresetStaysAsTheFileHasIt)
{
    Open();
    WritePicture("a.jpg");
    ASSERT_TRUE(ApplyEdits(Entry("a.jpg"), {{MDSF_IPTC_CAPTIONABSTRACT, u"Lake"_s}, {MDSF_IPTC_URGENCY, u"3"_s}}));
    Put(u"card/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
    ImportSettings settings = Into(u"in"_s);
    settings.ownMetadata
        = Describe({{MDSF_IPTC_HEADLINE, u"Trip"_s}, {MDSF_IPTC_CAPTIONABSTRACT, {}}, {MDSF_IPTC_URGENCY, {}}});
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    for (const auto& [tag, text] : {std::pair(MDSF_IPTC_HEADLINE, u"Trip"_s), {MDSF_IPTC_CAPTIONABSTRACT, u"Lake"_s},
             {MDSF_IPTC_URGENCY, QString()}}) // where the list says "(clear the field)"
        EXPECT_EQ(ToPlainText(ReadFromFile(*data->GetEntryForPath(Path(u"in/a.jpg"_s)), tag)), text) << tag;
}

TEST_F(ImporterTest, APictureThatWasDescribedIsKnownAgain)
{
    Open();
    WritePicture("a.jpg");
    ASSERT_TRUE(ApplyEdits(Entry("a.jpg"),
        {{.tag = MDSF_EXIF_DATETIMEORIGINAL, .time = orv::ToFileTime(QDateTime({2026, 1, 31}, {12, 0}, Qt::UTC))}}));
    Put(u"card/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
    ImportSettings settings = Into(u"in"_s);
    settings.ownMetadata = Describe(MDSF_IPTC_BYLINE, u"Anna"_s);
    // The program was killed when the first file had its name, and before that was noted.
    ASSERT_TRUE(orv::CreateFolders(Path(u"in"_s)));
    ASSERT_TRUE(orv::CopyFile(Path(u"card/a.jpg"_s), Path(u"in/a.jpg"_s)));
    const auto info = *orv::GetFileInfo(Path(u"card/a.jpg"_s));
    OpenLedger().Note({Path(u"card/a.jpg"_s), info.size, info.modified},
        {.size = info.size, .modified = info.modified, .target = Path(u"in/a.jpg"_s)});
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    const Files described = Read(u"in"_s);
    EXPECT_NE(described.at("a.jpg"), Read(u"card"_s).at("a.jpg"));

    for (const int hours : {0, 2}) { // by which the card's clock moves
        ASSERT_TRUE(orv::SetModifiedTime(
            Path(u"card/a.jpg"_s), orv::ToFileTime(orv::ToQDateTime(info.modified).addSecs(hours * 3600))));
        const auto again = Import(settings);
        EXPECT_THAT(again.problems, IsEmpty());
        EXPECT_EQ(again.thereBefore.GetCount(), 1); // nobody is told of a new picture
        EXPECT_EQ(Read(u"in"_s), described);
    }

    // What a person has made of it since is no reason to delete the original, and none to copy it once more.
    Put(u"in/a.jpg"_s, described.at("a.jpg") + "retouched");
    EXPECT_EQ(Import(settings).thereBefore.GetCount(), 1);
    settings.deletesOriginals = true;
    EXPECT_EQ(Import(settings).problems.size(), 1U);
    EXPECT_THAT(Names(u"in"_s), ElementsAre("a.jpg"));
    EXPECT_THAT(Names(u"card"_s), ElementsAre("a.jpg"));
}

TEST_F(ImporterTest, APictureWithACorrectedDateIsKnownAgain)
{
    Open();
    WritePicture("a.jpg");
    const auto date = [&](const QString& path, const QDateTime& taken) {
        return ApplyEdits(
            data->GetEntryForPath(path), {{.tag = MDSF_EXIF_DATETIMEORIGINAL, .time = orv::ToFileTime(taken)}});
    };
    const QDateTime taken({2026, 1, 31}, {12, 0}, Qt::UTC);
    ASSERT_TRUE(date(Path(u"pictures/a.jpg"_s), taken));
    QByteArray pixels(200'000, 0);
    std::ranges::generate(pixels, std::minstd_rand());
    for (const auto& [folder, end, count] :
        {std::tuple(u"in"_s, pixels, 1U), {u"white"_s, QByteArray(200'000, '\xff'), 2U}}) { // many end so
        Put(u"card/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)) + end);
        EXPECT_THAT(Import(Into(folder)).problems, IsEmpty());
        const QString copy = Path(folder + u"/a.jpg"_s);
        ASSERT_TRUE(date(copy, taken.addSecs(3600)));
        ASSERT_TRUE(orv::SetModifiedTime(copy, orv::ToFileTime(QDateTime::currentDateTime().addDays(7))));
        Import(Into(folder));
        EXPECT_EQ(Names(folder).size(), count);
    }
}

TEST_F(ImporterTest, APictureOfATwinIsNoChangedCopy)
{
    Open();
    WritePicture("a.jpg");
    ASSERT_TRUE(ApplyEdits(Entry("a.jpg"),
        {{.tag = MDSF_EXIF_DATETIMEORIGINAL, .time = orv::ToFileTime(QDateTime({2026, 1, 31}, {12, 0}, Qt::UTC))}}));
    const QByteArray picture = *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s));
    Put(u"card/a.jpg"_s, picture + "left");
    const auto taken = orv::GetFileInfo(Path(u"card/a.jpg"_s))->modified;
    Import(Into(u"in"_s));
    Put(u"in/a.jpg"_s, picture + "retouched");
    Put(u"card/a.jpg"_s, picture + "twin"); // of another card with the same number
    ASSERT_TRUE(orv::SetModifiedTime(Path(u"card/a.jpg"_s), taken));
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    EXPECT_EQ(Read(u"in"_s), (Files{{"a.jpg", picture + "retouched"}, {"a (2).jpg", picture + "twin"}}));
}

TEST_F(ImporterTest, APictureOfATwinIsNew)
{
    Open();
    Put(u"card/a.jpg"_s, "first");
    const auto taken = orv::GetFileInfo(Path(u"card/a.jpg"_s))->modified;
    Import(Into(u"in"_s));
    for (const char* contents : {"other", "first", "other"}) { // the cards take turns
        Put(u"card/a.jpg"_s, contents);
        ASSERT_TRUE(orv::SetModifiedTime(Path(u"card/a.jpg"_s), taken));
        Import(Into(u"in"_s));
        EXPECT_EQ(Read(u"in"_s), (Files{{"a.jpg", "first"}, {"a (2).jpg", "other"}}));
    }
}

TEST_F(ImporterTest, ARuleSparesOriginals)
{
    const QDateTime day({2026, 6, 14}, {12, 0});
    const auto item = [&](const QString& path, int age, uint64_t size, ImportItem::Kind kind = {}) {
        ImportItem made;
        made.path = path;
        made.size = size;
        made.modified = age < 0 ? orv::FileTime::None : orv::ToFileTime(day.addDays(-age));
        made.kind = kind;
        return made;
    };
    const std::vector items{item(u"new.jpg"_s, 0, 20), item(u"old.jpg"_s, 9, 10),
        item(u"old.mov"_s, 8, 10, ImportItem::Kind::Video), item(u"film.mov"_s, 9, 99, ImportItem::Kind::Video),
        item(u"undated.jpg"_s, -1, 20), item(u"middle.jpg"_s, 5, 20)};
    using enum DeletionRule::Which;
    const std::pair<DeletionRule, QSet<QString>> cases[] = {{{All}, {}}, {{Pictures}, {u"film.mov"_s}},
        {{OlderThan, u"2026-06-09"_s}, {u"film.mov"_s, u"new.jpg"_s, u"undated.jpg"_s, u"middle.jpg"_s}},
        {{UntilPercentFree, {}, 11}, {u"film.mov"_s, u"new.jpg"_s, u"undated.jpg"_s}},
        {{UntilRoomFor, {}, 5}, {u"film.mov"_s, u"new.jpg"_s, u"undated.jpg"_s, u"middle.jpg"_s}}};
    for (const auto& [rule, kept] : cases)
        EXPECT_EQ(FindOriginalsToKeep(items, rule, {.free = 80, .total = 1000}), kept) << int(rule.which);

    Open();
    Put(u"card/a.jpg"_s, "picture");
    Put(u"card/b.mov"_s, "film");
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    settings.deletion.which = Pictures;
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    EXPECT_THAT(Names(u"card"_s), ElementsAre("b.mov"));

    // What was spared is offered again when it may go, but for a picture that the person has deleted since.
    Put(u"card/c.jpg"_s, "good");
    Put(u"card/d.jpg"_s, "blurred");
    settings.deletion = {OlderThan, u"2000-01-01"_s};
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    ASSERT_TRUE(orv::DeleteFile(Path(u"in/d.jpg"_s)));
    auto listed = CFolderImportController(*data, source.path).CollectItems([](int) { return true; }).value().items;
    for (ImportItem& each : listed)
        each.wasImported = true;
    OfferWhatMayGo(listed, {OlderThan, u"2999-01-01"_s}, source);
    std::erase_if(listed, [](const ImportItem& each) { return each.wasImported; });
    EXPECT_THAT(listed, ElementsAre(Field(&ImportItem::path, Path(u"card/c.jpg"_s))));
}

// Whatever became of the new file between an import that deleted nothing, or was killed, and one that does.
TEST_F(ImporterTest, OnlyAWholeCopyCostsTheOriginal)
{
    Open();
    WritePicture("a.jpg", 64);
    constexpr uint16_t Model = 272, Orientation = 274, DateTaken = 36867, MakerNote = 37500;
    ExifMetadata exif, turned, cleaned, garbled;
    exif.Add(ExifMetadataItem::Text(DateTaken, u"2026:01:31 12:00:00"_s));
    exif.Add(ExifMetadataItem::Text(Model, u"EOS"_s));
    exif.Add(ExifMetadataItem::Text(MakerNote, u"lens 4711"_s));
    ASSERT_TRUE(WriteFileMetadata(Path(u"pictures/a.jpg"_s), {.exif = &exif}));
    const auto putPacket = [](const QString& path, const char* says) { // as other programs do: in place of the old one
        return RewriteFileMetadata(path, [says](const CMetadataList& list, const NativeMetadata&) {
            XmpPacket packet;
            packet.SetText(XmpPacket::Exif, says, u"1"_s);
            auto changed = std::make_shared<CMetadataList>(list);
            changed->Add(std::make_shared<CXmpMetadataItem>(packet.Serialize(), CXmpMetadataItem::Rank::Oldest));
            return changed;
        });
    };
    ASSERT_TRUE(putPacket(Path(u"pictures/a.jpg"_s), "HasFilm"));
    const QByteArray original = *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s));
    turned.Add(ExifMetadataItem::Short(Orientation, 8));
    cleaned.Add(ExifMetadataItem(Model));
    garbled.Add(ExifMetadataItem::Text(MakerNote, u"an unknown lens"_s));
    enum class Before { Killed, KilledAmidTurning, Resumed, Plain, Turned, Described, CopiedAgain, OtherCard };
    enum class Then { Nothing, Retouched, Damaged, Captioned, Cleaned, Garbled, Repacked };
    for (const Before before : {Before::Killed, Before::KilledAmidTurning, Before::Resumed, Before::Plain,
             Before::Turned, Before::Described, Before::CopiedAgain, Before::OtherCard})
        for (const Then then : {Then::Nothing, Then::Retouched, Then::Damaged, Then::Captioned, Then::Cleaned,
                 Then::Garbled, Then::Repacked}) {
            if ((then > Then::Captioned && before < Before::Plain)
                || (then >= Then::Captioned && before > Before::Described))
                continue;
            SCOPED_TRACE(testing::Message() << int(before) << int(then));
            const QString folder = u"in%1%2"_s.arg(int(before)).arg(int(then)), copy = folder + u"/a.jpg"_s;
            Put(u"card/a.jpg"_s, original);
            const bool isTurned = before == Before::Turned || before == Before::KilledAmidTurning;
            if (isTurned)
                ASSERT_TRUE(WriteFileMetadata(Path(u"card/a.jpg"_s), {.exif = &turned}));
            ImportSettings settings = Into(folder);
            if (before == Before::Described || before == Before::CopiedAgain)
                settings.ownMetadata = Describe(MDSF_IPTC_BYLINE, u"Anna"_s);
            EXPECT_THAT(Import(settings).problems, IsEmpty());
            const auto info = *orv::GetFileInfo(Path(copy));
            QByteArray contents = *orv::ReadWholeFile(Path(copy));
            EXPECT_EQ(contents == Read(u"card"_s).at("a.jpg"), !isTurned && settings.ownMetadata.isEmpty());
            if (before <= Before::Resumed)
                ForgetLastSteps(u"card/a.jpg"_s);
            if (then == Then::Retouched)
                Put(copy, contents + "retouched");
            if (then == Then::Captioned)
                ASSERT_TRUE(ApplyEdits(
                    data->GetEntryForPath(Path(copy)), {{.tag = MDSF_IPTC_CAPTIONABSTRACT, .text = u"Lake"_s}}));
            if (then == Then::Cleaned)
                ASSERT_TRUE(WriteFileMetadata(Path(copy), {.exif = &cleaned}));
            if (then == Then::Garbled)
                ASSERT_TRUE(WriteFileMetadata(Path(copy), {.exif = &garbled}));
            if (then == Then::Repacked)
                ASSERT_TRUE(putPacket(Path(copy), "Rating"));
            if (then == Then::Damaged) {
                contents.back() = '?';
                Put(copy, contents);
                ASSERT_TRUE(orv::SetModifiedTime(Path(copy), info.modified));
            }
            if (before == Before::Resumed)
                EXPECT_EQ(Import(settings).thereBefore.GetCount(), 0);
            if (before == Before::CopiedAgain) { // to a second place, where it doesn't stay
                settings.backup = Path(u"backup"_s);
                settings.keepsBackup = true;
                EXPECT_THAT(Import(settings).problems, IsEmpty());
                settings.keepsBackup = false;
                std::filesystem::remove_all(settings.backup.toStdString());
            }
            if (before == Before::OtherCard) { // of the same number
                ASSERT_TRUE(orv::RenameFile(Path(u"card"_s), Path(u"first card"_s)));
                Put(u"card/a.jpg"_s, "another picture");
                EXPECT_THAT(Import(Into(u"other"_s)).problems, IsEmpty());
                std::filesystem::remove_all(Path(u"card"_s).toStdString());
                ASSERT_TRUE(orv::RenameFile(Path(u"first card"_s), Path(u"card"_s)));
                EXPECT_EQ(Import(settings).thereBefore.GetCount(), 1);
            }
            // What a person has worked on stays with its original; what only the disk has changed is copied again.
            const bool stays = (then == Then::Retouched && before >= Before::Plain) || then >= Then::Cleaned;
            const bool isWhole = then == Then::Nothing || then == Then::Captioned;
            settings.deletesOriginals = true;
            EXPECT_EQ(Import(settings).problems.size(), stays ? 1U : 0U);
            EXPECT_EQ(Names(u"card"_s).size(), stays ? 1U : 0U);
            EXPECT_EQ(Names(folder).size(), isWhole || stays ? 1U : 2U);
        }
}

// It was killed when it had written into the sidecar, and before that was noted.
TEST_F(ImporterTest, ACameraFileThatWasDescribedIsKnownAgain)
{
    Open();
    Put(u"card/a.CR2"_s, "raw");
    XmpPacket said;
    said.SetText(XmpPacket::Basic, "Label", u"Lake"_s);
    Put(u"card/a.xmp"_s, said.Serialize());
    EXPECT_THAT(Import(Into(u"in"_s)).problems, IsEmpty());
    ForgetLastSteps(u"card/a.xmp"_s);
    said.SetText(XmpPacket::Photoshop, "Headline", u"Trip"_s);
    Put(u"in/a.xmp"_s, said.Serialize());
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    EXPECT_THAT(Names(u"in"_s), ElementsAre("a.CR2", "a.xmp"));
    EXPECT_THAT(Names(u"card"_s), IsEmpty());
}

TEST_F(ImporterTest, WhatWasSaidOnTheCardComesAlong)
{
    Open();
    WritePicture("a.jpg");
    const DirEntryRefCountPtr original = data->GetEntryForPath(Path(u"card/a.jpg"_s));
    enum class Said {
        Before,
        WhileItComes,
        WhileItComesUnseen,
        WhileTheOriginalGoes,
        WhileItIsStillShown,
        AfterAnImport
    };
    const auto faceWork = std::make_shared<FaceWork>();
    data->SetFaceWork(faceWork);
    BrowseHostCallbacks windows;
    for (const Said said : {Said::Before, Said::WhileItComes, Said::WhileItComesUnseen, Said::WhileTheOriginalGoes,
             Said::WhileItIsStillShown, Said::AfterAnImport}) {
        SCOPED_TRACE(int(said));
        Put(u"card/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
        const QString folder = u"in%1"_s.arg(int(said)), copy = Path(folder + u"/Trip.jpg"_s);
        ImportSettings settings = Into(folder);
        if (said != Said::WhileItComesUnseen)
            ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(*data, CDirRefTable({original}), {}));
        if (said == Said::AfterAnImport)
            EXPECT_THAT(Import(settings, u"Trip"_s).problems, IsEmpty());
        bool isSaid = said == Said::Before || said == Said::AfterAnImport;
        if (isSaid)
            ASSERT_TRUE(original->SetRating(4));
        faceWork->deletedCount = 0;
        whenDeleted = [&](const QString&) {
            if (isSaid || said == Said::WhileItIsStillShown)
                return;
            isSaid = original->SetRating(4);
            // The catalog was busy: it was said before the copy got its record.
            EXPECT_TRUE(data->GetDatabase()->ChangeAssets({original->GetAssetID(LoadMode::Catalog)},
                {.ORVDBLMT = orv::ToFileTime(QDateTime::currentDateTime().addSecs(-5)),
                    .ChangedFields = AssetField::ORVDBLMT}));
        };
        windows.OnDirEntriesDeleted = [&](const CDirRefTable&) { isSaid = isSaid || original->SetRating(4); };
        InstallBrowseHostCallbacks(windows);
        std::mutex lock;
        settings.deletesOriginals = true;
        const auto outcome = Import(settings, u"Trip"_s, [&] {
            const std::lock_guard guard(lock);
            if (!isSaid && said < Said::WhileTheOriginalGoes && orv::FileExists(copy))
                isSaid = original->SetRating(4);
            return true;
        });
        InstallBrowseHostCallbacks({});
        EXPECT_THAT(outcome.problems, IsEmpty());
        EXPECT_THAT(Names(u"card"_s), IsEmpty());
        EXPECT_EQ(data->GetEntryForPath(copy)->GetRating(LoadMode::CatalogAgain), 4);
        EXPECT_EQ(Find({.ratings = {4}}), std::set<std::string>{"Trip.jpg"});
        EXPECT_EQ(faceWork->deletedCount, 1) << "else it waits to be searched for faces";
    }
}

TEST_F(ImporterTest, WhatIsSaidLastCountsUntilTheImportEnds)
{
    Open();
    struct Case {
        int before, original, copy, expected; // -1: nobody rates it
    };
    const std::map<QString, Case> cases{{u"rated.jpg"_s, {0, 4, -1, 4}}, {u"bothRated.jpg"_s, {0, 4, 5, 5}},
        {u"unrated.jpg"_s, {3, 0, -1, 0}}, {u"copyRated.jpg"_s, {3, -1, 5, 5}}, {u"copyUnrated.jpg"_s, {3, -1, 0, 0}}};
    const auto original = [&](const QString& name) { return data->GetEntryForPath(Path(u"card/"_s + name)); };
    for (const auto& [name, each] : cases) {
        WritePicture(name.toStdString());
        Put(u"card/"_s + name, *orv::ReadWholeFile(Path(u"pictures/"_s + name)));
        ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(*data, CDirRefTable({original(name)}), {}));
        ASSERT_TRUE(original(name)->SetRating(each.before));
    }
    BrowseHostCallbacks windows;
    windows.OnDirEntriesAdded = [&](const CDirRefTable& arrived) {
        for (const DirEntryRefCountPtr& copy : arrived) {
            const Case& each = cases.at(copy->GetName());
            EXPECT_TRUE(each.original < 0 || original(copy->GetName())->SetRating(each.original));
            EXPECT_TRUE(each.copy < 0 || copy->SetRating(each.copy));
            std::this_thread::sleep_for(2ms); // the catalog's times are in milliseconds
            EXPECT_TRUE(each.original >= 0 || original(copy->GetName())->SetLabel(u"Red"_s));
        }
    };
    InstallBrowseHostCallbacks(windows);
    EXPECT_THAT(Import(Into(u"in"_s)).problems, IsEmpty());
    InstallBrowseHostCallbacks({});
    for (const auto& [name, each] : cases) {
        SCOPED_TRACE(name.toStdString());
        const DirEntryRefCountPtr copy = data->GetEntryForPath(Path(u"in/"_s + name));
        EXPECT_EQ(copy->GetRating(LoadMode::CatalogAgain), each.expected);
        EXPECT_EQ(copy->GetLabel(), each.original < 0 ? u"Red"_s : QString());
    }
}

TEST_F(ImporterTest, OriginalsStayWhileTheCatalogHasNoRoomForTheirStars)
{
    const std::string disk = home.path().toStdString() + "/catalog", filler = disk + "/filler";
    std::filesystem::create_directory(disk);
    if (std::system(("mount -t tmpfs -o size=16m none '" + disk + "' 2>/dev/null").c_str()) != 0)
        GTEST_SKIP() << "this user may not mount";
    const auto unmount = qScopeGuard([&] {
        Close();
        static_cast<void>(std::system(("umount -l '" + disk + "'").c_str()));
    });
    Open();
    constexpr int Count = 40; // some of them still fit
    CDirRefTable originals;
    for (int i = 0; i < Count; ++i) {
        WritePicture("a.jpg", 60 + i);
        const QString name = u"card/%1.jpg"_s.arg(i);
        Put(name, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
        originals.Add(data->GetEntryForPath(Path(name)));
    }
    ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(*data, originals, {}));
    for (const DirEntryRefCountPtr& original : originals)
        ASSERT_TRUE(original->SetRating(4));
    std::ofstream(filler) << std::string(16 << 20, 'x');
    const QString card = std::exchange(source.path, Path(u"unrated"_s));
    Put(u"unrated/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
    EXPECT_THAT(Import(Into(u"plain"_s)).problems, IsEmpty());
    ImportSettings dated = Into(u"dated"_s);
    dated.catalogDate = ImportSettings::CatalogDate::Fixed;
    dated.fixedDate = u"2026-06-14T12:00:00"_s;
    const auto undated = Import(dated).problems;
    ASSERT_EQ(undated.size(), 1U);
    EXPECT_EQ(undated[0].outcome, u"Imported, but not everything was written"_s);
    source.path = card;

    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    const size_t refused = Import(settings, u"Trip #"_s).problems.size();
    EXPECT_GT(refused, 0U);
    EXPECT_EQ(Names(u"card"_s).size(), refused);

    std::filesystem::remove(filler);
    EXPECT_THAT(Import(settings, u"Trip #"_s).problems, IsEmpty());
    EXPECT_THAT(Names(u"card"_s), IsEmpty());
    EXPECT_EQ(Names(u"in"_s).size(), size_t(Count));
    EXPECT_EQ(Find({.ratings = {4}}).size(), size_t(Count));
}

TEST_F(ImporterTest, NobodyHearsOfAPictureThatWasTakenAwayMeanwhile)
{
    Open();
    WritePicture("a.jpg");
    Put(u"card/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
    const DirEntryRefCountPtr original = data->GetEntryForPath(Path(u"card/a.jpg"_s));
    ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(*data, CDirRefTable({original}), {}));
    ASSERT_TRUE(original->SetRating(4));
    ImportSettings settings = Into(u"in"_s);
    settings.ownMetadata = Describe(MDSF_DB_KEYWORDS, u"Lake"_s);
    settings.catalogDate = ImportSettings::CatalogDate::OfFile;
    CDirRefTable told;
    BrowseHostCallbacks windows;
    windows.OnDirEntriesAdded = [&](const CDirRefTable& entries) { told.MergeNew(entries); };
    InstallBrowseHostCallbacks(windows);
    const auto outcome = Import(settings, {}, [this] {
        if (orv::DeleteFile(Path(u"in/a.jpg"_s)))
            data->RemoveEntry(data->GetEntryForPath(Path(u"in/a.jpg"_s)), true);
        return true;
    });
    InstallBrowseHostCallbacks({});
    EXPECT_TRUE(told.IsEmpty());
    EXPECT_EQ(Find({.ratings = {4}}), std::set<std::string>{"a.jpg"}); // on the card
    EXPECT_EQ(data->GetEntryForPath(Path(u"in/a.jpg"_s))->GetAssetID(LoadMode::CatalogAgain), 0);
    EXPECT_EQ(outcome.problems.size(), 1U); // under another name it lacks the keyword
}

TEST_F(ImporterTest, WhoLooksAtTheCardSeesItsPicturesGo)
{
    Open();
    WritePicture("a.jpg");
    Put(u"card/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
    const DirEntryRefCountPtr shown = data->GetEntryForPath(Path(u"card/a.jpg"_s));
    ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(*data, CDirRefTable({shown}), {}));
    CDirRefTable gone;
    BrowseHostCallbacks windows;
    windows.OnDirEntriesDeleted = [&](const CDirRefTable& entries) { gone.AppendTable(entries); };
    InstallBrowseHostCallbacks(windows);
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    InstallBrowseHostCallbacks({});
    EXPECT_EQ(gone.Find(shown), 0);
}

// The import goes on with the picture, wherever it is and whatever it says by now.
TEST_F(ImporterTest, WhatPeopleDoWithAPictureThatHasJustComeStays)
{
    Open();
    WritePicture("a.jpg", 64);
    const QByteArray picture = *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s));
    const orv::FileTime typedDate = ParseMetadataDate(u"2001-01-01T12:00:00"_s);
    enum class Done { Nothing, Renamed, Described, DescribedAfterKill, Captioned, Retouched };
    for (const Done done :
        {Done::Nothing, Done::Renamed, Done::Described, Done::DescribedAfterKill, Done::Captioned, Done::Retouched}) {
        SCOPED_TRACE(int(done));
        Put(u"card/a.jpg"_s, picture);
        const DirEntryRefCountPtr original = data->GetEntryForPath(Path(u"card/a.jpg"_s));
        ASSERT_TRUE(CBrowseAndScanManager::ScanEntries(*data, CDirRefTable({original}), {}));
        ASSERT_TRUE(original->SetRating(4));
        const QString folder = u"in%1"_s.arg(int(done)), path = Path(folder + u"/a.jpg"_s);
        const QString newPath = done == Done::Renamed ? Path(folder + u"/b.jpg"_s) : path;
        ImportSettings settings = Into(folder);
        if (done == Done::DescribedAfterKill) {
            EXPECT_THAT(Import(settings).problems, IsEmpty());
            ForgetLastSteps(u"card/a.jpg"_s);
            EXPECT_TRUE(ApplyEdits(data->GetEntryForPath(path), {{MDSF_IPTC_HEADLINE, u"Mine"_s}}));
            EXPECT_TRUE(data->GetEntryForPath(path)->SetCatalogDate(typedDate));
        }
        settings.catalogDate = ImportSettings::CatalogDate::Fixed;
        settings.fixedDate = u"2026-06-14T12:00:00"_s;
        settings.deletesOriginals = true;
        settings.ownMetadata = Describe({{MDSF_IPTC_HEADLINE, u"Trip"_s}, {MDSF_DB_CAPTION, u"Lake"_s}});
        std::atomic<bool> hasCome = false;
        const auto problems = Import(settings, {}, [&] {
            if (!orv::FileExists(path) || hasCome.exchange(true))
                return true;
            const DirEntryRefCountPtr entry = data->GetEntryForPath(path);
            if (done == Done::Renamed && orv::RenameFile(path, newPath))
                data->EntryRenamed(entry, newPath);
            if (done == Done::Described)
                EXPECT_TRUE(ApplyEdits(entry, {{MDSF_IPTC_HEADLINE, u"Mine"_s}}));
            if (done == Done::Captioned)
                EXPECT_TRUE(entry->SetCaption(u"Mine"_s));
            if (done == Done::Retouched)
                Put(folder + u"/a.jpg"_s, picture + "retouched");
            return true;
        }).problems;
        const DirEntryRefCountPtr copy = data->GetEntryForPath(newPath);
        const bool isDescribed = done == Done::Described || done == Done::DescribedAfterKill;
        EXPECT_EQ(ToPlainText(ReadFromFile(*copy, MDSF_IPTC_HEADLINE)), isDescribed ? u"Mine"_s : u"Trip"_s);
        EXPECT_EQ(copy->GetCaption(LoadMode::CatalogAgain), done == Done::Captioned ? u"Mine"_s : u"Lake"_s);
        EXPECT_EQ(copy->GetRating(LoadMode::CatalogAgain), 4);
        EXPECT_EQ(copy->GetCatalogDate(LoadMode::CatalogAgain),
            done == Done::DescribedAfterKill ? typedDate : ParseMetadataDate(settings.fixedDate));
        EXPECT_EQ(Names(folder).size(), 1U);
        const bool staysOnCard = done == Done::Renamed || done == Done::Retouched;
        EXPECT_EQ(problems.size(), staysOnCard ? 1U : 0U);
        EXPECT_EQ(Names(u"card"_s).size(), staysOnCard ? 1U : 0U);
    }
}

TEST_F(ImporterTest, APictureThatIsJustBeingDescribedIsTurnedAfterwards)
{
    Open();
    ExifMetadata lies;
    lies.Add(ExifMetadataItem::Short(274, 8));
    WritePicture("a.jpg", 64);
    Put(u"card/a.jpg"_s, *orv::ReadWholeFile(Path(u"pictures/a.jpg"_s)));
    ASSERT_TRUE(WriteFileMetadata(Path(u"card/a.jpg"_s), {.exif = &lies}));
    const QByteArray original = *orv::ReadWholeFile(Path(u"card/a.jpg"_s));
    auto describing = std::make_optional<CPictureTurn>(data->GetEntryForPath(Path(u"in/a.jpg"_s)));
    auto import = std::async(std::launch::async, [&] { return Import(Into(u"in"_s)); });
    while (!orv::FileExists(Path(u"in/a.jpg"_s)) && import.wait_for(10ms) == std::future_status::timeout) { }
    EXPECT_EQ(import.wait_for(300ms), std::future_status::timeout);
    EXPECT_EQ(Read(u"in"_s), Files({{"a.jpg", original}}));
    describing.reset();
    EXPECT_THAT(import.get().problems, IsEmpty());
    EXPECT_NE(Read(u"in"_s), Files({{"a.jpg", original}}));
}

TEST_F(ImporterTest, PicturesComeAlsoWhileNoCatalogCanBeOpened)
{
    data = std::make_unique<CDataManager>(DataManagerInit());
    Put(u"card/a.jpg"_s, "picture");
    ImportMetadata metadata;
    metadata.categories = {{1}}; // from an earlier import
    ImportSettings settings = Into(u"in"_s);
    settings.ownMetadata = metadata.ToText();
    EXPECT_EQ(Import(settings).problems.size(), 1U);
    EXPECT_THAT(Names(u"in"_s), ElementsAre("a.jpg"));
}

// Settings of imports outlive categories, and catalogs. In another one numbers mean something else.
TEST_F(ImporterTest, CategoriesOfAnotherCatalogAreFoundByTheirNames)
{
    Open();
    Put(u"card/a.jpg"_s, "picture");
    CCategoryHelper& categories = *data->GetCategoryHelper();
    CDBCategoryRec water, lake, deleted;
    ASSERT_TRUE(categories.CreateCategory(0, u"Water"_s, water));
    ASSERT_TRUE(categories.CreateCategory(water.CAT_ID, u"Lake"_s, lake));
    ASSERT_TRUE(categories.CreateCategory(0, u"Deleted"_s, deleted));
    ASSERT_TRUE(categories.DeleteCategory(deleted.CAT_ID));
    const struct {
        QString catalog;
        std::vector<ImportMetadata::Category> remembered;
        std::vector<int64_t> given;
        QStringList told;
    } cases[] = {
        {data->GetCatalogPath(), {{lake.CAT_ID}, {deleted.CAT_ID, u"Deleted"_s}}, {lake.CAT_ID}, {}},
        {u"/another"_s, {{water.CAT_ID, u"Water\\Lake"_s}, {lake.CAT_ID, u"Sky"_s}}, {lake.CAT_ID}, {u"Sky"_s}},
        {u"/another"_s, {{water.CAT_ID}, {lake.CAT_ID}}, {}, {u"Categories"_s}}, // as earlier versions stored them
    };
    for (const auto& each : cases) {
        ImportSettings settings = Into(u"in %1"_s.arg(&each - cases));
        ImportMetadata metadata;
        metadata.categories = each.remembered;
        settings.ownMetadata = metadata.ToText(each.catalog);
        QStringList told;
        for (const auto& problem : Import(settings).problems)
            told << problem.name;
        EXPECT_EQ(told, each.told);
        const auto picture = data->GetEntryForPath(settings.destination + u"/a.jpg"_s);
        std::vector<int64_t> given;
        for (const auto& [id, status] : categories.GetEntryCategories(CDirRefTable({picture})))
            given.push_back(id);
        EXPECT_EQ(given, each.given);
        EXPECT_THAT(Import(settings).problems, IsEmpty()); // no picture is new, so none lacks them
    }
}

// A number at its end is cut off, and films have none.
TEST_F(ImporterTest, EachFileFindsAName)
{
    Open();
    for (const char* name : {"1/a.jpg", "2/a.jpg", "1/b.mp4", "2/b.mp4"})
        Put(u"card/"_s + QString::fromLatin1(name), name);
    Import(Into(u"in"_s), QString(300, u'x') + u'#');
    EXPECT_EQ(Names(u"in"_s).size(), 4U);
}

// Sidecars go by the name alone.
TEST_F(ImporterTest, NoPictureGetsTheSidecarOfAnother)
{
    Open();
    Put(u"card/a.CR2"_s, "canon");
    Put(u"card/a.dng"_s, "its copy"); // both have the one sidecar
    Put(u"card/a.xmp"_s, "lake");
    Put(u"card/1/b.CR2"_s, "first");
    Put(u"card/1/b.xmp"_s, "forest");
    Put(u"card/2/b.CR3"_s, "second");
    Put(u"card/3/c.jpg"_s, "exported");
    Put(u"card/3/c.xmp"_s, "by another program");
    Put(u"card/d.NEF"_s, "new");
    Put(u"card/d.XMP"_s, "snow");
    Put(u"in/d.nef"_s, "old");
    Put(u"in/d.xmp"_s, "sand");
    Put(u"in/a.NEF"_s, "nikon"); // may get a sidecar later
    Put(u"in/c.NEF"_s, "not exported");
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    const Files wanted{{"a.NEF", "nikon"}, {"a (2).CR2", "canon"}, {"a (2).dng", "its copy"}, {"a (2).xmp", "lake"},
        {"b.CR2", "first"}, {"b.xmp", "forest"}, {"b (2).CR3", "second"}, {"c.NEF", "not exported"},
        {"c (2).jpg", "exported"}, {"c (2).xmp", "by another program"}, {"d.nef", "old"}, {"d.xmp", "sand"},
        {"d (2).NEF", "new"}, {"d (2).XMP", "snow"}};
    EXPECT_EQ(Read(u"in"_s), wanted);
    EXPECT_THAT(Names(u"card"_s), IsEmpty());
}

TEST_F(ImporterTest, ASidecarStaysWhenItsCopyIsGone)
{
    Open();
    for (const char* name : {"a.CR2", "a.dng", "a.xmp", "b.CR2", "b.xmp"})
        Put(u"card/"_s + QString::fromLatin1(name), name);
    whenDeleted = [this](const QString& path) {
        const QString copy = u"in/"_s + orv::GetFileNamePart(orv::ReplaceFileExtension(path, u"xmp"_s));
        static_cast<void>(orv::DeleteFile(Path(copy)));
    };
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    Import(settings);
    EXPECT_THAT(Names(u"card"_s), IsSupersetOf({"a.xmp", "b.xmp"})); // mostly with the picture that came last
}

TEST_F(ImporterTest, NamesThatDifferInLetterCaseAreTwoPictures)
{
    Open();
    for (const char* name : {"a.jpg", "a.JPG", "A.jpg"})
        Put(u"card/"_s + QString::fromLatin1(name), name);
    EXPECT_THAT(Import(Into(u"in"_s), u"Trip"_s).problems, IsEmpty());
    EXPECT_EQ(Read(u"in"_s).size(), 3U);
}

// The sound was written after midnight.
TEST_F(ImporterTest, WhatWasSpokenAboutAPictureStaysWithIt)
{
    Open();
    Put(u"card/a.CR2"_s, "raw");
    Put(u"card/a.WAV"_s, "spoken");
    ASSERT_TRUE(orv::SetModifiedTime(Path(u"card/a.CR2"_s), orv::ToFileTime(QDateTime({2026, 6, 14}, {23, 59}))));
    ImportSettings settings = Into(u"in"_s);
    settings.subfolders = ImportSettings::Subfolders::PictureDay;
    settings.subfolder = u"YYYY-MM-DD"_s;
    settings.apart = ImportSettings::Apart::Raw;
    settings.apartFolder = u"RAW"_s;
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    EXPECT_THAT(Names(u"in"_s), UnorderedElementsAre("2026-06-14/RAW/a.CR2", "2026-06-14/RAW/a.WAV"));
}

TEST_F(ImporterTest, AJpegTellsTheDateOfACameraFileThatIsTooNewToBeRead)
{
    Open();
    WritePicture("a.jpg");
    const QString jpeg = Path(u"pictures/a.jpg"_s);
    ASSERT_TRUE(ApplyEdits(data->GetEntryForPath(jpeg),
        {{.tag = MDSF_EXIF_DATETIMEORIGINAL, .time = orv::ToFileTime(QDateTime({2026, 1, 31}, {12, 0}, Qt::UTC))}}));
    Put(u"card/a.jpg"_s, *orv::ReadWholeFile(jpeg));
    Put(u"card/a.CR2"_s, "raw");
    ImportSettings settings = Into(u"in"_s);
    settings.subfolders = ImportSettings::Subfolders::PictureDay;
    settings.subfolder = u"YYYY-MM-DD"_s;
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    EXPECT_THAT(Names(u"in"_s), ElementsAre("2026-01-31/a.CR2", "2026-01-31/a.jpg"));
}

TEST_F(ImporterTest, ACopiedFilmLiesUnderTheDayOnWhichItWasRecorded)
{
    Open();
    const QString film = u"/usr/share/forensics-samples/original-files/movie1/VID_20191220_170832.mp4"_s;
    ImportSettings settings = Into(u"in"_s);
    settings.subfolders = ImportSettings::Subfolders::PictureDay;
    settings.subfolder = u"YYYY-MM-DD"_s;
    for (const auto& [name, day] : {std::pair(u"card/copied.mp4"_s, 1), std::pair(u"card/late.mp4"_s, 21)}) {
        Put(name, *orv::ReadWholeFile(film));
        ASSERT_TRUE(orv::SetModifiedTime(Path(name), orv::ToFileTime(QDateTime({2019, 12, day}, {12, 0}))));
    }
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    const QDate recorded = QDateTime({2019, 12, 20}, {20, 8}, Qt::UTC).toLocalTime().date(); // in the east, the 21st
    EXPECT_THAT(Names(u"in"_s),
        ElementsAre(recorded.toString(Qt::ISODate).toStdString() + "/copied.mp4", "2019-12-21/late.mp4"));
}

TEST_F(ImporterTest, AnUnfinishedFileGoesWhenItsPulledDiskIsBack)
{
    Put(u"disk/a.jpg"_s, {});
    orv::CFileReplacement copy(Path(u"disk/b.jpg"_s));
    ASSERT_TRUE(copy.Open());
    const QString unfinished = orv::FromFileBytes(copy.TemporaryPath());
    OpenLedger().NoteUnfinished({unfinished});
    std::filesystem::rename(Path(u"disk"_s).toStdString(), Path(u"pulled"_s).toStdString());
    OpenLedger().Tidy();
    std::filesystem::rename(Path(u"pulled"_s).toStdString(), Path(u"disk"_s).toStdString());
    OpenLedger().Tidy();
    EXPECT_THAT(Names(u"disk"_s), ElementsAre("a.jpg"));
}

TEST_F(ImporterTest, TheFolderOfADiskThatIsPulledAmidAShotStaysEmpty)
{
    const std::string disk = home.path().toStdString() + "/disk";
    std::filesystem::create_directory(disk);
    if (std::system(("mount -t tmpfs none '" + disk + "' 2>/dev/null").c_str()) != 0)
        GTEST_SKIP() << "this user may not mount";
    const auto pull = [&] { return std::system(("umount -l '" + disk + "' 2>/dev/null").c_str()) == 0; };
    const auto unmount = qScopeGuard(pull);
    Open();
    Put(u"card/a.CR2"_s, "raw");
    Put(u"card/a.jpg"_s, "jpeg");
    ImportSettings settings = Into(u"disk/in"_s);
    settings.deletesOriginals = true;
    const auto goOn = [&] {
        if (std::error_code none; !std::filesystem::is_empty(disk + "/in", none)) // amid the first file
            pull();
        return true;
    };
    EXPECT_EQ(Import(settings, {}, goOn).problems.size(), 2U);
    EXPECT_THAT(Names(u"card"_s), ElementsAre("a.CR2", "a.jpg"));
    EXPECT_THAT(Names(u"disk"_s), IsEmpty());
}

TEST_F(ImporterTest, ACardIsKnownAgainInAnotherPlace)
{
    ImportFile file{u"/media/EOS/DCIM/a.jpg"_s, 5, orv::ToFileTime(QDateTime({2026, 6, 14}, {12, 0}, Qt::UTC))};
    CImportLedger(u"EOS"_s, u"/media/EOS"_s).Note(file, {.size = file.size, .modified = file.modified});
    const CImportLedger ledger(u"EOS"_s, u"/media/EOS1"_s);
    file.path = u"/media/EOS1/DCIM/a.jpg"_s;
    EXPECT_TRUE(ledger.Find(file));
    file.size = 6;
    EXPECT_FALSE(ledger.Find(file));
}

TEST_F(ImporterTest, WhatCameBeforeStaysKnownWhenItCannotBeReadForAWhile)
{
    const auto open = [] { return CImportLedger(u"EOS"_s, u"/media/EOS"_s); };
    const auto date = orv::ToFileTime(QDateTime({2026, 6, 14}, {12, 0}, Qt::UTC));
    const ImportFile before{u"/media/EOS/a.jpg"_s, 5, date}, now{u"/media/EOS/b.jpg"_s, 5, date};
    open().Note(before, {.size = 5, .modified = date});
    rlimit files{};
    ASSERT_EQ(getrlimit(RLIMIT_NOFILE, &files), 0);
    const rlimit none{0, files.rlim_max}; // the program has opened as many as it may
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &none), 0);
    CImportLedger ledger = open();
    ledger.Tidy([](const QString&) { return true; });
    ASSERT_EQ(setrlimit(RLIMIT_NOFILE, &files), 0);
    ledger.Note(now, {.size = 5, .modified = date});
    ledger.Tidy();
    EXPECT_TRUE(open().Find(before) && open().Find(now));
}

TEST_F(ImporterTest, AnotherPictureUnderAnOldNameIsNoCopy)
{
    Open();
    Put(u"card/a.jpg"_s, "mine");
    Import(Into(u"in"_s));
    Put(u"in/a.jpg"_s, "of another card"); // after the first was deleted
    Import(Into(u"in"_s));
    EXPECT_EQ(Read(u"in"_s), (Files{{"a.jpg", "of another card"}, {"a (2).jpg", "mine"}}));
}

TEST_F(ImporterTest, TheNextCardsPictureGetsNoStarsFromOneThatOthersTookAway)
{
    Open();
    const auto take = [&](const QString& date) { // they look alike
        WritePicture("a.jpg");
        ExifMetadata exif;
        exif.Add(ExifMetadataItem::Text(36867, date));
        ASSERT_TRUE(WriteFileMetadata(Entry("a.jpg")->GetPath(), {.exif = &exif}));
    };
    ASSERT_TRUE(orv::CreateFolders(Path(u"card/DCIM"_s)));
    take(u"2025:06:02 10:00:00"_s);
    ASSERT_TRUE(orv::RenameFile(Entry("a.jpg")->GetPath(), Path(u"card/DCIM/a.jpg"_s)));
    ASSERT_TRUE(orv::SetModifiedTime(Path(u"card/DCIM/a.jpg"_s), orv::ToFileTime(QDateTime({2025, 6, 2}, {10, 0}))));
    take(u"2024:05:01 10:00:00"_s);
    Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    ASSERT_TRUE(orv::RenameFile(Entry("a.jpg")->GetPath(), Path(u"away.jpg"_s)));
    EXPECT_EQ(Import(Into(u"pictures"_s)).imported.GetCount(), 1);
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 0);
}

TEST_F(ImporterTest, SecondCopiesNeedAFolderOfTheirOwn)
{
    Open();
    Put(u"card/a.jpg"_s, "picture");
    ImportSettings settings = Into(u"in"_s);
    settings.keepsBackup = true;
    settings.backup = Path(u"in/../in"_s);
    EXPECT_EQ(Import(settings).problems.size(), 1U);

    settings.backup = Path(u"backup"_s);
    EXPECT_THAT(Import(settings).problems, IsEmpty());
    EXPECT_TRUE(data->GetEntryForPath(settings.backup)->IsExcluded());
    EXPECT_FALSE(data->GetEntryForPath(settings.destination)->IsExcluded());
}

TEST_F(ImporterTest, AFolderIsNoCopyOfItself)
{
    Open();
    Put(u"card/a.jpg"_s, "picture");
    ImportSettings settings = Into(u"card"_s);
    settings.deletesOriginals = true;
    Import(settings);
    EXPECT_THAT(Read(u"card"_s), ElementsAre(std::pair<const std::string, QByteArray>("a (2).jpg", "picture")));
}

TEST_F(ImporterTest, WhatMayBeItsOwnCopyStays)
{
    Open();
    const QTemporaryDir share(u"/dev/shm/XXXXXX"_s); // as little as of a server's is known of where its files lie
    const auto info = orv::GetFileInfo(share.path());
    if (!info || info->device == orv::GetFileInfo(home.path())->device)
        GTEST_SKIP() << "needs a second file system";
    Put(u"in/a.jpg"_s, "there before");
    for (const auto kind : {ImportSource::Kind::Folder, ImportSource::Kind::Card}) { // a share may have "DCIM", too
        source = {kind, share.path(), u"share"_s};
        ASSERT_TRUE(orv::ReplaceFile(share.filePath(u"a.jpg"_s), "there before"));
        ASSERT_TRUE(orv::ReplaceFile(share.filePath(u"b.jpg"_s), "new"));
        ImportSettings settings = Into(u"in"_s);
        EXPECT_THAT(Import(settings).problems, IsEmpty());
        settings.deletesOriginals = true; // what an import has copied may go later
        EXPECT_EQ(Import(settings).problems.size(), 1U);
        EXPECT_TRUE(orv::FileExists(share.filePath(u"a.jpg"_s)));
        EXPECT_FALSE(orv::FileExists(share.filePath(u"b.jpg"_s)));
        EXPECT_THAT(Names(u"in"_s), ElementsAre("a.jpg", "b.jpg"));
        ASSERT_TRUE(orv::DeleteFile(Path(u"in/b.jpg"_s)));
    }
    // A folder of camera pictures on this computer, into a pool of disks that shows it, too.
    source.path = Path(u"card"_s);
    Put(u"card/a.jpg"_s, "there before");
    ImportSettings settings;
    settings.destination = share.path();
    settings.deletesOriginals = true;
    EXPECT_EQ(Import(settings).problems.size(), 1U);
    EXPECT_THAT(Names(u"card"_s), ElementsAre("a.jpg"));
}

// What can't be read stays, and leaves nothing behind. When it can, it gets the name of its shot.
TEST_F(ImporterTest, ABadCardCostsOnlyWhatIsBad)
{
    Open();
    Put(u"card/a.jpg"_s, "good");
    Put(u"card/b.jpg"_s, "bad one");
    Put(u"card/c.dng"_s, "bad one, too");
    Put(u"card/c.jpg"_s, "good one");
    ImportSettings settings = Into(u"in"_s);
    settings.deletesOriginals = true;
    const auto problems = Import(settings, u"Trip #"_s, [] { return true; }, {u"b.jpg"_s, u"c.dng"_s}).problems;
    ASSERT_EQ(problems.size(), 2U);
    EXPECT_EQ(problems[0].name, u"b.jpg"_s);
    EXPECT_THAT(Names(u"in"_s), ElementsAre("Trip 1.jpg", "Trip 3.jpg"));
    EXPECT_THAT(Names(u"card"_s), ElementsAre("b.jpg", "c.dng"));

    EXPECT_THAT(Import(settings, u"Trip #"_s).problems, IsEmpty());
    EXPECT_THAT(Names(u"in"_s), ElementsAre("Trip 1.jpg", "Trip 2.jpg", "Trip 3.dng", "Trip 3.jpg"));
}

TEST_F(ImporterTest, OnlyTheSamePictureWasImportedBefore)
{
    Open();
    const ImportSource folder{ImportSource::Kind::Folder, home.path(), {}};
    const auto at = [&](const QString& name, const QDateTime& date) {
        ImportItem item;
        item.path = Path(name);
        item.modified = orv::ToFileTime(date);
        return item;
    };
    const QDateTime taken({2026, 6, 14}, {12, 0}, Qt::UTC);
    for (const ImportItem& item : {at(u"a.jpg"_s, taken), at(u"a.jpg"_s, taken.addDays(9)), at(u"c.jpg"_s, {})})
        ASSERT_TRUE(CImportHistory(*data, folder).Add(item));

    const auto isKnown = [&](std::vector<ImportItem> items) {
        CImportHistory(*data, folder).MarkImported(items);
        std::vector<bool> known;
        for (const ImportItem& item : items)
            known.push_back(item.wasImported);
        return known;
    };
    const ImportItem inWinter = at(u"a.jpg"_s, taken.addSecs(-3600));
    EXPECT_THAT(isKnown({at(u"a.jpg"_s, taken), at(u"a.jpg"_s, taken.addDays(9)), at(u"a.jpg"_s, taken.addSecs(1)),
                    inWinter, at(u"a.jpg"_s, taken.addSecs(5 * 3600 + 45 * 60)), // in Nepal
                    at(u"a.jpg"_s, taken.addDays(-1)), at(u"b.jpg"_s, taken)}),
        ElementsAre(true, true, true, true, true, false, false));
    // Of another camera, one has such a date by chance.
    EXPECT_THAT(
        isKnown({inWinter, at(u"a.jpg"_s, taken.addSecs(60)), at(u"c.jpg"_s, {})}), ElementsAre(false, false, false));
}

TEST(ImportPresets, KeepTheRuleForDeleting)
{
    ImportSettings saved, read;
    saved.deletesOriginals = true;
    saved.deletion = {DeletionRule::Which::OlderThan, u"2026-06-10"_s};
    QJsonObject values = saved.ToJson();
    EXPECT_TRUE(Succeeded(read.FromJson(values)));
    EXPECT_EQ(read.ToJson(), values);
    values[u"Deletion"_s] = QJsonObject{{u"Which"_s, u"of a later version"_s}}; // it would delete all
    EXPECT_FALSE(Succeeded(read.FromJson(values)));
    values.remove(u"Deletion"_s); // of an earlier one
    EXPECT_TRUE(Succeeded(read.FromJson(values)));
    EXPECT_FALSE(read.deletion.SparesAny());
}

TEST(ImportNames, LeadNowhereElse)
{
    const std::pair<QString, QString> cases[] = {{u"../../etc"_s, u"-./-./etc"_s}, {u"/a//b/ "_s, u"a/b"_s},
        {u"Anna: \"Sea\"?"_s, u"Anna- -Sea--"_s}, {u"a\\b"_s, u"a/b"_s}, {u".trash"_s, u"-trash"_s}};
    for (const auto& [text, folder] : cases)
        EXPECT_EQ(MakeSafeSubfolder(text), folder);

    const QLocale before;
    for (const QLocale& locale : {QLocale(u"de_DE"_s), QLocale(u"ar_EG"_s), QLocale(u"fa_IR"_s)}) {
        QLocale::setDefault(locale);
        for (const auto& format : {u"yyyy/yyyy-mm-dd"_s, u"Y/YYYY-MM-DD"_s})
            EXPECT_EQ(FormatDateFolder({2026, 6, 14}, format), u"2026/2026-06-14"_s);
    }
    QLocale::setDefault(before);
}

} // namespace
