#include "Products/Mirell/CreationWizards/Frame/CTorvelFileList.h"
#include "Products/Mirell/CreationWizards/Frame/CUnfinishedFiles.h"
#include "Products/Mirell/CreationWizards/Pdf/BuildPdf.h"
#include "Products/Mirell/CreationWizards/Presentation/CPowerPoint.h"
#include "Products/Mirell/CreationWizards/Presentation/CXmlPart.h"
#include "Products/Mirell/CreationWizards/ScreenSaver/CTorvelDlg.h"
#include "Products/Mirell/CreationWizards/Swf/FlashSlideShow.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

class Creation : public testing::Test {
protected:
    [[nodiscard]] CDirRefTable Entries(const QStringList& names)
    {
        CDirRefTable entries;
        for (const QString& name : names)
            entries.Add(m_window.GetDataManager()->GetEntryForPath(m_pictures.Path(name)));
        return entries;
    }
    [[nodiscard]] QByteArray Read(const QString& name) const
    {
        QFile file(m_pictures.Path(name));
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }
    [[nodiscard]] QStringList ListOutput() const
    {
        return QDir(m_pictures.Path(u"Holidays"_s)).entryList(QDir::Files | QDir::Hidden, QDir::Name);
    }
    [[nodiscard]] PDFOrder Order(PDFKind kind, const QStringList& pictures)
    {
        return {.kind = kind,
            .pictures = Entries(pictures),
            .output = m_pictures.Path(kind == PDFKind::Separate ? u"Holidays"_s : u"Holidays/all.pdf"_s),
            .transitions = std::vector(size_t(pictures.size()), PDFTransition::Blinds)};
    }

    static bool GoOn(int /*step*/, double /*part*/) { return true; }

    TestPictures m_pictures;
    TestWindow m_window;
};

TEST_F(Creation, ListHoldsEachPictureOnce)
{
    CTorvelFileList list(m_window);
    list.Add(Entries({u"red.jpg"_s, u"green.jpg"_s}));
    list.Add(Entries({u"Holidays"_s, u"green.jpg"_s, u"blue.jpg"_s}));
    ASSERT_EQ(list.GetEntries().GetCount(), 3);
    EXPECT_EQ(list.GetEntries()[2]->GetName(), u"blue.jpg"_s);
}

TEST_F(Creation, TheScreenSaverKeepsPicturesWhoseDriveIsAway)
{
    const SaverPicture here{m_pictures.Path(u"red.jpg"_s)}, away{u"/media/away/a.jpg"_s, u"The ascent"_s};
    ASSERT_TRUE(WriteSaverPictures({here, away, {m_pictures.Path(u"deleted.jpg"_s)}}));
    CTorvelDlg dialog(m_window);
    dialog.accept(); // before they are read
    ASSERT_TRUE(QTest::qWaitFor([&] { return dialog.result() == QDialog::Accepted; }));
    EXPECT_EQ(ReadSaverPictures(), (std::vector{here, away}));
}

