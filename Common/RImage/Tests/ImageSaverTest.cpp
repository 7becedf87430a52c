#include "Common/RImage/ImageSaver.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/ExifTags.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Convert.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/OutputPage.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"

#include <QPainter>
#include <QTemporaryDir>

#include <gmock/gmock.h>
#include <sys/resource.h>
#include <sys/wait.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

QImage Gradient(QImage::Format format, int width = 60, int height = 40)
{
    QImage picture(width, height, QImage::Format_ARGB32);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            picture.setPixel(x, y, qRgba(x * 255 / width, y * 255 / height, 96, x < 10 ? 0 : 255));
    return picture.convertToFormat(format);
}

// The largest difference of any channel, where the picture isn't transparent.
int Difference(const QImage& one, const QImage& other)
{
    if (one.size() != other.size())
        return 999;
    int most = 0;
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x) {
            const QRgb a = one.pixel(x, y), b = other.pixel(x, y);
            if (qAlpha(a) > 0)
                most = std::max({most, std::abs(qRed(a) - qRed(b)), std::abs(qGreen(a) - qGreen(b)),
                    std::abs(qBlue(a) - qBlue(b))});
        }
    return most;
}

class Saving : public testing::Test {
protected:
    [[nodiscard]] QString Path(const QString& name) const { return m_folder.filePath(name); }

    static QImage Load(const QString& path, int page = 0)
    {
        Image image(path);
        image.SetCurrentPage(page);
        DecodeParams params;
        params.keepAlpha = params.deepOutput = true;
        return image.Decode(params) ? ToQImage(image.GetDisplayDIB()) : QImage();
    }

    QTemporaryDir m_folder;
};

TEST_F(Saving, WhatIsSavedComesBack)
{
    struct {
        const char* format;
        QImage::Format pixels;
        int tolerance;
        bool keepsAlpha = false;
        int bits = 0;
    } const cases[] = {
        {"JPG", QImage::Format_RGB888, 12},
        {"JPG", QImage::Format_Grayscale8, 8},
        {"PNG", QImage::Format_RGB888, 0, false, 24},
        {"PNG", QImage::Format_ARGB32, 0, true, 32},
        {"PNG", QImage::Format_RGBA64, 0, true, 64},
        {"PNG", QImage::Format_Grayscale16, 0, false, 16},
        {"TIFF", QImage::Format_RGB888, 0, false, 24},
        {"TIFF", QImage::Format_ARGB32, 0, true, 32},
        {"TIFF", QImage::Format_RGBA64, 0, true, 64},
        {"BMP", QImage::Format_RGB888, 0, false, 24},
        {"BMP", QImage::Format_Grayscale8, 0, false, 8},
        {"GIF", QImage::Format_ARGB32, 45, true},
    };
    for (const auto& [format, pixels, tolerance, keepsAlpha, bits] : cases) {
        SCOPED_TRACE(testing::Message() << format << " " << pixels);
        const QString path = Path(u"saved"_s);
        uint32_t id = 0;
        std::memcpy(&id, format, std::min<size_t>(std::strlen(format), 4));
        const QImage picture = Gradient(pixels);
        ASSERT_EQ(SaveDIB(FromQImage(picture), id, path), PlugInOk);

        const QImage back = Load(path);
        EXPECT_LE(Difference(picture, back), tolerance);
        EXPECT_EQ(keepsAlpha, qAlpha(back.pixel(2, 2)) == 0);
        if (bits) {
            EXPECT_EQ(Image(path).GetBitsPerPixel(), bits);
        }
    }
}

// Large ones are written in stripes, side by side.
TEST_F(Saving, LargeJpegsHaveNoSeams)
{
    const QImage picture = Gradient(QImage::Format_RGB888, 1777, 1333);
    const QString path = Path(u"large.jpg"_s);
    for (const auto format : {QImage::Format_RGB888, QImage::Format_Grayscale8})
        for (const int sampling : {0, 1, 2})
            for (const int smaller : {0, 1}) {
                SCOPED_TRACE(testing::Message() << format << " " << sampling << " " << smaller);
                const std::array<int32_t, 9> options{36, 0, 95, sampling, smaller};
                const QByteArray block(reinterpret_cast<const char*>(options.data()), 36);
                ASSERT_EQ(SaveDIB(FromQImage(picture.convertToFormat(format)), FormatId("JPG"), path, block), PlugInOk);
                EXPECT_LE(Difference(picture.convertToFormat(format), QImage(path)), 12);
            }
}

