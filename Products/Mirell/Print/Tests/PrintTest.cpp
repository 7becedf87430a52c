#include "Common/Catalog/Folders/FieldPlaceholders.h"
#include "Common/Catalog/Requests/CConnectionManager.h"
#include "Common/Catalog/Tests/CatalogFixture.h"
#include "Common/Metadata/Fields.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/PlugInManager.h"
#include "Common/RImage/EncoderOptions.h"
#include "Products/Mirell/Print/Dialog/PrintGroups.h"
#include "Products/Mirell/Print/Pages/PaintPrintPage.h"
#include "Products/Mirell/Print/Printer/PrintService.h"
#include "Products/Mirell/Print/Run/CPagePictures.h"

#include <QPainter>
#include <QTemporaryDir>
#include <QTemporaryFile>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;
using testing::AllOf;
using testing::Ge;
using testing::Le;

namespace {

constexpr int Inch = PrintSetup::UnitsPerInch;

// Red, with a blue left half: tells which way it lies and what was cut off.
CPrintImages Pictures(std::initializer_list<QSize> sizes)
{
    CPrintImages images;
    for (const QSize size : sizes) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        QPainter(&picture).fillRect(0, 0, size.width() / 2, size.height(), Qt::blue);
        images.push_back(
            std::make_shared<CPrintImage>(PictureToPrint{.pixels = FromQImage(picture), .name = u"a.jpg"_s}));
    }
    return images;
}

PrintSetup OnePage(int size = FullPageSettings::Postcard)
{
    PrintSetup setup;
    setup.paper = {8, 10};
    setup.page.size = size;
    return setup;
}

QImage Paint(const CPrintPages& pages, int number, double scale = 0.1)
{
    QImage paper(pages.Setup().GetPaper() * scale, QImage::Format_RGB32);
    paper.fill(Qt::white);
    QPainter painter(&paper);
    painter.scale(scale, scale);
    PaintPrintPage(painter, pages, pages.GetPage(number), {}, [&](const PrintItem& item) {
        const CPrintImage& image = *pages.Images()[size_t(item.image)];
        return ToQImage(CutForItem(*image.GetPixels({}), item));
    });
    return paper;
}

TEST(PrintPages, PicturesHaveTheirSizeAndPlaceOnPaper)
{
    struct Case {
        const char* what;
        QSize picture;
        std::function<void(FullPageSettings&)> change;
        QRectF place; // inches
        bool isTurned;
    };
    const Case cases[]{
        {"top centre", {600, 400}, [](auto&) {}, {1, 1, 6, 4}, false},
        {"fitted", {400, 400}, [](auto&) {}, {2, 1, 4, 4}, false},
        {"cropped", {400, 400}, [](auto& page) { page.cropsToFit = true; }, {1, 1, 6, 4}, false},
        {"stretched", {400, 400}, [](auto& page) { page.keepsAspect = false; }, {1, 1, 6, 4}, false},
        {"turned", {400, 600}, [](auto& page) { page.turnsToFit = true; }, {1, 1, 6, 4}, true},
        {"bottom right", {600, 400}, [](auto& page) { page.position = 8; }, {1, 5, 6, 4}, false},
        {"own", {200, 100},
            [](auto& page) {
                page.size = FullPageSettings::OwnSize;
                page.ownWidth = 2;
                page.ownHeight = 1;
                page.position = 4;
            },
            {3, 4.5, 2, 1}, false},
        {"whole page", {600, 400}, [](auto& page) { page.size = FullPageSettings::FitPage; }, {1, 1, 6, 4}, false},
    };
    for (const Case& test : cases) {
        PrintSetup setup = OnePage();
        test.change(setup.page);
        const PrintPage page = CPrintPages(setup, Pictures({test.picture})).GetPage(1);
        ASSERT_EQ(page.items.size(), 1U) << test.what;
        const QRect expected = QRectF(test.place.topLeft() * Inch, test.place.size() * Inch).toRect();
        EXPECT_EQ(page.items[0].picture, expected) << test.what;
        EXPECT_EQ(page.items[0].isTurned, test.isTurned) << test.what;
    }
}

