#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirEntryFactory.h"
#include "Common/Catalog/Folders/CPrivateFolderRoot.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CFileOpRequest.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Platform/Files.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Properties/CMetadataClipboard.h"
#include "Products/Mirell/Properties/CMetadataWriter.h"
#include "Products/Mirell/Properties/CMultiValueRichEditCtrl.h"
#include "Products/Mirell/Properties/CPropsControl.h"
#include "Products/Mirell/Properties/CPropsGroupContainer.h"
#include "Products/Mirell/Properties/CPropsMetadataView.h"
#include "Products/Mirell/Properties/MergedValues.h"
#include "Products/Mirell/Properties/PictureDensity.h"
#include "Products/Mirell/Properties/PresetEdits.h"
#include "Products/Mirell/Properties/PropsFacts.h"
#include "Products/Mirell/Start/EndSignals.h"

#include <QDialog>
#include <QDir>
#include <QImage>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QSignalSpy>
#include <QTemporaryDir>
#include <QTest>
#include <QTimer>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

// Pictures without a catalog: everything comes from their files.
class Properties : public testing::Test {
protected:
    DirEntryRefCountPtr AddPicture(const QString& name, const QString& caption, const QString& keywords)
    {
        const QString path = m_folder.filePath(name);
        QImage image(20, 10, QImage::Format_RGB32);
        image.fill(Qt::green);
        EXPECT_TRUE(image.save(path));
        CFieldChanges changes;
        for (const auto& [tag, text] :
            {std::pair(MDSF_IPTC_CAPTIONABSTRACT, caption), std::pair(MDSF_IPTC_KEYWORDS, keywords)}) {
            MetadataValue value;
            value.SetFromText(&CMetadataFieldDefn::GetBuiltIn(tag), text);
            changes.Add(value);
        }
        EXPECT_TRUE(WriteFieldChanges(path, changes));
        return m_dataManager.GetEntryForPath(path);
    }
    // As another reader finds it.
    QString Read(const QString& name, METADATA_TAG tag)
    {
        CDataManager other({});
        const MergedValueMap values
            = MergeValues(CDirRefTable({other.GetEntryForPath(m_folder.filePath(name))}), {tag}, other);
        return values.at(tag).GetText();
    }

    QTemporaryDir m_folder;
    CDataManager m_dataManager{{}};
};

TEST_F(Properties, TellsWhatPicturesShareAndWhereTheyDiffer)
{
    ASSERT_TRUE(QDir(m_folder.path()).mkdir(u"trip"_s));
    const CDirRefTable entries({m_dataManager.GetEntryForPath(m_folder.filePath(u"trip"_s)), // has no texts
        AddPicture(u"a.jpg"_s, u"Lake"_s, u"water, alps"_s), AddPicture(u"b.jpg"_s, u"Lake"_s, u"water"_s),
        AddPicture(u"c.png"_s, u"Lake"_s, u"water, boat"_s)});
    const MergedValueMap values
        = MergeValues(entries, {MDSF_IPTC_CAPTIONABSTRACT, MDSF_FILE_NAME, MDSF_IPTC_KEYWORDS}, m_dataManager);
    EXPECT_EQ(values.at(MDSF_IPTC_CAPTIONABSTRACT).GetText(), u"Lake"_s);
    EXPECT_TRUE(values.at(MDSF_FILE_NAME).differs);

    QStringList keywords;
    for (const auto& item : values.at(MDSF_IPTC_KEYWORDS).items)
        keywords += item.isPartial ? item.text + u'?' : item.text;
    EXPECT_EQ(keywords, QStringList({u"alps?"_s, u"boat?"_s, u"water"_s}));
}

using PropertiesFromCatalog = CatalogTest;

TEST_F(PropertiesFromCatalog, AKeywordThatIsTooLongForTheCatalogIsShownWholeAndCanGo)
{
    WritePicture("a.jpg");
    const QString keyword = u"ż"_s.repeated(200);
    Open();
    ASSERT_TRUE(ApplyEdits(Entry("a.jpg"), {{.tag = MDSF_IPTC_KEYWORDS, .added = {keyword, u"sea"_s}}}));
    Scan();
    Close();
    Open();
    const auto read = [&] {
        const CDirRefTable entries({Entry("a.jpg")});
        return MergeValues(entries, {MDSF_IPTC_KEYWORDS}, *data).at(MDSF_IPTC_KEYWORDS);
    };
    const MergedValue::Item shown = read().items.back();
    EXPECT_EQ(shown.text, keyword);
    ASSERT_TRUE(ApplyEdits(Entry("a.jpg"), {{.tag = MDSF_IPTC_KEYWORDS, .removed = {shown.text}}}));
    EXPECT_EQ(read().GetText(), u"sea"_s);
}

TEST_F(PropertiesFromCatalog, ACategoryThatOnlyAnotherProgramKnowsIsShown)
{
    WritePicture("a.jpg");
    Open();
    ASSERT_TRUE(ApplyEdits(Entry("a.jpg"), {{MDSF_IPTC_CATEGORY, u"NAT"_s}}));
    Scan();
    Close();
    Open();
    const MergedValueMap values = MergeValues(CDirRefTable({Entry("a.jpg")}), {MDSF_IPTC_CATEGORY}, *data);
    EXPECT_EQ(values.at(MDSF_IPTC_CATEGORY).GetText(), u"NAT"_s);
}

TEST_F(PropertiesFromCatalog, APictureThatOthersHaveRenamedKeepsItsStarsWhenATextIsWrittenIntoIt)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    std::filesystem::rename(Pictures("a.jpg"), Pictures("b.jpg"));
    ASSERT_TRUE(ApplyEdits(Entry("b.jpg"), {{MDSF_IPTC_CAPTIONABSTRACT, u"Lake"_s}})); // before any scan
    EXPECT_EQ(Entry("b.jpg")->GetRating(LoadMode::CatalogAgain), 4);
}

// One has its text, one was begun, one waits.
TEST_F(PropertiesFromCatalog, WhatIsAddedToCatalogTextsSurvivesAKillAndIsAddedOnce)
{
    const FieldEdit notes{MDSF_DB_NOTES, u"* in summer"_s, true};
    const std::vector<std::string> names{"a.jpg", "b.jpg", "c.jpg"};
    for (const std::string& name : names)
        WritePicture(name);
    Open();
    CDirRefTable entries;
    for (const std::string& name : names) {
        entries.Add(Entry(name));
        ASSERT_TRUE(ApplyEdits(Entry(name), {{MDSF_DB_NOTES, u"Lake"_s}}));
    }
    {
        CWriteNote note;
        note.Keep({entries, {notes}});
        for (const int begun : {0, 1})
            note.Begin(entries[begun]->GetPath(), {{QString::number(MDSF_DB_NOTES), u"Lake"_s}});
        ASSERT_TRUE(ApplyEdits(entries[0], {notes}));
    }
    ASSERT_EQ(CWriteNote::FindLeft().size(), 1);
    const auto note = std::make_shared<CWriteNote>(CWriteNote::FindLeft()[0]);
    CMetadataWriter(*data).WriteLeft(note, note->Read(*data));
    for (const DirEntryRefCountPtr& entry : entries)
        EXPECT_EQ(entry->GetNotes(LoadMode::CatalogAgain), u"Lake in summer"_s) << qPrintable(entry->GetName());
}

TEST_F(PropertiesFromCatalog, WhatIsTypedForAPrivatePictureIsNeverNoted)
{
    Open();
    const QString secrets = CPrivateFolderRoot::GetDataFolder() + u"/1"_s;
    data->GetEntryFactory().SetPrivatePath(secrets);
    const DirEntryRefCountPtr secret = data->GetEntryForPath(secrets + u"/0.zip/Trip/secret.jpg"_s);
    CWriteNote().Keep({CDirRefTable({secret}), {{MDSF_DB_NOTES, u"Rain"_s}}});
    EXPECT_EQ(CWriteNote::FindLeft(), QStringList());
}

