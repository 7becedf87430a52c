#include "Common/Metadata/MetadataValue.h"

#include "Common/Metadata/FieldDates.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/QtValues.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>
#include <QTimeZone>

#include <array>
#include <cmath>

using namespace Qt::StringLiterals;
using orv::FileTime;
using orv::Str;
using orv::TextId;

namespace {

IMetadataNames* s_names = nullptr;

bool IsAssignedField(METADATA_TAG tag)
{
    return tag == MDSF_DB_KEYWORDS || tag == MDSF_DB_CATEGORIES || tag == MDSF_DB_COLLECTIONS;
}

// Times of files and of the catalog are kept in UTC; a camera's clock is shown as it was.
bool IsUniversalTime(METADATA_TAG tag)
{
    return tag == MDSF_FILE_MODIFIED || tag == MDSF_FILE_CREATED || tag == MDSF_FILE_ACCESSED
        || tag == MDSF_DB_DATEADDED || tag == MDSF_DB_DATEDEVELOPED;
}

QString FormatDate(METADATA_TAG tag, FileTime time)
{
    const QDateTime date = GetShownDate(tag, time);
    return date.isValid() ? orv::FormatDateTime(date) : QString();
}

QString FormatFlag(METADATA_TAG tag, bool value)
{
    const bool ofCatalog = tag == MDSF_DB_ISTAGGED || tag == MDSF_DB_METADATAPENDING || tag == MDSF_DB_THUMBNAILROTATED
        || tag == MDSF_DB_FACEDATAPENDING;
    return Str(ofCatalog ? (value ? TextId(18230, "Yes") : TextId(18231, "No"))
                         : (value ? TextId(18162, "Yes") : TextId(18163, "No")));
}

template<size_t Count>
QString TextOf(const std::array<int, Count>& texts, int value)
{
    return value >= 0 && value < static_cast<int>(Count) ? Str(texts[static_cast<size_t>(value)]) : QString();
}

// 0.5, or 0,5, as the language writes it.
QString FormatDecimal(double value, char format, int digits)
{
    QLocale locale;
    locale.setNumberOptions(QLocale::OmitGroupSeparator);
    return locale.toString(value, format, digits);
}

// 0.5, 28, 1/3
QString FormatNumber(Rational value)
{
    if (!value.denominator)
        return Str(35407, "Infinity"); // infinity
    if (value.numerator == 1 && value.denominator != 1)
        return QString::asprintf("1/%d", value.denominator);
    return FormatDecimal(value.AsDouble(), 'g', 6);
}

QString FormatExposureTime(Rational value)
{
    const auto [n, d] = value;
    if (n && d && d % n == 0)
        return d == n ? u"1 s"_s : QString::asprintf("1/%d s", d / n);
    return FormatNumber(value) + u" s"_s;
}

// From the logarithmic units that cameras count in: an aperture of 3 is f/2.8.
QString FormatApexAperture(double value)
{
    const double number = std::pow(std::sqrt(2.0), value);
    return u"f/"_s + FormatDecimal(std::round(number * 10) / 10, 'g', 6);
}

QString FormatApexTime(double value)
{
    const double speed = std::pow(2.0, std::abs(value));
    return value < 0 ? FormatDecimal(speed, 'f', 6) + u" s"_s : QString::asprintf("1/%.0f s", speed);
}

QStringList TextsOf(const MetadataValue::Items& items)
{
    QStringList texts;
    for (const auto& item : items)
        texts += item.VALUE;
    return texts;
}

} // namespace

void IMetadataNames::Set(IMetadataNames* names)
{
    s_names = names;
}

QString IMetadataNames::JoinPath(const QStringList& names)
{
    QString path;
    for (const QString& name : names) {
        if (!path.isEmpty())
            path += u':';
        for (const QChar letter : name) {
            if (letter == u'\\' || letter == u':' || letter == u',')
                path += u'\\';
            path += letter;
        }
    }
    return path;
}

namespace {

// Splits at `separator`; what a backslash marks belongs to the text. Keeps the backslashes when the parts will
// be split again.
QStringList SplitMarked(QStringView text, QChar separator, bool keepMarks)
{
    QStringList parts;
    QString part;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'\\' && i + 1 < text.size()) {
            if (keepMarks)
                part += text[i];
            part += text[++i];
        } else if (text[i] == separator) {
            parts += std::exchange(part, {});
        } else {
            part += text[i];
        }
    }
    parts += part;
    parts.removeAll(QString());
    return parts;
}

} // namespace

