#include "Common/PImage/ToQImage.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/Utils/PathUtils.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/CAlbumGenerator.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Generator/IStyleSheets.h"
#include "Products/Mirell/CreationWizards/AlbumGenerator/Wizard/CAlbumGeneratorController.h"
#include "Products/Mirell/Tests/TestPictures.h"
#include "Products/Mirell/Tests/TestWindow.h"

#include <locale.h>
#include <sys/stat.h>

using namespace orv;
using namespace Qt::StringLiterals;
using testing::HasSubstr;
using testing::Not;

namespace {

class Album : public testing::Test {
protected:
    void SetUp() override
    {
        const Result<album::CStyle> style = album::CStyle::Load(GetStyleFolder());
        ASSERT_TRUE(style) << style.error().message;
        m_order.style = *style;
        m_order.settings.SetDefaults(
            m_pictures.Path(u"Web"_s), GetProgramFolder() + u"/AlbumGenerator/SampleLogo.gif"_s, *style);
    }

    static QString GetStyleFolder() { return GetProgramFolder() + u"/AlbumGenerator/Styles/Grid"_s; }

    void Choose(const QStringList& names)
    {
        m_order.pictures = {};
        for (const QString& name : names)
            m_order.pictures.Add(m_window.GetDataManager()->GetEntryForPath(m_pictures.Path(name)));
        m_order.names = BuildImageNames(m_order.pictures);
    }

    album::AlbumResult Make()
    {
        return album::CAlbumGenerator(m_order).Generate([](album::AlbumStep, double) { return true; });
    }

    [[nodiscard]] std::string Read(const QString& name) const
    {
        return ReadWholeFile(m_pictures.Path(u"Web/"_s + name)).value_or(QByteArray()).toStdString();
    }
    [[nodiscard]] QStringList List(const QString& folder = u"Web"_s) const
    {
        return QDir(m_pictures.Path(folder))
            .entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name);
    }

    TestPictures m_pictures;
    TestWindow m_window;
    album::AlbumOrder m_order;
};

TEST_F(Album, LinksWorkWithAnyName)
{
    const QString name = u"50% “Meer” #1 & <b>, Þór.jpg"_s;
    ASSERT_TRUE(CopyFile(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(name)));
    Choose({name, u"green.jpg"_s});
    m_order.settings.titleBarText = u"</title><script>"_s;
    m_order.settings.header.info.text = u"Rock & \"Roll\""_s;
    const album::AlbumResult made = Make();
    ASSERT_EQ(made.startPage, m_pictures.Path(u"Web/index.html"_s)) << made.failure.toStdString();
    EXPECT_EQ(List(), QStringList({u"images"_s, u"index.html"_s, u"pages"_s, u"style"_s}));
    const std::string page = Read(u"index.html"_s);
    EXPECT_THAT(page,
        HasSubstr("images/thumbnail/50%25%20%E2%80%9CMeer%E2%80%9D%20%231%20%26%20%3Cb%3E%2C%20%C3%9E%C3%B3r.jpg\""));
    EXPECT_THAT(page, HasSubstr("&lt;script&gt;"));
    EXPECT_THAT(page, HasSubstr("Rock &amp; \"Roll\""));
    EXPECT_THAT(page, Not(HasSubstr("Your name"))) << "nobody published that";
    EXPECT_THAT(Read(u"pages/image/imagepage2.html"_s), HasSubstr("href=\"../../pages/image/imagepage1.html\""));
}

TEST_F(Album, ItsTitleIsTheHeadingUntilSomebodyWritesAnother)
{
    Choose({u"red.jpg"_s});
    const QString example = m_order.settings.header.info.text;
    for (const auto& [title, text, heading] : {std::tuple(u"Norway"_s, example, ">Norway</h1>"),
             {u"Norway"_s, u"Fjords"_s, ">Fjords</h1>"}, {QString(), example, "<h1 class=\"unseen\"></h1>"}}) {
        m_order.settings.titleBarText = title;
        m_order.settings.header.info.text = text;
        ASSERT_FALSE(Make().startPage.isEmpty());
        EXPECT_THAT(Read(u"index.html"_s), HasSubstr(heading));
    }
}

