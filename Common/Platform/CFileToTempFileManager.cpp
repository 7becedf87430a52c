#include "Common/Platform/CFileToTempFileManager.h"

#include "Common/Platform/ContainedFiles.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <sys/stat.h>

#include <csignal>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const QString Prefix = u"MirellDesk-opened-"_s; // and the number of the program's process, and something random

// Of programs that were killed.
void DeleteLeftovers(const QString& parent)
{
    for (CFolderReader reader(parent); reader.Next();)
        if (const QString name = reader.Name(); name.startsWith(Prefix))
            if (const int process = name.mid(Prefix.size()).section(u'-', 0, 0).toInt();
                process > 0 && kill(process, 0) != 0 && errno == ESRCH)
                static_cast<void>(DeleteFolderTree(parent + u'/' + name));
}

} // namespace

CFileToTempFileManager& CFileToTempFileManager::Get()
{
    static CFileToTempFileManager manager;
    return manager;
}

CFileToTempFileManager::~CFileToTempFileManager()
{
    for (const QString& folder : {m_folder, m_secretFolder})
        if (!folder.isEmpty())
            static_cast<void>(DeleteFolderTree(folder));
}

Result<QString> CFileToTempFileManager::MakeFolder(bool isSecret)
{
    QString& folder = isSecret ? m_secretFolder : m_folder;
    if (!folder.isEmpty())
        return folder;
    const QString parent = isSecret ? qEnvironmentVariable("XDG_RUNTIME_DIR") : GetKnownFolder(KnownFolder::Temporary);
    if (parent.isEmpty())
        return Failure("there is no place in memory for a secret", ENOENT);
    DeleteLeftovers(parent);
    // An earlier process may have had our number, and others may write into the folder for temporary files, too.
    std::string wanted = ToFileBytes(u"%1/%2%3-XXXXXX"_s.arg(parent, Prefix).arg(getpid()));
    if (!mkdtemp(wanted.data()))
        return SystemFailure("create folder", wanted);
    return folder = FromFileBytes(wanted);
}

Result<QString> CFileToTempFileManager::GetFile(const QString& path)
{
    IContainedFiles* const container = FindContainer(path);
    if (!container || !container->GetInfo(path)) // also an archive itself
        return path;
    const std::lock_guard lock(m_lock);
    if (const auto known = m_files.find(path); known != m_files.end())
        return known->second;
    Result<QString> folder = MakeFolder(container->IsSecret(path));
    if (!folder)
        return folder;
    const QString own = u"%1/%2"_s.arg(*folder).arg(++m_last); // so that each can keep its name
    if (auto made = CreateFolders(own); !made)
        return tl::unexpected(made.error());
    const QString file = own + path.mid(path.lastIndexOf(u'/'));
    if (auto copied = CopyFile(path, file); !copied)
        return tl::unexpected(copied.error());
    static_cast<void>(SetReadOnly(file, true));
    return m_files[path] = file;
}

void CFileToTempFileManager::Forget(const QString& folder)
{
    const std::lock_guard lock(m_lock);
    std::erase_if(m_files, [&](const auto& file) {
        const bool isBelow = file.first.startsWith(folder + u'/');
        if (isBelow)
            static_cast<void>(DeleteFile(file.second));
        return isBelow;
    });
}

} // namespace orv