TEST(PrintPages, CopiesFollowEachOther)
{
    PrintSetup setup = OnePage();
    setup.copies = 2;
    const CPrintPages pages(setup, Pictures({{60, 40}, {40, 60}}));
    ASSERT_EQ(pages.GetCount(), 4);
    for (const auto& [page, image] : {std::pair(1, 0), std::pair(2, 0), std::pair(3, 1), std::pair(4, 1)})
        EXPECT_EQ(pages.GetPage(page).items[0].image, image);
}

TEST(PrintPages, OfACroppedOrTurnedPictureTheRightPartIsSeen)
{
    PrintSetup setup = OnePage();
    setup.page.cropsToFit = true;
    QImage paper = Paint(CPrintPages(setup, Pictures({{1200, 400}})), 1); // a quarter goes at each side
    EXPECT_EQ(paper.pixelColor(70, 200), QColor(Qt::blue));
    EXPECT_EQ(paper.pixelColor(410, 200), QColor(Qt::red));
    EXPECT_EQ(paper.pixelColor(30, 200), QColor(Qt::white));

    setup.page.turnsToFit = true;
    paper = Paint(CPrintPages(setup, Pictures({{400, 600}})), 1); // its left half is above now
    EXPECT_EQ(paper.pixelColor(240, 80), QColor(Qt::blue));
    EXPECT_EQ(paper.pixelColor(240, 280), QColor(Qt::red));
}

TEST(PrintPages, ASheetTakesAsManyAsFit)
{
    PrintSetup setup;
    setup.format = PrintFormat::PrintContactSheet;
    setup.paper = {8.5, 11};
    setup.sheet.columns = 1000;
    setup.sheet.rows = 2;
    setup.sheet.caption.isUsed = true;
    setup.sheet.caption.text = u"<File:Name>"_s;
    setup.sheet.caption.align = 7;
    const CPrintPages pages(setup, Pictures({{60, 40}, {40, 60}, {60, 40}}));
    EXPECT_EQ(pages.GetColumns().count, pages.GetColumns().most);
    const PrintPage page = pages.GetPage(1);
    ASSERT_EQ(page.items.size(), 3U);
    for (const PrintItem& item : page.items) {
        EXPECT_TRUE(pages.GetMargins().contains(item.cell));
        EXPECT_TRUE(item.box.contains(item.picture));
        EXPECT_GT(item.captionPlace.top(), item.cell.bottom());
        EXPECT_FALSE(item.captionPlace.intersects(item.picture));
    }

    setup.sheet.left = 8;
    EXPECT_EQ(CPrintPages(setup, Pictures({{60, 40}})).GetCount(), 0); // no room, and no crash
}

TEST(PrintPages, AnEndlessNameLeavesRoomForItsPicture)
{
    PrintSetup setup;
    setup.format = PrintFormat::PrintContactSheet;
    setup.sheet.caption.isUsed = true;
    setup.sheet.caption.text = u"<File:Name>"_s;
    const auto measure = [&](const QString& name) {
        QImage picture(60, 40, QImage::Format_RGB32);
        return CPrintPages(
            setup, {std::make_shared<CPrintImage>(PictureToPrint{.pixels = FromQImage(picture), .name = name})})
            .GetRows()
            .picture;
    };
    EXPECT_GT(measure(u"Summer at the lake "_s.repeated(13)), measure(u"a.jpg"_s) / 2);
}

TEST(PrintPages, ALayoutFillsItsPlaces)
{
    PrintSetup setup;
    setup.format = PrintFormat::Layout;
    setup.layout = 8; // four of 3.5 x 5
    setup.layoutCopies = 3;
    const CPrintPages pages(setup, Pictures({{600, 400}, {400, 600}}));
    EXPECT_EQ(pages.GetCount(), 2);
    EXPECT_EQ(pages.GetPage(2).items.size(), 2U);
    const PrintItem first = pages.GetPage(1).items[0];
    EXPECT_NEAR(first.picture.width(), 89.0 / 25.4 * Inch, 1);
    EXPECT_TRUE(first.isTurned);
    EXPECT_FALSE(pages.GetPage(1).items[3].isTurned);
    setup.layout = 99;
    EXPECT_EQ(CPrintPages(setup, Pictures({{60, 40}})).GetCount(), 0);
}

