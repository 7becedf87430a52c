// CReadWhileWanted: a thread that reads for a window no longer waits for a busy catalog once nobody wants the answer.
//
//     const CReadWhileWanted reading(quit.GetStopToken());
//     const QString text = Describe(picture);
//
// Else the window would wait for the thread when it closes, and all others with it. Not for what stores anything.
#pragma once

#include <stop_token>

class CReadWhileWanted {
public:
    explicit CReadWhileWanted(std::stop_token stop);
    ~CReadWhileWanted();
    CReadWhileWanted(const CReadWhileWanted&) = delete;
    CReadWhileWanted& operator=(const CReadWhileWanted&) = delete;

    [[nodiscard]] static bool IsOver(); // on this thread

private:
    static thread_local const CReadWhileWanted* s_innermost;

    const std::stop_token m_stop;
    const CReadWhileWanted* const m_outer;
};
