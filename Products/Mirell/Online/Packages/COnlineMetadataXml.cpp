#include "Products/Mirell/Online/Packages/COnlineMetadataXml.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CatalogPaths.h"
#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Metadata/GeoCoordinate.h"
#include "Common/Metadata/MetadataValue.h"
#include "Products/Mirell/OnlineClient/OnlineText.h"
#include "Products/Mirell/Properties/FieldEdit.h"
#include "Products/Mirell/Properties/MergedValues.h"

#include <QRegularExpression>
#include <QXmlStreamReader>

using namespace Qt::StringLiterals;

namespace {

constexpr int s_mostKeywordLetters = 1000; // of the catalog's, and again of the file's
constexpr int s_best = 5;

// The fields that travel, from the first to the last of each pair. Names of files, faces and what makers of cameras add
// aren't among them.
constexpr std::pair<METADATA_TAG, METADATA_TAG> s_travelling[]{{MDSF_DB_AUTHOR, MDSF_DB_ISTAGGED},
    {MDSF_DB_LABEL, MDSF_DB_COLLECTIONS}, {MDSF_IMAGE_BPP, MDSF_EXIF_OPTOELECTRICCOEFF},
    {MDSF_EXIF_EXIFVERSION, MDSF_EXIF_FOCALLENGTH}, {MDSF_EXIF_USERCOMMENT, MDSF_EXIF_IMAGEUNIQUEID},
    {MDSF_EXIF_GPSVERSIONID, MDSF_EXIF_GPSDIFFERENTIAL}, {MDSF_MEDIA_TYPE, MDSF_MEDIA_MP3ID3_ORIGINAL},
    {MDSF_IPTC_OBJECTNAME, MDSF_IPTC_CREATORCONTACTINFO_WEBURLS}};

// Written before the others, in forms of their own.
bool IsWrittenApart(METADATA_TAG tag)
{
    return tag == MDSF_DB_CAPTION || tag == MDSF_DB_RATING || tag == MDSF_EXIF_CAPTION || IsAssignedField(tag);
}

std::vector<const FieldInfo*> GetTravellingFields()
{
    std::vector<const FieldInfo*> fields;
    for (const FieldInfo& field : GetMetadataFields())
        if (!IsWrittenApart(field.tag) && std::ranges::any_of(s_travelling, [&](const auto& range) {
                return field.tag >= range.first && field.tag <= range.second;
            }))
            fields.push_back(&field);
    std::ranges::sort(fields, {}, [](const FieldInfo* field) { return std::string_view(field->name); });
    return fields;
}

QString ReadText(const IDirEntry& entry, METADATA_TAG tag)
{
    MetadataValue value;
    QString text;
    return entry.GetMetadata(tag, value) && value.GetText(text) ? text : QString();
}

QStringList ReadList(const IDirEntry& entry, METADATA_TAG tag)
{
    MetadataValue value;
    QStringList texts;
    if (entry.GetMetadata(tag, value) && !(tag == MDSF_DB_KEYWORDS && value.GetKeywordPaths(texts)))
        value.GetStrings(texts);
    return texts;
}

QString MakeElement(const char* name, const char* type, const QString& value, const QString& content)
{
    return content.isEmpty() ? QString()
                             : u"<%1 type=\"%2\" value=\"%3\">%4</%1>\n"_s.arg(QLatin1String(name), QLatin1String(type),
                                 EscapeOnlineText(value), EscapeOnlineText(content));
}

// ---- Keywords: "Places:Paris","Two words",short

QString QuoteIfSpaced(const QString& text)
{
    return text.indexOf(u' ', 1) > 0 || text.contains(u',') ? u'"' + text + u'"' : text;
}

QString WriteKeywords(const IDirEntry& entry)
{
    QStringList seen, written;
    for (const METADATA_TAG source : {MDSF_DB_KEYWORDS, MDSF_IPTC_KEYWORDS}) {
        qsizetype letters = 0;
        for (const QString& each : ReadList(entry, source)) {
            // No name has a ":" of its own then, and one that the catalog has taken from the file isn't another one.
            const QString keyword = SplitKeywordPath(each).join(u':');
            if (keyword.isEmpty() || seen.contains(keyword))
                continue;
            if ((letters += keyword.size()) > s_mostKeywordLetters)
                break;
            seen << keyword;
            written << QuoteIfSpaced(keyword);
        }
    }
    return MakeElement("MDSF_DB_KEYWORDS", "strlist", QString::number(written.size()), written.join(u','));
}

QStringList ReadKeywords(const QString& text)
{
    QStringList keywords(u""_s);
    bool isQuoted = false;
    for (const QChar letter : text)
        if (letter == u'"')
            isQuoted = !isQuoted;
        else if (letter == u',' && !isQuoted)
            keywords << u""_s;
        else
            keywords.last() += letter;
    keywords.removeAll(u""_s);
    return keywords;
}

// ---- Other lists: Bern,Paris\, France. One that stands alone is written as it is. Nothing else is marked: programs
// that know no marks read the rest as ever.

QString WriteList(QStringList texts)
{
    static const QRegularExpression s_special(uR"(([\\,]))"_s);
    return (texts.size() > 1 ? texts.replaceInStrings(s_special, uR"(\\1)"_s) : texts).join(u',');
}

QStringList SplitList(const QString& content)
{
    static const QRegularExpression s_marked(uR"(\\([\\,]))"_s);
    return IMetadataNames::SplitPaths(content).replaceInStrings(s_marked, uR"(\1)"_s);
}

// A text that the catalog doesn't know yet gets its place in the field's list: else it would be lost.
MetadataValue MakeList(CDataManager& data, const CMetadataFieldDefn& field, const QStringList& texts)
{
    MetadataValue::Items items;
    for (const QString& text : texts)
        if (const auto item = data.GetMetadataHandler()->ObtainLookupItem(field.GetTag(), text))
            items.push_back(*item);
        else
            return {}; // what the file says stays
    MetadataValue value;
    value.SetList(&field, items);
    return value;
}

// ---- Other fields

QString WriteCoordinate(const IDirEntry& entry, const FieldInfo& field)
{
    const bool isLatitude = field.tag == MDSF_EXIF_GPSLATITUDE;
    const QString text = ReadText(entry, field.tag);
    const QString side = ReadText(entry, isLatitude ? MDSF_EXIF_GPSLATITUDEREF : MDSF_EXIF_GPSLONGITUDEREF);
    GeoCoordinate coordinate;
    if (!coordinate.ParseDMS(text, side.startsWith(isLatitude ? u'S' : u'W') ? -1 : 1))
        return {};
    return MakeElement(field.name, "double", QString::number(coordinate.GetDegrees(), 'f', 6), text);
}

QString WriteField(const IDirEntry& entry, const FieldInfo& field)
{
    if (field.tag == MDSF_EXIF_GPSLATITUDE || field.tag == MDSF_EXIF_GPSLONGITUDE)
        return WriteCoordinate(entry, field);
    MetadataValue value;
    QString shown;
    if (!entry.GetMetadata(field.tag, value) || !value.FormatForDisplay(shown))
        return {};
    int number = 0;
    orv::FileTime time{};
    Rational rational;
    double real = 0;
    MetadataValue::Items items;
    QStringList texts;
    if (value.GetInteger(number))
        return MakeElement(field.name, "int", QString::number(number), shown);
    if (value.GetRational(rational))
        return MakeElement(field.name, "rational", u"%1/%2"_s.arg(rational.numerator).arg(rational.denominator), shown);
    if (value.GetDouble(real))
        return MakeElement(field.name, "double", QString::number(real, 'f', 6), shown);
    if (value.GetFileTime(time))
        return MakeElement(field.name, "date", FormatFileTimeAsOnlineTime(time), shown);
    if (IsMultiValue(value.GetType()) && value.GetStrings(texts))
        return MakeElement(field.name, "strlist", QString::number(texts.size()), WriteList(texts));
    if (value.GetList(items))
        return MakeElement(field.name, "lookup", items.size() == 1 ? items[0].KEY : u"0"_s, shown);
    return MakeElement(field.name, IsTextKind(value.GetType()) ? "str" : "other", {}, shown);
}

MetadataValue ReadField(
    CDataManager& data, METADATA_TAG tag, QStringView type, const QString& value, const QString& content)
{
    const CMetadataFieldDefn& field = data.GetFieldDefinition(tag);
    MetadataValue read;
    if (type == u"int")
        read.SetInteger(&field, value.toInt());
    else if (type == u"str")
        read.SetString(&field, content);
    else if (type == u"double")
        read.SetReal(&field, value.toDouble());
    else if (type == u"date")
        read.SetFileTime(&field, ParseOnlineTimeToFileTime(value));
    else if (type == u"lookup")
        read.SetFromText(&field, value);
    else if (const QStringList parts = value.split(u'/'); type == u"rational" && parts.size() == 2)
        read.SetRational(&field, {parts[0].toInt(), parts[1].toInt()});
    else if (type == u"strlist" && IsLookupKind(field.GetKind()))
        return MakeList(data, field, value == u"1" ? QStringList(content) : SplitList(content));
    return read;
}

} // namespace