TEST_F(Album, TheFormerOneGoesToTheTrashWhenTheNewOneIsWhole)
{
    Choose({u"red.jpg"_s});
    ASSERT_FALSE(Make().startPage.isEmpty());
    ASSERT_TRUE(ReplaceFile(m_pictures.Path(u"Web/notes.txt"_s), "mine"));
    ASSERT_TRUE(ReplaceFile(m_pictures.Path(u"Web/images/mine.txt"_s), "mine, too"));
    const std::string before = Read(u"index.html"_s);

    // A picture that can't be read, and somebody who changes his mind: all is as it was.
    ASSERT_TRUE(ReplaceFile(m_pictures.Path(u"broken.jpg"_s), "no picture"));
    Choose({u"green.jpg"_s, u"broken.jpg"_s});
    const album::AlbumResult broken = Make();
    EXPECT_TRUE(broken.startPage.isEmpty());
    EXPECT_EQ(broken.pictures, QStringList(m_pictures.Path(u"broken.jpg"_s)));
    Choose({u"green.jpg"_s});
    for (const album::AlbumStep last : {album::AlbumStep::Pictures, album::AlbumStep::Pages}) {
        const album::AlbumResult stopped
            = album::CAlbumGenerator(m_order).Generate([&](album::AlbumStep step, double) { return step <= last; });
        EXPECT_TRUE(stopped.startPage.isEmpty() && stopped.failure.isEmpty());
    }
    const QStringList names{u"images"_s, u"index.html"_s, u"notes.txt"_s, u"pages"_s, u"style"_s};
    EXPECT_EQ(List(), names);
    EXPECT_EQ(Read(u"index.html"_s), before);
    EXPECT_EQ(Read(u"images/mine.txt"_s), "mine, too");

    const album::AlbumResult made = Make();
    ASSERT_FALSE(made.startPage.isEmpty()) << made.failure.toStdString();
    EXPECT_EQ(Read(u"notes.txt"_s), "mine");
    EXPECT_EQ(List(u"Web/images/thumbnail"_s), QStringList(u"green.jpg"_s));
    EXPECT_EQ(made.formerAlbum, QString());
    EXPECT_EQ(Read(u"images/mine.txt"_s), "mine, too");
    EXPECT_TRUE(FileExists(LocalDataPath(u"Trash/files/Former album/images/thumbnail/red.jpg"_s)));
}

TEST_F(Album, PicturesHaveTheSizesThatWereAskedFor)
{
    struct Case {
        QSize box;
        bool isSquare;
        const char* size;
    };
    for (const auto& [box, isSquare, size] :
        {Case{{120, 90}, true, R"(width="120" height="120")"}, Case{{120, 90}, false, R"(width="120" height="80")"},
            Case{{480, 480}, true, R"(width="300" height="200")"}}) {
        Choose({u"red.jpg"_s});
        m_order.settings.thumbnailWidth = box.width();
        m_order.settings.thumbnailHeight = box.height();
        m_order.settings.squareThumbnails = isSquare;
        m_order.settings.reduce = isSquare;
        ASSERT_FALSE(Make().startPage.isEmpty());
        EXPECT_THAT(Read(u"index.html"_s), HasSubstr(size));
        const bool isCopied
            = Read(u"images/image/red.jpg"_s) == ReadWholeFile(m_pictures.Path(u"red.jpg"_s))->toStdString();
        EXPECT_EQ(isCopied, !isSquare) << "an upright JPEG file that needn't be smaller stays as it is";
        EXPECT_EQ(List(u"Web/images/fullsize"_s).isEmpty(), !isSquare);
    }
}

TEST_F(Album, BrowsersUnderstandItWhereverItIsMade)
{
    // Only its owner may read the one, no browser knows the other.
    ASSERT_EQ(chmod(ToFileBytes(m_pictures.Path(u"red.jpg"_s)).c_str(), 0400), 0);
    ASSERT_EQ(
        SaveDIB(FromQImage(QImage(m_pictures.Path(u"green.jpg"_s))), FormatId("TIFF"), m_pictures.Path(u"scan.tif"_s)),
        PlugInOk);
    Choose({u"red.jpg"_s, u"scan.tif"_s});
    m_order.settings.convertToJpeg = false;
    const std::string before = setlocale(LC_NUMERIC, nullptr);
    setlocale(LC_NUMERIC, "de_DE.UTF-8");
    const album::AlbumResult made = Make();
    setlocale(LC_NUMERIC, before.c_str());
    ASSERT_FALSE(made.startPage.isEmpty()) << made.failure.toStdString();
    EXPECT_THAT(Read(u"index.html"_s), HasSubstr("2.75rem"));
    EXPECT_EQ(List(u"Web/images/image"_s), QStringList({u"red.jpg"_s, u"scan.jpg"_s}));
    EXPECT_TRUE(QFile::permissions(m_pictures.Path(u"Web/images/image/red.jpg"_s)) & QFile::ReadOther);
}