TEST_F(Saving, SaysSoWhenAFormatHasNoPlaceForALongPanorama)
{
    const CDIBPtr panorama = FromQImage(Gradient(QImage::Format_RGB888, 66000, 2));
    for (const uint32_t format : {FormatId("JPG"), FormatId("GIF")})
        EXPECT_EQ(SaveDIB(panorama, format, Path(u"panorama"_s)), PlugInUnsupported) << format;
    EXPECT_FALSE(QFile::exists(Path(u"panorama"_s)));
}

TEST_F(Saving, CarriesTheMetadataAlong)
{
    MetaBlock exif{kExif, {}};
    ASSERT_TRUE(EditExifBlock(exif.bytes, {{0, 271, 2, 4, {'C', 'a', 'm', 0}}, {0, 274, 3, 1, {6, 0}}}));
    const std::string packet = "<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
                               "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'/></x:xmpmeta>";
    const auto metadata
        = std::make_shared<CMetadataList>(std::vector<MetaBlock>{exif, {kXmp, {packet.begin(), packet.end()}}});
    for (const char* format : {"JPG", "PNG", "TIFF"}) {
        SCOPED_TRACE(format);
        uint32_t id = 0;
        std::memcpy(&id, format, std::strlen(format));
        ASSERT_EQ(SaveDIB(FromQImage(Gradient(QImage::Format_RGB888)), id, Path(u"tagged"_s), {}, metadata), PlugInOk);
        Image image(Path(u"tagged"_s));
        EXPECT_TRUE(image.GetMetadataList()->HasKind(MetadataKind::Exif));
        EXPECT_TRUE(image.GetMetadataList()->HasKind(MetadataKind::Xmp));
        EXPECT_EQ(image.GetNativeWidth(), 60) << "the saved pixels are upright";
    }
}

// Cameras often embed no profile and only say in EXIF that the colours are those of Adobe RGB.
TEST_F(Saving, KeepsBothTextsWhereOtherProgramsDiffer)
{
    const auto cityIn = [](const CMetadataList& list, const Guid& kind) {
        CMetadataList one;
        one.Add(list.FindItem(kind));
        return one.GetIptc().FindItem(IptcKey(2, 90))->GetText();
    };
    IptcMetadata bern, thun;
    bern.Add({IptcKey(2, 90), {u"Bern"_s}});
    thun.Add({IptcKey(2, 90), {u"Thun"_s}});
    const auto metadata = BuildMetadataList(nullptr, {.iptc = &thun}, {.iptc = false}); // the packet
    metadata->Add(std::make_shared<CMetadataItem>(MetadataKind::Iptc, bern.MergeInto({})));
    for (const auto& [name, rank] : {std::pair{u"older.jpg"_s, CXmpMetadataItem::Rank::Oldest},
             {u"newer.jpg"_s, CXmpMetadataItem::Rank::NewerThanIptc}}) {
        metadata->Add(std::make_shared<CXmpMetadataItem>(metadata->FindItem(MetadataKind::Xmp)->Bytes(), rank));
        const QString path = Path(name);
        ASSERT_EQ(SaveDIB(FromQImage(Gradient(QImage::Format_RGB888)), FormatId("JPG"), path, {}, metadata), PlugInOk);
        const auto saved = Image(path).GetMetadataList();
        EXPECT_EQ(cityIn(*saved, MetadataKind::Iptc), u"Bern"_s);
        EXPECT_EQ(cityIn(*saved, MetadataKind::Xmp), u"Thun"_s);
        EXPECT_EQ(saved->GetIptc().FindItem(IptcKey(2, 90))->GetText(),
            rank == CXmpMetadataItem::Rank::Oldest ? u"Bern"_s : u"Thun"_s);
    }
}