std::optional<QString> COnlineMetadataXml::Write(const IDirEntry& entry) const
{
    const CCatalogAnswers answers;
    QString text = u"<?xml version=\"1.0\"?>\n<online-metadata version='2.0'>\n<file name=\"%1\">\n"_s.arg(
        EscapeOnlineText(entry.GetName()));
    if (const int rating = entry.GetRating(LoadMode::CatalogOrFile); rating > 0) {
        const QString number = QString::number(Convert(rating));
        text += MakeElement("MDSF_DB_RATING", "int", number, number);
    }
    if (!answers.AreComplete())
        return {};
    QString caption = entry.GetCaption(LoadMode::CatalogOrFile);
    for (const METADATA_TAG other : {MDSF_IPTC_CAPTIONABSTRACT, MDSF_EXIF_CAPTION})
        if (caption.isEmpty())
            caption = ReadText(entry, other);
    text += MakeElement("MDSF_DB_CAPTION", "str", {}, caption);
    text += WriteKeywords(entry);
    for (const METADATA_TAG tag : {MDSF_DB_CATEGORIES, MDSF_DB_COLLECTIONS})
        text += MakeElement(GetFieldInfo(tag).name, "strlist", u"1"_s, ReadList(entry, tag).join(u','));
    for (const FieldInfo* const field : GetTravellingFields())
        if (text += WriteField(entry, *field); !answers.AreComplete()) // each that follows would take some seconds
            return {};
    return text + u"</file>\n</online-metadata>\n"_s;
}

