#include "Common/Platform/NamedLock.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Private/SystemCalls.h"

#include <QStandardPaths>
#include <QUrl>

#include <fcntl.h>
#include <sys/stat.h>

#include <thread>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

// A lock is a file for each place, locked as long as it is held: the system frees it with its owner. The owner's
// process id stands in it, for those who want to find a program by what it holds.
std::string PathOf(const QString& name)
{
    const QString folder = GetKnownFolder(KnownFolder::State) + u"/Locks"_s;
    // A home that can't be written, or no longer: still one folder for each home, and nobody else's.
    if (!CreateFolders(folder) || access(ToFileBytes(folder).c_str(), W_OK) != 0) {
        const QString home = GetKnownFolder(KnownFolder::Home);
        const QString other = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation)
            + u"/orv-locks-%1"_s.arg(qHash(home), 0, 16);
        mkdir(ToFileBytes(other).c_str(), 0700);
        return ToFileBytes(other + u'/') + QUrl::toPercentEncoding(name).toStdString();
    }
    return ToFileBytes(folder + u'/') + QUrl::toPercentEncoding(name).toStdString();
}

struct flock WholeFile(short type = F_WRLCK)
{
    struct flock lock = {};
    lock.l_type = type;
    lock.l_whence = SEEK_SET;
    return lock;
}

} // namespace

CNamedSemaphore::CNamedSemaphore(const QString& name, int places)
    : m_path(PathOf(name))
    , m_places(places)
{
}

CNamedSemaphore::~CNamedSemaphore()
{
    Unlock();
}

bool CNamedSemaphore::TryLock()
{
    if (IsLocked())
        return false;
    for (int place = 0; place < m_places; ++place) {
        const std::string path = m_path + '.' + std::to_string(place);
        CDescriptor file(open(path.c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
        struct flock lock = WholeFile();
        if (!file || fcntl(file.Get(), F_OFD_SETLK, &lock) != 0)
            continue;
        const std::string owner = fmt::format("{:<10}\n", getpid());
        [[maybe_unused]] const auto written = pwrite(file.Get(), owner.data(), owner.size(), 0);
        m_place = place;
        m_file = file.Release();
        return true;
    }
    return false;
}

bool CNamedSemaphore::Lock(std::chrono::milliseconds timeout)
{
    const auto end = std::chrono::steady_clock::now() + timeout;
    while (!TryLock()) {
        if (std::chrono::steady_clock::now() >= end)
            return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return true;
}

void CNamedSemaphore::Unlock()
{
    if (m_file >= 0) {
        struct flock lock = WholeFile(F_UNLCK); // a process that is just being started has a copy of the descriptor
        fcntl(m_file, F_OFD_SETLK, &lock);
        close(m_file);
    }
    m_file = m_place = -1;
}

std::optional<int> FindLockOwner(const QString& name)
{
    const std::string path = PathOf(name) + ".0";
    const CDescriptor file(open(path.c_str(), O_RDONLY | O_CLOEXEC));
    struct flock lock = WholeFile();
    if (!file || fcntl(file.Get(), F_OFD_GETLK, &lock) != 0 || lock.l_type == F_UNLCK) // asks without taking it
        return {};
    char text[16] = {};
    if (pread(file.Get(), text, sizeof text - 1, 0) <= 0)
        return {};
    const int owner = atoi(text);
    return owner > 0 ? std::optional(owner) : std::nullopt;
}

} // namespace orv