TEST_F(Saving, KeepsColoursThatOnlyTheCameraNames)
{
    MetaBlock exif{kExif, {}};
    ASSERT_TRUE(
        EditExifBlock(exif.bytes, {{0x8769, 40961, 3, 1, {0xFF, 0xFF}}, {0xA005, 1, 2, 4, {'R', '0', '3', 0}}}));
    QImage green(32, 32, QImage::Format_RGB888);
    green.fill(QColor(60, 200, 60));
    const QString camera = Path(u"camera.jpg"_s);
    ASSERT_EQ(
        SaveDIB(FromQImage(green), FormatId("JPG"), camera, {}, std::make_shared<CMetadataList>(std::vector{exif})), 0);
    EXPECT_FALSE(Image(camera).GetColorProfile().isEmpty());

    SaveAsParams params;
    params.sourcePath = camera;
    params.targetPath = Path(u"kept.jpg"_s);
    params.targetFormat = FormatId("JPG");
    ASSERT_TRUE(SaveImageAs(params));
    EXPECT_TRUE(Image(params.targetPath).HasColorProfile());
    EXPECT_LE(Difference(Load(params.targetPath), green), 3);

    params.targetPath = Path(u"usual.jpg"_s);
    params.embedProfile = false;
    ASSERT_TRUE(SaveImageAs(params));
    EXPECT_TRUE(Image(params.targetPath).GetColorProfile().isEmpty()) << "they would be turned twice";
    EXPECT_GE(Difference(Load(params.targetPath), green), 20);
}

TEST_F(Saving, KeepsTheOtherPagesOfAFile)
{
    const QString path = Path(u"pages.tif"_s);
    ImageSaver saver;
    ASSERT_EQ(saver.Open(FormatId("TIFF"), path), PlugInOk);
    for (int page = 0; page < 3; ++page) {
        QImage picture = Gradient(QImage::Format_RGBA64, 30 + page);
        ASSERT_EQ(saver.WritePage({FromQImage(picture)}), PlugInOk);
    }
    ASSERT_EQ(saver.Close(), PlugInOk);

    ImageSaver again;
    ASSERT_EQ(again.Open(FormatId("TIFF"), path, ImageSaver::OtherPages::Keep), PlugInOk);
    ASSERT_EQ(again.WritePage({FromQImage(Gradient(QImage::Format_RGB888, 90))}, 1), PlugInOk);
    ASSERT_EQ(again.Close(), PlugInOk);
    EXPECT_EQ(Image(path).GetPageCount(), 3);
    EXPECT_EQ(Difference(Load(path, 0), Gradient(QImage::Format_RGBA64, 30)), 0);
    EXPECT_EQ(Load(path, 1).width(), 90);
    EXPECT_EQ(Load(path, 2).format(), QImage::Format_RGBA64);
}

// Fax machines read a page more finely across than down.
TEST_F(Saving, ATurnedPageKeepsItsShapeOnPaper)
{
    const auto resolution = [](const QString& path) {
        Image image(path);
        EXPECT_TRUE(image.Decode({}));
        const BitmapHeader& header = image.GetDisplayDIB()->GetHeader();
        return QSize(header.xPelsPerMeter, header.yPelsPerMeter) * 0.0254;
    };
    ExifMetadata exif;
    SetResolution(exif, {204, 98});
    for (const QString& name : {u"a.jpg"_s, u"a.png"_s, u"a.tif"_s, u"a.bmp"_s}) {
        SCOPED_TRACE(name.toStdString());
        ImageSaver saver;
        ASSERT_EQ(saver.Open(PlugInManager::GetInstance().GetFormatIdForPath(name), Path(name)), PlugInOk);
        const CDIBPtr pixels = FromQImage(Gradient(QImage::Format_RGB888, 64, 32));
        pixels->SetResolution(8031, 3858);
        ASSERT_EQ(saver.WritePage({pixels, BuildMetadataList(nullptr, {.exif = &exif})}), PlugInOk);
        ASSERT_EQ(saver.Close(), PlugInOk);
        ASSERT_EQ(resolution(Path(name)), QSize(204, 98));

        SaveAsParams params;
        params.sourcePath = Path(name);
        params.targetPath = u"copy-"_s + name;
        params.turnDegrees = 90;
        ASSERT_TRUE(SaveImageAs(params));
        EXPECT_EQ(resolution(params.targetPath), QSize(98, 204));
        EXPECT_NE(Image(params.targetPath).GetExifMetadata().GetInteger(ExifTag::XResolution, 98), 204);
        ASSERT_EQ(RotateImageFile(Path(name), 90), PlugInOk);
        EXPECT_EQ(resolution(Path(name)), QSize(98, 204));
        EXPECT_EQ(Image(Path(name)).GetExifMetadata().GetInteger(ExifTag::XResolution, 98), 98); // printing goes by it
    }
}