TEST_F(Album, NeverReplacesAFolderWithItsOwnPictures)
{
    Choose({u"red.jpg"_s});
    ASSERT_TRUE(CreateFolders(m_pictures.Path(u"Web/images/image"_s)));
    EXPECT_TRUE(album::CAlbumGenerator(m_order).CheckTarget());
    ASSERT_TRUE(CopyFile(m_pictures.Path(u"red.jpg"_s), m_pictures.Path(u"Web/images/image/red.jpg"_s)));
    Choose({u"Web/images/image/red.jpg"_s});
    EXPECT_FALSE(album::CAlbumGenerator(m_order).CheckTarget());
}

TEST_F(Album, PagesAreFilledInOrderAndTheSlideShowGoesRound)
{
    Choose({u"red.jpg"_s, u"green.jpg"_s, u"blue.jpg"_s});
    m_order.settings.rows = 1;
    m_order.settings.columns = 2;
    const album::AlbumPages pages
        = BuildPages(m_order.style, m_order.settings, m_order.pictures, std::vector<album::CImageData>(3));
    ASSERT_EQ(pages.thumbnailPages.size(), 2U);
    EXPECT_EQ(pages.thumbnailPages[0].path, u"index.html"_s);
    EXPECT_EQ(pages.thumbnailPages[1].path, u"pages/thumbnail/thumbnailpage2.html"_s);
    EXPECT_EQ(pages.thumbnailPages[1].imageCount, 1);
    const std::string document = WriteGeneratorDocument(m_order.style, m_order.settings, pages, {}).toStdString();
    EXPECT_THAT(document,
        HasSubstr("<PreviousImagePagePath></PreviousImagePagePath>"
                  "<NextImagePagePath>pages/image/imagepage2.html</NextImagePagePath>"
                  "<PreviousSlideshowImagePagePath>pages/image/imagepage3.html</PreviousSlideshowImagePagePath>"));
}