QStringList IMetadataNames::SplitPath(QStringView path)
{
    return SplitMarked(path, u':', false);
}

QStringList IMetadataNames::SplitPaths(QStringView paths)
{
    return SplitMarked(paths, u',', true);
}

bool MetadataValue::Equals(const MetadataValue& other) const
{
    if (m_tag != other.m_tag || m_isSet != other.m_isSet || m_data.index() != other.m_data.index())
        return false;
    if (const auto* items = std::get_if<Items>(&m_data)) // ids differ between catalogs
        return TextsOf(*items) == TextsOf(std::get<Items>(other.m_data));
    if (const auto* assigned = std::get_if<Assigned>(&m_data))
        return assigned->list == std::get<Assigned>(other.m_data).list;
    return std::visit(
        [&other](const auto& data) {
            using T = std::decay_t<decltype(data)>;
            if constexpr (std::equality_comparable<T>)
                return data == std::get<T>(other.m_data);
            else
                return true;
        },
        m_data);
}

bool MetadataValue::Set(const CMetadataFieldDefn* definition, bool fits, Data data)
{
    m_tag = definition ? definition->GetTag() : -1;
    m_kind = definition ? definition->GetKind() : FieldKind::Integer;
    m_isSet = definition && fits;
    m_data = m_isSet ? std::move(data) : Data();
    return m_isSet;
}

bool MetadataValue::SetInteger(const CMetadataFieldDefn* definition, int value)
{
    const bool fits
        = definition && (definition->GetKind() == FieldKind::Integer || definition->GetKind() == FieldKind::Boolean);
    return Set(definition, fits, value);
}

bool MetadataValue::SetReal(const CMetadataFieldDefn* definition, double value)
{
    return Set(definition, definition && definition->GetKind() == FieldKind::Double, value);
}

bool MetadataValue::SetString(const CMetadataFieldDefn* definition, const QString& text)
{
    const bool fits = definition && IsTextKind(definition->GetKind()) && definition->GetTag() != MDSF_DB_KEYWORDS
        && definition->GetTag() != MDSF_DB_CATEGORIES;
    return Set(definition, fits, text);
}

bool MetadataValue::SetFileTime(const CMetadataFieldDefn* definition, FileTime time)
{
    return Set(definition, definition && definition->GetKind() == FieldKind::DateTime, time);
}

bool MetadataValue::SetRational(const CMetadataFieldDefn* definition, Rational value)
{
    return Set(definition, definition && definition->GetKind() == FieldKind::Rational, value);
}

bool MetadataValue::SetBinary(const CMetadataFieldDefn* definition, const QByteArray& bytes)
{
    return Set(definition, definition && definition->GetKind() == FieldKind::BinaryMemo, bytes);
}

bool MetadataValue::SetLookupItem(const CMetadataFieldDefn* definition, int64_t id)
{
    if (!definition || definition->GetKind() != FieldKind::SingleLookupList)
        return Set(definition, false, {});
    const auto item = definition->FindLookupItemByID(id);
    return Set(definition, item || !id, item ? Items{*item} : Items());
}

bool MetadataValue::SetLookupValue(const CMetadataFieldDefn* definition, const QString& value)
{
    const auto item = definition ? definition->FindLookupItemByValue(value) : std::nullopt;
    return Set(definition, item.has_value(), item ? Items{*item} : Items());
}

bool MetadataValue::SetList(const CMetadataFieldDefn* definition, const Items& items)
{
    const bool fits = definition && (IsLookupKind(definition->GetKind()) || definition->GetTag() == MDSF_DB_SNAPSHOTS);
    return Set(definition, fits, items);
}

bool MetadataValue::SetStrings(const CMetadataFieldDefn* definition, const QStringList& texts)
{
    Items items;
    for (const QString& text : texts) {
        const auto known = definition ? definition->FindLookupItemByValue(text) : std::nullopt;
        items.push_back(known ? *known : CDBLookupListItemRec{0, 0, {}, text});
    }
    return SetList(definition, items);
}

