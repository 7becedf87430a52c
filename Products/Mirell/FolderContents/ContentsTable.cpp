#include "Products/Mirell/FolderContents/ContentsTable.h"

#include "Common/Metadata/CMetadataFieldDefn.h"
#include "Common/Metadata/Fields.h"
#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/FileList/CFileListControllerBase.h"

#include <cerrno>

using namespace Qt::StringLiterals;
using orv::FormatNumberForLocale, orv::Str;

namespace {

constexpr qsizetype s_widestColumn = 80; // a longer text moves the rest of its line
const QString s_gap = u"   "_s;

QString GetCell(const IDirEntry& entry, int field)
{
    QString text = CFileListControllerBase::GetItemFieldText(entry, field);
    for (const QChar space : {u'\n', u'\r', u'\t'})
        text.replace(space, u' ');
    return field == MDSF_FILE_NAME && entry.IsFolder() ? u'[' + text + u']' : text;
}

QString MakeHeading(const ContentsTable& table, int folders, int64_t bytes)
{
    const QString time = orv::FormatDateTime(table.time, orv::DateTimePart::Time),
                  date = orv::FormatDateTime(table.time, orv::DateTimePart::Date);
    const QStringList source{Str(947, "Contents of"), table.source, Str(948, "created at"), time, Str(949, "on"), date};
    return source.join(u' ') + u'\n' + FormatNumberForLocale(table.entries.GetCount() - folders) + u' '
        + Str(950, "files,") + s_gap + FormatNumberForLocale(folders) + u' ' + Str(951, "folders,") + s_gap
        + orv::FormatByteSize(static_cast<uint64_t>(bytes)) + u" ("_s + FormatNumberForLocale(bytes) + u' '
        + Str(952, "bytes") + u")\n\n"_s;
}

} // namespace

// All are looked at twice, first for the widths: a million lines wouldn't fit into the memory.
orv::Result<> WriteContents(const ContentsTable& table, const std::function<orv::Result<>(QByteArrayView part)>& write,
    const std::function<bool(int done)>& goOn)
{
    QStringList headings;
    std::vector<qsizetype> widths;
    for (const int field : table.fields) {
        headings << CMetadataFieldDefn::GetBuiltIn(field).GetDisplayName();
        widths.push_back(headings.back().size());
    }
    const auto makeLine = [&](const auto& getCell) {
        QString line;
        for (size_t column = 0; column < widths.size(); ++column)
            line += getCell(column).leftJustified(widths[column]) + s_gap;
        while (line.endsWith(u' '))
            line.chop(1);
        return line + u'\n';
    };

    int folders = 0, done = 0;
    int64_t bytes = 0;
    const orv::Result<> stopped = orv::Failure("stopped", ECANCELED);
    for (const DirEntryRefCountPtr& entry : table.entries) {
        if (!goOn(done++))
            return stopped;
        folders += entry->IsFolder();
        bytes += entry->IsFolder() ? 0 : entry->GetFileSize(LoadMode::CatalogOrFile).value_or(0);
        for (size_t column = 0; column < widths.size(); ++column)
            widths[column]
                = std::max(widths[column], std::min(s_widestColumn, GetCell(*entry, table.fields[column]).size()));
    }

    QString text = MakeHeading(table, folders, bytes);
    text += makeLine([&](size_t column) { return headings[static_cast<qsizetype>(column)]; });
    text += makeLine([&](size_t column) { return QString(widths[column], u'-'); });
    constexpr qsizetype largestPart = 1 << 20;
    for (const DirEntryRefCountPtr& entry : table.entries) {
        if (!goOn(done++))
            return stopped;
        text += makeLine([&](size_t column) { return GetCell(*entry, table.fields[column]); });
        if (text.size() < largestPart)
            continue;
        if (auto written = write(text.toUtf8()); !written)
            return written;
        text.clear();
    }
    return write(text.toUtf8());
}
