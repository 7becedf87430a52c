// What other programs find in the files that we save.
#include "Common/Metadata/FileMetadata.h"
#include "Common/PImage/CDIB.h"
#include "Common/PImage/Colour/ProfileFiles.h"
#include "Common/PImage/ToQImage.h"
#include "Common/RImage/Image.h"
#include "Common/RImage/ImageSaver.h"
#include "Common/RImage/RotateImageFile.h"
#include "Common/RImage/SaveImageAs.h"
#include "Common/RImage/WriteMetadata.h"

#include <QProcess>
#include <QTemporaryDir>

#include <gmock/gmock.h>

using namespace orv;
using namespace Qt::StringLiterals;
using testing::HasSubstr;

namespace {

class SavedFiles : public testing::Test {
protected:
    [[nodiscard]] QString Path(const QString& name) const { return m_folder.filePath(name); }

    std::string Run(const QString& command)
    {
        QProcess shell;
        shell.setWorkingDirectory(m_folder.path());
        shell.start(u"sh"_s, {u"-c"_s, command});
        EXPECT_TRUE(shell.waitForFinished(120'000));
        EXPECT_EQ(shell.exitCode(), 0) << shell.readAllStandardError().constData();
        return shell.readAllStandardOutput().toStdString();
    }

    bool Save(const QString& source, const QString& target, bool keepMetadata = true)
    {
        SaveAsParams params;
        params.sourcePath = Path(source);
        params.targetPath = target;
        params.keepMetadata = keepMetadata;
        return SaveImageAs(params);
    }

    QTemporaryDir m_folder;
};

TEST_F(SavedFiles, SayAllThatTheSourceSaid)
{
    // The pointers inside this maker's notes count from the start of the EXIF data.
    Run(uR"(convert -size 64x48 plasma: -density 300 -units PixelsPerInch a.jpg &&
        exiv2 -M'set Exif.Image.Make Canon' -M'set Exif.Canon.OwnerName Somebody with a long name' a.jpg &&
        exiftool -q -overwrite_original -Orientation#=6 -XMP-tiff:Orientation#=6 -ExifImageWidth=64 -ExifImageHeight=48 \
            -XMP:City=Old -IPTC:City=Bergen -IPTC:Keywords=fjord -XMP:Rating=4 -Comment=Rain "-ICC_Profile<=%1" a.jpg)"_s
            .arg(GetColorProfilePath(u"AdobeRGB1998.icc"_s)));
    QString source = u"a.jpg"_s;
    for (const QString& target : {u"b.jpg"_s, u"c.tif"_s, u"d.jpg"_s, u"e.png"_s}) {
        SCOPED_TRACE(target.toStdString());
        ASSERT_TRUE(Save(std::exchange(source, target), target));
        EXPECT_EQ(Run(u"exiftool -T -n -Warning -Make -OwnerName -EXIF:Orientation -XMP:Orientation -ExifImageWidth "
                      "-Rating -ProfileDescription "_s
                      + target),
            "-\tCanon\tSomebody with a long name\t1\t1\t48\t4\t"
                + GetColorProfileDescription(GetColorProfilePath(u"AdobeRGB1998.icc"_s)).toStdString() + "\n");
        // Two programs' texts both stay; a PNG has room for one, and takes the one that is shown.
        EXPECT_EQ(Run(u"exiftool -T -XMP:City -IPTC:City -XMP:Subject -IPTC:Keywords "_s + target),
            target.endsWith(u"png") ? "Bergen\t-\tfjord\t-\n" : "Old\tBergen\t-\tfjord\n");
        EXPECT_THAT(Run(u"exiftool -T -Comment -UserComment "_s + target), HasSubstr("Rain"));
    }

    Run(u"convert -size 8x8 plasma: old.png && exiv2 -M'set Exif.Image.Make Pinhole' old.png"_s); // as a text chunk
    ASSERT_TRUE(Save(u"old.png"_s, u"old.jpg"_s));
    EXPECT_EQ(Run(u"exiftool -T -Make old.jpg"_s), "Pinhole\n");

    SaveAsParams fax;
    fax.sourcePath = Path(u"a.jpg"_s);
    fax.targetPath = u"fax.tif"_s;
    fax.options = QByteArray("\x10\0\0\0"
                             "\0\0\0\0"
                             "\x04\0\0\0"
                             "\x5a\0\0\0",
        16);
    ASSERT_TRUE(SaveImageAs(fax));
    EXPECT_EQ(Run(u"exiftool -T -n -Compression -ColorSpaceData -XResolution fax.tif"_s), "4\t-\t300\n");

    ASSERT_TRUE(Save(u"a.jpg"_s, u"bare.jpg"_s, false));
    EXPECT_EQ(Run(u"exiftool -T -Make -City -Rating -Comment -XResolution -ColorSpaceData bare.jpg"_s),
        "-\t-\t-\t-\t300\tRGB\n");
}

TEST_F(SavedFiles, KeepOtherPagesToTheByte)
{
    const QString describe = u"identify -format '%C %z %l %#\\n' 'pages.tif[0]' 'pages.tif[2]'"_s;
    for (const QString& kind : {u"-compress zip -define tiff:endian=msb pages.tif"_s,
             u"-compress none -define tiff:tile-geometry=16x16 pages.tif"_s, u"-compress lzw TIFF64:pages.tif"_s}) {
        SCOPED_TRACE(kind.toStdString());
        Run(u"convert -size 50x40 -label one plasma: -label two plasma: -label three plasma: -depth 16 "_s + kind);
        const std::string before = Run(describe);

        QImage page(30, 20, QImage::Format_RGBA64);
        page.fill(QColor::fromRgba64(0x1234, 0x5678, 0x9ABC));
        ImageSaver saver;
        ASSERT_EQ(saver.Open(FormatId("TIFF"), Path(u"pages.tif"_s), ImageSaver::OtherPages::Keep), PlugInOk);
        ASSERT_EQ(saver.WritePage({FromQImage(page)}, 1), PlugInOk);
        ASSERT_EQ(saver.Close(), PlugInOk);

        EXPECT_EQ(Run(u"identify -format '%w ' pages.tif"_s), "50 30 50 ");
        EXPECT_THAT(Run(u"convert 'pages.tif[1]' -crop 1x1+0+0 txt:"_s), HasSubstr("#123456789ABC"));
        const bool isEncodedAnew = kind.contains(u"TIFF64"); // the same pixels then, without their labels
        EXPECT_EQ(Run(describe),
            isEncodedAnew ? QString::fromStdString(before).remove(u"one"_s).remove(u"three"_s).toStdString() : before);
    }
}

TEST_F(SavedFiles, TakeMetadataWithoutLosingAPixel)
{
    OrvMetadata own;
    own.Set(OwnKey::Rating, 5);
    CMetadataList items;
    items.Add(std::make_shared<COrvMetadataItem>(own));
    for (const QString& name : {u"a.jpg"_s, u"a.png"_s, u"a.tif"_s, u"a.webp"_s}) {
        SCOPED_TRACE(name.toStdString());
        const QString describe = u"identify -format %# %1; exiftool -T -City -Artist %1"_s.arg(name);
        Run(u"convert -size 20x20 plasma: %1 && exiftool -q -overwrite_original -XMP:City=Oslo -Artist=Me %1"_s.arg(
            name));
        const std::string before = Run(describe);
        EXPECT_TRUE(CanWriteMetadataKind(Path(name), MetadataKind::Own));
        EXPECT_EQ(WriteMetadataListToFile(Path(name), items), MetadataWriteResult::Written);
        EXPECT_EQ(Run(describe), before);
        EXPECT_EQ(Run(u"exiftool -T -Rating "_s + name), "5\n");
    }

    EXPECT_EQ(WriteTextMetadataItem(Path(u"a.jpg"_s), u"Größe"_s), MetadataWriteResult::Written);
    EXPECT_EQ(Image(Path(u"a.jpg"_s)).GetMetadataText(), u"Größe"_s);
    EXPECT_EQ(WriteTextMetadataItem(Path(u"a.jpg"_s), {}), MetadataWriteResult::Written);
    EXPECT_FALSE(Image(Path(u"a.jpg"_s)).HasMetadataText());

    Run(u"echo camera > a.nef; head -c 300 a.jpg > cut.jpg"_s);
    EXPECT_EQ(WriteMetadataListToFile(Path(u"a.nef"_s), items), MetadataWriteResult::Written);
    EXPECT_EQ(Run(u"cat a.nef; exiftool -T -Rating a.xmp"_s), "camera\n5\n");
    EXPECT_EQ(WriteTextMetadataItem(Path(u"a.webp"_s), u"no room"_s), MetadataWriteResult::KindRefused);
    EXPECT_EQ(WriteMetadataListToFile(Path(u"a"_s), items), MetadataWriteResult::NoEncoder);
    EXPECT_EQ(WriteMetadataListToFile(Path(u"gone.jpg"_s), items), MetadataWriteResult::NoFile);
    EXPECT_EQ(WriteMetadataListToFile(Path(u"cut.jpg"_s), items), MetadataWriteResult::Failed);
}

TEST_F(SavedFiles, AreTurnedAndOtherwiseWhatTheyWere)
{
    const std::pair<QString, QString> cases[] = {{u"print.tif"_s, u"-colorspace CMYK -compress lzw"_s},
        {u"fax.tif"_s, u"-monochrome -depth 1 -compress group4"_s},
        {u"pages.tif"_s,
            u"-depth 16 -alpha opaque ( +clone -crop 20x10+0+0 +repage ) -define tiff:endian=msb -compress zip"_s},
        {u"tiles.tif"_s, u"-depth 8 -interlace plane -define tiff:tile-geometry=16x16"_s},
        {u"palette.png"_s, u"-colors 12 -define png:color-type=3 -interlace png -set Title Lake"_s},
        {u"bit.png"_s, u"-monochrome -depth 1"_s}, {u"unseen.png"_s, u"-alpha transparent -define png:color-type=6"_s},
        {u"palette.bmp"_s, u"-colors 200 -compress none"_s}, {u"palette.gif"_s, u"-colors 200"_s}};
    for (const auto& [name, how] : cases) {
        SCOPED_TRACE(name.toStdString());
        Run(u"convert -size 61x37 plasma: %1 %2 && cp %2 old-%2"_s.arg(
            QString(how).replace(u"("_s, u"\\("_s).replace(u")"_s, u"\\)"_s), name));
        const QString facts
            = u"exiftool -T -a -BitsPerSample -BitDepth -ColorType -PhotometricInterpretation -ExtraSamples -Title -Warning "_s;
        const QString pixels = u"convert %1 -rotate %2 +repage -format '%wx%h %# ' info:"_s;
        ASSERT_EQ(RotateImageFile(Path(name), 90), PlugInOk);
        EXPECT_EQ(Run(facts + name), Run(facts + u"old-"_s + name));
        EXPECT_EQ(Run(pixels.arg(name, u"0"_s)), Run(pixels.arg(u"old-"_s + name, u"90"_s)));
    }
    ASSERT_TRUE(Save(u"palette.png"_s, u"saved.png"_s) && Save(u"bit.png"_s, u"saved.tif"_s)
        && Save(u"unseen.png"_s, u"still.png"_s));
    EXPECT_EQ(Run(u"exiftool -T -ColorType -BitsPerSample saved.png saved.tif still.png"_s),
        "Palette\t-\n-\t1\nRGB with Alpha\t-\n");
    Run(u"compare -metric AE palette.png saved.png null: && compare -metric AE bit.png saved.tif null:"_s);

    Run(u"convert -size 64x48 gradient:black-white a.jpg && convert a.jpg -resize 30x small.jpg && "
        "exiftool -q -overwrite_original '-ThumbnailImage<=small.jpg' -ExifImageWidth=64 -ExifImageHeight=48 a.jpg"_s);
    ASSERT_EQ(RotateImageFile(Path(u"a.jpg"_s), 90), PlugInOk);
    EXPECT_EQ(
        Run(u"exiftool -T -ExifImageWidth a.jpg; exiftool -b -ThumbnailImage a.jpg | convert - -format '%h %[fx:p{0,9}>p{20,9}]' info:"_s),
        "48\n30 1");
}

TEST_F(SavedFiles, AreTurnedAsOthersSeeThemFromEveryOrientation)
{
    using enum Turning;
    constexpr std::pair<Turning, const char*> turnings[]
        = {{None, "-flop -flop"}, {Mirror, "-flop"}, {Flip, "-flip"}, {Transpose, "-transpose"},
            {Transverse, "-transverse"}, {Right, "-rotate 90"}, {Around, "-rotate 180"}, {Left, "-rotate 270"}};
    // 64 x 48 are full blocks of a JPEG, the others aren't.
    Run(uR"(convert -size 64x48 plasma: full.jpg && convert -size 61x45 plasma: part.jpg && convert -size 61x45 plasma: a.tif
        for file in full.jpg part.jpg a.tif; do for mark in 1 2 3 4 5 6 7 8; do
            cp $file $mark-$file && exiftool -q -overwrite_original -Orientation#=$mark $mark-$file; done; done)"_s);
    QString compare;
    for (const QString& name : {u"full.jpg"_s, u"part.jpg"_s, u"a.tif"_s})
        for (int mark = 1; mark <= 8; ++mark)
            for (const auto& [turning, how] : turnings) {
                const QString source = u"%1-%2"_s.arg(mark).arg(name),
                              target = u"%1-%2"_s.arg(int(turning)).arg(source);
                if (turning == None && (mark == 1 || name == u"part.jpg"))
                    continue; // there is nothing to do, or nothing that can be done without loss
                ASSERT_EQ(TurnImageFile(Path(source), {.turning = turning, .target = Path(target)}), PlugInOk)
                    << target.toStdString();
                compare
                    += uR"-([ "$(convert \( %1 -auto-orient %2 \) \( %3 -auto-orient \) +repage -fuzz 1.5% -metric AE \
                    -compare -format '%[distortion]' info:)" = 0 ] || echo %3
)-"_s.arg(source, QString::fromLatin1(how), target);
            }
    EXPECT_EQ(Run(compare), "");
}

TEST_F(SavedFiles, WhoseSamplesCannotBeTurnedKeepThem)
{
    Run(u"convert -size 64x32 plasma: plasma: plasma: -colorspace CMYK -compress jpeg pages.tif && "
        "convert -size 64x32 plasma: -colorspace CMYK TIFF64:big.tif && cp big.tif old"_s);
    const QString pixels = u"convert pages.tif -format '%[colorspace] %# ' info:"_s;
    const std::string before = Run(pixels);
    ASSERT_EQ(RotateImageFile(Path(u"pages.tif"_s), 90), PlugInOk);
    ASSERT_EQ(RotateTiffPage(Path(u"pages.tif"_s), 1, 90), PlugInOk);
    EXPECT_EQ(Run(pixels), before);
    EXPECT_EQ(Run(u"identify -format '%[orientation] ' pages.tif"_s), "RightTop BottomRight RightTop ");

    EXPECT_EQ(RotateImageFile(Path(u"big.tif"_s), 90), PlugInUnsupported);
    Run(u"cmp big.tif old"_s);
}

TEST_F(SavedFiles, OfCamerasAreNeverWritten)
{
    Run(u"convert -size 16x16 plasma: a.tif && exiftool -q -overwrite_original -DNGVersion=1.4.0.0 a.tif && cp a.tif old"_s);
    const OrvMetadata own = [] {
        OrvMetadata rated;
        rated.Set(OwnKey::Rating, u"3"_s);
        return rated;
    }();
    EXPECT_FALSE(WriteFileMetadata(Path(u"a.tif"_s), {.own = &own}));
    EXPECT_NE(RotateImageFile(Path(u"a.tif"_s), 90), PlugInOk);
    Run(u"cmp a.tif old"_s);
}

TEST_F(SavedFiles, KeepWhatOthersSaidUnderOtherNamesAndInOtherPlaces)
{
    Run(uR"(convert -size 16x16 plasma: a.jpg && cp a.jpg b.jpg && exiftool -q -overwrite_original -IPTC:Headline=Second b.jpg &&
        exiftool -q -overwrite_original -IPTC:City=Bergen -XMP-tiff:Artist=Anna -XMP-dc:Creator=Bert -XMP-tiff:ImageDescription=Lake \
            '-XMP-exif:DateTimeDigitized=2001:01:01 10:00:00' '-XMP-xmp:CreateDate=2002:02:02 10:00:00' a.jpg)"_s);
    QByteArray first = *ReadWholeFile(Path(u"a.jpg"_s));
    const QByteArray second = *ReadWholeFile(Path(u"b.jpg"_s));
    const qsizetype at = second.indexOf("\xFF\xED");
    ASSERT_TRUE(ReplaceFile(
        Path(u"a.jpg"_s), first.insert(first.indexOf("\xFF\xDB"), second.mid(at, 2 + uint8_t(second[at + 3])))));
    IptcMetadata iptc;
    iptc.Add({110 * 65536 + 2, {u"Agency"_s}});
    ASSERT_TRUE(WriteFileMetadata(Path(u"a.jpg"_s), {.iptc = &iptc}));
    EXPECT_EQ(
        Run(u"exiftool -T -IPTC:Credit -IPTC:City -IPTC:Headline -XMP-tiff:Artist -Creator -XMP-tiff:ImageDescription -XMP:DateTimeDigitized a.jpg"_s),
        "Agency\tBergen\tSecond\tAnna\tBert\tLake\t2001:01:01 10:00:00\n");
}

TEST_F(SavedFiles, HaveTheFacesThatOthersMarkedWhereTheyAreSeen)
{
    Run(uR"(convert -size 64x48 plasma: a.jpg && exiftool -q -overwrite_original -Orientation#=6 \
        '-RegionInfo={AppliedToDimensions={W=64,H=48,Unit=pixel},RegionList=[
            {Area={X=0.2,Y=0.3,W=0.1,H=0.2,Unit=normalized},Name=Ana,Type=Face},
            {Area={X=0.5,Y=0.9,Unit=normalized},Type=Focus}]}' a.jpg &&
        cp a.jpg upright.jpg && exiftool -q -overwrite_original -RegionAppliedToDimensionsW=48 \
            -RegionAppliedToDimensionsH=64 upright.jpg)"_s);
    ASSERT_TRUE(Save(u"a.jpg"_s, u"b.jpg"_s) && Save(u"b.jpg"_s, u"c.tif"_s) && Save(u"upright.jpg"_s, u"d.jpg"_s));
    const QString read = u"exiftool -T -RegionAppliedToDimensionsW -RegionAreaX -RegionAreaY -RegionAreaW -RegionAreaH "
                         "-RegionName "_s;
    EXPECT_EQ(Run(read + u"b.jpg"_s), "48\t0.700000, 0.100000\t0.200000, 0.500000\t0.200000\t0.100000\tAna\n");
    EXPECT_EQ(Run(read + u"c.tif"_s), Run(read + u"b.jpg"_s)) << "only once";
    EXPECT_EQ(Run(read + u"d.jpg"_s), Run(read + u"upright.jpg"_s)) << "some programs mark what is seen";
    ASSERT_EQ(RotateImageFile(Path(u"a.jpg"_s), 90), PlugInOk);
    EXPECT_EQ(Run(read + u"a.jpg"_s), "64\t0.800000, 0.500000\t0.700000, 0.100000\t0.100000\t0.200000\tAna\n");
}