bool MetadataValue::SetKeywordList(
    const CMetadataFieldDefn* definition, Assignments assignments, CDataManager* dataManager)
{
    return Set(
        definition, definition && IsAssignedField(definition->GetTag()), Assigned{std::move(assignments), dataManager});
}

bool MetadataValue::SetFromText(const CMetadataFieldDefn* definition, const QString& text)
{
    if (!definition)
        return Set(definition, false, {});

    bool isNumber = false;
    switch (definition->GetKind()) {
    case FieldKind::Integer:
    case FieldKind::Boolean: {
        const int value = text.trimmed().toInt(&isNumber);
        return Set(definition, isNumber, value);
    }
    case FieldKind::Double: {
        const double value = text.trimmed().toDouble(&isNumber);
        return Set(definition, isNumber, value);
    }
    case FieldKind::DateTime: {
        const FileTime time = ParseMetadataDate(text);
        return Set(definition, time != FileTime::None || text.trimmed().isEmpty(), time);
    }
    case FieldKind::Rational: {
        const QStringList parts = text.split(u'/');
        bool second = true;
        const Rational value{
            parts[0].trimmed().toInt(&isNumber), parts.size() > 1 ? parts[1].trimmed().toInt(&second) : 1};
        return Set(definition, isNumber && second && parts.size() <= 2, value);
    }
    case FieldKind::SingleLookupList: {
        auto item = definition->FindLookupItemByKey(text);
        if (!item && !text.isEmpty() && definition->GetInfo().source == FieldSource::Iptc)
            item = {0, 0, text, text}; // agencies have categories of their own
        return Set(definition, item.has_value(), item ? Items{*item} : Items());
    }
    case FieldKind::MultiLookupList:
    case FieldKind::MultiStringList: {
        QStringList texts;
        for (const QString& part : QString(text).replace(u';', u',').split(u','))
            if (const QString trimmed = part.trimmed(); !trimmed.isEmpty())
                texts += trimmed;
        return SetStrings(definition, texts);
    }
    default:
        return SetString(definition, text);
    }
}

void MetadataValue::SetEmpty(const CMetadataFieldDefn* definition)
{
    Set(definition, true, {});
}

bool MetadataValue::GetInteger(int& value) const
{
    const int* data = std::get_if<int>(&m_data);
    return data && (value = *data, true);
}

bool MetadataValue::GetDouble(double& value) const
{
    if (const double* real = std::get_if<double>(&m_data))
        value = *real;
    else if (const int* integer = std::get_if<int>(&m_data))
        value = *integer;
    else if (const Rational* rational = std::get_if<Rational>(&m_data); rational && rational->denominator)
        value = rational->AsDouble();
    else
        return false;
    return true;
}

bool MetadataValue::GetFileTime(FileTime& time) const
{
    const FileTime* data = std::get_if<FileTime>(&m_data);
    return data && (time = *data, true);
}

bool MetadataValue::GetRational(Rational& value) const
{
    const Rational* data = std::get_if<Rational>(&m_data);
    return data && (value = *data, true);
}

bool MetadataValue::GetText(QString& text) const
{
    if (const QString* data = std::get_if<QString>(&m_data)) {
        text = *data;
        return true;
    }
    QStringList texts;
    if (!GetStrings(texts))
        return false;
    text = texts.join(u", "_s);
    return true;
}

bool MetadataValue::GetBinary(QByteArray& bytes) const
{
    const QByteArray* data = std::get_if<QByteArray>(&m_data);
    return data && (bytes = *data, true);
}

bool MetadataValue::GetList(Items& items) const
{
    items.clear();
    const Items* data = std::get_if<Items>(&m_data);
    return data && (items = *data, true);
}

bool MetadataValue::GetStrings(QStringList& texts) const
{
    texts.clear();
    if (const Items* items = std::get_if<Items>(&m_data))
        texts = TextsOf(*items);
    else if (const Assigned* assigned = std::get_if<Assigned>(&m_data))
        texts = AssignedNames(*assigned);
    else if (const QString* text = std::get_if<QString>(&m_data))
        texts += *text;
    else
        return false;
    return true;
}

