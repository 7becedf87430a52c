#include "Common/Catalog/Browse/CBrowseAndScanManager.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Records/CDBAssetRec.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/CDIBPtr.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/Utils/ComboHistory.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/View/CEditDIBView.h"
#include "Products/Mirell/Batch/Pipeline/RunBatch.h"
#include "Products/Mirell/BatchTools/Dates/CDateRun.h"
#include "Products/Mirell/BatchTools/Exposure/CFilterDialog.h"
#include "Products/Mirell/BatchTools/Files/ChangeFiles.h"
#include "Products/Mirell/BatchTools/Metadata/CApplyContext.h"
#include "Products/Mirell/BatchTools/Metadata/CFieldRow.h"
#include "Products/Mirell/BatchTools/Metadata/CMetadataRun.h"
#include "Products/Mirell/BatchTools/Profiles/ProfileStep.h"
#include "Products/Mirell/BatchTools/Tools.h"
#include "Products/Mirell/BatchTools/Turning/CTurnRun.h"
#include "Products/Mirell/Properties/FieldEdit.h"

#include <QComboBox>
#include <QImage>
#include <QPainter>
#include <QTabBar>
#include <QTemporaryDir>
#include <QTest>
#include <QTimeZone>

#include <gmock/gmock.h>

#include <thread>

using namespace Qt::StringLiterals;
using testing::ElementsAre;

namespace {

orv::FileTime Wall(const QString& text)
{
    return ParseMetadataDate(text);
}

struct QuietHost final : IBatchHost { };

// A picture in a catalog of its own.
class BatchTools : public testing::Test {
protected:
    BatchTools()
    {
        EXPECT_TRUE(m_data.ConnectCatalog());
        EXPECT_TRUE(QDir(m_folder.path()).mkdir(u"pictures"_s));
        QImage image(20, 10, QImage::Format_RGB32);
        image.fill(Qt::green);
        EXPECT_TRUE(image.save(Path()));
        m_entry = m_data.GetEntryForPath(Path());
    }
    [[nodiscard]] QString Path() const { return m_folder.filePath(u"pictures/a.jpg"_s); }

    QStringList Apply(int number = 7)
    {
        m_settings.startNumber = number;
        return OnWorker([&] {
            CMetadataRun run(m_data);
            run.Begin(CDirRefTable({m_entry}), m_settings, [] { return false; });
            QStringList problems = run.Change(m_entry, 0);
            run.End();
            return problems;
        });
    }
    QString Preview(METADATA_TAG tag)
    {
        return OnWorker([&] { return CApplyContext(m_entry, m_settings, 1).GetValueText(m_settings.Find(tag)); });
    }
    // The window's thread never waits for the catalog.
    template<class Work>
    static std::invoke_result_t<Work> OnWorker(const Work& work)
    {
        std::invoke_result_t<Work> result;
        std::thread([&] { result = work(); }).join();
        return result;
    }
    // As another program finds it.
    QString Read(METADATA_TAG tag)
    {
        CDataManager other({});
        const CBatchSetMetadata nothing(u"Software\\Nothing"_s);
        CBatchSetMetadata::CItem item = nothing.items.front();
        item.field = std::ranges::find(GetSetFields(), tag, &SetField::tag).base();
        return CApplyContext(other.GetEntryForPath(Path()), nothing, 1).GetValueText(item);
    }

