#include "tray/Hub/CFolderMonitor.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <array>
#include <map>

using namespace Qt::StringLiterals;

namespace {

constexpr int GatherTime = 1000; // ms
constexpr uint32_t Events = IN_CREATE | IN_MOVED_TO | IN_MOVED_FROM | IN_DELETE | IN_CLOSE_WRITE;

// All programs of a user share what the system allows.
size_t GetMostWatches()
{
    const auto text = orv::ReadWholeFile(u"/proc/sys/fs/inotify/max_user_watches"_s);
    return text ? text->trimmed().toULong() / 2 : 0;
}

} // namespace

CFolderMonitor::CFolderMonitor(Callback callback)
    : m_callback(std::move(callback))
    , m_stop(eventfd(0, EFD_CLOEXEC))
    , m_most(GetMostWatches())
{
}

CFolderMonitor::~CFolderMonitor()
{
    if (m_thread.joinable()) {
        const uint64_t one = 1;
        [[maybe_unused]] const auto written = write(m_stop, &one, sizeof one);
        m_thread.join();
    }
    close(m_stop);
    if (m_inotify >= 0)
        close(m_inotify);
}

bool CFolderMonitor::Watch(const QString& folder)
{
    const std::lock_guard guard(m_lock);
    if (m_watched.contains(folder))
        return true;
    if (m_watched.size() >= static_cast<qsizetype>(m_most))
        return false;
    if (m_inotify < 0) {
        m_inotify = inotify_init1(IN_CLOEXEC | IN_NONBLOCK);
        if (m_inotify < 0)
            return false;
        m_thread = std::thread([this] { Run(); });
    }
    const int watch
        = inotify_add_watch(m_inotify, orv::ToFileBytes(folder).c_str(), Events | IN_ONLYDIR | IN_EXCL_UNLINK);
    if (watch < 0)
        return false;
    m_folders[watch] = folder;
    m_watched.insert(folder);
    return true;
}

void CFolderMonitor::ForgetAll()
{
    const std::lock_guard guard(m_lock);
    for (const auto& [watch, folder] : m_folders)
        inotify_rm_watch(m_inotify, watch);
    m_folders.clear();
    m_watched.clear();
}

void CFolderMonitor::Run()
{
    std::array<pollfd, 2> files{{{m_stop, POLLIN, 0}, {m_inotify, POLLIN, 0}}};
    while (poll(files.data(), files.size(), -1) >= 0 || errno == EINTR) {
        if (files[0].revents || poll(files.data(), 1, GatherTime) > 0)
            return;
        std::map<QString, bool> changes;
        alignas(inotify_event) std::array<char, 16 * 1024> buffer;
        for (ssize_t length; (length = read(m_inotify, buffer.data(), buffer.size())) > 0;) {
            const std::lock_guard guard(m_lock);
            for (ssize_t at = 0; at < length;) {
                const auto* const event = reinterpret_cast<const inotify_event*>(buffer.data() + at);
                at += static_cast<ssize_t>(sizeof(inotify_event) + event->len);
                const auto folder = m_folders.find(event->wd);
                if (event->mask & IN_Q_OVERFLOW) {
                    for (const auto& [watch, path] : m_folders)
                        changes[path] = true;
                } else if (folder != m_folders.end() && event->mask & IN_IGNORED) { // it was deleted
                    m_watched.remove(folder->second);
                    m_folders.erase(folder);
                } else if (folder != m_folders.end()) {
                    changes[folder->second] |= (event->mask & IN_ISDIR) != 0;
                }
            }
        }
        for (const auto& [folder, touchesFolders] : changes)
            m_callback({folder, touchesFolders});
    }
}