bool MetadataValue::GetKeywordPaths(QStringList& paths) const
{
    const Assigned* assigned = std::get_if<Assigned>(&m_data);
    if (!assigned || !s_names)
        return false;
    paths.clear();
    for (const KeywordAssignment& assignment : assigned->list)
        paths += s_names->KeywordPath(assigned->dataManager, assignment.id);
    return true;
}

bool MetadataValue::GetKeywordRecords(const Assignments*& assignments) const
{
    const Assigned* data = std::get_if<Assigned>(&m_data);
    return data && (assignments = &data->list, true);
}

CDataManager* MetadataValue::GetDataManager() const
{
    const Assigned* data = std::get_if<Assigned>(&m_data);
    return data ? data->dataManager : nullptr;
}

QStringList MetadataValue::AssignedNames(const Assigned& assigned) const
{
    QStringList names;
    if (!s_names)
        return names;
    for (const KeywordAssignment& assignment : assigned.list)
        names += m_tag == MDSF_DB_KEYWORDS ? s_names->KeywordName(assigned.dataManager, assignment.id)
            : m_tag == MDSF_DB_CATEGORIES  ? s_names->CategoryPath(assigned.dataManager, assignment.id)
                                           : s_names->CollectionPath(assigned.dataManager, assignment.id);
    return names;
}

QDateTime GetShownDate(METADATA_TAG field, FileTime time)
{
    const QDateTime date = orv::ToQDateTime(time);
    return date.isValid() && !IsUniversalTime(field) ? date.toUTC() : date;
}

bool MetadataValue::FormatForDisplay(QString& text) const
{
    text.clear();
    if (m_tag == MDSF_DB_SNAPSHOTS || m_tag == MDSF_DB_FACEREGIONS || m_tag == MDSF_DB_FOREIGNFACEREGIONS)
        return false;

    if (const int* integer = std::get_if<int>(&m_data)) {
        text = m_kind == FieldKind::Boolean ? FormatFlag(m_tag, *integer > 0) : FormatInteger(m_tag, *integer);
    } else if (const double* real = std::get_if<double>(&m_data)) {
        text = QString::number(*real, 'f', m_tag == MDSF_FILE_SIZE ? 0 : 6);
    } else if (const FileTime* time = std::get_if<FileTime>(&m_data)) {
        text = FormatDate(m_tag, *time);
    } else if (const Rational* rational = std::get_if<Rational>(&m_data)) {
        text = FormatRational(m_tag, *rational);
    } else if (const QString* data = std::get_if<QString>(&m_data)) {
        text = *data;
    } else if (QStringList texts; GetStrings(texts)) {
        if (IsAssignedField(m_tag)) // the name alone, without its path
            for (QString& name : texts)
                if (const QStringList path = IMetadataNames::SplitPath(name);
                    !path.isEmpty() && m_tag != MDSF_DB_KEYWORDS)
                    name = path.last();
        texts.sort(IsAssignedField(m_tag) ? Qt::CaseInsensitive : Qt::CaseSensitive);
        text = texts.join(u", "_s);
    }
    return !text.isEmpty();
}

QString FormatInteger(METADATA_TAG tag, int value)
{
    switch (tag) {
    case MDSF_DB_RATING:
    case MDSF_EXIF_PIXELXDIMENSION:
    case MDSF_EXIF_PIXELYDIMENSION:
    case MDSF_EXIF_INTEROPERABILITYIFD:
        return value >= 1 ? QString::number(value) : QString();
    case MDSF_EXIF_ISOSPEEDRATINGS:
        return value >= 1 ? QString::asprintf("ISO %d", value) : QString();
    case MDSF_EXIF_FOCALLENGTHIN35MMFILM:
        return value >= 1 ? QString::asprintf("%d mm", value) : QString();
    case MDSF_EXIF_COMPONENTCONFIG: {
        constexpr std::array names{"Y", "Cb", "Cr", "R", "G", "B"};
        QString text;
        for (auto rest = static_cast<uint32_t>(value); rest & 255; rest >>= 8)
            if ((rest & 255) <= names.size())
                text += QLatin1StringView(names[(rest & 255) - 1]);
        return text;
    }
    case MDSF_MEDIA_MP3ID3_LENGTH:
        return QString::asprintf("%d:%02d", value / 60, value % 60);
    case MDSF_MEDIA_MP3ID3_MPEGVERSION:
        return TextOf(std::array{TextId(35292, "MPEG 2.5"), TextId(35293, "Reserved"), TextId(35294, "MPEG 2"),
                          TextId(35295, "MPEG 1")},
            value);
    case MDSF_MEDIA_MP3ID3_CHANNELMODE:
        return TextOf(std::array{TextId(35291, "Stereo"), TextId(35296, "Joint stereo"), TextId(35297, "Dual channel"),
                          TextId(35298, "Mono")},
            value);
    case MDSF_MEDIA_MP3ID3_EMPHASIS:
        return TextOf(std::array{TextId(35299, "None"), TextId(35300, "50/15 ms"), TextId(35301, "Reserved"),
                          TextId(35302, "CCITT J.17")},
            value);
    default:
        return QString::number(value);
    }
}

