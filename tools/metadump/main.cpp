// metadump FILE...: prints the metadata fields of files, one a line: number, name, value.
#include "Common/Metadata/FieldValues.h"
#include "Common/Metadata/FileMetadata.h"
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

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const QStringList files = QCoreApplication::arguments().mid(1);
    if (files.isEmpty()) {
        fmt::print(stderr, "metadump FILE...\n");
        return 2;
    }
    orv::ResourceLibrary::Load();
    bool allRead = true;
    for (const QString& file : files)
        allRead &= Dump(file);
    return allRead ? 0 : 1;
}