TEST_F(PropertiesFromCatalog, AKeywordThatIsOnlyWrittenInAnotherWayStays)
{
    WritePicture("a.jpg");
    Open();
    const CDirRefTable pictures({Entry("a.jpg")});
    ASSERT_TRUE(ApplyAssignments(pictures, {.tag = MDSF_DB_KEYWORDS, .added = {u"dog<pets"_s, u"lake"_s}}, *data));
    ASSERT_TRUE(ApplyAssignments(
        pictures, {.tag = MDSF_DB_KEYWORDS, .added = {u"Dog"_s}, .removed = {u"dog<pets"_s, u"lake"_s}}, *data));
    EXPECT_EQ(MergeValues(pictures, {MDSF_DB_KEYWORDS}, *data).at(MDSF_DB_KEYWORDS).GetText(), u"dog"_s);
}

TEST_F(PropertiesFromCatalog, AFolderAmongThePicturesGetsNoStarsAndNoKeywords)
{
    WritePicture("a.jpg");
    WritePicture("below/b.jpg");
    Open();
    const CDirRefTable entries({Entry("below"), Entry("a.jpg")});
    { // waits for the end
        CMetadataWriter(*data).Write(
            {entries, {{MDSF_DB_RATING, u"3"_s}, {.tag = MDSF_DB_KEYWORDS, .added = {u"sea"_s}}}});
    }
    const auto read = [&](int i) { return MergeValues(CDirRefTable({entries[i]}), {MDSF_DB_KEYWORDS}, *data); };
    EXPECT_EQ(entries[1]->GetRating(LoadMode::CatalogAgain), 3);
    EXPECT_EQ(read(1).at(MDSF_DB_KEYWORDS).GetText(), u"sea"_s);
    EXPECT_EQ(entries[0]->GetRating(LoadMode::CatalogAgain), 0);
    EXPECT_EQ(read(0).at(MDSF_DB_KEYWORDS).GetText(), QString());
}

TEST_F(PropertiesFromCatalog, NothingTakesThePlaceOfATextThatCantBeRead)
{
    WritePicture("a.jpg");
    Open();
    const FieldEdit typed{.tag = MDSF_DB_NOTES, .text = u"* in summer"_s, .keepsOwnText = true};
    const FieldEdit city{.tag = MDSF_IPTC_CITY, .text = u"Bern"_s};
    CConnectionManager::Get().Retire(data->GetCatalogPath());
    const auto written = ApplyEdits(Entry("a.jpg"), {typed, city});
    ASSERT_FALSE(written);
    EXPECT_EQ(written.error().code, NotInCatalog);
    EXPECT_EQ(ToPlainText(ReadFromFile(*Entry("a.jpg"), MDSF_IPTC_CITY)), u"Bern"_s);
    EXPECT_EQ(Entry("a.jpg")->GetNotes(LoadMode::Loaded), QString());
}

TEST_F(PropertiesFromCatalog, PeopleLearnThatAFolderIsLeftOutOfTheCatalog)
{
    WritePicture("below/a.jpg");
    Open();
    ASSERT_TRUE(Entry("below")->SetExclusionState(true));
    const auto written = ApplyEdits(Entry("below/a.jpg"), {{MDSF_DB_NOTES, u"Rain"_s}});
    ASSERT_FALSE(written);
    EXPECT_EQ(written.error().message, orv::Str(122025, "The folder is kept out of the catalog.").toStdString());
    EXPECT_EQ(Entry("below/a.jpg")->GetNotes(LoadMode::Loaded), QString()) << "it would be shown all the same";
    EXPECT_FALSE(Entry("below/a.jpg")->IsMetadataPending(LoadMode::Loaded));
}

TEST_F(PropertiesFromCatalog, AfterAKillAnotherPictureOfTheSameNameGetsNothingUnasked)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    const CDirRefTable entries({Entry("a.jpg"), Entry("b.jpg"), Entry("below")});
    const FieldEdit notes{MDSF_DB_NOTES, u"Rain"_s}, keywords{.tag = MDSF_DB_KEYWORDS, .added = {u"wet"_s}};
    CWriteNote().Keep({entries, {notes, keywords}});
    CWriteNote().Keep({entries, {{MDSF_DB_CAPTION, u"Trip"_s}}});
    QImage image(30, 30, QImage::Format_RGB32); // of the next card
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(entries[1]->GetPath()));
    WritePicture("below/c.jpg"); // the folder is still the same

    const auto read = [&](int i) {
        return MergeValues(CDirRefTable({entries[i]}), {MDSF_DB_NOTES, MDSF_DB_KEYWORDS, MDSF_DB_CAPTION}, *data);
    };
    CMetadataWriter writer(*data);
    std::vector<CMetadataWriter::Failures> told;
    QObject::connect(&writer, &CMetadataWriter::Failed, [&told](const auto& failures) { told.push_back(failures); });
    std::vector<std::shared_ptr<CWriteNote>> left;
    for (const QString& path : CWriteNote::FindLeft())
        left.push_back(std::make_shared<CWriteNote>(path));
    for (const auto& note : left)
        writer.WriteLeft(note, note->Read(*data));
    ASSERT_TRUE(QTest::qWaitFor([&] { return told.size() == 2 && writer.GetState().total == 0; }));
    for (const auto& [tag, value] : read(1))
        EXPECT_EQ(value.GetText(), QString()) << tag;
    EXPECT_EQ(read(2).at(MDSF_DB_NOTES).GetText(), u"Rain"_s);

    for (const CMetadataWriter::Failures& failures : told) // "Try again"
        writer.Write(failures.job);
    ASSERT_TRUE(QTest::qWaitFor([&] { return writer.GetState().total == 0; }));
    for (const int i : {0, 1}) {
        const MergedValueMap values = read(i);
        EXPECT_EQ(values.at(MDSF_DB_NOTES).GetText(), u"Rain"_s);
        EXPECT_EQ(values.at(MDSF_DB_KEYWORDS).GetText(), u"wet"_s);
        EXPECT_EQ(values.at(MDSF_DB_CAPTION).GetText(), u"Trip"_s);
    }
}

// Their drive was away when the session ended, or others had written there, and no scan had looked yet.
TEST_F(PropertiesFromCatalog, WhatWaitsForARecordGoesIntoItsPictureAlone)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    Scan();
    const CDirRefTable entries({Entry("a.jpg"), Entry("b.jpg")});
    const std::vector<int64_t> ids{
        entries[0]->GetAssetID(LoadMode::Catalog), entries[1]->GetAssetID(LoadMode::Catalog)};
    std::filesystem::rename(Pictures("a.jpg"), Pictures("away"));
    CWriteNote().KeepForRecords({entries, {{MDSF_IPTC_HEADLINE, u"Rome"_s}}}, ids);
    std::filesystem::rename(Pictures("away"), Pictures("a.jpg"));
    WritePicture("b.jpg", 30); // of the next card

    ASSERT_EQ(CWriteNote::FindLeft().size(), 1);
    const auto note = std::make_shared<CWriteNote>(CWriteNote::FindLeft()[0]);
    CMetadataWriter writer(*data);
    QStringList refused;
    QObject::connect(&writer, &CMetadataWriter::Failed, [&refused](const auto& failures) {
        for (const DirEntryRefCountPtr& entry : failures.job.entries)
            refused += entry->GetName();
    });
    writer.WriteLeft(note, note->Read(*data));
    ASSERT_TRUE(QTest::qWaitFor([&] { return !refused.isEmpty() && writer.GetState().total == 0; }));
    EXPECT_EQ(refused, QStringList(u"b.jpg"_s));
    EXPECT_EQ(ToPlainText(ReadFromFile(*entries[0], MDSF_IPTC_HEADLINE)), u"Rome"_s);
    EXPECT_EQ(ToPlainText(ReadFromFile(*entries[1], MDSF_IPTC_HEADLINE)), QString());
}

