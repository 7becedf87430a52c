// CPathLockMap: lets one thread at a time work on a file, and all others on other files.
//
//     const CPathLockGuard guard(m_fileLocks, entry->GetPath());
#pragma once

#include <QString>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <unordered_set>

class CPathLockMap {
public:
    // Not for a path that the same thread holds. False: `cancelled` said to give up; it is asked while waiting.
    bool Lock(const QString& path, const std::function<bool()>& cancelled = {})
    {
        std::unique_lock lock(m_lock);
        while (m_held.contains(path)) {
            if (cancelled && cancelled())
                return false;
            m_released.wait_for(lock, std::chrono::milliseconds(50));
        }
        m_held.insert(path);
        return true;
    }
    void Unlock(const QString& path)
    {
        const std::lock_guard lock(m_lock);
        m_held.erase(path);
        m_released.notify_all();
    }

private:
    std::mutex m_lock; // guards the paths
    std::condition_variable m_released;
    std::unordered_set<QString> m_held;
};

class CPathLockGuard {
public:
    CPathLockGuard(CPathLockMap& locks, QString path, const std::function<bool()>& cancelled = {})
        : m_locks(locks)
        , m_path(std::move(path))
        , m_isHeld(m_locks.Lock(m_path, cancelled))
    {
    }
    ~CPathLockGuard()
    {
        if (m_isHeld)
            m_locks.Unlock(m_path);
    }
    CPathLockGuard(const CPathLockGuard&) = delete;
    CPathLockGuard& operator=(const CPathLockGuard&) = delete;

    [[nodiscard]] bool IsHeld() const { return m_isHeld; }

private:
    CPathLockMap& m_locks;
    const QString m_path;
    const bool m_isHeld;
};
