#include "Common/RImage/SaveImageAs.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/ToQImage.h"
#include "Common/PlugIns/PlugInSettings.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/ISaveDialogs.h"
#include "Common/RImage/OutputPage.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

// A person who takes what is proposed, unless the test says otherwise.
class SavingAs
    : public testing::Test
    , public ISaveDialogs {
protected:
    SavingAs() { SetSaveDialogs(this); }
    ~SavingAs() override { SetSaveDialogs(nullptr); }

    bool ChooseTarget(SaveAsParams& params, const QString&) override
    {
        if (!m_typed.isEmpty())
            params.targetPath = m_typed;
        return ++m_asked;
    }
    bool ConfirmLoss(QWidget*, const QString& question) override
    {
        m_said += question;
        return m_agrees;
    }
    void ShowFailure(QWidget*, const QString& text) override { m_said += text; }
    void RunWithProgress(QWidget*, const QString&, const std::function<void(const Report&)>& work) override
    {
        if (m_worksLeft-- > 0)
            work([this](const QString&, int, int) { return m_waits; });
    }
    bool ShowEncodeParamsDialog(QWidget*, uint32_t, QByteArray&) override { return false; }
    PlugInSettingsResult ShowSettings(QWidget*) override { return PlugInSettingsResult::Cancelled; }

    [[nodiscard]] QString Path(const QString& name) const { return m_folder.filePath(name); }

    // Page n is 40 + n wide, unless they are frames.
    SaveAsParams Make(const QString& name, int pages = 1, PageToSave page = {})
    {
        ImageSaver saver;
        EXPECT_EQ(saver.Open(PlugInManager::GetInstance().GetFormatIdForPath(name), Path(name)), PlugInOk);
        for (int i = 0; i < pages; ++i) {
            QImage picture(page.delayMs ? 40 : 40 + i, 30, QImage::Format_RGB888);
            picture.fill(QColor(200, 40 * i, 0));
            page.pixels = FromQImage(picture);
            EXPECT_EQ(saver.WritePage(page), PlugInOk);
        }
        EXPECT_EQ(saver.Close(), PlugInOk);
        SaveAsParams params;
        params.sourcePath = Path(name);
        return params;
    }

    static std::vector<QSize> SizesOf(const QString& path)
    {
        Image image(path);
        image.ReadAllPageInfo();
        std::vector<QSize> sizes;
        for (int page = 0; page < image.GetPageCount(); ++page)
            sizes.emplace_back(image.GetNativeWidth(page), image.GetNativeHeight(page));
        return sizes;
    }

    QTemporaryDir m_folder;
    QString m_typed;
    int m_asked = 0;
    int m_worksLeft = 1000; // the next one throws, and the window tells that
    bool m_agrees = true, m_waits = true;
    QStringList m_said;
};

TEST_F(SavingAs, AsksOnlyWhenNameOrFormatAreInDoubt)
{
    Make(u"taken.png"_s);
    ASSERT_TRUE(ReplaceFile(Path(u"b.svg"_s), "<svg xmlns='http://www.w3.org/2000/svg' width='20' height='10'/>"));
    const struct {
        QString source, target;
        uint32_t format;
        QString saved;
        int asked;
    } cases[] = {
        {u"a.tif"_s, {}, 0, u"a.tif"_s, 0},
        {u"a.tif"_s, u"c.png"_s, 0, u"c.png"_s, 0},
        {u"a.tif"_s, u"Day 1.5"_s, FormatId("BMP"), u"Day 1.5.bmp"_s, 0},
        {u"a.tif"_s, u"taken.jpg"_s, FormatId("PNG"), u"taken_2.png"_s, 1},
        {u"b.svg"_s, {}, 0, u"b.jpg"_s, 1},
    };
    for (const auto& [source, target, format, saved, asked] : cases) {
        SCOPED_TRACE(saved.toStdString());
        SaveAsParams params = Make(u"a.tif"_s);
        params.sourcePath = Path(source);
        params.targetPath = target;
        params.targetFormat = format;
        params.mode = SaveAsMode::AskWhenNeeded;
        m_asked = 0;
        EXPECT_TRUE(SaveImageAs(params));
        EXPECT_EQ(params.targetPath, Path(saved));
        EXPECT_EQ(Image(Path(saved)).GetFormatID(), PlugInManager::GetInstance().GetFormatIdForPath(saved));
        EXPECT_EQ(m_asked, asked);
    }
}