TEST_F(PropertiesFromCatalog, NeitherDoesOneThatTookTheNameOfAPictureInWork)
{
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    const FieldEdit notes{MDSF_DB_NOTES, u"Rain"_s}, headline{MDSF_IPTC_HEADLINE, u"Lake"_s};
    const std::pair<DirEntryRefCountPtr, std::vector<FieldEdit>> cases[]
        = {{Entry("a.jpg"), {notes}}, {Entry("b.jpg"), {notes, headline}}};
    for (const auto& [entry, edits] : cases) {
        {
            CWriteNote note;
            note.Keep({CDirRefTable({entry}), edits});
            note.Begin(entry->GetPath()); // and here it was killed
        }
        QImage image(30, 30, QImage::Format_RGB32);
        image.fill(Qt::red);
        ASSERT_TRUE(image.save(entry->GetPath()));
        CMetadataWriter writer(*data);
        int told = 0;
        QObject::connect(&writer, &CMetadataWriter::Failed, [&told] { ++told; });
        const auto note = std::make_shared<CWriteNote>(CWriteNote::FindLeft().at(0));
        writer.WriteLeft(note, note->Read(*data));
        EXPECT_TRUE(QTest::qWaitFor([&] { return told == 1; })) << qPrintable(entry->GetName());
        EXPECT_EQ(entry->GetNotes(LoadMode::CatalogAgain), QString());
    }
}

TEST_F(Properties, OfAHugeSelectionOnlyMarksAreCompared)
{
    const CDirRefTable entries(CDirRefTable::Entries(MostCompared + 1, AddPicture(u"a.jpg"_s, u"Lake"_s, u"water"_s)));
    const MergedValueMap values = MergeValues(entries, {MDSF_IPTC_CAPTIONABSTRACT, MDSF_DB_RATING}, m_dataManager);
    EXPECT_TRUE(values.at(MDSF_IPTC_CAPTIONABSTRACT).differs) << "an empty field would say that none has a caption";
    EXPECT_FALSE(values.at(MDSF_DB_RATING).differs);
}

TEST_F(Properties, WritesEditsIntoEveryPictureAndNamesThoseThatFail)
{
    CDirRefTable entries({AddPicture(u"a.jpg"_s, u"Lake"_s, u"water, alps"_s),
        AddPicture(u"b.jpg"_s, u"Boat"_s, u"water"_s), AddPicture(u"gone.jpg"_s, u"Old"_s, u"water"_s)});
    ASSERT_TRUE(QFile::rename(entries[2]->GetPath(), m_folder.filePath(u"away.jpg"_s)));

    CMetadataWriter writer(m_dataManager);
    QSignalSpy finished(&writer, &CMetadataWriter::Progress);
    CMetadataWriter::Failures failures;
    QObject::connect(&writer, &CMetadataWriter::Failed, [&failures](const auto& told) { failures = told; });
    FieldEdit caption{MDSF_IPTC_CAPTIONABSTRACT, u"* in summer"_s, true};
    FieldEdit keywords{MDSF_IPTC_KEYWORDS};
    keywords.added = {u"2024"_s};
    keywords.removed = {u"water"_s};
    writer.Write({entries, {caption, keywords}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return !finished.isEmpty() && finished.last()[1].toInt() == 0; }));

    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Lake in summer"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Boat in summer"_s);
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_KEYWORDS), u"2024, alps"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_KEYWORDS), u"2024"_s);

    EXPECT_EQ(Read(u"away.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Old"_s);
    ASSERT_EQ(failures.job.entries.GetCount(), 1);
    EXPECT_EQ(failures.job.entries[0]->GetName(), u"gone.jpg"_s);
    EXPECT_EQ(failures.job.edits.size(), 2U);
}

TEST_F(Properties, ASecondAttemptGoesOnCountingWhereTheFirstFailed)
{
    const CDirRefTable entries({AddPicture(u"a.jpg"_s, {}, {}), AddPicture(u"b.jpg"_s, {}, {})});
    const QString away = m_folder.filePath(u"away"_s);
    ASSERT_TRUE(QFile::rename(entries[1]->GetPath(), away));
    CMetadataWriter writer(m_dataManager);
    std::optional<CMetadataWriter::Failures> failures;
    QObject::connect(&writer, &CMetadataWriter::Failed, [&failures](const auto& told) { failures = told; });
    FieldEdit edit{MDSF_IPTC_HEADLINE, u"Lake <01>"_s};
    edit.hasPlaceholders = true;
    writer.Write({entries, {edit}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return failures.has_value(); }));
    ASSERT_TRUE(QFile::rename(away, entries[1]->GetPath()));
    writer.Write(failures->job);
    ASSERT_TRUE(QTest::qWaitFor([&] { return writer.GetState().total == 0; }));
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_HEADLINE), u"Lake 01"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_HEADLINE), u"Lake 02"_s);
}

TEST_F(Properties, WhatCantBeWrittenWhenTheSessionEndsIsWrittenAtTheNextStart)
{
    const CDirRefTable entries({AddPicture(u"a.jpg"_s, {}, {})});
    const QString away = m_folder.filePath(u"away"_s);
    for (const QString& text : {u"Rome"_s, u"Pisa"_s}) {
        ASSERT_TRUE(QFile::rename(entries[0]->GetPath(), away));
        auto writer = std::make_unique<CMetadataWriter>(m_dataManager);
        writer->Write({entries, {{MDSF_IPTC_HEADLINE, text}}});
        if (text == u"Pisa"_s) { // the person was just asked about it
            bool hasEnded = false;
            QObject::connect(writer.get(), &CMetadataWriter::Failed, [&hasEnded] {
                QDialog question;
                QTimer::singleShot(0, [&hasEnded] { DismissDialogsThen([&hasEnded] { hasEnded = true; }); });
                question.exec();
            });
            ASSERT_TRUE(QTest::qWaitFor([&hasEnded] { return hasEnded; }));
        }
        writer.reset();
        ASSERT_TRUE(QFile::rename(away, entries[0]->GetPath()));

        ASSERT_EQ(CWriteNote::FindLeft().size(), 1);
        const auto note = std::make_shared<CWriteNote>(CWriteNote::FindLeft()[0]);
        CMetadataWriter(m_dataManager).WriteLeft(note, note->Read(m_dataManager));
        EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_HEADLINE), text);
        EXPECT_EQ(CWriteNote::FindLeft(), QStringList());
    }
}