QString FormatRational(METADATA_TAG tag, Rational value)
{
    const auto [n, d] = value;
    if (!n && !d)
        return {};

    switch (tag) {
    case MDSF_EXIF_XRESOLUTION:
    case MDSF_EXIF_YRESOLUTION:
    case MDSF_EXIF_FOCALPLANEXRES:
    case MDSF_EXIF_FOCALPLANEYRES:
        return d && n % d == 0 ? QString::asprintf("%d/1", n / d) : QString::asprintf("%d/%d", n, d);
    case MDSF_EXIF_EXPOSURETIME:
        return FormatExposureTime(value);
    case MDSF_EXIF_FNUMBER:
        return u"f/"_s + FormatNumber(value);
    case MDSF_EXIF_SHUTTERSPEEDVALUE:
        return d ? FormatApexTime(value.AsDouble()) : FormatNumber(value);
    case MDSF_EXIF_APERTUREVALUE:
    case MDSF_EXIF_MAXAPERTUREVALUE:
        return d ? FormatApexAperture(value.AsDouble()) : FormatNumber(value);
    case MDSF_EXIF_BRIGHTNESSVALUE:
        return n == -1 ? Str(35174, "Unknown") : FormatNumber(value);
    case MDSF_EXIF_EXPOSUREBIASVALUE:
        return FormatDecimal(value.AsDouble(), 'f', 2) + u' ' + Str(38261, "EV");
    case MDSF_EXIF_SUBJECTDISTANCE:
        return n == -1 ? Str(35407, "Infinity")
            : !n       ? Str(35174, "Unknown")
                       : FormatNumber(value) + (d ? u" m"_s : QString());
    case MDSF_EXIF_FOCALLENGTH:
        return FormatNumber(value) + u" mm"_s;
    case MDSF_EXIF_GPSALTITUDE:
        return FormatNumber(value) + u" m"_s;
    default:
        return FormatNumber(value);
    }
}

FileTime ParseMetadataDate(QStringView text)
{
    std::array<int, 7> parts{0, 1, 1, 0, 0, 0, 0}; // year to millisecond
    size_t count = 0;
    qsizetype i = 0;
    while (i < text.size() && count < parts.size()) {
        if (!text[i].isDigit()) {
            if (count >= 4 && (text[i] == u'+' || text[i] == u'-' || text[i] == u'Z'))
                break; // the time zone
            ++i;
            continue;
        }
        const qsizetype start = i;
        while (i < text.size() && text[i].isDigit())
            ++i;
        QStringView digits = text.sliced(start, i - start);
        if (count == 6) // a fraction of any length, to milliseconds
            parts[count++] = static_cast<int>((u"0."_s + digits.toString()).toDouble() * 1000);
        else
            parts[count++] = digits.toInt();
        if (count == 6 && (i >= text.size() || text[i] != u'.'))
            break;
    }
    const QDate date(parts[0], parts[1], parts[2]);
    const QTime time(parts[3], parts[4], parts[5], parts[6]);
    if (!count || !date.isValid() || date.year() < 1601)
        return FileTime::None;
    return orv::ToFileTime(QDateTime(date, time.isValid() ? time : QTime(0, 0), Qt::UTC));
}

QString FormatIsoDate(FileTime time)
{
    const QDateTime date = orv::ToQDateTime(time);
    return date.isValid() ? date.toUTC().toString(u"yyyy-MM-ddTHH:mm:ss.zzz"_s) : QString();
}
