#include "Common/PlugIns/PlugInDescription.h"

#include "Common/PlugIns/CodecLease.h"
#include "Common/PlugIns/Worker/CPacket.h"

#include <QDataStream>
#include <QDir>
#include <QSaveFile>
#include <QStandardPaths>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// Raised when the records below change, or may be wrong.
constexpr quint32 CacheVersion = ORV_API << 16 | 3;

struct CachedModule {
    qint64 size = 0, modified = 0;
    PlugInDescription description;
};
using Cache = std::map<QString, CachedModule>;

template<typename Stream, typename Format>
void Transfer(Stream& stream, Format& format)
{
    const auto each = [&](auto&... fields) {
        if constexpr (std::is_const_v<Format>)
            (void)(stream << ... << fields);
        else
            (void)(stream >> ... >> fields);
    };
    each(format.flags, format.code, format.name, format.description, format.extensions, format.colour, format.blobs,
        format.nativeBlobs);
}

QDataStream& operator<<(QDataStream& stream, const std::vector<PlugInFormat>& formats)
{
    stream << quint32(formats.size());
    for (const PlugInFormat& format : formats)
        Transfer(stream, format);
    return stream;
}

QDataStream& operator>>(QDataStream& stream, std::vector<PlugInFormat>& formats)
{
    quint32 count = 0;
    for (stream >> count; count > 0 && stream.status() == QDataStream::Ok; --count)
        Transfer(stream, formats.emplace_back());
    return stream;
}

QString CachePath()
{
    return QStandardPaths::writableLocation(QStandardPaths::GenericCacheLocation) + u"/orv/plugins.cache"_s;
}

Cache ReadCache()
{
    Cache cache;
    QFile file(CachePath());
    if (!file.open(QIODevice::ReadOnly))
        return cache;
    QDataStream stream(&file);
    quint32 version = 0;
    stream >> version;
    while (version == CacheVersion && !stream.atEnd() && stream.status() == QDataStream::Ok) {
        QString name;
        CachedModule module;
        stream >> name >> module.size >> module.modified >> module.description.kinds >> module.description.name
            >> module.description.licence >> module.description.version >> module.description.reads
            >> module.description.writes;
        cache[name] = std::move(module);
    }
    return stream.status() == QDataStream::Ok ? cache : Cache();
}

void WriteCache(const Cache& cache)
{
    QDir().mkpath(QFileInfo(CachePath()).path());
    QSaveFile file(CachePath());
    if (!file.open(QIODevice::WriteOnly))
        return; // the next start looks at the modules again
    QDataStream stream(&file);
    stream << CacheVersion;
    for (const auto& [name, module] : cache)
        stream << name << module.size << module.modified << module.description.kinds << module.description.name
               << module.description.licence << module.description.version << module.description.reads
               << module.description.writes;
    file.commit();
}

std::vector<PlugInFormat> GetFormats(CPacket& packet)
{
    std::vector<PlugInFormat> formats;
    for (auto count = packet.Get<uint32_t>(); count > 0 && !packet.IsBroken(); --count) {
        PlugInFormat& format = formats.emplace_back();
        format.flags = packet.Get<uint32_t>();
        format.code = packet.Get<uint32_t>();
        format.name = QString::fromStdString(packet.GetText());
        format.description = QString::fromStdString(packet.GetText());
        format.extensions = QString::fromStdString(packet.GetText()).split(QChar(0), Qt::SkipEmptyParts);
        format.colour = packet.Get<int32_t>();
        format.blobs = packet.Get<uint32_t>();
        format.nativeBlobs = packet.Get<uint32_t>();
    }
    return formats;
}

PlugInDescription AskModule(const QString& path)
{
    CodecLease lease(CodecLease::From::Fresh); // others may hold the one that this has just replaced
    CPacket answer;
    PlugInDescription description;
    const CPacket question
        = std::move(CPacket().Put(WorkerCall::Describe).PutText(QFile::encodeName(path).toStdString()));
    if (lease.Call(question, answer) != ORV_OK)
        return description;
    description.kinds = answer.Get<uint32_t>();
    (void)answer.Get<uint32_t>(); // flags
    const auto version = answer.Get<std::array<uint16_t, 4>>();
    description.version = {version[0], version[1], version[2]};
    description.name = QString::fromStdString(answer.GetText());
    description.licence = QString::fromStdString(answer.GetText());
    description.reads = GetFormats(answer);
    description.writes = GetFormats(answer);
    return description;
}

} // namespace

std::vector<std::pair<QString, PlugInDescription>> DescribePlugIns(const QStringList& folders)
{
    const Cache known = ReadCache();
    Cache found;
    bool changed = false;
    std::vector<std::pair<QString, PlugInDescription>> result;
    QFileInfoList files;
    for (const QString& folder : folders)
        files += QDir(folder).entryInfoList({QStringLiteral("*.apl")}, QDir::Files, QDir::Name);
    for (const QFileInfo& file : files) {
        const qint64 modified = file.lastModified().toMSecsSinceEpoch();
        const auto entry = known.find(file.filePath());
        CachedModule& module = found[file.filePath()];
        if (entry != known.end() && entry->second.size == file.size() && entry->second.modified == modified)
            module = entry->second;
        else {
            module = {file.size(), modified, AskModule(file.filePath())};
            changed = true;
        }
        result.emplace_back(file.filePath(), module.description);
    }
    if (changed || found.size() != known.size())
        WriteCache(found);
    return result;
}

} // namespace orv