TEST_F(Album, SettingsComeBackAsTheyWereSaved)
{
    album::CSettings& settings = m_order.settings;
    settings.titleBarText = u"Über & <unter>"_s;
    settings.header.info.date = FileTime(133'500'000'000'000'000);
    settings.thumbnailTags = {19, 21};
    settings.colors[0].color = MakeColorRef(255, 128, 0);
    const QString path = m_pictures.Path(u"settings.xml"_s);
    ASSERT_TRUE(settings.Save(path));
    album::CSettings read;
    ASSERT_TRUE(read.Load(path));
    EXPECT_EQ(read.name, u"settings"_s);
    EXPECT_EQ(read.titleBarText, settings.titleBarText);
    EXPECT_EQ(read.header.info.date, settings.header.info.date);
    EXPECT_EQ(read.thumbnailTags, settings.thumbnailTags);
    EXPECT_EQ(read.colors[0].color, settings.colors[0].color);
    EXPECT_EQ(read.colors[0].descriptionId, settings.colors[0].descriptionId);
    EXPECT_EQ(read.fonts.size(), settings.fonts.size());
    EXPECT_EQ(read.thumbnailEncodeParams, settings.thumbnailEncodeParams);

    const QByteArray text = *ReadWholeFile(path);
    for (const QByteArray& damaged :
        {text.first(text.size() / 2), QByteArray(text).replace("<Rows>6</Rows>", "<Rows />"),
            QByteArray(text).replace("<TagName>Accent", "<TagName>a b")}) {
        ASSERT_TRUE(ReplaceFile(path, damaged));
        EXPECT_FALSE(read.Load(path));
        EXPECT_EQ(read.titleBarText, settings.titleBarText) << "nothing has changed";
    }
}

TEST_F(Album, AStyleStaysInItsFolders)
{
    const QString folder = m_pictures.Path(u"Style"_s);
    const QByteArray description = *ReadWholeFile(GetStyleFolder() + u"/Style.xml"_s);
    ASSERT_TRUE(CreateFolders(folder));
    for (const auto& [from, to] : {std::pair("<OutputPath>style/album.js", "<OutputPath>../album.js"),
             {"<Path>album.js", "<Path>/etc/passwd"}, {"<Path>style</Path>", "<Path>a\\..\\..</Path>"}}) {
        ASSERT_TRUE(ReplaceFile(folder + u"/Style.xml"_s, QByteArray(description).replace(from, to)));
        EXPECT_FALSE(album::CStyle::Load(folder)) << to;
    }

    // Nor do its style sheets read anything else, or write.
    const Result<const IStyleSheets*> sheets = GetStyleSheets();
    ASSERT_TRUE(sheets) << sheets.error().message;
    ASSERT_TRUE(ReplaceFile(m_pictures.Path(u"secret.xml"_s), "<a>secret</a>"));
    ASSERT_TRUE(ReplaceFile(folder + u"/own.xml"_s, "<a>own</a>"));
    const auto apply = [&](const char* content) {
        const QString path = folder + u"/sheet.xsl"_s;
        EXPECT_TRUE(ReplaceFile(path,
            QByteArray("<xsl:stylesheet version='1.0' xmlns:xsl='http://www.w3.org/1999/XSL/Transform'>"
                       "<xsl:output method='text'/><xsl:template match='/'>")
                + content + "</xsl:template></xsl:stylesheet>"));
        const auto sheet = (*sheets)->Compile(path.toStdString(), folder.toStdString());
        const auto data = (*sheets)->Read("<Doc/>");
        const Result<std::string> page = (*sheet)->Apply(**data, nullptr, 0);
        return page ? *page : std::string();
    };
    EXPECT_EQ(apply("<xsl:value-of select=\"document('own.xml')\"/>"), "own");
    EXPECT_EQ(apply("<xsl:value-of select=\"document('../secret.xml')\"/>"), "");
}

TEST(AlbumController, EachStyleKeepsItsSettings)
{
    CAlbumGeneratorController controller;
    ASSERT_TRUE(controller.LoadStyles());
    controller.Settings().titleBarText = u"Summer"_s;
    ASSERT_TRUE(controller.SaveSettings(u"Beach"_s));
    EXPECT_EQ(controller.CheckSettingsName(u"beach"_s), CAlbumGeneratorController::NameCheck::Taken);
    controller.Settings().titleBarText = u"Winter"_s;
    ASSERT_TRUE(controller.SaveSettings(u"beach"_s));
    EXPECT_EQ(controller.GetStyle().settingsNames, QStringList(u"beach"_s)) << "the same name";

    const int first = controller.GetStyleIndex();
    controller.Settings().titleBarText = u"Autumn"_s;
    controller.SelectStyle(first + 1);
    EXPECT_TRUE(controller.GetStyle().settingsNames.isEmpty());
    EXPECT_NE(controller.Settings().titleBarText, u"Autumn"_s);
    CAlbumGeneratorController later;
    ASSERT_TRUE(later.LoadStyles());
    EXPECT_EQ(later.GetStyleIndex(), first + 1);
    later.SelectStyle(first);
    EXPECT_EQ(later.Settings().titleBarText, u"Autumn"_s) << "as it was left";
    ASSERT_TRUE(later.LoadSettings(u"beach"_s));
    EXPECT_EQ(later.Settings().titleBarText, u"Winter"_s);
    EXPECT_FALSE(later.LoadSettings(u"gone"_s));
    EXPECT_EQ(later.Settings().titleBarText, u"Winter"_s);
    EXPECT_TRUE(later.DeleteSettings(u"beach"_s));
    EXPECT_TRUE(later.GetStyle().settingsNames.isEmpty());
}

TEST(AlbumNames, EqualOnesAreNumbered)
{
    QStringList names{u"a"_s, u"A"_s, u"a"_s, u"a1b"_s};
    EXPECT_TRUE(HaveEqualNames(names));
    MakeImageNamesUnique(names);
    EXPECT_EQ(names, QStringList({u"a1"_s, u"A2"_s, u"a"_s, u"a1b"_s}));
    EXPECT_FALSE(HaveEqualNames(names));
}

} // namespace