TEST_F(Properties, WhatAKilledProgramHasNotWrittenIsWrittenAtItsNextStart)
{
    const CDirRefTable entries({AddPicture(u"a.jpg"_s, u"Lake"_s, {}), AddPicture(u"b.jpg"_s, u"Sea"_s, {}),
        AddPicture(u"c.jpg"_s, {}, {}), AddPicture(u"d.jpg"_s, {}, {})});
    FieldEdit edit{MDSF_IPTC_CAPTIONABSTRACT, u"* <01>"_s, true};
    edit.hasPlaceholders = true;
    const std::vector<FieldEdit> edits{
        edit, {MDSF_IPTC_BYLINE, u"* Smith; Carl"_s, true}, {MDSF_IPTC_HEADLINE, uR"(2 \* 3)"_s, true}};
    {
        CWriteNote note;
        note.Keep({entries, edits});
        note.Begin(entries[0]->GetPath());
        ASSERT_TRUE(ApplyEdits(entries[0], edits)); // and here it was killed
    }
    ASSERT_TRUE(QFile::remove(entries[2]->GetPath()));
    ASSERT_TRUE(ApplyEdits(entries[3], {{MDSF_IPTC_CAPTIONABSTRACT, u"By others"_s}}));

    const QStringList left = CWriteNote::FindLeft();
    ASSERT_EQ(left.size(), 1);
    const auto note = std::make_shared<CWriteNote>(left[0]);
    QStringList refused;
    {
        CMetadataWriter writer(m_dataManager);
        QObject::connect(&writer, &CMetadataWriter::Failed, [&refused](const auto& failures) {
            EXPECT_TRUE(failures.areChanged);
            for (const DirEntryRefCountPtr& entry : failures.job.entries)
                refused += entry->GetName();
        });
        writer.WriteLeft(note, note->Read(m_dataManager));
        ASSERT_TRUE(QTest::qWaitFor([&refused] { return !refused.isEmpty(); }));
    }
    EXPECT_EQ(refused, QStringList({u"c.jpg"_s, u"d.jpg"_s}));
    EXPECT_EQ(Read(u"d.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"By others"_s);
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Lake 01"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Sea 02"_s);
    EXPECT_EQ(CWriteNote::FindLeft(), QStringList());
}

TEST_F(Properties, EnterReplacesNothingThatOthersHaveChangedSince)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, {}, {});
    for (const bool areChanged : {false, true}) {
        QTimer::singleShot(0, [] { QTest::keyClick(QApplication::activeModalWidget(), Qt::Key_Return); });
        EXPECT_EQ(AskToWriteAgain(nullptr, {{CDirRefTable({picture}), {}}, {u"why"_s}, areChanged}), !areChanged);
    }
}

TEST_F(Properties, ATextThatWaitsForAnotherSurvivesAKillToo)
{
    const CDirRefTable entries({AddPicture(u"a.jpg"_s, u"Lake"_s, {}), AddPicture(u"b.jpg"_s, u"Sea"_s, {}),
        AddPicture(u"c.jpg"_s, u"Bay"_s, {})});
    const FieldEdit caption{MDSF_IPTC_CAPTIONABSTRACT, u"* in summer"_s, true}, headline{MDSF_IPTC_HEADLINE, u"Trip"_s};
    {
        CWriteNote first;
        first.Keep({entries, {caption}});
        first.Begin(entries[2]->GetPath());
        CWriteNote second;
        second.Keep({entries, {headline}});
        first.Begin(entries[0]->GetPath());
        first.Begin(entries[1]->GetPath());
        for (const DirEntryRefCountPtr& entry : entries)
            ASSERT_TRUE(ApplyEdits(entry, {caption}));
        first.End(entries[1]->GetPath()); // and here it was killed
    }
    {
        CMetadataWriter writer(m_dataManager);
        ASSERT_EQ(CWriteNote::FindLeft().size(), 2);
        std::vector<std::shared_ptr<CWriteNote>> notes;
        for (const QString& path : CWriteNote::FindLeft())
            notes.push_back(std::make_shared<CWriteNote>(path));
        for (const auto& note : notes)
            writer.WriteLeft(note, note->Read(m_dataManager));
    }
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Lake in summer"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Sea in summer"_s);
    EXPECT_EQ(Read(u"c.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Bay in summer"_s);
    for (const QString& name : {u"a.jpg"_s, u"b.jpg"_s, u"c.jpg"_s})
        EXPECT_EQ(Read(name, MDSF_IPTC_HEADLINE), u"Trip"_s) << name.toStdString();
}

TEST_F(Properties, WhatIsTypedRightAfterTheStartIsNewerThanWhatWasLeft)
{
    const CDirRefTable entries({AddPicture(u"a.jpg"_s, {}, {})});
    CWriteNote().Keep({entries, {{MDSF_IPTC_HEADLINE, u"Old"_s}}});
    {
        CMetadataWriter writer(m_dataManager), writerOfLeft(m_dataManager);
        CWriteNote::SetLeftAreQueued(false);
        writer.Write({entries, {{MDSF_IPTC_HEADLINE, u"New"_s}}});
        QTest::qSleep(50);
        const QStringList left = CWriteNote::FindLeft();
        EXPECT_EQ(left.size(), 1);
        const auto note = std::make_shared<CWriteNote>(left[0]);
        writerOfLeft.WriteLeft(note, note->Read(m_dataManager));
        CWriteNote::SetLeftAreQueued(true);
    }
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_HEADLINE), u"New"_s);
}

TEST_F(Properties, TextsThatEndTheProgramAgainAndAgainAreGivenUp)
{
    CWriteNote().Keep({CDirRefTable({AddPicture(u"a.jpg"_s, {}, {})}), {{MDSF_IPTC_HEADLINE, u"Trip"_s}}});
    const QStringList left = CWriteNote::FindLeft();
    ASSERT_EQ(left.size(), 1);
    {
        CWriteNote note(left[0]);
        EXPECT_EQ(CWriteNote::FindLeft(), QStringList()); // a drive that comes now doesn't have it written twice
        note.CountAttempt();
        note.Leave(); // in order
    }
    for (int start = 0; start < 3; ++start) {
        EXPECT_EQ(CWriteNote::FindLeft(), left);
        CWriteNote(left[0]).CountAttempt();
    }
    EXPECT_EQ(CWriteNote::FindLeft(), QStringList());
    CWriteNote(left[0]).Forget();
}

TEST_F(Properties, OfTwoWindowsTheLaterTextStays)
{
    CDirRefTable all;
    for (int i = 0; i < 30; ++i)
        all.Add(AddPicture(QString::number(i) + u".jpg"_s, {}, {}));
    {
        CMetadataWriter one(m_dataManager), other(m_dataManager);
        one.Write({all, {{MDSF_IPTC_HEADLINE, u"Trip"_s}}});
        other.Write({CDirRefTable({all[29]}), {{MDSF_IPTC_HEADLINE, u"Home"_s}}});
    }
    EXPECT_EQ(Read(u"28.jpg"_s, MDSF_IPTC_HEADLINE), u"Trip"_s);
    EXPECT_EQ(Read(u"29.jpg"_s, MDSF_IPTC_HEADLINE), u"Home"_s);
}

TEST_F(Properties, WhatIsTypedWhileAPictureMovesToAnotherDiskGoesAlong)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Old"_s, {});
    const QTemporaryDir otherDisk(u"/dev/shm/properties-XXXXXX"_s);
    CMetadataWriter writer(m_dataManager);
    bool isTyped = false;
    CFileOpRequest move(FileOpKind::Move);
    move.AddEntry(picture);
    move.targetFolder = m_dataManager.GetEntryForPath(otherDisk.path());
    move.decide = [&](const FileOpContext& context) {
        if (context.bytesDone > 0 && !std::exchange(isTyped, true)) {
            writer.Write({CDirRefTable({picture}), {{MDSF_IPTC_CAPTIONABSTRACT, u"New"_s}}});
            QTest::qSleep(200); // enough to write it into the old file
        }
        return FileOpAnswer::Continue;
    };
    ASSERT_EQ(move.Run(), FileOpResult::Done);
    if (!isTyped)
        GTEST_SKIP() << "there is no other disk";
    ASSERT_TRUE(QTest::qWaitFor([&] { return writer.GetState().total == 0; }));
    CDataManager other({});
    QString caption;
    EXPECT_TRUE(ReadFromFile(*other.GetEntryForPath(otherDisk.filePath(u"a.jpg"_s)), MDSF_IPTC_CAPTIONABSTRACT)
                    .GetText(caption));
    EXPECT_EQ(caption, u"New"_s);
    EXPECT_FALSE(QFile::exists(m_folder.filePath(u"a.jpg"_s)));
}

