// What the name of a file tells about its kind, as the installed decoders and encoders know it.
#pragma once

#include <QStringList>

#include <cstdint>

class QMimeType;

enum FormatFlag : uint16_t {
    FormatImage = 1,
    FormatVideo = 4,
    FormatAudio = 8,
    FormatRaw = 0x20,
    FormatAnimated = 0x40,
    FormatDocument = 0x80,
    FormatArchive = 0x100,
    FormatCanSave = 0x200,
};

// Bits of FormatFlag; 0 for a file that the program can't open. Any thread.
[[nodiscard]] uint16_t GetFormatFlags(QStringView fileName);
[[nodiscard]] QStringList GetExtensionsWith(FormatFlag flag); // in small letters, without the dot
[[nodiscard]] inline bool IsRawFileName(QStringView fileName)
{
    return GetFormatFlags(fileName) & FormatRaw;
}

// "JPEG image", in the language of our own texts; QMimeType::comment() speaks that of the person's region.
[[nodiscard]] QString DescribeMimeType(const QMimeType& type);
