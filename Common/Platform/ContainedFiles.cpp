#include "Common/Platform/ContainedFiles.h"

#include "Common/Platform/KnownFolders.h"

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
    if (!file)
        return tl::unexpected(file.error());
    for (QByteArray block = (*file)->read(1 << 20); !block.isEmpty(); block = (*file)->read(1 << 20))
        if (auto taken = take(block); !taken)
            return taken;
    return (*file)->error() == QFile::NoError ? Result<>() : Failure((*file)->errorString().toStdString(), EIO);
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
