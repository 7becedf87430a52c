#include "Common/Metadata/PixelSum.h"

#include "Common/Metadata/Private/FileSource.h"
#include "Common/MetadataBlocks/CopyPixels.h"
#include "Common/Platform/Files.h"

#include <QCryptographicHash>

QString GetPixelSum(const QString& path)
{
    const auto file = orv::OpenFile(path);
    if (!file)
        return {};
    QCryptographicHash sum(QCryptographicHash::Sha1);
    const orv::ByteSink sink{[&sum](uint64_t, const void* from, uint64_t count) {
        sum.addData(QByteArrayView(static_cast<const char*>(from), static_cast<qsizetype>(count)));
        return static_cast<int64_t>(count);
    }};
    return orv::CopyPixels(orv::CFileSource(**file), sink) == orv::MetaResult::Ok
        ? QString::fromLatin1(sum.result().toHex())
        : QString();
}