TEST(PrintStore, KeepsWhatWasChosenAndRefusesNonsense)
{
    const CPrintStore store(false, u"Software\\Test\\Print"_s);
    FullPageSettings page;
    page.left = 0.5;
    page.netDpi = 300;
    page.header = {true, u"Summer <Page>"_s, 2, true, 3, {}, ColorRef(0x102030)};
    page.header.font.family = u"Żółw Sans"_s;
    page.header.font.points = 18;
    page.header.font.isItalic = true;
    page.options[u"media-type"_s] = u"photographic"_s;
    store.Save(page);
    EXPECT_EQ(store.LoadFullPage(), page);
    EXPECT_EQ(page.header.font.ToBytes().size(), 92);

    page.netDpi = 601;
    page.filter = 7;
    store.Save(page);
    EXPECT_EQ(store.LoadFullPage().netDpi, 0);
    EXPECT_EQ(store.LoadFullPage().filter, -1);

    ContactSheetSettings sheet;
    sheet.columns = 3;
    sheet.outputWidth = 5000;
    store.SaveSheet(sheet, u"Three / wide"_s);
    EXPECT_EQ(store.GetPresets(), QStringList{u"Three / wide"_s});
    EXPECT_EQ(store.LoadSheet(u"Three / wide"_s).columns, 3);
    EXPECT_EQ(store.LoadSheet(u"Three / wide"_s).outputWidth, 1000);
    EXPECT_EQ(store.LoadSheet().columns, 5); // that of last time is another one
    store.DeletePreset(u"Three / wide"_s);
    EXPECT_TRUE(store.GetPresets().isEmpty());
}

class CYesHost final : public IBatchHost {
public:
    BatchAnswer Ask(const QString& what, const BatchQuestion&) override
    {
        asked.append(what);
        return answer;
    }
    QStringList asked;
    BatchAnswer answer = BatchAnswer::Yes;
};

TEST(PrintRun, AFullDiskIsNoPrint)
{
    QFile full(u"/dev/full"_s);
    ASSERT_TRUE(full.open(QIODevice::WriteOnly));
    const CPrintPages pages(OnePage(), Pictures({{600, 400}}));
    const Result<> written = WritePdfPage(
        pages, pages.GetPage(1), {}, [](const PrintItem&) { return QImage(); }, full);
    ASSERT_FALSE(written);
    EXPECT_THAT(written.error().message, testing::HasSubstr("Make room"));

    QTemporaryFile page;
    ASSERT_TRUE(page.open());
    ASSERT_TRUE(WritePdfPage(
        pages, pages.GetPage(1), {}, [](const PrintItem&) { return QImage(); }, page));
    ASSERT_TRUE(page.seek(0));
    const std::string document = page.readAll().toStdString();
    const Result<> joined = (*GetPrintService())->Join({document, document}, "/dev/full", {});
    ASSERT_FALSE(joined);
    EXPECT_EQ(joined.error().code, ENOSPC);
}

TEST(SheetFiles, KeepADateInTheirNames)
{
    EXPECT_EQ(GiveSheetExtension(u"/a.b/Rome 12.05"_s, u"png"_s), u"/a.b/Rome 12.05.png");
    EXPECT_EQ(GiveSheetExtension(u"Rome.jpg"_s, u"png"_s), u"Rome.png");
}

// An encoder reads its options as a structure of its own.
TEST(SheetFiles, APresetBringsItsFormatWithTheOptionsOfThat)
{
    const PrintJobInfo job;
    const CPrintStore store(true);
    CPrintSession session(job, {}, store);
    QByteArray options;
    QWidget window;
    for (CPropsGroup* const group : MakeFileGroups(session, options))
        group->setParent(&window);
    for (const uint32_t format : {FormatId("PNG"), FormatId("TIFF")}) {
        session.setup.sheet.outputFormat = format;
        session.Touch();
        EXPECT_EQ(session.setup.sheet.outputFormat, format);
        EXPECT_EQ(options, LoadEncoderOptions({}, {}, format));
    }
}

