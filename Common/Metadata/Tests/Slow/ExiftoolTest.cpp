// Another program has to read what we write, and we what it writes.
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/Metadata/Tests/Samples.h"

#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QProcess>
#include <QTemporaryDir>

using namespace Qt::StringLiterals;

namespace {

QByteArray Exiftool(const QStringList& arguments)
{
    QProcess process;
    process.start(u"exiftool"_s, arguments);
    EXPECT_TRUE(process.waitForFinished(-1)) << "exiftool is needed";
    EXPECT_EQ(process.exitCode(), 0) << process.readAllStandardError().toStdString();
    return process.readAllStandardOutput();
}

// "Group:Tag" and its value; unknown tags too.
QJsonObject ReadTags(const QString& path)
{
    QJsonObject tags
        = QJsonDocument::fromJson(Exiftool({u"-j"_s, u"-n"_s, u"-G1"_s, u"-u"_s, path})).array()[0].toObject();
    for (const QString& key : tags.keys())
        if (key.startsWith(u"System:") || key.startsWith(u"ExifTool:") || key.startsWith(u"Composite:")
            || key == u"SourceFile")
            tags.remove(key);
    return tags;
}

// Pictures of our own, and what the folder ORV_SAMPLES has: real cameras write things that nobody thinks of.
QStringList CopySamples(const QTemporaryDir& folder)
{
    QStringList paths;
    for (const QString& format : {u"jpg"_s, u"png"_s, u"webp"_s, u"tif"_s})
        paths += SaveSample(folder.path(), format);
    const QDir samples(qEnvironmentVariable("ORV_SAMPLES"));
    if (!samples.path().isEmpty() && samples.path() != u".")
        for (const QString& name : samples.entryList({u"*.jpg"_s, u"*.tif"_s, u"*.png"_s}, QDir::Files)) {
            QFile::copy(samples.filePath(name), folder.filePath(name));
            QFile::setPermissions(folder.filePath(name), QFile::ReadOwner | QFile::WriteOwner);
            paths += folder.filePath(name);
        }
    return paths;
}

struct Case {
    METADATA_TAG field;
    QString value;
    QStringList tags; // one of them holds the value
    QJsonValue read;
};

const std::vector<Case>& Cases()
{
    static const std::vector<Case> cases{
        {MDSF_IPTC_CITY, u"Zürich"_s, {u"IPTC:City"_s, u"XMP-photoshop:City"_s}, u"Zürich"_s},
        {MDSF_IPTC_KEYWORDS, u"lake; summer"_s, {u"IPTC:Keywords"_s, u"XMP-dc:Subject"_s},
            QJsonArray{u"lake"_s, u"summer"_s}},
        {MDSF_IPTC_CAPTIONABSTRACT, u"Über den See"_s, {u"IPTC:Caption-Abstract"_s, u"XMP-dc:Description"_s},
            u"Über den See"_s},
        {MDSF_EXIF_ARTIST, u"Anna"_s, {u"IFD0:Artist"_s}, u"Anna"_s},
        {MDSF_EXIF_DATETIMEORIGINAL, u"2021-02-03T04:05:06"_s, {u"ExifIFD:DateTimeOriginal"_s},
            u"2021:02:03 04:05:06"_s},
        {MDSF_EXIF_USERCOMMENT, u"größer"_s, {u"ExifIFD:UserComment"_s}, u"größer"_s},
        {MDSF_DB_RATING, u"4"_s, {u"XMP-mirell:Rating"_s}, 4},
    };
    return cases;
}

CFieldChanges MakeChanges(bool withValues)
{
    CFieldChanges changes;
    for (const Case& one : Cases()) {
        const CMetadataFieldDefn& definition = CMetadataFieldDefn::GetBuiltIn(one.field);
        MetadataValue value;
        if (withValues)
            value.SetFromText(&definition, one.value);
        else
            value.SetEmpty(&definition);
        EXPECT_TRUE(changes.Add(value));
    }
    return changes;
}

TEST(Exiftool, ReadsWhatWeWriteAndFindsAllElseUnchanged)
{
    const QTemporaryDir folder;
    for (const QString& path : CopySamples(folder)) {
        SCOPED_TRACE(path.toStdString());
        Exiftool(
            {u"-overwrite_original"_s, u"-m"_s, u"-XMP-xmp:Nickname=foreign"_s, u"-EXIF:Copyright=somebody"_s, path});
        const QJsonObject before = ReadTags(path);
        const qint64 size = QFileInfo(path).size();

        // Values grow and shrink; nothing may pile up.
        for (int round = 0; round < 50; ++round) {
            CFieldChanges text;
            text.Add(MetadataValue(
                &CMetadataFieldDefn::GetBuiltIn(MDSF_EXIF_IMAGEDESCRIPTION), QString(round * 7 % 90, u'x')));
            const auto done = WriteFieldChanges(path, text);
            ASSERT_TRUE(done) << round << done.error().message;
        }
        const auto written = WriteFieldChanges(path, MakeChanges(true));
        ASSERT_TRUE(written) << written.error().message;
        EXPECT_LT(QFileInfo(path).size(), size + 6000);

        QJsonObject after = ReadTags(path);
        for (const Case& one : Cases()) {
            const auto tag = std::find_if(
                one.tags.begin(), one.tags.end(), [&after](const QString& name) { return after.contains(name); });
            ASSERT_NE(tag, one.tags.end()) << one.tags[0].toStdString();
            EXPECT_EQ(after[*tag], one.read) << tag->toStdString();
        }
        for (const QString& key : before.keys()) {
            const bool isOurs = std::any_of(
                Cases().begin(), Cases().end(), [&key](const Case& one) { return one.tags.contains(key); });
            const QString tag = key.section(u':', 1);
            if (!isOurs && tag != u"ImageDescription" && tag != u"XMPToolkit" && tag != u"FileType"
                && !tag.endsWith(u"IPTCDigest") && tag != u"WebP_Flags") {
                EXPECT_EQ(after[key], before[key]) << key.toStdString();
            }
        }

        ASSERT_TRUE(WriteFieldChanges(path, MakeChanges(false)));
        after = ReadTags(path);
        for (const Case& one : Cases())
            for (const QString& tag : one.tags)
                EXPECT_FALSE(after.contains(tag)) << tag.toStdString();
        EXPECT_EQ(after[u"XMP-xmp:Nickname"], u"foreign"_s);
    }
}

TEST(Exiftool, WritesWhatWeRead)
{
    struct {
        METADATA_TAG field;
        const char* tag;
        const char* shown;
    } const cases[] = {
        {MDSF_EXIF_MAKE, "IFD0:Make=Maker", "Maker"},
        {MDSF_EXIF_ORIENTATION, "IFD0:Orientation#=6", "Rotated 90° clockwise"},
        {MDSF_EXIF_EXPOSURETIME, "ExifIFD:ExposureTime=0.004", "1/250 s"},
        {MDSF_EXIF_FNUMBER, "ExifIFD:FNumber=2.8", "f/2.8"},
        {MDSF_EXIF_ISOSPEEDRATINGS, "ExifIFD:ISO=400", "ISO 400"},
        {MDSF_EXIF_GPSLATITUDE, "GPS:GPSLatitude=46.5", "46, 30' 0.000000\""},
        {MDSF_EXIF_GPSALTITUDE, "GPS:GPSAltitude=1200", "1200 m"},
        {MDSF_EXIF_LENSMODEL, "ExifIFD:LensModel=50mm", "50mm"},
        {MDSF_IPTC_KEYWORDS, "XMP-dc:Subject=see", "see"},
        {MDSF_IPTC_CITY, "XMP-photoshop:City=Genève", "Genève"},
        {MDSF_IPTC_DATETIMECREATED, "XMP-photoshop:DateCreated=2020:05:06 07:08:09", nullptr},
    };
    const QTemporaryDir folder;
    for (const QString& format : {u"jpg"_s, u"png"_s, u"tif"_s}) {
        SCOPED_TRACE(format.toStdString());
        const QString path = SaveSample(folder.path(), format);
        QStringList arguments{u"-overwrite_original"_s};
        for (const auto& one : cases)
            arguments += u'-' + QString::fromUtf8(one.tag);
        Exiftool(arguments << path);

        const auto list = ReadFileMetadata(path);
        ASSERT_TRUE(list);
        const auto values = ReadFieldValues((*list)->Split(), **list);
        for (const auto& [field, tag, shown] : cases) {
            const auto value = std::find_if(
                values.begin(), values.end(), [tag = field](const MetadataValue& one) { return one.GetTag() == tag; });
            ASSERT_NE(value, values.end()) << tag;
            QString text;
            EXPECT_TRUE(value->FormatForDisplay(text));
            if (shown) {
                EXPECT_EQ(text, QString::fromUtf8(shown)) << tag;
            }
        }
    }
}

} // namespace
