#include "Common/RImage/Image.h"

#include "Common/Metadata/FileMetadata.h"
#include "Common/MetadataBlocks/MetadataBlocks.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/ImageDescription.h"

#include <QElapsedTimer>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr std::array<QRgb, 4> s_corners{0xFFC81E1E, 0xFF1EB428, 0xFF1E32C8, 0xFFF0E6D2}; // clockwise from the top left

// Four coloured quarters: shows at a glance which way round a picture is.
QImage MakePicture(int width = 96, int height = 64)
{
    QImage picture(width, height, QImage::Format_RGB32);
    QPainter painter(&picture);
    const int x = width / 2, y = height / 2;
    painter.fillRect(0, 0, x, y, QColor(s_corners[0]));
    painter.fillRect(x, 0, x, y, QColor(s_corners[1]));
    painter.fillRect(x, y, x, y, QColor(s_corners[2]));
    painter.fillRect(0, y, x, y, QColor(s_corners[3]));
    return picture;
}

// The corners as numbers of s_corners, clockwise from the top left: "0123" for an upright picture.
std::string CornersOf(const QImage& picture, int tolerance = 24)
{
    const int right = picture.width() - 8, bottom = picture.height() - 8;
    std::string found;
    for (const QPoint at : {QPoint(7, 7), QPoint(right, 7), QPoint(right, bottom), QPoint(7, bottom)}) {
        const QRgb pixel = picture.pixel(at);
        char name = '?';
        for (size_t i = 0; i < s_corners.size(); ++i)
            if (std::abs(qRed(pixel) - qRed(s_corners[i])) < tolerance
                && std::abs(qGreen(pixel) - qGreen(s_corners[i])) < tolerance
                && std::abs(qBlue(pixel) - qBlue(s_corners[i])) < tolerance)
                name = char('0' + i);
        found += name;
    }
    return found;
}

QImage Decoded(Image& image, const DecodeParams& params = {})
{
    (void)image.DecodeInSteps(params);
    return ToQImage(image.GetDisplayDIB());
}

class Pictures : public testing::Test {
protected:
    static void SetUpTestSuite() { ASSERT_TRUE(MakePicture().save(s_folder.filePath(u"source.png"_s))); }

    // A file made by foreign programs.
    static QString Make(const QString& name, const QStringList& options = {})
    {
        const QString path = s_folder.filePath(name);
        QStringList arguments{s_folder.filePath(u"source.png"_s)};
        if (name.endsWith(u".heic"_s)) {
            arguments += {u"-q"_s, u"90"_s, u"-o"_s, path};
            QProcess::execute(u"heif-enc"_s, arguments);
        } else if (name.endsWith(u".jxl"_s)) {
            QProcess::execute(u"ffmpeg"_s, {u"-loglevel"_s, u"error"_s, u"-y"_s, u"-i"_s, arguments[0], path});
        } else {
            arguments += options;
            QProcess::execute(
                u"convert"_s, arguments + QStringList{options.value(0) == u"BMP3"_s ? u"BMP3:"_s + path : path});
        }
        return path;
    }

