#include "Common/Catalog/Folders/NameTemplate.h"

#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Utils/QtValues.h"

using namespace Qt::StringLiterals;

namespace {

class CaptionedPicture final : public IDirEntry {
public:
    ~CaptionedPicture() override = default;
    bool GetMetadata(int field, MetadataValue& value, LoadMode) const override
    {
        static const CMetadataFieldDefn caption(GetFieldInfo(MDSF_DB_CAPTION)), date(GetFieldInfo(MDSF_DB_DATE));
        const QDateTime taken(QDate(2024, 2, 29), QTime(7, 5, 9), Qt::UTC);
        if (field == MDSF_DB_CAPTION)
            value = MetadataValue(&caption, u"Sea / #1 <007>"_s);
        else if (field == MDSF_DB_DATE)
            value = MetadataValue(&date, orv::ToFileTime(taken));
        return value.IsSet();
    }
};

const CaptionedPicture s_picture;

} // namespace

TEST(FieldPlaceholders, BecomeValuesInTheWantedStyle)
{
    const QString caption = GetFieldPlaceholder(MDSF_DB_CAPTION), date = GetFieldPlaceholder(MDSF_DB_DATE);
    PlaceholderStyle style;
    style.dates = {u"yyyy/MM/dd"_s, u"HH:mm"_s};
    EXPECT_EQ(
        ExpandFieldPlaceholders(date + u" <007> <3 <a:b>"_s, s_picture, style), u"2024/02/29 07:05 <007> <3 <a:b>");
    EXPECT_EQ(WriteDate(QDateTime({2024, 2, 29}, {19, 5}), {u"d MMM yyyy g"_s, u"h:mm t"_s}), u"29 Feb 2024 7:05 PM");
    style.counter = 5;
    style.dates->time.clear();
    EXPECT_EQ(ExpandFieldPlaceholders(date + u"<007><1>"_s, s_picture, style),
        u"2024/02/29012"
        u"6");
    EXPECT_EQ(ExpandFieldValue(uR"( * \* <007> )"_s, MDSF_DB_CAPTION, s_picture, style), u"Sea / #1 <007> * 012");

    QString text = u"a"_s + caption + u"<b>"_s + date;
    EXPECT_EQ(TakeFieldPlaceholders(text), QStringList({caption, date}));
    EXPECT_EQ(text, u"a<b>");
}

TEST(NameTemplate, MakesNamesThatAFileCanHave)
{
    using Case = NameTemplate::LetterCase;
    const struct {
        NameTemplate name;
        QString source, extension, expected;
        int number = 7;
    } cases[]{
        {{u"IMG_###"_s}, u"a.jpg"_s, u"jpg"_s, u"IMG_007.jpg"_s},
        {{u"#"_s}, u"a.jpg"_s, u"jpg"_s, u"1234.jpg"_s, 1234},
        {{u"##"_s, Numbering::Letters}, u"a.jpg"_s, u"jpg"_s, u"BA.jpg"_s, 26},
        {{u"*_small"_s}, u"Day 1.5.CR2"_s, u"jpg"_s, u"Day 1.5_small.jpg"_s},
        {{uR"(\#*)"_s}, u"50%*.png"_s, u"png"_s, u"#50%*.png"_s},
        {{u"*.JPG"_s}, u"a.png"_s, u"jpg"_s, u"a.jpg"_s},
        {{u"Version 1.5"_s}, u"a.png"_s, u"jpg"_s, u"Version 1.5.jpg"_s},
        {{GetFieldPlaceholder(MDSF_DB_CAPTION)}, u"a.png"_s, u"jpg"_s, u"Sea - #1 -007-.jpg"_s},
        {{GetFieldPlaceholder(MDSF_DB_NOTES)}, u"a.png"_s, u"jpg"_s, u"a.jpg"_s},
        {{u"<Lake> <007>"_s}, u"a.png"_s, u"png"_s, u"<Lake> 007.png"_s},
        {{u"../*"_s}, u"a.png"_s, u"jpg"_s, u"..-a.jpg"_s},
        {{u"*"_s, Numbering::Numbers, Case::UpperExtension, u"im"_s, u"p"_s}, u"IMage.tif"_s, u"tif"_s, u"page.TIF"_s},
    };
    for (const auto& [name, source, extension, expected, number] : cases)
        EXPECT_EQ(ExpandNameTemplate(name, source, extension, number, &s_picture), expected)
            << qPrintable(name.pattern);
    EXPECT_EQ(LettersToNumber(NumberToLetters(676, 5)), 676);
    const QString notes = GetFieldPlaceholder(MDSF_DB_NOTES);
    EXPECT_EQ(ExpandNamePattern(notes + u" ##"_s, {}, 1, Numbering::Numbers, &s_picture), u"01");
}
