#include "Common/ZozuDez/Session/CSessionFolder.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cstdlib>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

QString SessionsFolder()
{
    return GetKnownFolder(KnownFolder::Cache) + u"/Edit sessions"_s;
}

// The system gives the lock back when its process dies; a process id could be somebody else's by then.
int LockFolder(const QString& path, int how)
{
    const int folder = open(ToFileBytes(path).c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0 || flock(folder, how) == 0)
        return folder;
    close(folder);
    return -1;
}

} // namespace

CSessionFolder::CSessionFolder()
{
    const QString all = SessionsFolder();
    if (!CreateFolders(all))
        return;
    // Between being made and being locked, a folder looks abandoned.
    const int gate = LockFolder(all, LOCK_SH);
    if (std::string name = ToFileBytes(all) + "/XXXXXX"; mkdtemp(name.data())) { // for this user alone
        m_path = FromFileBytes(name);
        m_lock = LockFolder(m_path, LOCK_EX | LOCK_NB);
    }
    if (gate >= 0)
        close(gate);
    m_cleaning = std::async(std::launch::async, &CSessionFolder::RemoveAbandoned);
}

CSessionFolder::~CSessionFolder()
{
    if (!m_path.isEmpty())
        (void)DeleteFolderTree(m_path);
    if (m_lock >= 0)
        close(m_lock);
}

void CSessionFolder::RemoveAbandoned()
{
    const QString all = SessionsFolder();
    const int gate = LockFolder(all, LOCK_EX);
    if (gate < 0)
        return;
    std::vector<std::pair<QString, int>> abandoned;
    for (CFolderReader folder(all); folder.Next();) {
        const QString path = all + u'/' + folder.Name();
        if (const int lock = folder.IsLink() ? -1 : LockFolder(path, LOCK_EX | LOCK_NB); lock >= 0)
            abandoned.emplace_back(path, lock);
    }
    close(gate);
    for (const auto& [path, lock] : abandoned) {
        (void)DeleteFolderTree(path);
        close(lock);
    }
}

} // namespace orv