bool COnlineMetadataXml::Apply(const QString& text, const DirEntryRefCountPtr& entry) const
{
    QXmlStreamReader reader(RemoveControls(text)); // other programs may have written them
    if (!reader.readNextStartElement() || reader.name() != u"online-metadata"
        || reader.attributes().value(u"version"_s) != u"2.0" || !reader.readNextStartElement()
        || reader.name() != u"file")
        return false;
    CDataManager& data = *entry->GetDataManager();
    const CDirRefTable one({entry});
    MetadataValue known;
    static_cast<void>(
        entry->GetMetadata(MDSF_EXIF_CAPTION, known, LoadMode::FileAndStore)); // what the file says, first
    bool isDone = true;
    while (reader.readNextStartElement()) {
        const QByteArray name = reader.name().toUtf8();
        const QString type = reader.attributes().value(u"type"_s).toString();
        const QString value = reader.attributes().value(u"value"_s).toString();
        const QString content = reader.readElementText(QXmlStreamReader::SkipChildElements);
        const FieldInfo* const field = FindFieldByName(name.toStdString());
        if (!field)
            continue;
        if (field->tag == MDSF_DB_RATING) {
            if (const int rating = Convert(value.toInt()); rating >= 1 && rating <= s_best)
                isDone &= entry->SetRating(rating, StoreMode::Record);
        } else if (IsAssignedField(field->tag)) {
            FieldEdit assigned{.tag = field->tag};
            if (field->tag == MDSF_DB_KEYWORDS)
                for (QString keyword : ReadKeywords(content))
                    assigned.addedIDs.push_back(ObtainKeyword(data, keyword.replace(u':', u'|')));
            else
                for (const QString& path : IMetadataNames::SplitPaths(content))
                    assigned.addedIDs.push_back(
                        field->tag == MDSF_DB_CATEGORIES ? ObtainCategory(data, path) : ObtainCollection(data, path));
            isDone &= std::erase(assigned.addedIDs, 0) == 0 && ApplyAssignments(one, assigned, data);
        } else if (field->IsFromOnline()) {
            const MetadataValue read = ReadField(data, field->tag, type, value, content);
            if (read.IsSet())
                entry->SetMetadata(field->tag, read, StoreMode::Record);
        }
    }
    return entry->CommitRecord(true) && isDone && !reader.hasError();
}
