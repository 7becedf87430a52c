// Locks with a name, between the programs of one user. A killed owner gives them back.
#pragma once

#include <QString>

#include <chrono>
#include <optional>
#include <string>

namespace orv {

// Not for two threads of one program: each object is an owner of its own, also within a program.
class CNamedSemaphore {
public:
    explicit CNamedSemaphore(const QString& name, int places = 1);
    ~CNamedSemaphore();
    CNamedSemaphore(const CNamedSemaphore&) = delete;
    CNamedSemaphore& operator=(const CNamedSemaphore&) = delete;

    bool TryLock();
    bool Lock(std::chrono::milliseconds timeout);
    void Unlock();
    [[nodiscard]] bool IsLocked() const { return m_place >= 0; } // by this object

private:
    std::string m_path;
    int m_places;
    int m_file = -1;
    int m_place = -1;
};

class CNamedMutex : public CNamedSemaphore {
public:
    explicit CNamedMutex(const QString& name)
        : CNamedSemaphore(name, 1)
    {
    }
};

// Who holds the lock now, as a process id; nothing when it is free.
[[nodiscard]] std::optional<int> FindLockOwner(const QString& name);

} // namespace orv