TEST_F(SavedFiles, OfOthersComeWithTheirTransparencyAndTheirDamage)
{
    Run(u"convert -size 8x8 xc:red -alpha set -region 4x8+0+0 -alpha transparent +region a.psd && convert -seed 1 -size 300x300 plasma: a.jpg"_s);
    Image layered(Path(u"a.psd"_s));
    ASSERT_TRUE(layered.DecodeForSaving({}));
    EXPECT_EQ(qAlpha(ToQImage(layered.GetDisplayDIB()).pixel(0, 0)), 0);
    EXPECT_EQ(ToQImage(layered.GetDisplayDIB()).pixel(7, 0), 0xFFFF0000);

    const QByteArray whole = *ReadWholeFile(Path(u"a.jpg"_s));
    const qsizetype middle = whole.size() / 2;
    const std::pair<QByteArray, bool> cases[] = {{whole.chopped(2), true},
        {whole.chopped(2) + QByteArray(900, 0) + whole.last(2), true}, {QByteArray(whole).remove(middle, 500), false},
        {QByteArray(whole).insert(middle, QByteArray(500, 0)), false}};
    for (const auto& [bytes, isWhole] : cases) {
        ASSERT_TRUE(ReplaceFile(Path(u"a.jpg"_s), bytes));
        EXPECT_EQ(Image(Path(u"a.jpg"_s)).Decode({}), isWhole) << bytes.size() - whole.size();
    }
}

} // namespace