TEST_F(Saving, TurnsFilesAsPeopleSeeThem)
{
    const struct {
        const char* format;
        QSize size; // 64 x 48 are full blocks of a JPEG, the other isn't
        bool staysOnItsSide = false;
    } cases[] = {{"JPG", {64, 48}}, {"JPG", {60, 41}, true}, {"PNG", {60, 41}}};
    for (const auto& [format, size, staysOnItsSide] : cases) {
        SCOPED_TRACE(testing::Message() << format << size.width());
        uint32_t id = 0;
        std::memcpy(&id, format, std::strlen(format));
        const QString path = Path(u"turned"_s);
        const QImage picture = Gradient(QImage::Format_RGB888, size.width(), size.height());
        ASSERT_EQ(SaveDIB(FromQImage(picture), id, path), PlugInOk);
        const QImage stored = Load(path);
        OrvMetadata face; // in the upper left corner
        face.Set(OwnKey::Regions, u"%1,%2\n0,0,0,0.25,0.5,9999,0,1,0,0,0,Anna"_s.arg(size.width()).arg(size.height()));
        ASSERT_TRUE(WriteFileMetadata(path, {.own = &face}));
        for (int turns = 1; turns <= 4; ++turns) {
            ASSERT_EQ(RotateImageFile(path, 90), PlugInOk);
            EXPECT_LE(Difference(stored.transformed(QTransform().rotate(90 * turns)), Load(path)), 6) << turns;
        }
        EXPECT_EQ(Difference(stored, Load(path)), 0) << "once around nothing is lost";
        ASSERT_EQ(RotateImageFile(path, -90), PlugInOk);
        Image image(path);
        int degrees = 0;
        bool mirrored = false;
        EXPECT_TRUE(image.GetRotation(degrees, mirrored));
        EXPECT_EQ(degrees != 0, staysOnItsSide);
        const auto faces = [&] { return Image(path).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(); };
        EXPECT_EQ(faces(), u"%1,%2\n0,0,0.75,0.5,0.25,9999,0,1,0,0,0,Anna"_s.arg(size.height()).arg(size.width()));

        struct Watching final : IOriginalsController {
            Result<> KeepOriginal(const QString&) override { return Failure("nothing is to be written"); }
            void OnReplaced(const QString&) override { }
        } watching;
        EXPECT_EQ(RotateImageFile(path, 0, &watching), staysOnItsSide ? PlugInUnsupported : PlugInOk);
        ASSERT_EQ(TurnImageFile(path, {.turning = Turning::Right, .mayEncodeAgain = true}), PlugInOk);
        EXPECT_EQ(faces(), face.FindItem(OwnKey::Regions)->GetText());
    }
}

TEST_F(Saving, TurnsTheFacesOfAFileThatIsWrittenAnew)
{
    const QString path = Path(u"turned.jpg"_s);
    ASSERT_EQ(SaveDIB(FromQImage(Gradient(QImage::Format_RGB888, 60, 41)), FormatId("JPG"), path), PlugInOk);
    OrvMetadata face;
    face.Set(OwnKey::Regions, u"60,41\n0,0,0,0.25,0.5,9999,0,1,0,0,0,Anna"_s);
    ASSERT_TRUE(WriteFileMetadata(path, {.own = &face}));
    ASSERT_EQ(TurnImageFile(path, {.turning = Turning::Right, .mayEncodeAgain = true}), PlugInOk);
    EXPECT_EQ(Image(path).GetProgramMetadata().FindItem(OwnKey::Regions)->GetText(),
        u"41,60\n0,0.5,0,0.5,0.25,9999,0,1,0,0,0,Anna"_s);
}