TEST_F(SavingAs, ChangesThePageThatIsMeantAndAllFramesOfAnAnimation)
{
    const struct {
        QString source, target;
        std::vector<QSize> sizes;
    } cases[] = {
        {u"a.tif"_s, u"b.tif"_s, {{40, 30}, {25, 35}, {42, 30}}},
        {u"a.tif"_s, u"a.tif"_s, {{40, 30}, {25, 35}, {42, 30}}},
        {u"a.tif"_s, u"b.jpg"_s, {{25, 35}}},
        {u"a.gif"_s, u"b.gif"_s, {{25, 35}, {25, 35}, {25, 35}}},
    };
    for (const auto& [source, target, sizes] : cases) {
        SCOPED_TRACE(target.toStdString());
        SaveAsParams params = Make(source, 3, {.delayMs = source == u"a.gif" ? 70 : 0, .loops = 4});
        params.targetPath = target;
        params.page = 1;
        params.turnDegrees = 90;
        params.crop = {5, 0, 100, 35};
        ASSERT_TRUE(SaveImageAs(params));
        EXPECT_EQ(SizesOf(params.targetPath), sizes);
    }
    Image animation(Path(u"b.gif"_s));
    EXPECT_EQ(animation.GetLoopCount(), 4);
    EXPECT_EQ(animation.GetPageDelay(), 70);
}

TEST_F(SavingAs, PixelsThatWereNotTurnedKeepTheirMark)
{
    SaveAsParams params = Make(u"side.jpg"_s, 1, {.orientation = 6});
    params.targetPath = u"copy.png"_s;
    PlugInSettings{.turnsUpright = false, .ignoresExtension = false, .disabledModules = {}}.Save();
    const bool isSaved = SaveImageAs(params);
    PlugInSettings().Save();
    ASSERT_TRUE(isSaved);
    EXPECT_EQ(SizesOf(params.targetPath), std::vector{QSize(30, 40)});
}

TEST_F(SavingAs, SaysWhatTheCatalogKnowsOnlyWhenThatIsWanted)
{
    ExifMetadata exif;
    exif.Add(ExifMetadataItem::Text(271, u"Kestrel"_s));
    OrvMetadata said;
    said.Set(OwnKey::Rating, 4);
    for (const bool isWanted : {true, false}) {
        SaveAsParams params
            = Make(u"a.jpg"_s, 1, {.metadata = BuildMetadataList(nullptr, {.exif = &exif, .own = &said})});
        params.targetPath = u"b.jpg"_s;
        params.keepCatalogData = isWanted;
        ASSERT_TRUE(SaveImageAs(params));
        const auto list = ReadFileMetadata(params.targetPath);
        ASSERT_TRUE(list);
        EXPECT_EQ((*list)->GetOwn().FindItem(OwnKey::Rating) != nullptr, isWanted);
        EXPECT_EQ((*list)->GetExif().GetText(271), u"Kestrel");
    }
}

TEST_F(SavingAs, FacesStayWhereTheyAreInWhatWasTurnedOrCropped)
{
    OrvMetadata faces;
    faces.Set(OwnKey::Regions, u"40,30\n0,0.5,0,0.25,0.5,9999,0,1,0,0,0,Anna\n0,0,0.8,0.1,0.2,9999,0,1,0,0,0,Ben"_s);
    const auto metadata = BuildMetadataList(nullptr, {.own = &faces});
    SaveAsParams turned = Make(u"a.jpg"_s, 1, {.metadata = metadata}), edited = turned, smaller = turned,
                 corner = turned;
    turned.turnDegrees = 90;
    turned.crop = {10, 0, 100, 40};
    edited.pixels = FromQImage(QImage(20, 30, QImage::Format_RGB888)); // its right half
    edited.moved = QTransform::fromTranslate(-20, 0);
    smaller.pixels = FromQImage(QImage(20, 15, QImage::Format_RGB888));
    corner.pixels = smaller.pixels;
    corner.moved = QTransform(); // the upper left one, where nobody is
    for (auto& [params, left] : {std::pair(&turned, u"20,40\n0,0.25,0.5,0.75,0.25,9999,0,1,0,0,0,Anna"_s),
             std::pair(&edited, u"20,30\n0,0,0,0.5,0.5,9999,0,1,0,0,0,Anna"_s),
             std::pair(&smaller, faces.FindItem(OwnKey::Regions)->GetText()), std::pair(&corner, u"20,15"_s)}) {
        params->targetPath = Path(u"b.jpg"_s);
        ASSERT_TRUE(SaveImageAs(*params));
        EXPECT_EQ(Image(params->targetPath).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(), left);
    }

    // The crop is undone after it was saved.
    SaveAsParams undone{.sourcePath = edited.targetPath, .targetPath = edited.targetPath};
    undone.pixels = FromQImage(QImage(40, 30, QImage::Format_RGB888));
    undone.moved = edited.moved->inverted();
    undone.regained = metadata;
    ASSERT_TRUE(SaveImageAs(undone));
    EXPECT_EQ(Image(undone.targetPath).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(),
        faces.FindItem(OwnKey::Regions)->GetText());
}

