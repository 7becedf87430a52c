#include "Common/Catalog/Folders/FieldPlaceholders.h"

#include "Common/Catalog/Browse/HostCallbacks.h"
#include "Common/Catalog/Folders/IDirEntry.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Metadata/FieldDates.h"
#include "Common/Metadata/MetadataValue.h"
#include "Common/Settings/CBrowserOptions.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QLocale>
#include <QRegularExpression>

using namespace Qt::StringLiterals;

namespace {

// A text as its pieces: plain ones, and what stands between "<" and the next ">" without another "<" in between.
struct Piece {
    QString text;
    bool isToken = false; // `text` is what stands between the brackets
};

std::vector<Piece> Split(const QString& text)
{
    static const QRegularExpression s_token(u"<([^<>]*)>"_s);
    std::vector<Piece> pieces;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& match : s_token.globalMatch(text)) {
        pieces.push_back({text.sliced(copied, match.capturedStart() - copied)});
        pieces.push_back({match.captured(1), true});
        copied = match.capturedEnd();
    }
    pieces.push_back({text.sliced(copied)});
    return pieces;
}

METADATA_TAG FieldOf(const QString& token)
{
    const qsizetype colon = token.lastIndexOf(u':');
    return colon < 2 ? -1 : CMetadataHandler::FindTagByDisplayName(token.left(colon), token.sliced(colon + 1));
}

// From the item upwards.
QString JoinPaths(const QStringList& paths, QChar separator, const QString& between)
{
    QStringList shown;
    for (const QString& path : paths) {
        QStringList names = separator == u':' ? IMetadataNames::SplitPath(path) : path.split(separator);
        std::ranges::reverse(names);
        shown << names.join(between);
    }
    return shown.join(u", "_s);
}

} // namespace

PlaceholderStyle::PlaceholderStyle(const orv::CBrowserOptions& options)
{
    if (options.outputCustomFormatSelected)
        dates = {options.outputCustomDateFormat, options.outputCustomTimeFormat};
}

PlaceholderStyle::PlaceholderStyle()
{
    if (const auto& ask = BrowseHost().GetWrittenDateFormat)
        dates = ask();
}

// Of the letters that people may type, Qt writes "t" as the time zone and doesn't know "g", an era.
QString WriteDate(const QDateTime& date, const WrittenDateFormat& format)
{
    static const QRegularExpression s_designator(u"t+"_s);
    QString day = format.date, time = format.time;
    QStringList parts{day.remove(u'g').trimmed(), time.replace(s_designator, u"AP"_s)};
    parts.removeAll({});
    for (QString& part : parts)
        part = QLocale().toString(date, part);
    return parts.join(u' ');
}

QString GetFieldPlaceholder(METADATA_TAG field)
{
    const FieldInfo& info = GetFieldInfo(field);
    const auto groups = GetMetadataGroups();
    const auto group = std::ranges::find(groups, info.group, &FieldGroupInfo::group);
    return group == groups.end() ? QString() : u"<%1:%2>"_s.arg(orv::Str(group->text), orv::Str(info.text));
}

QString GetFieldPlaceholders(const std::vector<METADATA_TAG>& fields)
{
    QString text;
    for (const METADATA_TAG field : fields)
        text += GetFieldPlaceholder(field);
    return text;
}

QString GetPlaceholderValue(METADATA_TAG field, const IDirEntry& entry, const PlaceholderStyle& style)
{
    MetadataValue value;
    if (!entry.GetMetadata(field, value))
        return {};
    if (orv::FileTime time; style.dates && value.GetFileTime(time)) {
        const QDateTime date = GetShownDate(field, time);
        return date.isValid() ? WriteDate(date, *style.dates) : QString();
    }
    QStringList paths;
    if (field == MDSF_DB_KEYWORDS && style.keywordPaths && value.GetKeywordPaths(paths))
        return JoinPaths(paths, u'|', u", "_s);
    if (((field == MDSF_DB_CATEGORIES && style.categoryPaths)
            || (field == MDSF_DB_COLLECTIONS && style.collectionPaths))
        && value.GetStrings(paths))
        return JoinPaths(paths, u':', u"<"_s);
    QString shown;
    value.FormatForDisplay(shown);
    return shown;
}

QString ExpandFieldPlaceholders(const QString& text, const IDirEntry& entry, const PlaceholderStyle& style)
{
    QString expanded;
    for (const auto& [piece, isToken] : Split(text)) {
        const METADATA_TAG field = isToken ? FieldOf(piece) : -1;
        const bool isNumber
            = isToken && !piece.isEmpty() && std::ranges::all_of(piece, [](QChar c) { return c >= u'0' && c <= u'9'; });
        if (field >= 0) {
            const QString value = GetPlaceholderValue(field, entry, style);
            if (style.hasFieldNames)
                expanded += orv::Str(GetFieldInfo(field).text) + u':' + style.separator;
            expanded += value;
        } else if (isNumber && style.counter) {
            expanded += QString::number(*style.counter + piece.toULongLong()).rightJustified(piece.size(), u'0');
        } else {
            expanded += isToken ? u'<' + piece + u'>' : piece;
        }
        expanded += style.separator;
    }
    return expanded;
}

QString ExpandFieldValue(const QString& text, METADATA_TAG field, const IDirEntry& entry, const PlaceholderStyle& style)
{
    static const QRegularExpression s_star(uR"(\\\*|\*)"_s);
    std::optional<QString> value;
    QString expanded;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& match : s_star.globalMatch(text)) {
        expanded += ExpandFieldPlaceholders(text.sliced(copied, match.capturedStart() - copied), entry, style);
        copied = match.capturedEnd();
        if (match.capturedLength() == 2) {
            expanded += u'*';
            continue;
        }
        if (!value) {
            value = GetPlaceholderValue(field, entry, style);
            if (field == MDSF_DB_KEYWORDS
                || field == MDSF_IPTC_KEYWORDS) // so that they stay apart from their neighbours
                value = u',' + *value + u',';
        }
        expanded += *value;
    }
    return (expanded + ExpandFieldPlaceholders(text.sliced(copied), entry, style)).trimmed();
}

QStringList TakeFieldPlaceholders(QString& text, const QString& separator)
{
    QStringList taken;
    QString rest;
    for (const auto& [piece, isToken] : Split(text))
        if (isToken && FieldOf(piece) >= 0)
            taken << u'<' + piece + u'>';
        else
            rest += (isToken ? u'<' + piece + u'>' : piece) + separator;
    text = rest;
    return taken;
}

std::optional<FieldPlaceholder> ReadFieldPlaceholder(QStringView text)
{
    const qsizetype end = text.indexOf(u'>');
    if (!text.startsWith(u'<') || end < 0)
        return {};
    const METADATA_TAG field = FieldOf(text.sliced(1, end - 1).toString());
    return field < 0 ? std::nullopt : std::optional(FieldPlaceholder{field, end + 1});
}
