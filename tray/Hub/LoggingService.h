// LoggingService: what the companion decides, and why, for whoever asks why nothing is catalogued.
//
// Written only while "logEnabled" is set among the companion's settings, into one file for each day. Any thread may
// log; nobody waits for the disk.
#pragma once

#include <QString>

#include <condition_variable>
#include <deque>
#include <functional>
#include <mutex>
#include <thread>

class LoggingService {
public:
    // `tell` hears why the log can't be written, once, on a thread of its own.
    explicit LoggingService(std::function<void(const QString& reason)> tell);
    ~LoggingService(); // what is waiting is written first
    LoggingService(const LoggingService&) = delete;
    LoggingService& operator=(const LoggingService&) = delete;

    void Log(const QString& source, const QString& message);

private:
    void Write(const std::stop_token& quit);

    const std::function<void(const QString&)> m_tell;
    const bool m_isOn;
    std::mutex m_lock; // guards the queue
    std::condition_variable_any m_news;
    std::deque<std::pair<QString, QString>> m_lines; // with their files
    std::jthread m_thread;                           // last
};
