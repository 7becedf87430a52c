#include "Common/Platform/CFileToTempFileManager.h"

#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileCopies.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <unistd.h>

using namespace Qt::StringLiterals;

namespace orv {

CFileToTempFileManager& CFileToTempFileManager::Get()
{
    static CFileToTempFileManager manager;
    return manager;
}

Result<QString> CFileToTempFileManager::MakeFolder(bool isSecret)
{
    std::optional<CTemporaryFolder>& folder = isSecret ? m_secretFolder : m_folder;
    if (folder)
        return folder->GetPath();
    const QString parent = isSecret ? GetFolderInMemory() : GetKnownFolder(KnownFolder::Temporary);
    if (parent.isEmpty())
        return Failure("there is no place in memory for a secret", ENOENT);
    folder.emplace(parent);
    if (!folder->GetPath().isEmpty())
        return folder->GetPath();
    const int error = folder->GetError();
    folder.reset();
    return SystemFailure("create a folder in", ToFileBytes(parent), error);
}

Result<QString> CFileToTempFileManager::GetFile(const QString& path)
{
    IContainedFiles* const container = FindContainer(path);
    if (!container || access(ToFileBytes(path).c_str(), F_OK) == 0) // also an archive itself
        return path;
    const Result<FileInfo> info = container->GetInfo(path);
    if (!info)
        return tl::unexpected(info.error());
    const Version version(path, info->size, info->modified);
    const std::lock_guard lock(m_lock);
    if (const auto known = m_files.find(version); known != m_files.end())
        return known->second;
    Result<QString> folder = MakeFolder(container->IsSecret(path));
    if (!folder)
        return folder;
    const QString own = u"%1/%2"_s.arg(*folder).arg(++m_last); // so that each can keep its name
    if (auto made = CreateFolders(own); !made)
        return tl::unexpected(made.error());
    const QString file = own + path.mid(path.lastIndexOf(u'/'));
    if (auto copied = CopyNewFile(path, file); !copied)
        return tl::unexpected(copied.error());
    static_cast<void>(SetReadOnly(file, true));
    return m_files[version] = file;
}

bool CFileToTempFileManager::IsSecret(const QString& path)
{
    IContainedFiles* const container = FindContainer(path);
    if (container && container->IsSecret(path))
        return true;
    const std::lock_guard lock(m_lock);
    return m_secretFolder && path.startsWith(m_secretFolder->GetPath() + u'/');
}

Result<QString> CFileToTempFileManager::GetSecretFolder()
{
    const std::lock_guard lock(m_lock);
    return MakeFolder(true);
}

void CFileToTempFileManager::Forget(const QString& folder)
{
    const std::lock_guard lock(m_lock);
    std::erase_if(m_files, [&](const auto& file) {
        const bool isBelow = std::get<0>(file.first).startsWith(folder + u'/');
        if (isBelow)
            static_cast<void>(DeleteFile(file.second));
        return isBelow;
    });
}

} // namespace orv
