#include "Common/Platform/CFolderHandle.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <fcntl.h>
#include <sys/stat.h>

using namespace Qt::StringLiterals;

namespace orv {

Result<CFolderHandle> CFolderHandle::Open(const QString& path)
{
    const std::string bytes = ToFileBytes(path);
    const int descriptor = open(bytes.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0)
        return SystemFailure("open", bytes);
    return CFolderHandle(descriptor);
}

CFolderHandle::~CFolderHandle()
{
    if (m_descriptor >= 0)
        close(m_descriptor);
}

CFolderHandle::CFolderHandle(CFolderHandle&& other) noexcept
    : m_descriptor(std::exchange(other.m_descriptor, -1))
{
}

CFolderHandle& CFolderHandle::operator=(CFolderHandle&& other) noexcept
{
    std::swap(m_descriptor, other.m_descriptor);
    return *this;
}

Result<CFolderHandle> CFolderHandle::OpenBelow(const QString& way, Missing missing, QStringList* created) const
{
    CFolderHandle folder(fcntl(m_descriptor, F_DUPFD_CLOEXEC, 0));
    if (folder.m_descriptor < 0)
        return SystemFailure("open", ToFileBytes(way));
    QStringList levels;
    for (const QString& level : way.split(u'/', Qt::SkipEmptyParts)) {
        levels.append(level);
        const std::string bytes = ToFileBytes(level);
        if (bytes == ".." || bytes.find('/') != std::string::npos)
            return SystemFailure("open", bytes, EINVAL);
        if (missing == Missing::Create) {
            if (mkdirat(folder.m_descriptor, bytes.c_str(), 0777) == 0) {
                if (created)
                    created->append(levels.join(u'/'));
            } else if (errno != EEXIST)
                return SystemFailure("create", bytes);
        }
        const int next = openat(folder.m_descriptor, bytes.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
        if (next < 0)
            return SystemFailure("open", bytes);
        folder = CFolderHandle(next);
    }
    return folder;
}

QString CFolderHandle::GetPath(const QString& name) const
{
    const QString folder = u"/proc/self/fd/%1"_s.arg(m_descriptor);
    return name.isEmpty() ? folder : folder + u'/' + name;
}

} // namespace orv
