// CStopwatch: measures how long something takes. Its begin and its result are lines of the log "timer_output.tsv".
//
//     CStopwatch timer(u"Startup time:\ttotal_time:\t<total>\n"_s, CStopwatch::Run::Now);
//
// The template may hold <total>, <intervals> and <average>, each once.
#pragma once

#include <QString>

#include <chrono>
#include <vector>

namespace orv {

class CStopwatch {
public:
    enum class Run { Now, Later }; // Now: from construction to destruction, which writes the line

    CStopwatch(const QString& lineTemplate, Run run);
    ~CStopwatch();
    CStopwatch(const CStopwatch&) = delete;
    CStopwatch& operator=(const CStopwatch&) = delete;

    void Start();
    std::chrono::nanoseconds Lap(); // since Start(), which several laps may share
    void Write() const;

    [[nodiscard]] QString Line() const;

private:
    using Clock = std::chrono::steady_clock;

    QString m_template; // empty when it was refused
    Clock::time_point m_start{};
    std::vector<Clock::duration> m_intervals;
    bool m_runsNow;
};

} // namespace orv
