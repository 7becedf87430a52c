// For benchmarks that play a batch: nobody who answers, somebody who cancels, and how much memory it takes.
#pragma once

#include "Products/Mirell/Batch/Pipeline/IBatchHost.h"

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>

#include <fmt/format.h>

#include <fstream>
#include <thread>

struct Silent final : IBatchHost { };

// Cancels after so many milliseconds.
struct Impatient final : IBatchHost {
    explicit Impatient(int patienceMs)
        : patience(patienceMs)
    {
        time.start();
    }
    [[nodiscard]] bool IsCancelled() const override { return time.elapsed() >= patience; }

    const int patience;
    QElapsedTimer time;
};

// Of this program and all that it has started, sharing counted once, in megabytes.
inline double MemoryOfAll()
{
    const auto own = QString::number(QCoreApplication::applicationPid());
    double kilobytes = 0;
    for (const QString& process : QDir(QStringLiteral("/proc")).entryList(QDir::Dirs)) {
        std::ifstream stat(fmt::format("/proc/{}/stat", process.toStdString()));
        std::string pid, name, state, parent;
        if (!(stat >> pid >> name >> state >> parent) || (process != own && parent != own.toStdString()))
            continue;
        std::ifstream rollup(fmt::format("/proc/{}/smaps_rollup", process.toStdString()));
        for (std::string line; std::getline(rollup, line);)
            if (line.starts_with("Pss:"))
                kilobytes += std::stod(line.substr(4));
    }
    return kilobytes / 1024;
}

// Keeps the most that it has seen, as long as it lives.
class CMemoryWatch {
public:
    explicit CMemoryWatch(double& megabytes)
        : m_thread([&megabytes](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                megabytes = std::max(megabytes, MemoryOfAll());
                std::this_thread::sleep_for(std::chrono::milliseconds(50));
            }
        })
    {
    }

private:
    std::jthread m_thread;
};