    static QByteArray Read(const QString& path)
    {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    static inline QTemporaryDir s_folder;
};

TEST_F(Pictures, EveryFormatShowsTheSamePicture)
{
    struct {
        QString name;
        QStringList options;
        const char* format;
        int pages = 1;
    } const cases[] = {
        {u"a.jpg"_s, {u"-quality"_s, u"95"_s}, "JPG"},
        {u"progressive.jpg"_s, {u"-interlace"_s, u"JPEG"_s}, "JPG"},
        {u"cmyk.jpg"_s, {u"-colorspace"_s, u"CMYK"_s}, "JPG"},
        {u"a.png"_s, {}, "PNG"},
        {u"interlaced.png"_s, {u"-interlace"_s, u"PNG"_s}, "PNG"},
        {u"palette.png"_s, {u"-colors"_s, u"8"_s, u"-define"_s, u"png:color-type=3"_s}, "PNG"},
        {u"a.tif"_s, {}, "TIFF"},
        {u"tiles.tif"_s, {u"-define"_s, u"tiff:tile-geometry=32x32"_s}, "TIFF"},
        {u"planes.tif"_s, {u"-interlace"_s, u"plane"_s}, "TIFF"},
        {u"cmyk.tif"_s, {u"-colorspace"_s, u"CMYK"_s}, "TIFF"},
        {u"palette.tif"_s, {u"-type"_s, u"Palette"_s}, "TIFF"},
        {u"pages.tif"_s, {u"("_s, u"-clone"_s, u"0"_s, u"-flip"_s, u")"_s}, "TIFF", 2},
        {u"a.bmp"_s, {}, "BMP"},
        {u"palette.bmp"_s, {u"-type"_s, u"Palette"_s, u"-compress"_s, u"RLE"_s}, "BMP"},
        {u"a.gif"_s, {}, "GIF"},
        {u"animated.gif"_s, {u"("_s, u"-clone"_s, u"0"_s, u"-flip"_s, u")"_s}, "GIF", 2},
        {u"a.webp"_s, {u"-quality"_s, u"95"_s}, "WEBP"},
        {u"a.jp2"_s, {}, "JP2"},
        {u"a.psd"_s, {}, "PSD"},
        {u"cmyk.psd"_s, {u"-colorspace"_s, u"CMYK"_s}, "PSD"},
        {u"a.ico"_s, {}, "ICO"},
        {u"a.heic"_s, {}, "HEIC"},
        {u"a.jxl"_s, {}, "JXL"},
        {u"a.ppm"_s, {}, "PPM"},
        {u"deep.ppm"_s, {u"-depth"_s, u"16"_s}, "PPM"},
        {u"text.ppm"_s, {u"-compress"_s, u"None"_s}, "PPM"},
        {u"a.tga"_s, {u"-flip"_s}, "TGA"}, // the bottom comes first
        {u"packed.tga"_s, {u"-orient"_s, u"TopLeft"_s, u"-compress"_s, u"RLE"_s}, "TGA"},
        {u"palette.tga"_s, {u"-orient"_s, u"TopLeft"_s, u"-type"_s, u"Palette"_s}, "TGA"},
        {u"empty alpha.tga"_s, {u"-flip"_s, u"-alpha"_s, u"Transparent"_s}, "TGA"},
    };
    for (const auto& [name, options, format, pages] : cases) {
        SCOPED_TRACE(name.toStdString());
        Image image(Make(name, options));
        EXPECT_TRUE(image.CanOpen());
        EXPECT_EQ(FormatIdToText(image.GetFormatID()).toStdString(), format);
        EXPECT_EQ(QSize(image.GetNativeWidth(), image.GetNativeHeight()), QSize(96, 64));
        EXPECT_EQ(image.GetPageCount(), pages);
        EXPECT_EQ(CornersOf(Decoded(image)), "0123");
        EXPECT_TRUE(image.IsPageLoaded());
        if (pages == 2) {
            EXPECT_EQ(image.SetCurrentPage(1), 0);
            EXPECT_EQ(CornersOf(Decoded(image)), "3210");
            EXPECT_EQ(image.SetCurrentPage(2), PlugInNoPage);
        }
    }
}

TEST_F(Pictures, TellHowLargeTheyWantToBePrinted)
{
    for (const char* const format : {"jpg", "png", "tif", "bmp", "psd"}) {
        Image image(Make(
            u"dense."_s + QLatin1StringView(format), {u"-density"_s, u"300x150"_s, u"-units"_s, u"PixelsPerInch"_s}));
        static_cast<void>(Decoded(image));
        const BitmapHeader& header = image.GetDisplayDIB()->GetHeader();
        EXPECT_EQ(QSize(header.xPelsPerMeter, header.yPelsPerMeter), QSize(11811, 5906)) << format;
    }
    Image speck(Make(u"speck.bmp"_s, {u"-density"_s, u"100000000"_s, u"-units"_s, u"PixelsPerInch"_s}));
    static_cast<void>(Decoded(speck));
    EXPECT_EQ(speck.GetDisplayDIB()->GetHeader().xPelsPerMeter, 0);
}

TEST_F(Pictures, StandUprightHoweverTheCameraWasHeld)
{
    // The corners that a viewer sees of a picture whose file holds "0123".
    const char* const corners[] = {"0123", "1032", "2301", "3210", "0321", "3012", "2103", "1230"};
    const QByteArray plain = Read(Make(u"upright.jpg"_s));
    for (uint8_t orientation = 1; orientation <= 8; ++orientation) {
        SCOPED_TRACE(orientation);
        MetaBlock exif{kExif, {}};
        ASSERT_TRUE(EditExifBlock(exif.bytes, {{0, 274, 3, 1, {orientation, 0}}}));
        QByteArray turned;
        const ByteSource source{[&](uint64_t offset, void* to, uint64_t count) {
                                    const QByteArrayView part
                                        = QByteArrayView(plain).sliced(qsizetype(offset)).first(qsizetype(count));
                                    memcpy(to, part.data(), size_t(part.size()));
                                    return int64_t(part.size());
                                },
            uint64_t(plain.size())};
        const ByteSink sink{[&](uint64_t offset, const void* from, uint64_t count) {
            turned.resize(std::max(turned.size(), qsizetype(offset + count)));
            memcpy(turned.data() + offset, from, size_t(count));
            return int64_t(count);
        }};
        ASSERT_EQ(WriteMetaBlocks(source, sink, {exif}, 1U << kExif), MetaResult::Ok);

        Image image(std::make_shared<MemoryImageSource>(u"turned.jpg"_s, turned));
        EXPECT_EQ(CornersOf(Decoded(image)), corners[orientation - 1]);
        DecodeParams small;
        small.width = small.height = 48;
        EXPECT_EQ(CornersOf(Decoded(image, small), 40), corners[orientation - 1]);
        EXPECT_EQ(image.GetWidth() > image.GetHeight(), orientation < 5);
    }
}

// The file's pixels lie on their side. Its metadata stand behind them, and EXIF is packed.
TEST_F(Pictures, BringAllThatAJpegXlFileHolds)
{
    Image image(u"turned.jxl"_s);
    EXPECT_EQ(CornersOf(Decoded(image)), "3012");
    EXPECT_EQ(QSize(image.GetNativeWidth(), image.GetNativeHeight()), QSize(64, 96));
    EXPECT_EQ(image.GetBitsPerPixel(), 48);
    EXPECT_FALSE(image.GetEmbeddedColorProfile().isEmpty());
    const PictureSummary summary = SummariseMetadata(image.GetMetadataList()->Split());
    EXPECT_EQ(summary.cameraMake, u"Mirell"_s);
    EXPECT_EQ(summary.orientation, 1);
    EXPECT_TRUE(image.GetMetadataList()->HasKind(MetadataKind::Xmp));
}

TEST_F(Pictures, ShowTheirReadablePartWhenTheyAreCut)
{
    for (const char* name : {"cut.jpg", "cut.png", "cut.tif", "cut.bmp", "cut.gif", "cut.webp", "cut.heic", "cut.jxl",
             "cut.psd", "cut.jp2", "cut.ico", "cut.ppm", "cut.tga"}) {
        SCOPED_TRACE(name);
        const QByteArray whole = Read(Make(QString::fromLatin1(name)));
        for (int tenth = 0; tenth < 6; ++tenth) {
            Image image(
                std::make_shared<MemoryImageSource>(QString::fromLatin1(name), whole.first(whole.size() * tenth / 10)));
            EXPECT_FALSE(image.Decode({}));
            EXPECT_NE(image.GetLastError(), 0);
            EXPECT_NE(image.GetLastError(), PlugInDecoderCrashed);
            EXPECT_FALSE(image.IsPageLoaded());
        }
    }
    Image cut(std::make_shared<MemoryImageSource>(u"half.bmp"_s, Read(Make(u"half.bmp"_s)).first(13000)));
    EXPECT_FALSE(cut.Decode({}));
    EXPECT_EQ(CornersOf(ToQImage(cut.GetDisplayDIB())).substr(2), "23"); // a bitmap begins with its bottom
}

TEST_F(Pictures, ComeWithFewerColoursOrBrighterWhenAsked)
{
    Image image(s_folder.filePath(u"source.png"_s));
    DecodeParams params;
    params.bitsPerPixel = 8;
    params.reductionMode = 3;
    EXPECT_EQ(CornersOf(Decoded(image, params)), "0123");
    EXPECT_EQ(image.GetPageBitCount(), 8);
    params.bitsPerPixel = 16;
    EXPECT_FALSE(image.Decode(params)) << "sixteen bits have no table of colours";
    params = {};
    params.gamma = 2;
    EXPECT_NEAR(qGreen(Decoded(image, params).pixel(0, 0)), 87, 2);
}

TEST_F(Pictures, AreKnownByTheirBytesNotByTheirName)
{
    const QString path = s_folder.filePath(u"really a png.jpg"_s);
    ASSERT_TRUE(QFile::copy(s_folder.filePath(u"source.png"_s), path));
    Image image(path);
    EXPECT_EQ(image.GetFormatID(), FormatId("PNG"));

    Image text(std::make_shared<MemoryImageSource>(u"notes.jpg"_s, "These are no pixels."));
    EXPECT_FALSE(text.CanOpen());
    Image gone(s_folder.filePath(u"not there.jpg"_s));
    EXPECT_FALSE(gone.Decode({}));
    EXPECT_EQ(gone.GetLastError(), PlugInSourceFailed);
}

TEST_F(Pictures, HaveTheirMetadataAlsoBehindTheFrameHeader)
{
    QByteArray bytes = Read(Make(u"late.jpg"_s));
    const qsizetype frame = bytes.indexOf("\xFF\xC0");
    ASSERT_GT(frame, 0);
    bytes.insert(frame + 2 + uint8_t(bytes[frame + 3]), QByteArray("\xFF\xFE\0\7hello", 9));
    Image image(std::make_shared<MemoryImageSource>(u"late.jpg"_s, bytes));
    const auto comment = image.GetMetadataList()->FindItem(MetadataKind::Comment);
    ASSERT_TRUE(comment);
    EXPECT_EQ(comment->Bytes(), "hello");
}

TEST(Sounds, TellTheirLengthWithoutAPicture)
{
    Image sound(u"/usr/share/forensics-samples/original-files/audio1/debian.mp3"_s);
    EXPECT_EQ(sound.GetFormatID(), FormatId("SND"));
    EXPECT_FALSE(sound.Decode({}));
    ASSERT_TRUE(sound.HasMediaMetadata());
    EXPECT_EQ((*sound.GetMediaMetadata())[0].text, u"0:00:05"_s);
}

TEST(Films, ShowAPictureAndTellTheirLength)
{
    const QString path = u"/usr/share/forensics-samples/original-files/movie1/VID_20191220_170832.mp4"_s;
    Image film(path);
    EXPECT_EQ(film.GetFormatID(), FormatId("MP4"));
    QTemporaryDir folder;
    ASSERT_TRUE(QFile::link(path, folder.filePath(u"really an MP4.avi"_s)));
    EXPECT_EQ(Image(folder.filePath(u"really an MP4.avi"_s)).GetFormatID(), FormatId("MP4"));
    EXPECT_EQ(QSize(film.GetNativeWidth(), film.GetNativeHeight()), QSize(1920, 1080));
    DecodeParams params;
    params.width = params.height = 160;
    EXPECT_TRUE(film.Decode(params));
    ASSERT_TRUE(film.HasMediaMetadata());
    std::map<int, QString> values;
    for (const MediaItem& item : *film.GetMediaMetadata())
        values[item.key] = item.text;
    EXPECT_EQ(values[61441], u"0:00:02"_s);
    const PictureSummary summary = SummariseMetadata(film.GetMetadataList()->Split());
    EXPECT_NE(summary.dateTaken, FileTime::None);
    ASSERT_TRUE(summary.place);
    EXPECT_NEAR(summary.place->latitude.GetDegrees(), -15.8355, 0.001);

    // A play list under a film's name must not make us open what it names.
    Image list(std::make_shared<MemoryImageSource>(u"film.mp4"_s,
        "#EXTM3U\n#EXT-X-TARGETDURATION:9\n#EXTINF:9,\nfile:///usr/share/forensics-samples/"
        "original-files/movie1/VID_20191220_170832.mp4\n#EXT-X-ENDLIST\n"));
    EXPECT_FALSE(list.Decode({}));
}

TEST_F(Pictures, StopWhenTheirViewerHasGoneOn)
{
    struct Cancelled : RImage::CDecodeImageCancel {
        bool IsCancelled() const override { return true; }
    };
    ASSERT_TRUE(MakePicture(4000, 3000).save(s_folder.filePath(u"large.png"_s)));
    Image image(s_folder.filePath(u"large.png"_s));
    ASSERT_TRUE(image.CanOpen());
    bool interrupted = false;
    const Cancelled cancelled;
    QElapsedTimer timer;
    timer.start();
    EXPECT_FALSE(image.DecodeInSteps({}, &interrupted, &cancelled));
    EXPECT_TRUE(interrupted);
    EXPECT_LT(timer.elapsed(), 150);
    EXPECT_TRUE(image.Decode({})); // the helper is good for more
}

} // namespace