TEST_F(SavingAs, FacesOfOtherPagesStayWhenTheFirstIsCropped)
{
    OrvMetadata faces;
    faces.Set(OwnKey::Regions, u"40,30\n0,0.5,0,0.25,0.5,9999,0,1,0,0,0,Anna\n1,0,0.8,0.1,0.2,9999,0,1,0,0,0,Ben"_s);
    SaveAsParams params = Make(u"a.tif"_s, 3, {.metadata = BuildMetadataList(nullptr, {.own = &faces})});
    params.targetPath = params.sourcePath;
    params.crop = {20, 0, 20, 30};
    ASSERT_TRUE(SaveImageAs(params));
    EXPECT_EQ(Image(params.targetPath).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(),
        u"20,30\n0,0,0,0.5,0.5,9999,0,1,0,0,0,Anna\n1,0,0.8,0.1,0.2,9999,0,1,0,0,0,Ben");
}

// A camera may have said "Adobe RGB" of a file that is developed to the usual colours.
TEST_F(SavingAs, APictureWhoseFileHasGoneSaysWhatItsPixelsMean)
{
    ExifMetadata exif;
    SetColourSpace(exif, false);
    exif.Add(ExifMetadataItem::Text(InteropTagBase + 1, u"R03"_s));
    SaveAsParams params;
    params.sourcePath = Path(u"gone.dng"_s);
    params.targetPath = u"a.jpg"_s;
    params.pixels = FromQImage(QImage(40, 30, QImage::Format_RGB888));
    params.metadata = BuildMetadataList(nullptr, {.exif = &exif});
    ASSERT_TRUE(SaveImageAs(params));
    EXPECT_TRUE(Image(params.targetPath).GetColorProfile().isEmpty());
}

TEST_F(SavingAs, WritesNothingWhenItIsRefusedOrStopped)
{
    auto profile = std::make_shared<CMetadataList>();
    profile->Add(
        std::make_shared<CFileMetadataItem>(MetadataKind::ColorProfile, GetColorProfilePath(u"AdobeRGB1998.icc"_s)));
    const SaveAsParams wide = Make(u"a.jpg"_s, 1, {.metadata = profile});
    const QByteArray whole = *ReadWholeFile(wide.sourcePath);
    const auto refuses = [&](SaveAsParams params, int error, const QString& said) {
        m_said.clear();
        EXPECT_FALSE(SaveImageAs(params));
        EXPECT_EQ(params.error, error);
        EXPECT_EQ(m_said.join(u'|'), said);
        EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files), QStringList(u"a.jpg"_s));
    };

    SaveAsParams params = wide;
    params.protectSource = true;
    m_typed = wide.sourcePath;
    refuses(params, PlugInCantWrite, Str(123416).arg(u"a.jpg") + u' ' + Str(3426));
    EXPECT_EQ(*ReadWholeFile(wide.sourcePath), whole);

    m_typed.clear();
    SaveAsParams other = params;
    ASSERT_TRUE(SaveImageAs(other)); // another name was proposed
    EXPECT_TRUE(QFile::remove(other.targetPath));

    params.targetPath = u"b.bmp"_s;
    m_agrees = false;
    refuses(params, PlugInCancelled, Str(3420));

    params.targetPath = u"b.png"_s;
    m_waits = false;
    refuses(params, PlugInCancelled, {});

    m_waits = true;
    m_worksLeft = 1; // the picture can be opened, but there is no memory for saving it
    refuses(params, PlugInCancelled, {});
    m_worksLeft = 1000;

    ASSERT_TRUE(ReplaceFile(wide.sourcePath, whole.chopped(12)));
    refuses(params, PlugInDamaged, Str(123416).arg(u"b.png") + u' ' + Str(123417));
    refuses({}, PlugInWrongArgument, Str(3411));
}

} // namespace