TEST_F(Creation, PdfIsWholeOrNotThere)
{
    const Result<QStringList> built = BuildPdf(Order(PDFKind::Single, {u"red.jpg"_s, u"green.jpg"_s}), GoOn);
    ASSERT_TRUE(built) << built.error().message;
    const QByteArray document = Read(u"Holidays/all.pdf"_s);
    EXPECT_EQ(document.count("/Type /Page\r\n"), 2);

    QFile broken(m_pictures.Path(u"broken.jpg"_s));
    ASSERT_TRUE(broken.open(QIODevice::WriteOnly));
    broken.write("no picture");
    broken.close();
    const Result<QStringList> failed = BuildPdf(Order(PDFKind::Show, {u"red.jpg"_s, u"broken.jpg"_s}), GoOn);
    ASSERT_FALSE(failed);
    EXPECT_THAT(failed.error().message, testing::HasSubstr("broken.jpg"));
    QFile large(m_pictures.Path(u"large.gif"_s)); // 65535 × 65535
    ASSERT_TRUE(large.open(QIODevice::WriteOnly));
    large.write(QByteArray::fromHex("474946383961ffffffff8000000000000000002c00000000ffffffff0002024c01003b"));
    large.close();
    const Result<QStringList> tooLarge = BuildPdf(Order(PDFKind::Show, {u"red.jpg"_s, u"large.gif"_s}), GoOn);
    ASSERT_FALSE(tooLarge);
    EXPECT_EQ(tooLarge.error().code, ENOMEM) << "the file isn't called damaged";
    const Result<QStringList> cancelled = BuildPdf(Order(PDFKind::Show, {u"red.jpg"_s, u"green.jpg"_s}),
        [](int step, double /*part*/) { return step == PDFStep::Pictures; });
    ASSERT_FALSE(cancelled);
    EXPECT_EQ(cancelled.error().code, ECANCELED);
    EXPECT_EQ(Read(u"Holidays/all.pdf"_s), document);
    EXPECT_EQ(ListOutput(), QStringList(u"all.pdf"_s));
}

TEST_F(Creation, APanoramaThatIsLongerThanJpegFilesCanBeGetsItsPage)
{
    QImage panorama(70'000, 140, QImage::Format_RGB32);
    panorama.fill(Qt::blue);
    ASSERT_TRUE(panorama.save(m_pictures.Path(u"panorama.png"_s)));
    const Result<QStringList> built = BuildPdf(Order(PDFKind::Single, {u"red.jpg"_s, u"panorama.png"_s}), GoOn);
    ASSERT_TRUE(built) << built.error().message;
    const QByteArray document = Read(u"Holidays/all.pdf"_s);
    EXPECT_EQ(document.mid(document.lastIndexOf("/Width"), 12), "/Width 65500");
}

TEST_F(Creation, TheFormerFileStaysUntilTheNewOneIsOnTheDisk)
{
    const QString former = m_pictures.Path(u"red.jpg"_s);
    const QByteArray before = Read(u"red.jpg"_s);
    CUnfinishedFiles files;
    ASSERT_TRUE(files.Begin(former)); // and its disk loses what is written
    EXPECT_FALSE(files.Finish());
    EXPECT_EQ(Read(u"red.jpg"_s), before);
}

TEST_F(Creation, EachPictureGetsADocumentOfItsOwn)
{
    ASSERT_TRUE(QFile::copy(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"red.jpeg"_s)));
    PDFOrder order = Order(PDFKind::Separate, {u"red.jpg"_s, u"red.jpeg"_s, u"blue.jpg"_s});
    ASSERT_TRUE(BuildPdf(order, GoOn));
    EXPECT_EQ(ListOutput(), QStringList({u"blue.pdf"_s, u"red.pdf"_s, u"red_2.pdf"_s}));
    EXPECT_TRUE(AnyOutputExists(Entries({u"blue.jpg"_s}), order.output));
    EXPECT_FALSE(AnyOutputExists(Entries({u"green.jpg"_s}), order.output));
}

struct Movie {
    QByteArray bytes;
    std::map<int, int> tags; // how many of each
    int frames = 0;
    bool isWhole = false;

    explicit Movie(QByteArray content)
        : bytes(std::move(content))
    {
        const auto number = [this](qsizetype at, int count) {
            qsizetype value = 0;
            while (count-- > 0)
                value = value << 8 | uint8_t(bytes[at + count]);
            return value;
        };
        const int boundsBits = uint8_t(bytes[8]) >> 3;
        qsizetype at = 8 + (5 + 4 * boundsBits + 7) / 8 + 4;
        frames = int(number(at - 2, 2));
        while (at + 2 <= bytes.size()) {
            const qsizetype header = number(at, 2);
            qsizetype length = header & 63;
            at += 2;
            if (length == 63) {
                length = number(at, 4);
                at += 4;
            }
            ++tags[int(header >> 6)];
            at += length;
        }
        isWhole = bytes.startsWith("FWS\x04") && number(4, 4) == bytes.size() && at == bytes.size();
    }
};