TEST_F(Properties, APictureAndALinkToItAreOnePicture)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"water"_s);
    ASSERT_TRUE(QFile::link(m_folder.filePath(u"a.jpg"_s), m_folder.filePath(u"link.jpg"_s)));
    const DirEntryRefCountPtr link = m_dataManager.GetEntryForPath(m_folder.filePath(u"link.jpg"_s));
    ASSERT_TRUE(link->Exists(false) && link->IsLink());
    { // waits for the end
        CMetadataWriter(m_dataManager)
            .Write({CDirRefTable({picture, link}), {{MDSF_IPTC_CAPTIONABSTRACT, u"* in summer"_s, true}}});
    }
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Lake in summer"_s);
}

TEST_F(Properties, AFolderAmongThePicturesNeedsNoText)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"water"_s);
    ASSERT_TRUE(QDir(m_folder.path()).mkdir(u"trip"_s));
    const DirEntryRefCountPtr folder = m_dataManager.GetEntryForPath(m_folder.filePath(u"trip"_s));
    CMetadataWriter writer(m_dataManager);
    const auto holding = writer.HoldFailures();
    writer.Write({CDirRefTable({folder, picture}), {{MDSF_IPTC_CAPTIONABSTRACT, u"Sea"_s}}});
    ASSERT_TRUE(QTest::qWaitFor([&] { return writer.GetState().total == 0; }));
    EXPECT_FALSE(writer.TellFailures());
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Sea"_s);
}

TEST_F(Properties, CancelStopsOnlyWhatWasHandedOverBefore)
{
    const CDirRefTable first({AddPicture(u"a.jpg"_s, u"Lake"_s, u"water"_s)});
    const CDirRefTable second({AddPicture(u"b.jpg"_s, u"Boat"_s, u"water"_s)});
    {
        CMetadataWriter writer(m_dataManager);
        for (int i = 0; i < 20; ++i)
            writer.Write({first, {{MDSF_IPTC_CAPTIONABSTRACT, QString::number(i)}}});
        writer.Cancel();
        writer.Write({second, {{MDSF_IPTC_CAPTIONABSTRACT, u"Typed later"_s}}});
    }
    EXPECT_NE(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"19"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"Typed later"_s);
}

TEST_F(Properties, SumsEverythingInAFolderOnceAndFollowsNoLinks)
{
    QDir folder(m_folder.path());
    ASSERT_TRUE(folder.mkpath(u"trip/day"_s) && QFile::link(m_folder.path(), m_folder.filePath(u"trip/day/up"_s)));
    for (const QString& name : {u"trip/a"_s, u"trip/day/b"_s}) {
        QFile file(m_folder.filePath(name));
        ASSERT_TRUE(file.open(QIODevice::WriteOnly) && file.resize(3 << 20));
    }
    QString size;
    SumFileSizes(CDirRefTable({m_dataManager.GetEntryForPath(m_folder.filePath(u"trip"_s))}),
        [&size](const QString& told) { size = told; }, {});
    EXPECT_EQ(size, orv::FormatByteSize(6 << 20));
}

TEST_F(Properties, TwoCreatorsDifferAndEachKeepsHisOwn)
{
    const CDirRefTable entries(
        {AddPicture(u"a.jpg"_s, u"Lake"_s, u"water"_s), AddPicture(u"b.jpg"_s, u"Lake"_s, u"water"_s)});
    ASSERT_TRUE(ApplyEdits(entries[0], {{MDSF_IPTC_BYLINE, u"Anna"_s}})
        && ApplyEdits(entries[1], {{MDSF_IPTC_BYLINE, u"Bert"_s}}));
    EXPECT_TRUE(MergeValues(entries, {MDSF_IPTC_BYLINE}, m_dataManager).at(MDSF_IPTC_BYLINE).differs);
    ASSERT_TRUE(ApplyEdits(entries[1], {{MDSF_IPTC_BYLINE, u"* Smith"_s, true}}));
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_BYLINE), u"Bert Smith"_s);
}

TEST_F(Properties, WhoCorrectsWhatWasAddedDoesntAddItAgain)
{
    const struct {
        METADATA_TAG tag;
        QString own, written, corrected, result;
    } cases[] = {
        {MDSF_IPTC_HEADLINE, u"Anna"_s, u"* Smitt"_s, u"* Smith"_s, u"Anna Smith"_s},
        {MDSF_IPTC_HEADLINE, u"Anna Smitt"_s, u"* Smitt"_s, u"* Smith"_s, u"Anna Smitt Smith"_s},
        {MDSF_IPTC_HEADLINE, {}, u"* Smitt"_s, u"* Smith"_s, u"Smith"_s},
        {MDSF_IPTC_HEADLINE, u"Lake"_s, u"<01> *, *?"_s, u"<01>: *"_s, u"01: Lake"_s},
        {MDSF_IPTC_HEADLINE, u"2 * 3"_s, u"*0"_s, u"*1"_s, u"2 * 31"_s},
        {MDSF_IPTC_BYLINE, u"Anna; Bert"_s, u"* Smitt; Car"_s, u"* Smith; Carl"_s, u"Anna Smith, Bert Smith, Carl"_s},
        {MDSF_IPTC_BYLINE, u"Anna; Bert"_s, u"*; Bert"_s, u"*; Carl"_s, u"Anna, Bert, Carl"_s},
        {MDSF_EXIF_ARTIST, u"Anna; Bert"_s, u"* Smitt; Car"_s, u"* Smith; Carl"_s, u"Anna Smith; Bert Smith; Carl"_s},
    };
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"water"_s);
    for (const auto& [tag, own, written, corrected, result] : cases) {
        FieldEdit first{.tag = tag, .text = written, .keepsOwnText = true, .hasPlaceholders = true}, second = first;
        second.text = corrected;
        second.written = written;
        for (const bool hasFailed : {false, true}) { // the first time: the file was write-protected
            ASSERT_TRUE(ApplyEdits(picture, {{tag, own}}) && (hasFailed || ApplyEdits(picture, {first}))
                && ApplyEdits(picture, {ToFieldEdit(ToJson(second))}));
            EXPECT_EQ(Read(u"a.jpg"_s, tag), result) << written.toStdString() << hasFailed;
        }
    }
}

// The catalog and other programs bring news at any moment.
TEST_F(Properties, FreshValuesLeaveAloneWhoeverIsAboutToType)
{
    QWidget window;
    auto* const control = MakePropsControl(m_dataManager.GetFieldDefinition(MDSF_IPTC_CAPTIONABSTRACT), &window);
    auto* const edit = control->findChild<QPlainTextEdit*>();
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const MetadataValue lake(&m_dataManager.GetFieldDefinition(MDSF_IPTC_CAPTIONABSTRACT), u"Lake"_s);
    const struct {
        MergedValue value;
        QKeySequence::StandardKey before;
        QString after;
    } cases[] = {{{{}, true}, QKeySequence::MoveToEndOfLine, u"*!"_s}, {{lake}, QKeySequence::SelectAll, u"!"_s},
        {{lake}, QKeySequence::MoveToStartOfLine, u"!Lake"_s}};
    for (const auto& [value, before, after] : cases) {
        const auto show = [&] {
            control->ShowValue(value);
            control->SetLocked(false);
        };
        show();
        edit->setFocus();
        QTest::keySequence(edit, before);
        show();
        QTest::keyClicks(edit, u"!"_s);
        EXPECT_EQ(edit->toPlainText(), after);
    }
    for (const int pictures : {1, 2}) {
        control->ShowLoading(pictures);
        QTest::keySequence(edit, QKeySequence::SelectAll);
        control->ShowValue({lake});
        QTest::keyClicks(edit, u"!"_s);
        EXPECT_EQ(edit->toPlainText(), u"!"_s);
    }

    const auto comeAndSee = [&](const MergedValue& before, const MergedValue& after) {
        edit->clearFocus();
        control->ShowValue(before);
        edit->setFocus();
        control->ShowValue(after);
        QTest::keyClicks(edit, u"!"_s);
        return edit->toPlainText();
    };
    EXPECT_EQ(comeAndSee({{}, true}, {lake}), u"Lake!"_s) << "the star of others was selected, not this text";
    control->ShowLoading(2);
    QTest::keySequence(edit, QKeySequence::MoveToEndOfLine);
    control->ShowValue({{}, true});
    QTest::keyClicks(edit, u"!"_s);
    EXPECT_EQ(edit->toPlainText(), u"*!"_s);
}

