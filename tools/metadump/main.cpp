// metadump [FIELD=VALUE...] FILE...: prints the metadata fields of files, one a line: number, name, value.
// With values it writes them into the files instead; an empty one removes its field.
//
//     metadump MDSF_IPTC_CITY=Bern "MDSF_IPTC_KEYWORDS=lake, summer" *.jpg
#include "Common/Metadata/CFieldChanges.h"
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
#include "Common/PlugIns/MakerNoteModule.h"
#include "Common/Utils/ResourceLibrary.h"

#include <QCoreApplication>

#include <fmt/format.h>

namespace {

void PrintField(int number, const char* name, const QString& text)
{
    fmt::print("{:4} {:34} {}\n", number, name, QString(text).replace(u'\n', u' ').toStdString());
}

bool Dump(const QString& path)
{
    const auto list = ReadFileMetadata(path);
    if (!list) {
        fmt::print(stderr, "{}\n", list.error().message);
        return false;
    }
    fmt::print("{}\n", path.toStdString());
    const PictureMetadata metadata = (*list)->Split();
    for (const MetadataValue& value : ReadFieldValues(metadata, **list))
        if (QString text; value.FormatForDisplay(text))
            PrintField(value.GetTag(), GetFieldInfo(value.GetTag()).name, text);
    const PictureSummary summary = SummariseMetadata(metadata);
    PrintField(MDSF_DB_KEYWORDS, "MDSF_DB_KEYWORDS", summary.keywords.join(u", "));
    PrintField(MDSF_DB_CATEGORIES, "MDSF_DB_CATEGORIES", summary.categories.join(u", "));
    return true;
}

// False when this isn't a field that can be written.
bool AddChange(CFieldChanges& changes, const QString& argument)
{
    const qsizetype sign = argument.indexOf(u'=');
    const FieldInfo* field = FindFieldByName(argument.left(sign).toStdString());
    if (!field)
        return false;
    const CMetadataFieldDefn& definition = CMetadataFieldDefn::GetBuiltIn(field->tag);
    const QString text = argument.mid(sign + 1);
    MetadataValue value;
    if (text.isEmpty())
        value.SetEmpty(&definition);
    else
        value.SetFromText(&definition, text);
    return changes.Add(value);
}

bool Write(const QString& path, const CFieldChanges& changes)
{
    const auto written = WriteFieldChanges(path, changes);
    if (!written)
        fmt::print(stderr, "{}\n", written.error().message);
    return written.has_value();
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    QStringList files = QCoreApplication::arguments().mid(1);
    orv::ResourceLibrary::Load();
    orv::UseMakerNoteModule();
    CFieldChanges changes;
    while (!files.isEmpty() && files.first().startsWith(u"MDSF_") && files.first().contains(u'='))
        if (const QString change = files.takeFirst(); !AddChange(changes, change)) {
            fmt::print(stderr, "can't write {}\n", change.toStdString());
            return 2;
        }
    if (files.isEmpty()) {
        fmt::print(stderr, "metadump [FIELD=VALUE...] FILE...\n");
        return 2;
    }
    bool allDone = true;
    for (const QString& file : files)
        allDone &= changes.IsEmpty() ? Dump(file) : Write(file, changes);
    return allDone ? 0 : 1;
}
