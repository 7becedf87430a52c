// SingleInstance: a program runs once for each user; a later start hands its command line to the running copy.
//
// A hand-over is one value under a key of the registry store: the later start writes it, the running copy deletes
// it when it has taken it over. A copy that ends or is killed meanwhile leaves its place to the one that waits.
#pragma once

#include "Common/Platform/NamedLock.h"
#include "Common/Platform/RegistryStore.h"
#include "Common/Utils/RegKeyMonitor.h"

#include <functional>

struct HandedOver {
    // Of this process.
    static HandedOver Own(int argc, char** argv);

    QList<QByteArray> arguments;
    QString currentFolder;
    QByteArray activationToken; // of the desktop, so that the running copy may come to the front
};

class SingleInstance {
public:
    SingleInstance(const QString& lockName, const QString& keyPath); // the key belongs to the hand-over
    ~SingleInstance();

    // True: this is the running copy. False: the running copy has taken the command line over. While that takes,
    // `whileWaiting` is called ten times a second with the time that has gone. `patience` is for settings that can't be
    // written: the command line goes that way.
    bool Begin(const HandedOver& commandLine, const std::function<void(std::chrono::milliseconds)>& whileWaiting,
        std::chrono::seconds patience = std::chrono::seconds(30));

    [[nodiscard]] bool CouldNotHandOver() const { return m_couldNotHandOver; } // after false: mostly, the disk is full

    // `look` is called on a thread of its own when a later start may have brought something, and once now.
    void Listen(const std::function<void()>& look);
    // The oldest first. Their senders end now, so it is for the thread that acts on them: while that one hangs or
    // winds the program up, they wait.
    [[nodiscard]] std::vector<HandedOver> TakeAll();
    void Stop(); // later starts take their place from now on

private:
    [[nodiscard]] bool Send(const QString& name, const HandedOver& commandLine) const;

    orv::CNamedMutex m_running;
    orv::CRegistryKey m_key;
    orv::RegKeyMonitor m_monitor;
    bool m_couldNotHandOver = false;
};