TEST_F(Properties, AfterEnterKeywordsStayWhereTheyWereTyped)
{
    QWidget window;
    auto* const control = MakePropsControl(m_dataManager.GetFieldDefinition(MDSF_DB_KEYWORDS), &window);
    auto* const edit = control->findChild<QPlainTextEdit*>();
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const struct {
        QString typed;
        int back; // letters from the end
        QStringList read;
        QString after; // "!"
    } cases[] = {
        {u"lake, dog < pets"_s, 0, {u"Dog"_s, u"lake"_s}, u"lake, Dog, !"_s}, // its shortest name
        {u"lake, dog"_s, 0, {u"boat"_s, u"Dog<Pets"_s, u"doghouse"_s, u"lake"_s},
            u"boat, doghouse, lake, Dog<Pets, !"_s},
        {u"lake, dog<pets"_s, 10, {u"dog"_s, u"lake"_s}, u"lake!, dog"_s},
        {u"lake, dog"_s, 5, {u"boat"_s, u"dog"_s, u"lake"_s}, u"boat, lake!, dog"_s},
    };
    for (const auto& [typed, back, read, after] : cases) {
        MergedValue value;
        for (const QString& keyword : read)
            value.items.push_back({keyword});
        const auto show = [&](CPropsControl::Pictures pictures) {
            control->ShowValue(value, pictures);
            control->SetLocked(false);
        };
        control->ShowValue({});
        edit->setFocus();
        edit->setPlainText(typed);
        QTextCursor caret = edit->textCursor();
        caret.setPosition(static_cast<int>(typed.size()) - back);
        edit->setTextCursor(caret);
        control->GoOn();
        show(CPropsControl::Pictures::Same);
        QTest::keyClicks(edit, u"!"_s);
        EXPECT_EQ(edit->toPlainText(), after);
        show(CPropsControl::Pictures::Others);
        EXPECT_EQ(edit->toPlainText(), read.join(u", "_s) + u", "_s);
    }
}

TEST_F(Properties, TheListOfKnownKeywordsGivesWhatItShowsAsChosen)
{
    QWidget window;
    auto* const field = new CMultiValueRichEditCtrl(&window);
    auto* const next = new QLineEdit(&window);
    field->SetKnownValues({u"Hill"_s, u"Star"_s, u"Sunset<Nature"_s, u"Sun"_s, u"Apple pie"_s, u"Apple<Fruit"_s});
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const auto type = [&](const QString& text, const std::vector<Qt::Key>& keys) {
        field->setFocus();
        field->setPlainText({});
        QTest::keyClicks(field, text);
        for (const Qt::Key key : keys) {
            QWidget* const list = QApplication::activePopupWidget();
            QTest::keyClick(list ? list : field, key);
        }
        return field->toPlainText();
    };
    EXPECT_EQ(type(u"hil"_s, {Qt::Key_Down, Qt::Key_Return}), u"Hill"_s);
    EXPECT_EQ(type(u"sta"_s, {Qt::Key_Escape}), u"sta"_s);
    EXPECT_EQ(type(u"sta"_s, {Qt::Key_Tab}), u"Star"_s);
    EXPECT_TRUE(next->hasFocus());
    for (const QString& whole : {u"sun"_s, u"Sun"_s})
        EXPECT_EQ(type(whole, {Qt::Key_Tab}), u"Sun"_s);
    EXPECT_EQ(type(u"apple"_s, {Qt::Key_Tab}), u"Apple<Fruit"_s);
}

TEST_F(Properties, AfterEnterATextThatOthersChangeInSomePicturesIsntReplacedThere)
{
    QWidget window;
    auto* const control = MakePropsControl(m_dataManager.GetFieldDefinition(MDSF_IPTC_CAPTIONABSTRACT), &window);
    auto* const edit = control->findChild<QPlainTextEdit*>();
    window.show();
    window.activateWindow();
    ASSERT_TRUE(QTest::qWaitForWindowActive(&window));
    const MergedValue lake{{&m_dataManager.GetFieldDefinition(MDSF_IPTC_CAPTIONABSTRACT), u"Lake"_s}};
    for (const bool hadAll : {true, false}) { // else one of them refused it, and the person corrects it in the others
        control->ShowValue({});
        edit->setFocus();
        QTest::keyClicks(edit, u"Lake"_s);
        control->GoOn();
        if (hadAll)
            control->ShowValue(lake, CPropsControl::Pictures::Same);
        for (int i = 0; i < 2; ++i) // there is always more news
            control->ShowValue({{}, true}, CPropsControl::Pictures::Same);
        QTest::keyClicks(edit, u"!"_s);
        EXPECT_EQ(edit->toPlainText(), hadAll ? u"*!"_s : u"Lake!"_s);
        EXPECT_EQ(control->GetEdit().keepsOwnText, hadAll);
    }
}

// Other programs write " Anna" and no-break spaces; the text gives them back without.
TEST_F(Properties, AKeywordOfSomePicturesIsntGivenToAllWhenAnotherIsTyped)
{
    QWidget window;
    auto* const control = MakePropsControl(m_dataManager.GetFieldDefinition(MDSF_IPTC_KEYWORDS), &window);
    auto* const edit = control->findChild<QPlainTextEdit*>();
    const QString old = u"Old\u00A0Town"_s;
    control->ShowValue({{}, false, {{u" Anna"_s, true}, {u"Bert "_s, true}, {old, true}, {u"boat"_s}}});
    edit->appendPlainText(u"Rome"_s);
    EXPECT_EQ(control->GetEdit().added, QStringList(u"Rome"_s));
    EXPECT_EQ(control->GetEdit().removed, QStringList());
    edit->appendPlainText(u"Anna"_s);
    EXPECT_EQ(control->GetEdit().added, QStringList({u"Anna"_s, u"Rome"_s})) << "typed once more: all get it";
    edit->setPlainText(u"Old Town, boat"_s);
    EXPECT_EQ(control->GetEdit().added, QStringList());
    EXPECT_EQ(control->GetEdit().removed, QStringList({u" Anna"_s, u"Bert "_s})) << "as the files have them";
}

TEST_F(Properties, TypedTextsMeanEachPicturesOwnValues)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"<01> of *"_s, u"lake, boat"_s);
    const QString name = GetFieldPlaceholder(MDSF_FILE_NAME);
    const FieldEdit caption{.tag = MDSF_IPTC_CAPTIONABSTRACT,
        .text = u"<01> "_s + name + uR"( * \*)"_s,
        .keepsOwnText = true,
        .hasPlaceholders = true};
    ASSERT_TRUE(ApplyEdits(picture, {caption}, 6));
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), u"07 a.jpg <01> of * *"_s);
}

