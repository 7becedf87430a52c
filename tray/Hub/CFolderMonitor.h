// CFolderMonitor: tells in which folders something is written, added or taken away.
//
// For thousands of folders, of which it keeps only the names. What happens within a moment is one call.
#pragma once

#include <QSet>
#include <QString>

#include <functional>
#include <mutex>
#include <thread>
#include <unordered_map>

class CFolderMonitor {
public:
    struct Change {
        QString folder;
        bool touchesFolders = false; // those in it came or went
    };
    using Callback = std::function<void(const Change&)>; // on a thread of its own

    explicit CFolderMonitor(Callback callback);
    ~CFolderMonitor();
    CFolderMonitor(const CFolderMonitor&) = delete;
    CFolderMonitor& operator=(const CFolderMonitor&) = delete;

    // False when the system can't watch it: too many are, or it lies on a network. Watched ones cost nothing.
    bool Watch(const QString& folder);
    void ForgetAll();

private:
    void Run();

    const Callback m_callback;
    int m_inotify = -1;
    const int m_stop;
    std::mutex m_lock; // guards the three below
    std::unordered_map<int, QString> m_folders;
    QSet<QString> m_watched;
    size_t m_most;
    std::thread m_thread; // from the first folder on
};
