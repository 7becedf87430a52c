#include "Products/Mirell/SlideShow/SaverPictures.h"

#include "Common/Base/CByteReader.h"
#include "Common/Platform/CFileReplacement.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"

#include <QtEndian>

#include <cerrno>

using namespace orv;
using namespace Qt::StringLiterals;

namespace {

constexpr uint32_t Version = 100;

QString GetDataPath()
{
    return LocalDataPath(u"Orv Systems/torvel.data"_s);
}

void Put(QByteArray& bytes, qsizetype number)
{
    char stored[4];
    qToLittleEndian(uint32_t(number), stored);
    bytes.append(stored, sizeof stored);
}

QByteArray TakeText(CByteReader& reader, uint32_t size)
{
    const auto block = reader.ReadBlock(size);
    return block ? QByteArray(reinterpret_cast<const char*>(block->data()), qsizetype(block->size())) : QByteArray();
}

} // namespace

// Behind the version, each picture has three lengths and three texts in UTF-8. Its path is the bytes of its name.
std::optional<std::vector<SaverPicture>> ReadSaverPictures()
{
    const Result<QByteArray> read = ReadWholeFile(GetDataPath());
    if (!read && read.error().code != ENOENT)
        return std::nullopt;
    const QByteArray bytes = read.value_or(QByteArray());
    CByteReader reader(std::as_bytes(std::span(bytes.constData(), size_t(bytes.size()))));
    std::vector<SaverPicture> pictures;
    if (reader.ReadUInt32().value_or(0) != Version)
        return pictures;
    while (reader.Remaining() > 0) {
        const auto path = reader.ReadUInt32(), header = reader.ReadUInt32(), footer = reader.ReadUInt32();
        if (!path || !header || !footer || uint64_t(*path) + *header + *footer > reader.Remaining())
            break; // the end was lost
        SaverPicture picture{.path = FromFileBytes(TakeText(reader, *path).toStdString())};
        picture.header = QString::fromUtf8(TakeText(reader, *header));
        picture.footer = QString::fromUtf8(TakeText(reader, *footer));
        pictures.push_back(picture);
    }
    return pictures;
}

Result<> WriteSaverPictures(const std::vector<SaverPicture>& pictures)
{
    QByteArray bytes;
    Put(bytes, Version);
    for (const SaverPicture& picture : pictures) {
        const QByteArray texts[]
            = {QByteArray::fromStdString(ToFileBytes(picture.path)), picture.header.toUtf8(), picture.footer.toUtf8()};
        for (const QByteArray& text : texts)
            Put(bytes, text.size());
        for (const QByteArray& text : texts)
            bytes += text;
    }
    if (Result<> made = CreateFolders(GetParentPath(GetDataPath())); !made)
        return made;
    return ReplaceFile(GetDataPath(), bytes);
}