TEST_F(Properties, APresetGivesOneCreatorWhateverIsInTheName)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"boat"_s);
    CMetadataPreset preset;
    const auto fields = CMetadataPreset::GetFields();
    const auto creator = std::ranges::find(fields, MDSF_IPTC_BYLINE, &CMetadataPreset::Field::tag) - fields.begin();
    for (const QString& name : {u"Smith, Anna"_s, QString()}) {
        preset.values[static_cast<size_t>(creator)].text = name;
        const std::vector<FieldEdit> edits = MakePresetEdits(preset, m_dataManager);
        ASSERT_EQ(edits.size(), 1U);
        EXPECT_EQ(edits[0].text, name) << "the pane fills its row with this";
        ASSERT_TRUE(ApplyEdits(picture, edits));
        const MergedValueMap values = MergeValues(CDirRefTable({picture}), {MDSF_IPTC_BYLINE}, m_dataManager);
        EXPECT_EQ(values.at(MDSF_IPTC_BYLINE).GetText(), name);
        EXPECT_EQ(values.at(MDSF_IPTC_BYLINE).items.size(), name.isEmpty() ? 0U : 1U);
    }
}

TEST_F(Properties, WhatStandsInTwoFieldsIsChangedInBoth)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"boat"_s);
    std::vector<FieldEdit> edits{{MDSF_IPTC_CAPTIONABSTRACT, u"Storm"_s}, {MDSF_IPTC_COPYRIGHTNOTICE, u"Anna"_s},
        {MDSF_EXIF_COPYRIGHT, u"Bert"_s}};
    AddPairedFields(edits);
    ASSERT_TRUE(ApplyEdits(picture, edits));
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_EXIF_IMAGEDESCRIPTION), u"Storm"_s);
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_EXIF_COPYRIGHT), u"Bert"_s) << "somebody said so";
}

TEST_F(Properties, APresetWithADateLeavesAloneWhenEachPictureWasTaken)
{
    CMetadataPreset preset;
    for (size_t i = 0; i < preset.values.size(); ++i)
        if (const METADATA_TAG tag = CMetadataPreset::GetFields()[i].tag; tag == MDSF_IPTC_DATETIMECREATED)
            preset.values[i].isDated = true;
        else if (tag == MDSF_IPTC_COPYRIGHTNOTICE)
            preset.values[i].text = u"Anna"_s;
    const auto getFields = [](const std::vector<FieldEdit>& edits) {
        std::vector<METADATA_TAG> fields;
        for (const FieldEdit& edit : edits)
            fields.push_back(edit.tag);
        return fields;
    };
    const auto areThose
        = testing::UnorderedElementsAre(MDSF_IPTC_DATETIMECREATED, MDSF_IPTC_COPYRIGHTNOTICE, MDSF_EXIF_COPYRIGHT);
    EXPECT_THAT(getFields(MakeWholePresetEdits(preset, m_dataManager)), areThose);
    for (const std::vector<METADATA_TAG>& rows : {std::vector<METADATA_TAG>{MDSF_EXIF_DATETIMEORIGINAL},
             {MDSF_EXIF_DATETIMEORIGINAL, MDSF_IPTC_DATETIMECREATED}}) {
        CPropsGroupContainer page(m_dataManager);
        page.SetFields(rows, u"Test"_s);
        page.TakeEdits(MakePresetEdits(preset, m_dataManager));
        EXPECT_THAT(getFields(page.GetEdits()), areThose) << "filled in to be looked at first";
        page.FindRow(rows.back())->TakeEdit({.tag = rows.back(), .time = orv::FileTime{}});
        EXPECT_THAT(getFields(page.GetEdits()), testing::Contains(MDSF_EXIF_DATETIMEORIGINAL)) << "typed by hand";
    }
}

TEST_F(Properties, WhoClearsTheCamerasTextKeepsTheCaptions)
{
    for (const bool hasBothRows : {false, true})
        for (const auto& [ofCamera, left] : {std::pair(u"DIGITAL CAMERA"_s, u"Lake"_s), {u"Lake"_s, QString()}}) {
            const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"boat"_s);
            ASSERT_TRUE(ApplyEdits(picture, {{MDSF_EXIF_IMAGEDESCRIPTION, ofCamera}}));
            std::vector<METADATA_TAG> rows{MDSF_EXIF_IMAGEDESCRIPTION};
            if (hasBothRows)
                rows.push_back(MDSF_IPTC_CAPTIONABSTRACT);
            CPropsGroupContainer page(m_dataManager);
            page.SetFields(rows, u"Test"_s);
            page.ShowValues(MergeValues(CDirRefTable({picture}), rows, m_dataManager));
            page.FindRow(MDSF_EXIF_IMAGEDESCRIPTION)->findChild<QPlainTextEdit*>()->clear();
            ASSERT_TRUE(ApplyEdits(picture, page.GetEdits()));
            EXPECT_EQ(Read(u"a.jpg"_s, MDSF_EXIF_IMAGEDESCRIPTION), QString());
            EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_CAPTIONABSTRACT), left);
        }
}

TEST_F(Properties, WhoClearsACaptionOrANameFindsNothingInItsPlace)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"boat"_s);
    FieldEdit creators{MDSF_IPTC_BYLINE};
    creators.added = {u"Anna"_s, u"Bert"_s};
    for (const auto& cleared :
        {std::vector{MDSF_IPTC_CAPTIONABSTRACT, MDSF_IPTC_BYLINE}, {MDSF_EXIF_IMAGEDESCRIPTION, MDSF_EXIF_ARTIST}}) {
        ASSERT_TRUE(ApplyEdits(picture,
            {{MDSF_EXIF_IMAGEDESCRIPTION, u"DIGITAL CAMERA"_s}, {MDSF_EXIF_ARTIST, u"Anna; Bert"_s}, creators}));
        std::vector<FieldEdit> edits;
        for (const METADATA_TAG tag : cleared)
            edits.push_back({.tag = tag, .isWholeList = true});
        AddPairedFields(edits);
        ASSERT_TRUE(ApplyEdits(picture, edits));
        for (const METADATA_TAG tag :
            {MDSF_IPTC_CAPTIONABSTRACT, MDSF_EXIF_IMAGEDESCRIPTION, MDSF_IPTC_BYLINE, MDSF_EXIF_ARTIST})
            EXPECT_EQ(Read(u"a.jpg"_s, tag), QString()) << tag;
    }
}

TEST_F(Properties, WhatIsPastedStandsInBothFields)
{
    const DirEntryRefCountPtr from = AddPicture(u"a.jpg"_s, u"Lake"_s, u"boat"_s),
                              to = AddPicture(u"b.jpg"_s, u"Storm"_s, u"sea"_s);
    ASSERT_TRUE(ApplyEdits(from,
        {{.tag = MDSF_IPTC_BYLINE, .added = {u"Anna"_s, u"Bert"_s}, .isWholeList = true},
            {.tag = MDSF_IPTC_SUPPLEMENTALCATEGORIES, .added = {u"Travel"_s}}}));

    CMetadataClipboard clipboard;
    clipboard.Copy(MergeValues(CDirRefTable({from}), CMetadataClipboard::GetTags(), m_dataManager), {});
    ASSERT_TRUE(ApplyEdits(to, clipboard.GetEdits()));
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_EXIF_IMAGEDESCRIPTION), u"Lake"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_BYLINE), u"Anna, Bert"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_EXIF_ARTIST), u"Anna; Bert"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_KEYWORDS), u"boat, sea"_s) << "a picture keeps its own";
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_SUPPLEMENTALCATEGORIES), u"Travel"_s);
}

