#include "Common/Metadata/Sidecar.h"

#include "Common/Platform/Files.h"

using namespace Qt::StringLiterals;

namespace {

constexpr qint64 MaxSidecar = 64 << 20;

QString LongSidecarPath(const QString& path)
{
    return path + u".xmp"_s;
}

} // namespace

QString SidecarPathFor(const QString& path, bool isRaw)
{
    if (path.endsWith(u".xmp"_s, Qt::CaseInsensitive))
        return path;
    const qsizetype dot = path.lastIndexOf(u'.');
    return isRaw && dot > path.lastIndexOf(u'/') + 1 ? path.left(dot) + u".xmp"_s : LongSidecarPath(path);
}

QByteArray ReadSidecar(const QString& path, bool isRaw)
{
    if (const auto packet = orv::ReadWholeFile(SidecarPathFor(path, isRaw), MaxSidecar))
        return *packet;
    return isRaw ? orv::ReadWholeFile(LongSidecarPath(path), MaxSidecar).value_or(QByteArray()) : QByteArray();
}