TEST(SheetFiles, AreNumberedAndLeadToTheirPictures)
{
    const QTemporaryDir folder;
    PrintSetup setup;
    setup.format = PrintFormat::OutputContactSheet;
    setup.sheet = ContactSheetSettings::ForFiles();
    setup.sheet.outputWidth = 300;
    setup.sheet.outputHeight = 200;
    setup.sheet.columns = setup.sheet.rows = 1;
    setup.sheet.outputFormat = FormatId("PNG");
    setup.sheet.outputFile = folder.filePath(u"my sheet.png"_s);
    setup.sheet.hasImageMap = true;
    setup.sheet.imageMapFile = folder.filePath(u"map.html"_s);
    CPrintImages images;
    images.push_back(std::make_shared<CPrintImage>(
        PictureToPrint{.pixels = FromQImage(QImage(30, 20, QImage::Format_RGB32)), .name = u"a <b>, #1.jpg"_s}));
    images.push_back(images[0]);
    CYesHost host;
    const Result<QStringList> written = WriteSheetFiles(CPrintPages(setup, images), {}, host);
    ASSERT_TRUE(written) << written.error().message;
    EXPECT_EQ(*written, (QStringList{folder.filePath(u"my sheet.png"_s), folder.filePath(u"my sheet2.png"_s)}));
    EXPECT_EQ(QImage(folder.filePath(u"my sheet2.png"_s)).size(), QSize(300, 200));
    QFile map(folder.filePath(u"map2.html"_s));
    ASSERT_TRUE(map.open(QIODevice::ReadOnly));
    const QByteArray text = map.readAll();
    EXPECT_TRUE(text.startsWith("<img src=\"my%20sheet2.png\" border=\"0\" usemap=\"#MirellImageMap\">\r\n\r\n"))
        << text.data();
    EXPECT_TRUE(text.contains("href=\"a%20%3Cb%3E%2C%20%231.jpg\" coords=\"0,0,300,200\"")) << text.data();

    host.answer = BatchAnswer::No; // what is there stays
    EXPECT_EQ(*WriteSheetFiles(CPrintPages(setup, images), {}, host), QStringList());
    EXPECT_EQ(host.asked.size(), 4);

    ASSERT_TRUE(QDir(folder.path()).mkdir(u"web"_s));
    setup.sheet.imageMapFile = folder.filePath(u"web/map.html"_s);
    ASSERT_TRUE(WriteSheetFiles(CPrintPages(setup, images), {}, host));
    QFile apart(setup.sheet.imageMapFile);
    ASSERT_TRUE(apart.open(QIODevice::ReadOnly));
    EXPECT_TRUE(apart.readAll().startsWith("<img src=\"../my%20sheet.png\""));
}

class SheetInCatalog : public CatalogTest { };

TEST_F(SheetInCatalog, ThePictureThatItReplacesTakesItsStarsAlong)
{
    WritePicture("a.jpg");
    Open();
    Scan();
    ASSERT_TRUE(Entry("a.jpg")->SetRating(4));
    PrintSetup setup;
    setup.format = PrintFormat::OutputContactSheet;
    setup.sheet = ContactSheetSettings::ForFiles();
    setup.sheet.outputFile = FromFileBytes(Pictures("a.jpg"));
    CYesHost host;
    const Result<QStringList> written
        = WriteSheetFiles(CPrintPages(setup, {std::make_shared<CPrintImage>(Entry("a.jpg"))}), {}, host);
    ASSERT_TRUE(written) << written.error().message;
    Scan();
    EXPECT_EQ(Entry("a.jpg")->GetRating(LoadMode::CatalogAgain), 0);
}

TEST_F(SheetInCatalog, NeedsTheCatalogOnlyForWhatItAloneKnows)
{
    WritePicture("a.jpg");
    Open();
    CConnectionManager::Get().Retire(data->GetCatalogPath()); // from now on it gives none
    PrintSetup setup;
    setup.format = PrintFormat::OutputContactSheet;
    setup.sheet = ContactSheetSettings::ForFiles();
    setup.sheet.outputFile = FromFileBytes(Pictures("sheet.jpg"));
    setup.sheet.caption.isUsed = true;
    CYesHost host;
    for (const METADATA_TAG field : {MDSF_DB_CAPTION, MDSF_FILE_NAME}) {
        setup.sheet.caption.text = GetFieldPlaceholder(field);
        const CPrintPages pages(setup, {std::make_shared<CPrintImage>(Entry("a.jpg"))});
        EXPECT_EQ(WriteSheetFiles(pages, {}, host).has_value(), field == MDSF_FILE_NAME);
    }
}

} // namespace
