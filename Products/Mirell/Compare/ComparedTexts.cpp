#include "Products/Mirell/Compare/ComparedTexts.h"

#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>

using namespace Qt::StringLiterals;
using orv::Str;

namespace {

// "JPEG image" tells no more than "JPEG".
QString ShortType(const IDirEntry& picture)
{
    QString type = picture.GetTypeName();
    const QString image = Str(12084, "image");
    for (const QString& part : {u"Mirell "_s, image + u' ', u' ' + image})
        if (const qsizetype at = type.indexOf(part); at >= 0)
            type.remove(at, part.size());
    return type;
}

// With seconds: a series has many pictures in one minute.
QString DateOf(const IDirEntry& picture)
{
    QDateTime date = orv::ToQDateTime(picture.GetExifDate(LoadMode::CatalogOrFile)).toUTC(); // by the camera's clock
    if (!date.isValid())
        date = orv::ToQDateTime(picture.GetModifiedTime(LoadMode::CatalogOrFile));
    QString pattern = orv::GetDateTimePattern(orv::DateTimePart::Both);
    if (const qsizetype minutes = pattern.lastIndexOf(u"mm"_s); minutes > 0 && !pattern.contains(u"ss"_s))
        pattern.insert(minutes + 2, pattern[minutes - 1] + u"ss"_s);
    return QLocale().toString(date, pattern);
}

} // namespace

ComparedTexts DescribeCompared(const IDirEntry& picture, const CompareFieldSet& fields, const PlaceholderStyle& style)
{
    constexpr LoadMode mode = LoadMode::CatalogOrFile;
    ComparedTexts texts;
    if (fields.showFileName)
        texts.push_back({Str(12079, "Name"), picture.GetDisplayName()});
    if (fields.showDimensions)
        texts.push_back({Str(12081, "Dimensions"), picture.GetPixelSizeText(mode).replace(u'x', u" × "_s)});
    if (fields.showType)
        texts.push_back({Str(12082, "Type"), ShortType(picture)});
    if (fields.showFileSize)
        texts.push_back({Str(12080, "Size"), picture.GetFileSizeText(mode)});
    if (fields.showDate)
        texts.push_back({Str(12083, "Date"), DateOf(picture)});
    for (QStringView rest = fields.fields; fields.showMetadata && !rest.isEmpty();) {
        const auto field = ReadFieldPlaceholder(rest);
        if (field)
            texts.push_back(
                {Str(GetFieldInfo(field->field).text), GetPlaceholderValue(field->field, picture, style), true});
        rest = rest.sliced(field ? field->length : 1);
    }
    return texts;
}

std::vector<bool> FindDifferences(const ComparedTexts& texts, const std::vector<ComparedTexts>& others)
{
    std::vector<bool> differ(texts.size());
    for (const ComparedTexts& other : others)
        for (size_t i = 0; i < std::min(texts.size(), other.size()); ++i)
            differ[i] = differ[i] || texts[i].value != other[i].value;
    return differ;
}
