// CReceivePermissions: from which addresses the person wants to receive. The protocol has no login, so they are asked
// once for each; the answer holds until receiving stops.
//
// Connections wait here for the answer, on threads of their own.
#pragma once

#include <QHostAddress>

#include <chrono>
#include <condition_variable>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>

class CReceivePermissions : public std::enable_shared_from_this<CReceivePermissions> {
public:
    // Shows the question and returns at once. Without an answer for this long it is a no for now, and the question goes
    // away. So it is for who closes it: nothing.
    using Answer = std::function<void(std::optional<bool> yes)>;
    using ShowQuestion = std::function<void(const QString& phone, const QHostAddress& address, const Answer& answer)>;
    CReceivePermissions(ShowQuestion show, std::function<void()> hideQuestion,
        std::chrono::milliseconds patience = std::chrono::seconds(60));

    [[nodiscard]] bool Ask(const QString& phone, const QHostAddress& address); // one question at a time
    [[nodiscard]] bool IsAllowed(const QHostAddress& address) const;           // never asks

    void Close(); // receiving stops: nobody waits any more

private:
    void SetAnswer(const QString& address, std::optional<bool> yes);

    const ShowQuestion m_show;
    const std::function<void()> m_hide;
    const std::chrono::milliseconds m_patience;

    mutable std::mutex m_lock; // guards the rest
    std::condition_variable m_changed;
    std::map<QString, bool> m_answers;  // by address
    std::map<QString, int> m_questions; // that are over, by address
    std::optional<QString> m_asking;
    bool m_isPutOff = false; // what is asked now
    bool m_isClosed = false;
};