TEST_F(PropertiesFromCatalog, NoPictureGetsAnothersDatesWithWhatIsPasted)
{
    const std::vector<METADATA_TAG> dates{MDSF_DB_DATE, MDSF_EXIF_DATETIMEORIGINAL, MDSF_IPTC_DATETIMECREATED};
    WritePicture("a.jpg");
    WritePicture("b.jpg");
    Open();
    const CDirRefTable from({Entry("a.jpg")}), to({Entry("b.jpg")});
    for (const METADATA_TAG date : dates) {
        ASSERT_TRUE(ApplyEdits(from[0], {{.tag = date, .time = orv::ToFileTime({{2024, 6, 1}, {12, 0}, Qt::UTC})}}));
        ASSERT_TRUE(ApplyEdits(to[0], {{.tag = date, .time = orv::ToFileTime({{2024, 5, 1}, {12, 0}, Qt::UTC})}}));
    }
    ASSERT_TRUE(ApplyEdits(from[0], {{MDSF_DB_NOTES, u"Lake"_s}}));
    const auto read = [&] {
        QStringList texts;
        for (const auto& [date, value] : MergeValues(to, dates, *data))
            texts += value.GetText();
        return texts;
    };
    const QStringList before = read();

    CMetadataClipboard clipboard;
    clipboard.Copy(MergeValues(from, CMetadataClipboard::GetTags(), *data), {});
    ASSERT_TRUE(ApplyEdits(to[0], clipboard.GetEdits()));
    EXPECT_EQ(to[0]->GetNotes(LoadMode::CatalogAgain), u"Lake"_s);
    EXPECT_EQ(read(), before);
}

TEST_F(Properties, CreatorsAreSeveralPersonsForOtherProgramsToo)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, {}, {});
    const std::vector<METADATA_TAG> rows{MDSF_IPTC_BYLINE};
    struct {
        QString typed;
        QStringList written;
        bool keepsOwn = false;
    } const cases[] = {{u"Smith, John"_s, {u"Smith, John"_s}}, {u"Smith, John;Anna ;"_s, {u"Smith, John"_s, u"Anna"_s}},
        {u"*; Bert"_s, {u"Smith, John"_s, u"Anna"_s, u"Bert"_s}, true}};
    for (const auto& [typed, written, keepsOwn] : cases) {
        std::vector<FieldEdit> edits{
            {.tag = MDSF_IPTC_BYLINE, .text = typed, .keepsOwnText = keepsOwn, .isWholeList = true}};
        AddPairedFields(edits);
        ASSERT_TRUE(ApplyEdits(picture, edits));
        QStringList creators;
        ReadFromFile(*picture, MDSF_IPTC_BYLINE).GetStrings(creators);
        EXPECT_EQ(creators, written);
        CPropsGroupContainer page(m_dataManager);
        page.SetFields(rows, u"Test"_s);
        page.ShowValues(MergeValues(CDirRefTable({picture}), rows, m_dataManager));
        EXPECT_EQ(page.FindRow(MDSF_IPTC_BYLINE)->findChild<QPlainTextEdit*>()->toPlainText(), written.join(u"; "_s));
    }
}

TEST_F(Properties, ValuesWithSeparatorsAreReplacedAndTheOthersStay)
{
    const DirEntryRefCountPtr picture = AddPicture(u"a.jpg"_s, u"Lake"_s, u"boat"_s);
    ASSERT_TRUE(ApplyEdits(picture, {{.tag = MDSF_IPTC_KEYWORDS, .added = {u"rome, italy; 2024"_s}}}));
    ASSERT_TRUE(ApplyEdits(picture, {{.tag = MDSF_IPTC_KEYWORDS, .separator = u'_'}}));
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_KEYWORDS), u"boat, rome_ italy_ 2024"_s);
}

TEST_F(Properties, AKeywordChosenWhileThePictureIsStillReadIsAddedToItsOwn)
{
    const CDirRefTable pictures(
        {AddPicture(u"a.jpg"_s, u"Lake"_s, u"boat"_s), AddPicture(u"b.jpg"_s, u"Lake"_s, u"pier"_s)});
    const std::vector<METADATA_TAG> rows{MDSF_IPTC_KEYWORDS};
    CPropsGroupContainer page(m_dataManager);
    page.SetFields(rows, u"Test"_s);
    page.ShowLoading(2);
    QTimer::singleShot(0, [&] {
        QWidget* list = QApplication::activeModalWidget();
        page.ShowValues(MergeValues(pictures, rows, m_dataManager));
        QTest::keyClicks(list->findChild<QLineEdit*>(), u"pier"_s);
        static_cast<QDialog*>(list)->accept();
    });
    page.FindRow(MDSF_IPTC_KEYWORDS)->findChild<QToolButton*>()->click();
    for (const DirEntryRefCountPtr& picture : pictures)
        ASSERT_TRUE(ApplyEdits(picture, page.GetEdits()));
    EXPECT_EQ(Read(u"a.jpg"_s, MDSF_IPTC_KEYWORDS), u"boat, pier"_s);
    EXPECT_EQ(Read(u"b.jpg"_s, MDSF_IPTC_KEYWORDS), u"pier"_s);
}

TEST_F(Properties, TellsTheResolutionOfFilesWithoutExifData)
{
    for (const QString& name : {u"a.png"_s, u"a.bmp"_s, u"a.jpg"_s}) {
        QImage image(600, 300, QImage::Format_RGB32);
        image.fill(Qt::green);
        image.setDotsPerMeterX(11811); // 300 per inch
        image.setDotsPerMeterY(5906);
        ASSERT_TRUE(image.save(m_folder.filePath(name)));
        const PictureDensity density = ReadPictureDensity(m_folder.filePath(name));
        EXPECT_NEAR(density.x, 300, 0.5) << name.toStdString();
        EXPECT_NEAR(density.y, 150, 0.5) << name.toStdString();
    }
    const auto write = [&](const QString& name, qint64 at, const QByteArray& bytes) {
        QFile file(m_folder.filePath(name));
        EXPECT_TRUE(file.open(QIODevice::ReadWrite) && file.seek(at) && file.write(bytes) == bytes.size());
        file.close();
        return ReadPictureDensity(file.fileName()).x;
    };
    EXPECT_EQ(write(u"a.bmp"_s, 38, QByteArray(8, '\xFF')), 0); // −1
    const QByteArray resolution = QByteArray::fromHex("3842494D03ED000000000010012C0000000100010096000000010001");
    EXPECT_EQ(write(u"a.psd"_s, 0, "8BPS" + QByteArray(30, '\0') + resolution), 300);
}

TEST_F(Properties, ViewsKeepTheirFieldsInTheOrderOfThePage)
{
    const CPropsMetadataView view{{MDSF_DB_NOTES, MDSF_IPTC_HEADLINE, MDSF_IPTC_OBJECTNAME}, false};
    ASSERT_TRUE(view.Save(u"Press"_s));
    EXPECT_EQ(CPropsMetadataView::Load(u"Press"_s),
        (CPropsMetadataView{{MDSF_IPTC_OBJECTNAME, MDSF_IPTC_HEADLINE, MDSF_DB_NOTES}, false}));
    EXPECT_TRUE(CPropsMetadataView::GetViewNames().contains(u"Press"_s));
    for (const QString& refused : {uR"(a\b)"_s, QString()})
        EXPECT_FALSE(view.Save(refused)) << refused.toStdString();
    const CPropsMetadataView nothing{{}, true};
    ASSERT_TRUE(nothing.Save(u"Press"_s));
    EXPECT_EQ(CPropsMetadataView::Load(u"Press"_s), nothing);
    EXPECT_TRUE(CPropsMetadataView::GetViewNames().contains(u"Press"_s));
    EXPECT_TRUE(CPropsMetadataView::Remove(u"Press"_s));
    EXPECT_FALSE(CPropsMetadataView::GetViewNames().contains(u"Press"_s));
}

} // namespace