TEST_F(Creation, FlashMovieHasItsFrames)
{
    constexpr int jpeg = 21, showFrame = 1, label = 43, button = 34;
    const struct {
        FlashTransition transition;
        int framesOfSlide; // two seconds each for showing and changing, 10 frames a second
    } cases[] = {{FlashTransition::Cut, 21}, {FlashTransition::Fade, 41}, {FlashTransition::Slide, 40},
        {FlashTransition::Iris, 41}, {FlashTransition::Stretch, 41}, {FlashTransition::Doors, 40}};
    for (const auto& [transition, framesOfSlide] : cases) {
        const FlashShowOrder order{.pictures = Entries({u"red.jpg"_s, u"blue.jpg"_s}),
            .slides = {2, FlashSlide{.transition = transition}},
            .output = m_pictures.Path(u"Holidays/show.swf"_s),
            .size = {200, 100},
            .framesPerSecond = 10,
            .hasButtons = true};
        const Result<> built = BuildFlash(order, GoOn);
        ASSERT_TRUE(built) << built.error().message;
        Movie movie(Read(u"Holidays/show.swf"_s));
        EXPECT_TRUE(movie.isWhole);
        EXPECT_EQ(movie.frames, 2 * framesOfSlide) << int(transition);
        EXPECT_EQ(movie.tags[showFrame], movie.frames);
        EXPECT_EQ(movie.tags[jpeg], 2);
        EXPECT_EQ(movie.tags[label], 2);
        EXPECT_EQ(movie.tags[button], 5);
    }
}

TEST(XmlPart, ChangesOnlyWhatItIsTold)
{
    const QByteArray text = "<?xml version=\"1.0\"?>\n<!-- a > b --><x:a xmlns:x='u'  k=\"1 &gt; 0\"><x:list/>\n"
                            "<x:b> <t>\xC3\xA4 </t> </x:b ><x:c n='2'/></x:a>\n";
    Result<CXmlPart> part = CXmlPart::Parse(text);
    ASSERT_TRUE(part) << part.error().message;
    part->InsertAtEnd(*part->Find(u"list"), u"<new/>"_s);
    part->InsertAtEnd(*part->Find(u"b"), u"<last/>"_s);
    part->InsertAtBegin(*part->Find(u"b"), u"<first/>"_s);
    part->Remove(*part->Find(u"c"));
    part->InsertAtEnd(part->GetRoot(), u"<end/>"_s);
    EXPECT_EQ(part->ToUtf8(),
        "<?xml version=\"1.0\" encoding=\"UTF-8\" standalone=\"yes\"?>\n<x:a xmlns:x='u'  k=\"1 &gt; 0\">"
        "<x:list><new/></x:list>\n<x:b><first/> <t>\xC3\xA4 </t> <last/></x:b ><end/></x:a>\n");
    EXPECT_FALSE(CXmlPart::Parse("<a><b></a>"));
    EXPECT_EQ(EscapeXml(u"<\x01&\U0001F600>"_s), u"&lt;&amp;\U0001F600&gt;"_s);
}

TEST(SlideGrid, TextsAndPicturesHaveTheirPlaces)
{
    const SlidePlaces one = PlaceOnSlide({720, 540}, {1, 1}, 24, 12);
    EXPECT_EQ(one.title, QRectF(30, 20, 660, 24));
    EXPECT_EQ(one.cells[0].picture, QRectF(45, 74, 630, 365));
    EXPECT_EQ(one.cells[0].caption, QRectF(45, 454, 630, 12));
    EXPECT_EQ(PlaceOnSlide({1440, 540}, {2, 3}, 0, 0).cells[4].picture, QRectF(530, 285, 380, 220));
    EXPECT_EQ(FitPicture({300, 200}, {0, 0, 60, 60}), QRectF(0, 10, 60, 40));
}

} // namespace
