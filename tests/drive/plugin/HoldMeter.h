// HoldMeter: how long the window's thread went without looking at its events, at the most.
#pragma once

#include <QJsonObject>
#include <QTimer>

class HoldMeter {
public:
    HoldMeter();

    // Since the last call, which also starts it: "held" and, of that, "computing", in milliseconds. The time in which
    // the thread only waited for a processor doesn't count: a busy machine isn't the program's fault.
    QJsonObject TakeLongest();

private:
    struct Times {
        double held = 0, computing = 0;
    };
    [[nodiscard]] static Times Now();
    void Tick();

    QTimer m_timer;
    Times m_last, m_longest;
};