    QTemporaryDir m_folder;
    CDataManager m_data{DataManagerInit{m_folder.filePath(u"catalog"_s)}};
    DirEntryRefCountPtr m_entry;
    CBatchSetMetadata m_settings{GetBatchToolsKey()};
};

TEST_F(BatchTools, PatternsBecomeWhatTheFileIsToSay)
{
    const struct {
        METADATA_TAG tag;
        QStringList old;
        QString pattern, wanted;
    } cases[] = {
        {MDSF_IPTC_HEADLINE, {u"Lake"_s}, u"*"_s, u"Lake"_s},
        {MDSF_IPTC_HEADLINE, {u"Lake"_s}, u"* in summer"_s, u"Lake in summer"_s},
        {MDSF_IPTC_HEADLINE, {u"Lake"_s}, uR"(\* \#1 ### #)"_s, u"* #1 007 7"_s},
        {MDSF_IPTC_HEADLINE, {u"<EXIF:Make> #"_s}, u"*!"_s, u"<EXIF:Make> #!"_s}, // its own words mean themselves
        {MDSF_IPTC_HEADLINE, {}, u"Wide: "_s + GetFieldPlaceholder(MDSF_IMAGE_WIDTH), u"Wide: 20"_s},
        {MDSF_IPTC_HEADLINE, {u"Lake"_s}, {}, {}},
        {MDSF_IPTC_PRIMARYCODELOCATION, {}, u"Norway"_s, u"Nor"_s}, // no longer than the field
        {MDSF_IPTC_KEYWORDS, {u"Paris, France"_s, u"night"_s}, u"*; new, night"_s, u"Paris, France, new, night"_s},
        {MDSF_IPTC_KEYWORDS, {u"night"_s}, u"a,b;a"_s, u"a, b"_s},
        {MDSF_IPTC_BYLINE, {u"Anna"_s, u"Bert"_s}, u"* Smith"_s, u"Anna Smith, Bert Smith"_s},
        {MDSF_EXIF_PIXELXDIMENSION, {}, u"300"_s, u"300"_s},
    };
    for (const auto& [tag, old, pattern, wanted] : cases) {
        SCOPED_TRACE(pattern.toStdString());
        const bool isList = IsMultiValue(CMetadataFieldDefn::GetBuiltIn(tag).GetKind());
        ASSERT_TRUE(ApplyEdits(m_entry,
            {isList ? FieldEdit{.tag = tag, .added = old, .isWholeList = true}
                    : FieldEdit{.tag = tag, .text = old.value(0)}}));
        m_settings.ResetAll();
        m_settings.Find(tag).text = pattern;
        EXPECT_EQ(Apply().size(), tag == MDSF_IPTC_PRIMARYCODELOCATION ? 1 : 0) << "a cut text is told";
        EXPECT_EQ(Read(tag), wanted);
    }
}

TEST_F(BatchTools, CameraFilesThatShareASidecarGetAStarOnce)
{
    const QString raw = m_folder.filePath(u"pictures/b.CR2"_s), dng = m_folder.filePath(u"pictures/b.dng"_s);
    for (const QString& path : {raw, dng})
        ASSERT_TRUE(orv::ReplaceFile(path, "no picture"));
    const CDirRefTable files({m_data.GetEntryForPath(raw), m_data.GetEntryForPath(dng)});
    ASSERT_TRUE(ApplyEdits(files[0], {{.tag = MDSF_IPTC_HEADLINE, .text = u"Lake"_s}}));
    m_settings.Find(MDSF_IPTC_HEADLINE).text = u"* in summer"_s;
    OnWorker([&] {
        CMetadataRun run(m_data);
        run.Begin(files, m_settings, [] { return false; });
        for (int i = 0; i < files.GetCount(); ++i)
            EXPECT_THAT(run.Change(files[i], i), ElementsAre());
        run.End();
        return true;
    });
    const QByteArray sidecar = *orv::ReadWholeFile(m_folder.filePath(u"pictures/b.xmp"_s));
    EXPECT_TRUE(sidecar.contains("Lake in summer")) << sidecar.constData();
    EXPECT_FALSE(sidecar.contains("summer in summer"));
}

TEST_F(BatchTools, TheCatalogKeepsWhatAStarStandsFor)
{
    m_settings.Find(MDSF_DB_KEYWORDS).text = u"Paris, night"_s;
    m_settings.Find(MDSF_DB_CATEGORIES).text = u"Trips; Friends"_s;
    m_settings.Find(MDSF_DB_RATING).choice = 3;
    m_settings.Find(MDSF_DB_CAPTION).text = u"Trip #"_s;
    ASSERT_THAT(Apply(), ElementsAre());
    m_settings.ResetAll();
    m_settings.Find(MDSF_DB_KEYWORDS).text = u"*, rain"_s;
    m_settings.Find(MDSF_DB_CATEGORIES).text = u"trips"_s; // the one that is there
    m_settings.Find(MDSF_DB_RATING).choice = CBatchSetMetadata::CItem::Clear;
    ASSERT_THAT(Apply(), ElementsAre());

    const auto shown = [&](METADATA_TAG tag) {
        m_settings.ResetAll();
        return Preview(tag);
    };
    EXPECT_THAT(
        shown(MDSF_DB_KEYWORDS).split(u", "_s), testing::UnorderedElementsAre(u"Paris"_s, u"night"_s, u"rain"_s));
    EXPECT_EQ(shown(MDSF_DB_CATEGORIES), u"Trips"_s);
    EXPECT_EQ(m_entry->GetRating(LoadMode::CatalogAgain), 0);
    EXPECT_EQ(m_entry->GetCaption(LoadMode::CatalogAgain), u"Trip 7"_s);

    m_settings.ResetAll();
    m_settings.onlyEmpty = true;
    m_settings.Find(MDSF_DB_CATEGORIES).text = u"Friends"_s;
    m_settings.Find(MDSF_DB_CAPTION).text = u"Other"_s;
    m_settings.Find(MDSF_DB_NOTES).text = u"New"_s;
    EXPECT_EQ(Preview(MDSF_DB_CAPTION), u"Trip 7"_s);
    ASSERT_THAT(Apply(), ElementsAre());
    EXPECT_EQ(shown(MDSF_DB_CATEGORIES), u"Trips"_s);
    EXPECT_EQ(m_entry->GetCaption(LoadMode::CatalogAgain), u"Trip 7"_s);
    EXPECT_EQ(m_entry->GetNotes(LoadMode::CatalogAgain), u"New"_s);
}

TEST_F(BatchTools, WhatCantBeReadIsntTakenForEmpty)
{
    m_settings.onlyEmpty = true;
    m_settings.Find(MDSF_DB_CAPTION).text = u"Other"_s;
    CConnectionManager::Get().Retire(m_data.GetCatalogPath());
    EXPECT_THAT(Apply(), ElementsAre(u"The catalog can't be read at the moment."_s));
}

// Stopped after each of its files, and amid the next one; b.CR2 and b.dng have one sidecar.
TEST_F(BatchTools, AKilledChangeOfMetadataIsFinishedAndNoTextIsAddedTwice)
{
    CDirRefTable files({m_entry});
    for (const QString& name : {u"b.CR2"_s, u"b.dng"_s, u"read-only.jpg"_s, u"c.jpg"_s}) {
        const QString path = m_folder.filePath(u"pictures/"_s + name);
        ASSERT_TRUE(orv::CopyFile(Path(), path));
        files.Add(m_data.GetEntryForPath(path));
    }
    m_settings.Find(MDSF_IPTC_HEADLINE).text = u"* in summer"_s;
    m_settings.Find(MDSF_DB_NOTES).text = u"*, then rain"_s;
    m_settings.Find(MDSF_DB_KEYWORDS).text = u"rain"_s;
    const int64_t rain = OnWorker([&] { return ObtainTypedKeyword(m_data, u"rain"_s); });
    const auto read = [&](const DirEntryRefCountPtr& file, METADATA_TAG tag) {
        return OnWorker([&] { return ToPlainText(CFileValues(file).Read(tag)); });
    };
    for (int stop = 0; stop < files.GetCount(); ++stop) {
        SCOPED_TRACE(testing::Message() << "killed after " << stop);
        OnWorker([&] {
            for (const DirEntryRefCountPtr& file : files)
                EXPECT_TRUE(ApplyEdits(file, {{MDSF_IPTC_HEADLINE, u"Lake"_s}, {MDSF_DB_NOTES, u"Sun"_s}}));
            EXPECT_TRUE(
                ApplyAssignments(files, {.tag = MDSF_DB_KEYWORDS, .added = {u"boat"_s}, .isWholeList = true}, m_data));
            files[3]->SetReadOnly(true);
            CMetadataRun run(m_data);
            run.Begin(files, m_settings, [] { return false; });
            for (int i = 0; i < stop; ++i) {
                files[i]->SetReadOnly(false);
                EXPECT_THAT(run.Change(files[i], i), ElementsAre());
            }
            files[stop]->SetReadOnly(false);
            EXPECT_TRUE(ApplyEdits(files[stop], {{MDSF_IPTC_HEADLINE, u"Lake in summer"_s}}));
            return true;
        });
        const auto resume = [&] { return CMetadataRun(m_data).Resume([] { return false; }); };
        EXPECT_EQ(OnWorker(resume), QStringList());
        EXPECT_EQ(OnWorker(resume), std::nullopt);
        for (const DirEntryRefCountPtr& file : files) {
            SCOPED_TRACE(file->GetName().toStdString());
            EXPECT_EQ(read(file, MDSF_IPTC_HEADLINE), u"Lake in summer"_s);
            EXPECT_EQ(read(file, MDSF_DB_NOTES), u"Sun, then rain"_s);
            EXPECT_THAT(OnWorker([&] { return CFileValues(file).ReadAssigned(MDSF_DB_KEYWORDS); }), ElementsAre(rain));
        }
        EXPECT_TRUE(orv::IsReadOnly(files[3]->GetPath()));
        files[3]->SetReadOnly(false);
    }
}

TEST_F(BatchTools, WhatOthersChangeAfterAKillKeepsItsText)
{
    m_settings.Find(MDSF_IPTC_HEADLINE).text = u"* in summer"_s;
    m_settings.Find(MDSF_DB_NOTES).text = u"Rain"_s;
    ASSERT_TRUE(ApplyEdits(m_entry, {{MDSF_IPTC_HEADLINE, u"Lake"_s}}));
    const QString typed = m_folder.filePath(u"pictures/typed.jpg"_s);
    ASSERT_TRUE(orv::CopyFile(Path(), typed));
    const CDirRefTable files({m_entry, m_data.GetEntryForPath(typed)});
    OnWorker([&] {
        CMetadataRun(m_data).Begin(files, m_settings, [] { return false; });
        return true;
    });
    QImage image(30, 30, QImage::Format_RGB32); // of the next card
    image.fill(Qt::red);
    ASSERT_TRUE(image.save(Path()) && ApplyEdits(files[1], {{MDSF_IPTC_HEADLINE, u"Home"_s}}));
    EXPECT_EQ(
        OnWorker([&] { return CMetadataRun(m_data).Resume([] { return false; }); }), QStringList({Path(), typed}));
    EXPECT_EQ(Read(MDSF_IPTC_HEADLINE), QString());
    EXPECT_EQ(m_entry->GetNotes(LoadMode::CatalogAgain), QString());
    EXPECT_EQ(ToPlainText(CFileValues(files[1]).Read(MDSF_IPTC_HEADLINE)), u"Home"_s);
}

TEST_F(BatchTools, AStarIsAlsoWhatOthersWriteWhileTheRunIsAtWork)
{
    m_settings.Find(MDSF_IPTC_HEADLINE).text = u"* in summer"_s;
    OnWorker([&] {
        CMetadataRun run(m_data);
        run.Begin(CDirRefTable({m_entry}), m_settings, [] { return false; });
        EXPECT_TRUE(ApplyEdits(m_entry, {{MDSF_IPTC_HEADLINE, u"Home"_s}}));
        EXPECT_THAT(run.Change(m_entry, 0), ElementsAre());
        run.End();
        return true;
    });
    EXPECT_EQ(Read(MDSF_IPTC_HEADLINE), u"Home in summer"_s);
}

TEST_F(BatchTools, FieldsTakeTheirValuesFromOthers)
{
    m_settings.Find(MDSF_IPTC_DATETIMECREATED).source = MDSF_EXIF_DATETIMEORIGINAL;
    EXPECT_EQ(Apply().size(), 1) << "there is none yet";
    ASSERT_TRUE(ApplyEdits(m_entry, {{.tag = MDSF_EXIF_DATETIMEORIGINAL, .time = Wall(u"2024-02-29T13:05:09"_s)}}));
    m_settings.Find(MDSF_IPTC_URGENCY).choice = 4;
    m_settings.Find(MDSF_EXIF_PIXELYDIMENSION).source = MDSF_IMAGE_WIDTH;
    ASSERT_THAT(Apply(), ElementsAre());
    EXPECT_EQ(Read(MDSF_IPTC_DATETIMECREATED), Read(MDSF_EXIF_DATETIMEORIGINAL));
    EXPECT_EQ(Read(MDSF_EXIF_PIXELYDIMENSION), u"20"_s);
    EXPECT_EQ(Read(MDSF_IPTC_URGENCY), CMetadataFieldDefn::GetBuiltIn(MDSF_IPTC_URGENCY).GetLookupItems()[4].VALUE);

    m_settings.ResetAll();
    m_settings.Find(MDSF_DB_RATING).source = MDSF_IPTC_URGENCY; // the first place is one star
    ASSERT_THAT(Apply(), ElementsAre());
    EXPECT_EQ(m_entry->GetRating(LoadMode::CatalogAgain), 5);
}

TEST_F(BatchTools, AValueThatTheCatalogLacksIsntReplacedByAnother)
{
    auto& item = m_settings.Find(MDSF_IPTC_CATEGORY);
    item.choice = 1000;
    const CFieldRow row(item, m_data.GetFieldDefinition(MDSF_IPTC_CATEGORY));
    EXPECT_TRUE(item.ChangesNothing());
}

TEST_F(BatchTools, TemplatesBringEveryValueBack)
{
    for (auto& item : m_settings.items) {
        item.text = u"text of %1"_s.arg(QString::fromLatin1(item.field->name));
        item.choice = item.field->tag == MDSF_IPTC_URGENCY ? int(CBatchSetMetadata::CItem::Clear) : 1;
        item.isDated = true;
        item.date = Wall(u"1999-12-31T23:59:59"_s);
    }
    m_settings.Find(MDSF_DB_DATE).source = MDSF_EXIF_DATETIME;
    m_settings.startNumber = 12;
    ASSERT_TRUE(m_settings.SaveTemplate(u"Holidays"_s));
    m_settings.SaveLastUsed(true);

    CBatchSetMetadata again(GetBatchToolsKey());
    EXPECT_TRUE(again.Find(MDSF_DB_CAPTION).ChangesNothing()) << "they weren't to come again";
    EXPECT_THAT(again.Find(MDSF_DB_CAPTION).recent, ElementsAre(m_settings.Find(MDSF_DB_CAPTION).text));
    again.LoadTemplate(u"Holidays"_s);
    for (size_t i = 0; i < again.items.size(); ++i) {
        const auto &was = m_settings.items[i], &is = again.items[i];
        SCOPED_TRACE(was.field->name);
        EXPECT_EQ(is.source, was.source);
        if (was.field->kind == SetField::Kind::Choice)
            EXPECT_EQ(is.choice, was.choice);
        else if (was.field->kind == SetField::Kind::Date)
            EXPECT_EQ(is.date, was.date);
        else
            EXPECT_EQ(is.text, was.text);
    }
    EXPECT_EQ(again.startNumber, 12);
    CBatchSetMetadata copy(GetBatchToolsKey());
    EXPECT_TRUE(copy.SetText(again.GetText()));
    EXPECT_EQ(copy.GetText(), m_settings.GetText());
    EXPECT_TRUE(again.DeleteTemplate(u"Holidays"_s));
    EXPECT_THAT(again.GetTemplateNames(), ElementsAre());
}

TEST_F(BatchTools, DatesFollowTheClockOfTheirDay)
{
    qputenv("TZ", "Europe/Berlin");
    tzset();
    ASSERT_TRUE(ApplyEdits(m_entry, {{.tag = MDSF_EXIF_DATETIMEORIGINAL, .time = Wall(u"2023-07-01T12:00:00"_s)}}));
    const auto world
        = [](const QString& time) { return orv::ToFileTime(QDateTime::fromString(time + u'Z', Qt::ISODate)); };
    ASSERT_TRUE(orv::SetModifiedTime(Path(), world(u"2023-01-01T12:00:00"_s)));

    CBatchTimeStamp dates(GetBatchToolsKey());
    const auto compute = [&] { return dates.ComputeNewTime(*m_entry).value_or(orv::FileTime::None); };
    dates.syncSource = CBatchTimeStamp::FromTaken;
    EXPECT_EQ(compute(), world(u"2023-07-01T10:00:00"_s)) << "two hours in summer";
    dates.source = CBatchTimeStamp::ExifDates;
    dates.syncSource = CBatchTimeStamp::FromModified;
    EXPECT_EQ(compute(), Wall(u"2023-01-01T13:00:00"_s)) << "one in winter";

    dates.mode = CBatchTimeStamp::Offset;
    dates.goesBack = true;
    dates.hours = 1;
    dates.minutes = 30;
    EXPECT_EQ(compute(), Wall(u"2023-07-01T10:30:00"_s));
    ASSERT_TRUE(dates.Change(m_entry, compute()));
    EXPECT_EQ(m_entry->GetExifDate(LoadMode::File), Wall(u"2023-07-01T10:30:00"_s));

    // The night in which the clock goes forward has an hour less, the distances stay.
    dates.source = CBatchTimeStamp::FileModified;
    dates.mode = CBatchTimeStamp::NewStart;
    dates.fixed = Wall(u"2024-03-31T01:30:00"_s);
    const QString first = m_folder.filePath(u"pictures/first.jpg"_s);
    ASSERT_TRUE(QFile::copy(Path(), first));
    ASSERT_TRUE(orv::SetModifiedTime(first, world(u"2023-01-01T10:00:00"_s)));
    ASSERT_TRUE(orv::SetModifiedTime(Path(), world(u"2023-01-01T11:00:00"_s)));
    dates.Look(*m_data.GetEntryForPath(first));
    dates.Look(*m_entry);
    EXPECT_EQ(compute(), world(u"2024-03-31T01:30:00"_s));
    dates.mode = CBatchTimeStamp::FixedDate;
    dates.fixed = Wall(u"2024-03-31T02:30:00"_s);
    EXPECT_EQ(compute(), world(u"2024-03-31T01:30:00"_s)) << "by a camera whose clock doesn't";
    qunsetenv("TZ");
    tzset();
}

// Stopped after each of its files; b.CR2 and b.dng have one sidecar.
TEST_F(BatchTools, AKilledChangeOfDatesIsFinishedAndNoDateMovesTwice)
{
    const auto start = Wall(u"2023-07-01T12:00:00"_s), later = Wall(u"2023-07-01T13:30:00"_s);
    CDirRefTable files({m_entry});
    for (const QString& name : {u"b.CR2"_s, u"b.dng"_s, u"read-only.jpg"_s, u"w\uF7FF.jpg"_s}) {
        const QString path = m_folder.filePath(u"pictures/"_s + name);
        ASSERT_TRUE(orv::CopyFile(Path(), path));
        files.Add(m_data.GetEntryForPath(path));
    }
    for (const auto source : {CBatchTimeStamp::ExifDates, CBatchTimeStamp::FileModified, CBatchTimeStamp::CatalogDate})
        for (int stop = 0; stop <= files.GetCount(); ++stop) {
            SCOPED_TRACE(testing::Message() << "source " << source << ", killed after " << stop);
            CBatchTimeStamp dates(GetBatchToolsKey());
            dates.source = source;
            dates.mode = CBatchTimeStamp::Offset;
            dates.minutes = 30;
            OnWorker([&] {
                for (const DirEntryRefCountPtr& file : files)
                    EXPECT_TRUE(file->CommitRecord(true) && dates.Change(file, start));
                files[3]->SetReadOnly(true);
                CDateRun run(m_data, dates);
                EXPECT_TRUE(run.Begin(files, [] { return false; }));
                for (int i = 0; i < stop; ++i) {
                    files[i]->SetReadOnly(false);
                    EXPECT_TRUE(run.Change(files[i]));
                }
                return true;
            });
            CBatchTimeStamp resumed(GetBatchToolsKey());
            const auto resume = [&] { return CDateRun(m_data, resumed).Resume([] { return false; }); };
            EXPECT_EQ(OnWorker(resume), QStringList());
            EXPECT_EQ(OnWorker(resume), std::nullopt);
            for (const DirEntryRefCountPtr& file : files)
                EXPECT_EQ(OnWorker([&] { return resumed.GetOwnDate(*file).value_or(orv::FileTime::None); }), later)
                    << qPrintable(file->GetName());
            if (source == CBatchTimeStamp::FileModified) { // searches and filters go by the catalog
                OnWorker([&] { return files.LoadRecords(m_data, AssetField::FTMODIFIED); });
                for (const DirEntryRefCountPtr& file : files) {
                    EXPECT_EQ(file->LockRecord()->FTMODIFIED, later) << qPrintable(file->GetName());
                    file->UnlockRecord();
                }
            }
            EXPECT_TRUE(orv::IsReadOnly(files[3]->GetPath()));
            files[3]->SetReadOnly(false);
        }
    EXPECT_TRUE(orv::DeleteFile(files[4]->GetPath())); // the temporary folder can't, with such a name
}

TEST_F(BatchTools, AFileThatOthersRenameMeanwhileGetsItsNewDate)
{
    CBatchTimeStamp dates(GetBatchToolsKey());
    dates.source = CBatchTimeStamp::ExifDates;
    dates.mode = CBatchTimeStamp::Offset;
    const bool isChanged = OnWorker([&] {
        CDateRun run(m_data, dates);
        const QString path = m_folder.filePath(u"pictures/renamed.jpg"_s);
        const bool isRenamed = dates.Change(m_entry, Wall(u"2023-07-01T12:00:00"_s))
            && run.Begin(CDirRefTable({m_entry}), [] { return false; }) && orv::RenameFile(Path(), path);
        m_data.EntryRenamed(m_entry, path, CDataManager::RenamedBy::Others);
        const bool changed = isRenamed && run.Change(m_entry);
        run.End();
        return changed;
    });
    EXPECT_TRUE(isChanged);
    EXPECT_EQ(m_entry->GetExifDate(LoadMode::File), Wall(u"2023-07-01T13:00:00"_s));
}

// The next card has the same names, and its pictures other dates.
TEST_F(BatchTools, APictureThatOthersPutThereAfterAKillGetsNoStars)
{
    if (m_entry->GetCreatedTime(LoadMode::File) == orv::FileTime::None)
        GTEST_SKIP() << "nothing tells a new file here";
    const auto take = [&](const QRect& white, const QString& date) {
        QImage image(90, 60, QImage::Format_RGB32);
        image.fill(Qt::darkGreen);
        QPainter(&image).fillRect(white, Qt::white);
        ExifMetadata exif;
        exif.Add(ExifMetadataItem::Text(36867, date));
        return QFile::remove(Path()) && image.save(Path()) && WriteFileMetadata(Path(), {.exif = &exif});
    };
    CBatchTimeStamp dates(GetBatchToolsKey());
    dates.source = CBatchTimeStamp::ExifDates;
    dates.mode = CBatchTimeStamp::Offset;
    ASSERT_TRUE(take({0, 0, 45, 60}, u"2023:07:01 12:00:00"_s));
    const bool isKilled = OnWorker([&] {
        const CDirRefTable files({m_entry});
        return CBrowseAndScanManager::ScanEntries(m_data, files, {}) && m_entry->SetRating(4)
            && CDateRun(m_data, dates).Begin(files, [] { return false; });
    });
    ASSERT_TRUE(isKilled && take({30, 0, 30, 60}, u"2024:05:01 10:00:00"_s));
    CBatchTimeStamp resumed(GetBatchToolsKey());
    EXPECT_EQ(OnWorker([&] { return CDateRun(m_data, resumed).Resume([] { return false; }); }), QStringList());
    EXPECT_EQ(OnWorker([&] { return m_entry->GetRating(LoadMode::CatalogAgain); }), 0);
}

TEST_F(BatchTools, AFileThatEndsTheProgramAgainAndAgainIsNamed)
{
    CBatchTimeStamp dates(GetBatchToolsKey());
    dates.mode = CBatchTimeStamp::Offset;
    const auto before = orv::GetFileInfo(Path())->modified;
    OnWorker([&] { return bool(CDateRun(m_data, dates).Begin(CDirRefTable({m_entry}), [] { return false; })); });
    struct Killed { };
    for (int start = 1; start <= 3; ++start) {
        int asked = 0; // for the turn, then for the file
        EXPECT_THROW(CDateRun(m_data, dates).Resume([&] { return ++asked == 2 ? throw Killed() : false; }), Killed);
    }
    const auto resume = [&] { return CDateRun(m_data, dates).Resume([] { return false; }); };
    EXPECT_EQ(OnWorker(resume), QStringList(Path()));
    EXPECT_EQ(OnWorker(resume), std::nullopt);
    EXPECT_EQ(orv::GetFileInfo(Path())->modified, before);
}

TEST_F(BatchTools, AFileAndALinkToItAreOneFile)
{
    const QString link = m_folder.filePath(u"pictures/link.jpg"_s), broken = m_folder.filePath(u"pictures/gone.jpg"_s);
    ASSERT_TRUE(QFile::link(Path(), link) && QFile::link(u"/nowhere/a.jpg"_s, broken));
    const CDirRefTable chosen({m_data.GetEntryForPath(link), m_entry, m_data.GetEntryForPath(broken)});
    const CDirRefTable files = OnWorker([&] {
        for (const DirEntryRefCountPtr& entry : chosen)
            entry->Exists(true); // as the listing has looked
        return EachFileOnce(chosen);
    });
    ASSERT_EQ(files.GetCount(), 1);
    EXPECT_EQ(files[0]->GetPath(), Path());
}

TEST_F(BatchTools, EveryPictureIsTurnedInItsOwnWay)
{
    const QString other = m_folder.filePath(u"pictures/b.jpg"_s), last = m_folder.filePath(u"pictures/c.jpg"_s);
    ASSERT_TRUE(QFile::copy(Path(), other) && QFile::copy(Path(), last));
    const CDirRefTable pictures({m_entry, m_data.GetEntryForPath(other), m_data.GetEntryForPath(last)});
    CBatchRotate turning(GetBatchToolsKey(), 3);
    turning.appliesToAll = false;
    turning.files[0].operation = CBatchRotate::Right;
    turning.files[2].operation = CBatchRotate::Upright; // it is
    EXPECT_TRUE(turning.ChangesAnything());
    turning.saving.target.place = BatchTarget::BesidePictures;
    turning.saving.keepsTime = true;
    ASSERT_TRUE(orv::SetModifiedTime(Path(), Wall(u"2001-02-03T04:05:06"_s)));

    QuietHost host;
    const BatchReport report = OnWorker([&] { return RunBatch(m_data, turning.MakeJob(pictures), host); });
    EXPECT_EQ(report.Count(BatchLogLine::Result::Skipped), 2);
    ASSERT_THAT(report.written, ElementsAre(m_folder.filePath(u"pictures/a_rotated.jpg"_s)));
    EXPECT_EQ(ReadPictureSummary(report.written[0])->orientation, 6) << "its sides aren't full blocks: only a mark";
    EXPECT_EQ(ReadPictureSummary(Path())->orientation, 1);
    EXPECT_EQ(orv::GetFileInfo(report.written[0])->modified, Wall(u"2001-02-03T04:05:06"_s));
}

TEST_F(BatchTools, TurningWithoutLossDoesNotFillTheTrash)
{
    const QString trash = orv::LocalDataPath(u"Trash"_s);
    QDir(trash).removeRecursively();
    CBatchRotate turning(GetBatchToolsKey(), 1);
    turning.files[0].operation = CBatchRotate::Right;
    QuietHost host;
    for (int turn = 0; turn < 3; ++turn)
        EXPECT_FALSE(
            OnWorker([&] { return RunBatch(m_data, turning.MakeJob(CDirRefTable({m_entry})), host); }).HasProblems());
    EXPECT_EQ(ReadPictureSummary(Path())->orientation, 8);
    EXPECT_FALSE(orv::FileExists(trash + u"/files/a.jpg"_s));
}

// The size of a BMP file stays when it is turned.
TEST_F(BatchTools, AKilledTurningIsFinishedAndNoPictureIsTurnedTwice)
{
    QImage image(32, 32, QImage::Format_RGB32);
    image.fill(Qt::blue);
    QPainter(&image).fillRect(0, 0, 16, 16, Qt::red);
    const QStringList names{u"1.bmp"_s, u"2.jpg"_s, u"3.bmp"_s, u"4.png"_s};
    const QString journal = m_data.GetCatalogPath() + u"/Unfinished turning.json"_s;

    struct KilledHost final : IBatchHost {
        void OnProgress(int done, int /*total*/, const QString& /*path*/) override
        {
            if (done >= stop && left.isEmpty())
                left = *orv::ReadWholeFile(journal);
        }
        [[nodiscard]] bool IsCancelled() const override { return !left.isEmpty(); }
        int stop = 0;
        QString journal;
        QByteArray left; // by the killed program
    };
    for (int stop = 0; stop <= names.size(); ++stop) {
        const bool keepsTime = stop % 2 == 1;
        SCOPED_TRACE(testing::Message() << "killed after " << stop << ", keeps time: " << keepsTime);
        CDirRefTable pictures;
        for (const QString& name : names) {
            const QString path = m_folder.filePath(u"pictures/"_s + name);
            ASSERT_TRUE(image.save(path) && orv::SetModifiedTime(path, Wall(u"2001-02-03T04:05:06"_s)));
            pictures.Add(m_data.GetEntryForPath(path));
        }
        CBatchRotate turning(GetBatchToolsKey(), int(names.size()));
        turning.files[0].operation = CBatchRotate::Right;
        turning.saving.keepsTime = keepsTime;
        BatchJob job = turning.MakeJob(pictures);
        job.threads = 1;
        KilledHost host;
        host.stop = stop;
        host.journal = journal;
        OnWorker([&] { return CTurnRun(m_data).Run(turning, job, host); });
        ASSERT_TRUE(orv::ReplaceFile(journal, host.left));

        const auto resume = [&] { return CTurnRun(m_data).Resume([] { return false; }); };
        const auto resumed = OnWorker(resume);
        ASSERT_TRUE(resumed);
        EXPECT_THAT(resumed->leftOut, ElementsAre());
        EXPECT_FALSE(OnWorker(resume));
        for (const DirEntryRefCountPtr& picture : pictures) {
            const QImage turned(picture->GetPath());
            EXPECT_GT(turned.pixelColor(28, 4).red(), 200) << qPrintable(picture->GetName());
            EXPECT_EQ(orv::GetFileInfo(picture->GetPath())->modified == Wall(u"2001-02-03T04:05:06"_s), keepsTime);
        }
    }
}

TEST_F(BatchTools, TheFramesOfAnAnimationAreTurnedTogether)
{
    const QString path = m_folder.filePath(u"pictures/two-frames.gif"_s);
    ASSERT_TRUE(orv::ReplaceFile(path,
        QByteArray::fromBase64(
            "R0lGODlhBgAEAPAAAP8AAAAAACH5BAAKAAAAIf8LTkVUU0NBUEUyLjADAQAAACwAAAAABgAEAAACBISPqVcAIfkE"
            "AAoAAAAsAAAAAAYABACAAAD/AAAAAgSEj6lXADs=")));
    CBatchRotate turning(GetBatchToolsKey(), 1);
    turning.files[0].operation = CBatchRotate::Right;
    QuietHost host;
    const BatchReport report = OnWorker(
        [&] { return RunBatch(m_data, turning.MakeJob(CDirRefTable({m_data.GetEntryForPath(path)})), host); });
    EXPECT_FALSE(report.HasProblems());
    orv::Image image(path);
    ASSERT_TRUE(image.CanOpen() && image.GetPageCount() == 2);
    for (int frame = 0; frame < 2; ++frame) {
        ASSERT_EQ(image.SetCurrentPage(frame), orv::PlugInOk);
        ASSERT_TRUE(image.DecodeForSaving({}));
        EXPECT_EQ(orv::PageToSave::Of(image).pixels->GetSize(), QSize(4, 6)) << frame;
    }
}

TEST_F(BatchTools, AClickInThePreviewSetsTheWhitePoint)
{
    BatchSaving saving(GetBatchToolsKey(), {u"Tool"_s, u"Data"_s, u"Encoder"_s, {}});
    CFilterDialog dialog(nullptr, {}, "EXPOSURE", saving, CDirRefTable({m_entry}));
    dialog.show();
    auto* tabs = dialog.findChild<QTabBar*>();
    for (int page = 0; page < tabs->count(); ++page)
        if (tabs->tabText(page) == orv::Str(8229, "Levels"))
            tabs->setCurrentIndex(page);
    const auto views = dialog.findChildren<orv::CEditDIBView*>();
    ASSERT_TRUE(QTest::qWaitFor([&] { return !views.back()->GetImageSize().isEmpty(); }));
    QTest::mouseClick(views.back(), Qt::LeftButton, {}, views.back()->rect().center());
    dialog.accept();
    const FilterChoice choice = dialog.GetChoices().front();
    EXPECT_TRUE(choice.page->HasEffect(choice.values));
}

TEST_F(BatchTools, APicturesOwnProfileCountsBeforeTheChosenOne)
{
    const auto read = [](const QString& name) { return *orv::ReadWholeFile(orv::GetColorProfilePath(name)); };
    const QByteArray adobe = read(u"AdobeRGB1998.icc"_s), usual = read(QString::fromUtf16(orv::StandardProfileName));
    QImage green(4, 4, QImage::Format_RGB32);
    green.fill(QColor(60, 200, 60));
    const auto convert = [&](bool usesOwn, const QByteArray& own) {
        BatchPicture picture{.pixels = orv::FromQImage(green), .profile = own};
        EXPECT_TRUE(MakeConversionStep(usual, adobe, usesOwn, 1).run(picture, {}));
        EXPECT_EQ(picture.profile, adobe);
        return orv::ToQImage(picture.pixels).pixelColor(1, 1).red();
    };
    EXPECT_EQ(convert(true, adobe), 60) << "it has these colours already";
    EXPECT_GT(convert(false, adobe), 90);
    EXPECT_GT(convert(true, adobe.left(300)), 90) << "a damaged one is none";

    BatchPicture grey{.pixels = orv::FromQImage(green.convertToFormat(QImage::Format_Grayscale8))};
    EXPECT_TRUE(MakeConversionStep(usual, adobe, true, 1).run(grey, {})) << "a copy of it is wanted, too";
    EXPECT_TRUE(grey.profile.isEmpty());
    EXPECT_FALSE(MakeConversionStep(usual, adobe, true, 1, true).run(grey, {}));
}

TEST_F(BatchTools, AHistoryKeepsTheLatestOnTop)
{
    const QString key = u"Software\\History"_s, name = u"Folders"_s;
    QComboBox list;
    for (const QString& folder : {u"/a"_s, u"/b"_s, u"/c"_s, u"/a"_s})
        EXPECT_TRUE(orv::SaveComboHistoryToRegistry(list, folder, key, name, {.mostEntries = 2}));
    QComboBox again;
    EXPECT_TRUE(orv::FillComboFromRegistryList(again, key, name));
    ASSERT_EQ(again.count(), 2);
    EXPECT_EQ(again.itemText(0) + again.itemText(1), u"/a/c"_s);
    EXPECT_TRUE(orv::SaveComboHistoryToRegistry(list, {}, key, name, {.mostBytes = 10}));
    QComboBox small;
    orv::FillComboFromRegistryList(small, key, name);
    EXPECT_EQ(small.count(), 1) << "six bytes and the end";
    QComboBox proposed;
    proposed.addItems({u"/a"_s, u"/b"_s});
    EXPECT_TRUE(orv::SaveComboHistoryToRegistry(proposed, u"/b"_s, key, name));
    EXPECT_EQ(proposed.count(), 2) << "what was proposed isn't there twice";
}

} // namespace
