#include "Common/Utils/FileFormats.h"

#include <QHash>

namespace {

QHash<QString, uint16_t> MakeTable()
{
    struct {
        uint16_t flags;
        const char* extensions;
    } const rows[] = {
        {FormatImage | FormatCanSave, "jpg jpeg jpe jfif png tif tiff bmp"},
        {FormatImage | FormatAnimated | FormatCanSave, "gif"},
        {FormatImage, "webp heic heif hif avif jp2 ppm pgm tga svg ico psd xcf jxl orvc"},
        {FormatImage | FormatRaw,
            "dng cr2 cr3 crw nef nrw arw srf sr2 raf orf rw2 raw rwl pef ptx srw x3f 3fr fff erf mef mos mrw iiq kdc "
            "dcr gpr"},
        {FormatVideo, "mp4 m4v mov avi mkv webm mpg mpeg mts m2ts wmv 3gp"},
        {FormatAudio, "mp3 wav flac ogg m4a aac opus wma aiff aif"},
        {FormatDocument, "pdf docx doc xlsx xls xlsb pptx ppt ppsx pps rtf"}, // their pages are pictures
        {FormatArchive, "zip 7z rar tar tgz tbz2 txz tzst lha lzh cab"},
    };
    QHash<QString, uint16_t> table;
    for (const auto& [flags, extensions] : rows)
        for (const QString& extension : QString::fromLatin1(extensions).split(u' '))
            table[extension] = flags;
    return table;
}

} // namespace

uint16_t GetFormatFlags(QStringView fileName)
{
    static const QHash<QString, uint16_t> table = MakeTable();
    const qsizetype dot = fileName.lastIndexOf(u'.');
    if (dot <= 0)
        return 0;
    const QString extension = fileName.mid(dot + 1).toString().toLower();
    if (fileName.first(dot).endsWith(u".tar", Qt::CaseInsensitive)) // "photos.tar.gz"
        for (const QStringView packed : {u"gz", u"bz2", u"xz", u"zst", u"lzma"})
            if (extension == packed)
                return FormatArchive;
    return table.value(extension);
}

QStringList GetExtensionsWith(FormatFlag flag)
{
    const QHash<QString, uint16_t> table = MakeTable();
    QStringList extensions = table.keys();
    extensions.removeIf([&](const QString& extension) { return !(table[extension] & flag); });
    return extensions;
}
