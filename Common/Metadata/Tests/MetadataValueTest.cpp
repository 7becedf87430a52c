#include "Common/Metadata/MetadataValue.h"

#include <QLocale>

#include <gmock/gmock.h>

using namespace Qt::StringLiterals;

namespace {

const CMetadataFieldDefn* Field(METADATA_TAG tag)
{
    return &CMetadataFieldDefn::GetBuiltIn(tag);
}

TEST(MetadataFields, KeysLeadToTheirFields)
{
    EXPECT_EQ(GetFieldIdForKey(FieldSource::Exif, 36867), MDSF_EXIF_DATETIMEORIGINAL);
    EXPECT_EQ(GetFieldIdForKey(FieldSource::Exif, 37500), MDSF_EXIF_STOREDMAKERNOTE);
    EXPECT_EQ(GetFieldIdForKey(FieldSource::Iptc, IptcKey(2, 120)), MDSF_IPTC_CAPTIONABSTRACT);
    EXPECT_EQ(GetFieldIdForKey(FieldSource::Own, 5), MDSF_DB_RATING);
    EXPECT_EQ(GetFieldIdForKey(FieldSource::Exif, 5000), -1);
    EXPECT_EQ(FindFieldByName("MDSF_IPTC_KEYWORDS")->tag, 497);
    for (METADATA_TAG tag = 0; tag < MetadataTagCount; ++tag)
        EXPECT_EQ(GetFieldInfo(tag).tag, tag);
}

TEST(MetadataValue, ShowsValuesAsPhotographersWriteThem)
{
    struct {
        METADATA_TAG tag;
        const char* value;
        const char* shown;
    } const cases[] = {
        {MDSF_EXIF_EXPOSURETIME, "10/2500", "1/250 s"},
        {MDSF_EXIF_EXPOSURETIME, "1/1", "1 s"},
        {MDSF_EXIF_EXPOSURETIME, "30/1", "30 s"},
        {MDSF_EXIF_EXPOSURETIME, "3/10", "0.3 s"},
        {MDSF_EXIF_EXPOSURETIME, "0/0", ""},
        {MDSF_EXIF_EXPOSURETIME, "0/10", "0 s"},
        {MDSF_EXIF_FNUMBER, "28/10", "f/2.8"},
        {MDSF_EXIF_FOCALLENGTH, "500/10", "50 mm"},
        {MDSF_EXIF_FOCALLENGTHIN35MMFILM, "75", "75 mm"},
        {MDSF_EXIF_ISOSPEEDRATINGS, "200", "ISO 200"},
        {MDSF_EXIF_ISOSPEEDRATINGS, "0", ""},
        {MDSF_EXIF_EXPOSUREBIASVALUE, "1/3", "0.33 EV"},
        {MDSF_EXIF_GPSALTITUDE, "1205/10", "120.5 m"},
        {MDSF_EXIF_APERTUREVALUE, "4/1", "f/4"},
        {MDSF_EXIF_MAXAPERTUREVALUE, "3/1", "f/2.8"},
        {MDSF_EXIF_SHUTTERSPEEDVALUE, "6/1", "1/64 s"},
        {MDSF_EXIF_XRESOLUTION, "720/10", "72/1"},
        {MDSF_EXIF_SUBJECTDISTANCE, "5/0", "Infinity"},
        {MDSF_EXIF_ORIENTATION, "1", "Normal"},
        {MDSF_DB_ISTAGGED, "1", "Yes"},
        {MDSF_IPTC_KEYWORDS, "lake; alps,Boat", "Boat, alps, lake"},
        {MDSF_MEDIA_MP3ID3_LENGTH, "125", "2:05"},
        {MDSF_IPTC_CITY, "Bern", "Bern"},
    };
    for (const auto& [tag, value, shown] : cases) {
        SCOPED_TRACE(GetFieldInfo(tag).name + std::string(" ") + value);
        MetadataValue made;
        ASSERT_TRUE(made.SetFromText(Field(tag), QString::fromUtf8(value)));
        QString text;
        EXPECT_EQ(made.FormatForDisplay(text), *shown != 0);
        EXPECT_EQ(text, QString::fromUtf8(shown));
    }
}

TEST(MetadataValue, NumbersHaveTheCommaOfTheLanguage)
{
    const QLocale before;
    QLocale::setDefault(QLocale(QLocale::German));
    QStringList shown;
    for (const auto& [tag, value] : {std::pair(MDSF_EXIF_FNUMBER, u"28/10"_s), {MDSF_EXIF_MAXAPERTUREVALUE, u"3/1"_s},
             {MDSF_EXIF_EXPOSUREBIASVALUE, u"-1/3"_s}, {MDSF_EXIF_GPSALTITUDE, u"12055/10"_s}}) {
        MetadataValue made;
        EXPECT_TRUE(made.SetFromText(Field(tag), value));
        made.FormatForDisplay(shown.emplaceBack());
    }
    QLocale::setDefault(before);
    EXPECT_EQ(shown, (QStringList{u"f/2,8"_s, u"f/2,8"_s, u"-0,33 EV"_s, u"1205,5 m"_s}));
}

TEST(MetadataValue, RefusesWhatDoesntFitItsField)
{
    MetadataValue value(Field(MDSF_DB_RATING), 4);
    const MetadataValue copy = value;
    EXPECT_TRUE(value.Equals(copy));

    EXPECT_FALSE(value.SetString(Field(MDSF_DB_RATING), u"good"_s));
    EXPECT_FALSE(value.IsSet());
    int number = 7;
    EXPECT_FALSE(value.GetInteger(number));
    EXPECT_EQ(number, 7);

    EXPECT_FALSE(value.SetString(Field(MDSF_DB_KEYWORDS), u"lake"_s));
    EXPECT_FALSE(value.SetLookupValue(Field(MDSF_EXIF_ORIENTATION), u"sideways"_s));
    EXPECT_FALSE(value.SetFromText(Field(MDSF_EXIF_FNUMBER), u"2/a"_s));
    EXPECT_TRUE(value.SetLookupItem(Field(MDSF_EXIF_ORIENTATION), 0)); // no item
    EXPECT_FALSE(value.Equals(copy));
}

TEST(MetadataValue, DatesKeepTheCamerasClock)
{
    EXPECT_EQ(FormatIsoDate(ParseMetadataDate(u"2024:01:31 13:05:09")), u"2024-01-31T13:05:09.000"_s);
    EXPECT_EQ(FormatIsoDate(ParseMetadataDate(u"2024-01-31T13:05:09.25+02:00")), u"2024-01-31T13:05:09.250"_s);
    EXPECT_EQ(FormatIsoDate(ParseMetadataDate(u"2024-01-31")), u"2024-01-31T00:00:00.000"_s);
    EXPECT_EQ(ParseMetadataDate(u"0000:00:00 00:00:00"), orv::FileTime::None);
    EXPECT_EQ(ParseMetadataDate(u"    :  :     :  :  "), orv::FileTime::None);
}

TEST(MetadataNames, PathsKeepEveryLetter)
{
    const QStringList names{u"Trips: 2024"_s, u"Bern, Thun"_s, uR"(a\b)"_s};
    const QString path = IMetadataNames::JoinPath(names);
    const QStringList paths = IMetadataNames::SplitPaths(QString(path + u",Top"_s));
    ASSERT_EQ(paths.size(), 2);
    EXPECT_EQ(IMetadataNames::SplitPath(paths[0]), names);
    EXPECT_EQ(paths[1], u"Top"_s);
}

} // namespace
