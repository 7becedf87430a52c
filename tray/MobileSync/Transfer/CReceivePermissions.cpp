#include "tray/MobileSync/Transfer/CReceivePermissions.h"

CReceivePermissions::CReceivePermissions(
    ShowQuestion show, std::function<void()> hideQuestion, std::chrono::milliseconds patience)
    : m_show(std::move(show))
    , m_hide(std::move(hideQuestion))
    , m_patience(patience)
{
}

bool CReceivePermissions::Ask(const QString& phone, const QHostAddress& address)
{
    const QString key = address.toString();
    std::unique_lock guard(m_lock);
    const auto isAnswered = [&] { return m_isClosed || m_answers.contains(key); };
    // One question is for all connections that wait for it, also when it is put off.
    const auto wasAsked = [&, before = m_questions[key]] { return m_questions[key] != before; };
    if (!m_changed.wait_for(guard, m_patience, [&] { return isAnswered() || wasAsked() || !m_asking; }))
        return false;
    if (!isAnswered() && !wasAsked()) {
        m_asking = key;
        m_isPutOff = false;
        guard.unlock(); // no foreign code under the lock
        m_show(phone, address, [weak = weak_from_this(), key](std::optional<bool> yes) {
            if (const auto self = weak.lock())
                self->SetAnswer(key, yes);
        });
        guard.lock();
        m_changed.wait_for(guard, m_patience, [&] { return isAnswered() || m_isPutOff; });
        guard.unlock();
        m_hide();
        guard.lock();
        m_asking.reset();
        ++m_questions[key];
        m_changed.notify_all();
    }
    const auto answer = m_answers.find(key);
    return !m_isClosed && answer != m_answers.end() && answer->second;
}

bool CReceivePermissions::IsAllowed(const QHostAddress& address) const
{
    const std::lock_guard guard(m_lock);
    const auto answer = m_answers.find(address.toString());
    return answer != m_answers.end() && answer->second;
}

void CReceivePermissions::SetAnswer(const QString& address, std::optional<bool> yes)
{
    const std::lock_guard guard(m_lock);
    if (yes)
        m_answers[address] = *yes;
    else
        m_isPutOff = m_asking == address;
    m_changed.notify_all();
}

void CReceivePermissions::Close()
{
    const std::lock_guard guard(m_lock);
    m_isClosed = true;
    m_changed.notify_all();
}