TEST_F(Saving, LeavesAWholeFileWhenTheProgramIsKilled)
{
    enum Moment { WhileEncoding, BeforeRenaming, AfterRenaming };
    struct Killer final : IOriginalsController {
        Moment moment = WhileEncoding;
        bool At(Moment now) const { return now != moment || raise(SIGKILL); }
        Result<> KeepOriginal(const QString&) override { return At(BeforeRenaming), Result<>(); }
        void OnReplaced(const QString&) override { At(AfterRenaming); }
    } killer;
    const QString path = Path(u"a.jpg"_s);
    const CDIBPtr wider = FromQImage(Gradient(QImage::Format_RGB888, 90));
    for (const Moment moment : {WhileEncoding, BeforeRenaming, AfterRenaming}) {
        ASSERT_EQ(SaveDIB(FromQImage(Gradient(QImage::Format_RGB888)), FormatId("JPG"), path), PlugInOk);
        killer.moment = moment;
        const pid_t child = fork();
        if (child == 0) {
            ImageSaver saver;
            saver.SetOriginalsController(&killer);
            saver.SetProgress([&](int, int) { return killer.At(WhileEncoding); });
            _exit(saver.Open(FormatId("JPG"), path) || saver.WritePage({wider}) || saver.Close());
        }
        int status = 0;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        EXPECT_TRUE(WIFSIGNALED(status));
        EXPECT_EQ(Load(path).width(), moment == AfterRenaming ? 90 : 60);
    }
}

TEST_F(Saving, LeavesTheOldFileWhenAnythingFails)
{
    const QString path = Path(u"old.jpg"_s);
    const CDIBPtr picture = FromQImage(Gradient(QImage::Format_RGB888));
    ASSERT_EQ(SaveDIB(picture, FormatId("JPG"), path), PlugInOk);
    const QByteArray before = *ReadWholeFile(path);

    {
        ImageSaver abandoned;
        ASSERT_EQ(abandoned.Open(FormatId("JPG"), path), PlugInOk);
        ASSERT_EQ(abandoned.WritePage({picture}), PlugInOk);
    }
    EXPECT_EQ(*ReadWholeFile(path), before);

    struct Refusing final : IOriginalsController {
        Result<> KeepOriginal(const QString&) override { return Failure("no room for the original"); }
        void OnReplaced(const QString&) override { FAIL(); }
    } refusing;
    ImageSaver refused;
    refused.SetOriginalsController(&refusing);
    ASSERT_EQ(refused.Open(FormatId("JPG"), path), PlugInOk);
    ASSERT_EQ(refused.WritePage({picture}), PlugInOk);
    EXPECT_EQ(refused.Close(), PlugInCantWrite);
    EXPECT_EQ(*ReadWholeFile(path), before);

    ASSERT_TRUE(SetReadOnly(path, true));
    EXPECT_EQ(SaveDIB(picture, FormatId("JPG"), path), PlugInCantWrite);
    EXPECT_EQ(RotateImageFile(path, 90), PlugInCantWrite);
    ASSERT_TRUE(SetReadOnly(path, false));

    // A full disk.
    rlimit limit{};
    getrlimit(RLIMIT_FSIZE, &limit);
    const rlimit small{4096, limit.rlim_max};
    signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &small);
    EXPECT_EQ(SaveDIB(FromQImage(Gradient(QImage::Format_RGB888, 900, 900)), FormatId("BMP"), path), PlugInCantWrite);
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_EQ(*ReadWholeFile(path), before);
    EXPECT_EQ(QDir(m_folder.path()).entryList(QDir::Files | QDir::Hidden), QStringList(u"old.jpg"_s));
}

TEST_F(Saving, ANewPictureLeavesOthersAlone)
{
    const CDIBPtr pixels = FromQImage(Gradient(QImage::Format_RGB888));
    ImageSaver saver;
    saver.SetExisting(ImageSaver::Existing::Fail);
    ASSERT_EQ(saver.Open(FormatId("PNG"), Path(u"a.png"_s)), PlugInOk);
    ASSERT_EQ(saver.WritePage({.pixels = pixels}), PlugInOk);
    ASSERT_EQ((*OpenFile(Path(u"a.png"_s), QIODevice::WriteOnly))->write("came meanwhile"), 14);
    EXPECT_EQ(saver.Close(), PlugInNameTaken);
    EXPECT_EQ(saver.Open(FormatId("PNG"), Path(u"a.png"_s)), PlugInNameTaken);

    ASSERT_TRUE(CreateLink(u"a.png"_s, Path(u"link.png"_s)));
    EXPECT_EQ(SaveDIB(pixels, FormatId("PNG"), Path(u"link.png"_s)), PlugInOk);
    EXPECT_EQ(ReadWholeFile(Path(u"a.png"_s)).value(), "came meanwhile");
}

} // namespace
