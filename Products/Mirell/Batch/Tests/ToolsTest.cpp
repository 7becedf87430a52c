#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Tests/SilentDisk.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/Image.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/Batch/Convert/CBatchFileConvertParams.h"
#include "Products/Mirell/Batch/Dialogs/CBatchFolderForm.h"
#include "Products/Mirell/Batch/Dialogs/CBatchProcessFinishLog.h"
#include "Products/Mirell/Batch/Pipeline/RunBatch.h"
#include "Products/Mirell/Batch/Resize/CBatchResizeParams.h"

#include <QApplication>
#include <QDialog>
#include <QHeaderView>
#include <QTimer>

using namespace orv;
using Resize = CBatchResizeParams;

namespace {

TEST(BatchResize, SizesFollowTheirRules)
{
    using enum Resize::ResizeType;
    using enum Resize::FitWithin;
    const auto size = [](Resize::ResizeType type, QSize source, const std::function<void(Resize&)>& change = {}) {
        Resize params;
        params.type = type;
        if (change)
            change(params);
        return params.ComputeTargetSize(source).value_or(QSize());
    };
    EXPECT_EQ(size(LongEdge, {4000, 3000}), QSize(600, 450));
    EXPECT_EQ(size(LongEdge, {3000, 4000}), QSize(450, 600));
    EXPECT_EQ(size(ShortEdge, {4000, 3000}), QSize(800, 600));
    EXPECT_EQ(size(Percentage, {1001, 1001}), QSize(501, 501));
    for (const Resize::ResizeType type : {LongEdge, Pixels})
        EXPECT_EQ(size(type, {15000, 3}).height(), 1);
    for (const auto& [fit, result] : {std::pair{Inside, QSize(800, 400)}, {Around, QSize(1200, 600)},
             {WidthOnly, QSize(800, 400)}, {HeightOnly, QSize(1200, 600)}})
        EXPECT_EQ(size(Pixels, {4000, 2000}, [fit = fit](Resize& params) { params.pixels.fit = fit; }), result);
    EXPECT_EQ(size(Pixels, {4000, 2000},
                  [](Resize& params) {
                      params.pixels.keepsAspect = false;
                      params.pixels.width = 0;
                  }),
        QSize(4000, 600));
    EXPECT_EQ(size(LongEdge, {4100, 4100},
                  [](Resize& params) { params.longEdge.size = UnitsToPixels(Resize::Units::Inches, 100, 2.05); }),
        QSize(205, 205));
    const auto enlarge = [](Resize& params) { params.longEdge.direction = Resize::ResizeDirection::Enlarge; };
    EXPECT_EQ(size(LongEdge, {4000, 3000}, enlarge), QSize());
}

TEST(BatchLog, EachToolsWindowKeepsItsSizeAndTheColumnsThatWereMoved)
{
    const std::vector<BatchLogLine> log(1);
    const auto open = [&](const QString& title, const std::function<void(QWidget&, QHeaderView&)>& look) {
        CBatchProcessFinishLog window(nullptr, log, title);
        window.show();
        look(window, *window.findChild<QHeaderView*>());
        window.accept();
    };
    int usual = 0;
    open(u"Rename"_s, [&](QWidget& window, QHeaderView& columns) {
        usual = columns.sectionSize(1);
        window.resize(window.width(), 640);
        columns.resizeSection(0, 222);
    });
    open(u"Rename"_s, [&](const QWidget& window, const QHeaderView& columns) {
        EXPECT_EQ(window.height(), 640);
        EXPECT_EQ(columns.sectionSize(0), 222);
        EXPECT_EQ(columns.sectionSize(1), usual);
    });
    open(u"Convert"_s, [](const QWidget& window, const QHeaderView& columns) {
        EXPECT_NE(window.height(), 640);
        EXPECT_NE(columns.sectionSize(0), 222);
    });
}

TEST(BatchPresets, KeepEverythingAndRefuseWhatIsDamaged)
{
    const IE_PlugIn* jpeg = PlugInManager::GetInstance().FindEncoder(FormatId("JPG"));
    ASSERT_TRUE(jpeg);
    Resize resize;
    resize.type = Resize::ResizeType::PrintSize;
    resize.print.resolution = 300;
    resize.jpegOptions = jpeg->GetDefaultEncodeParams(FormatId("JPG"));
    resize.target.place = BatchTarget::Originals;
    CBatchFileConvertParams convert;
    convert.format = FormatId("TIFF");
    convert.files = CBatchFileConvertParams::Files::Merged;
    convert.removesOriginals = convert.target.hasSubfolder = true;
    convert.target.subfolder = u"ü/x"_s;

    const auto check = [](const auto& params, const QStringList& path, const QJsonValue& bad) {
        std::remove_cvref_t<decltype(params)> read;
        const QJsonObject stored = params.ToJson();
        EXPECT_EQ(read.FromJson(stored), PresetResult::Done);
        EXPECT_EQ(read, params);
        QJsonObject damaged = stored, group = stored[path[0]].toObject();
        if (path.size() > 1)
            group[path[1]] = bad;
        damaged[path[0]] = path.size() > 1 ? QJsonValue(group) : bad;
        EXPECT_FALSE(Succeeded(read.FromJson(damaged))) << qPrintable(path.join(u'/'));
        EXPECT_EQ(read, params);
    };
    check(resize, {u"Encode Params"_s}, u"AAAA"_s);
    check(resize, {u"Data Length"_s}, u"12"_s);
    check(resize, {u"LONG_EDGE"_s}, {});
    check(resize, {u"Version"_s, u"Major"_s}, 2);
    check(convert, {u"FormatSettings"_s, u"FormatID"_s}, 5);
    check(convert, {u"OutputLocation"_s, u"Overwrite"_s}, u"owm_ask"_s);
}

struct BatchToolTest
    : CatalogTest
    , IBatchHost { };

TEST_F(BatchToolTest, PagesAreSplitAndJoined)
{
    for (const char* name : {"a.jpg", "b.jpg", "c.jpg"})
        WritePicture(name);
    Open();
    CBatchFileConvertParams params;
    params.format = FormatId("TIFF");
    params.files = CBatchFileConvertParams::Files::Merged;
    BatchReport report
        = RunBatch(*data, params.MakeJob(CDirRefTable({Entry("a.jpg"), Entry("b.jpg"), Entry("c.jpg")})), *this);
    ASSERT_EQ(report.written.size(), 1);
    EXPECT_EQ(Image(report.written[0]).GetPageCount(), 3);

    params.format = FormatId("PNG");
    params.removesOriginals = true;
    report = RunBatch(*data, params.MakeJob(report.changes.added), *this);
    ASSERT_EQ(report.written.size(), 3);
    EXPECT_EQ(GetFileNamePart(report.written[2]), u"a_p3.png"_s);
    EXPECT_FALSE(FileExists(Entry("a.tif")->GetPath()));
}

TEST_F(BatchToolTest, APictureIsResizedInPlace)
{
    WritePicture("a.jpg", 2000);
    Open();
    Resize params;
    params.type = Resize::ResizeType::LongEdge;
    params.target.place = BatchTarget::Originals;
    for (const auto result : {BatchLogLine::Result::Done, BatchLogLine::Result::Skipped}) // it has that size then
        EXPECT_EQ(RunBatch(*data, params.MakeJob(CDirRefTable({Entry("a.jpg")})), *this).log.at(0).result, result);
    Image image(Entry("a.jpg")->GetPath());
    EXPECT_EQ(QSize(image.GetWidth(), image.GetHeight()), QSize(600, 12));
    EXPECT_EQ(image.GetExifMetadata().GetInteger(282), 72);
}

TEST(BatchFolder, ItsDiskMayBeGone)
{
    const SilentDisk disk;
    if (!disk.IsMounted())
        GTEST_SKIP() << "this user may not mount";
    QTimer person;
    person.callOnTimeout([] {
        if (auto* const waiting = qobject_cast<QDialog*>(QApplication::activeModalWidget()))
            waiting->reject();
    });
    person.start(10);
    QWidget owner;
    BatchTarget target;
    target.place = BatchTarget::Folder;
    target.folder = disk.Path() + u"/web"_s;
    EXPECT_FALSE(CheckBatchTarget(&owner, target));
}

// Presets run without the window that asks for it.
TEST_F(BatchToolTest, ASubfolderWithoutANameLeavesThePicturesAsTheyAre)
{
    WritePicture("a.jpg", 2000);
    Open();
    const QString path = Entry("a.jpg")->GetPath();
    const QByteArray before = *ReadWholeFile(path);
    Resize resize;
    CBatchFileConvertParams convert;
    for (const QString& subfolder : {u""_s, u" "_s, u"."_s, u"web/.."_s}) {
        for (BatchTarget* const target : {&resize.target, &convert.target}) {
            target->hasSubfolder = true;
            target->subfolder = subfolder;
            target->existing = OWM_REPLACE;
        }
        for (const BatchJob& job :
            {resize.MakeJob(CDirRefTable({Entry("a.jpg")})), convert.MakeJob(CDirRefTable({Entry("a.jpg")}))}) {
            EXPECT_EQ(RunBatch(*data, job, *this).log.at(0).result, BatchLogLine::Result::Failed);
            EXPECT_EQ(ReadWholeFile(path).value_or(QByteArray()), before);
        }
    }
}

// Presets of older versions may ask for it, whatever is chosen.
TEST_F(BatchToolTest, OnlyCameraFilesBecomeDngFiles)
{
    WritePicture("a.jpg");
    Open();
    const QString path = Entry("a.jpg")->GetPath();
    const QByteArray before = *ReadWholeFile(path);
    CBatchFileConvertParams params;
    params.format = FormatId("DNG");
    params.removesOriginals = true;
    const BatchReport report = RunBatch(*data, params.MakeJob(CDirRefTable({Entry("a.jpg")})), *this);
    EXPECT_EQ(report.log.at(0).result, BatchLogLine::Result::Failed);
    EXPECT_EQ(ReadWholeFile(path).value_or(QByteArray()), before);
}

} // namespace
