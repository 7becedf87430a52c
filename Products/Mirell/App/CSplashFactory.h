// CSplashFactory: shows the program's name when its start takes longer than half a second.
//
// After a fast start nobody has seen anything. The window is a program of its own (Products/Mirell/Splash): this one
// can't paint while it starts.
#pragma once

#include <QStringList>

#include <condition_variable>
#include <mutex>
#include <thread>

class CSplashFactory {
public:
    ~CSplashFactory() { Close(); }

    void Show(const QStringList& arguments); // at most once in a run
    void Close();                            // doesn't wait

private:
    void Run(const std::vector<std::string>& command);

    std::mutex m_lock;
    std::condition_variable m_change;
    bool m_isClosed = false; // guarded by the lock
    std::jthread m_thread;
};
