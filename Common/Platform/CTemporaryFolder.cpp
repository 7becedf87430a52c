#include "Common/Platform/CTemporaryFolder.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

#include <unistd.h>

#include <csignal>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

const QString Prefix = u"MirellDesk-work-"_s; // and the number of the program's process, and something random

void DeleteLeftovers(const QString& parent)
{
    for (CFolderReader reader(parent); reader.Next();)
        if (const QString name = reader.Name(); name.startsWith(Prefix))
            if (const int process = name.mid(Prefix.size()).section(u'-', 0, 0).toInt();
                process > 0 && kill(process, 0) != 0 && errno == ESRCH)
                static_cast<void>(DeleteFolderTree(parent + u'/' + name));
}

} // namespace

QString GetFolderInMemory()
{
    return qEnvironmentVariable("XDG_RUNTIME_DIR");
}

CTemporaryFolder::CTemporaryFolder(const QString& parent)
{
    if (parent.isEmpty()) {
        m_error = ENOENT;
        return;
    }
    DeleteLeftovers(parent);
    // An earlier process may have had our number, and others may write into the folder for temporary files, too.
    std::string wanted = ToFileBytes(parent + u'/' + Prefix + QString::number(getpid()) + u"-XXXXXX"_s);
    if (mkdtemp(wanted.data()))
        m_path = FromFileBytes(wanted);
    else
        m_error = errno;
}

CTemporaryFolder::~CTemporaryFolder()
{
    if (!m_path.isEmpty())
        static_cast<void>(DeleteFolderTree(m_path));
}

} // namespace orv
