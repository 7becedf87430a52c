#include "Common/Platform/ContainedFiles.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"

#include <sys/stat.h>

#include <cerrno>

namespace orv {

namespace {

std::vector<IContainedFiles*>& Sources()
{
    static std::vector<IContainedFiles*> sources;
    return sources;
}

} // namespace

Result<> IContainedFiles::Read(const QString& path, const Take& take)
{
    const auto file = Open(path);
    return file ? ReadThrough(**file, take) : tl::unexpected(file.error());
}

Result<> ReadThrough(QFile& file, const IContainedFiles::Take& take)
{
    for (QByteArray block = file.read(1 << 20); !block.isEmpty(); block = file.read(1 << 20))
        if (auto taken = take(block); !taken)
            return taken;
    return file.error() == QFile::NoError ? Result<>() : Failure(file.errorString().toStdString(), EIO);
}

Result<> ReadThrough(const QString& path, const IContainedFiles::Take& take)
{
    struct stat data { };
    const bool isOnDisk = stat(ToFileBytes(path).c_str(), &data) == 0 || errno != ENOTDIR;
    if (IContainedFiles* const container = isOnDisk ? nullptr : FindContainer(path))
        return container->Read(path, take);
    const auto file = OpenFile(path);
    return file ? ReadThrough(**file, take) : tl::unexpected(file.error());
}

void AddContainedFiles(IContainedFiles& source)
{
    Sources().push_back(&source);
}

const QString& GetCamerasFolder()
{
    static const QString folder = GetKnownFolder(KnownFolder::State) + QStringLiteral("/Cameras");
    return folder;
}

const QString& GetOnlineFolder()
{
    static const QString folder = GetKnownFolder(KnownFolder::State) + QStringLiteral("/Online");
    return folder;
}

const QString& GetDiscsFolder()
{
    static const QString folder = GetKnownFolder(KnownFolder::State) + QStringLiteral("/Offline discs");
    return folder;
}

IContainedFiles* FindContainer(const QString& path)
{
    for (IContainedFiles* const source : Sources())
        if (source->Has(path))
            return source;
    return nullptr;
}

bool IsFarFile(const QString& path)
{
    const IContainedFiles* const container = FindContainer(path);
    return container && container->IsFar();
}

} // namespace orv
