#include "Common/Messaging/CProcessChannel.h"

using namespace Qt::StringLiterals;

namespace orv {

bool CProcessChannel::Open(Side side, const QString& keyPath)
{
    const CRegistryKey messages(RegRoot::User, keyPath + u"\\SUBSEND"_s),
        replies(RegRoot::User, keyPath + u"\\SUBREPLY"_s);
    messages.Create();
    replies.Create();
    const CRegistryKey& read = side == Side::Sender ? replies : messages;
    m_read.Open(read, {});
    m_write.Open(side == Side::Sender ? messages : replies, {});
    return m_monitor.Start(read, [this] { OnKeyChanged(); });
}

void CProcessChannel::Close()
{
    m_monitor.Stop();
    std::lock_guard lock(m_lock);
    m_held.clear();
}

void CProcessChannel::Write(const QByteArray& message)
{
    // The same bytes once more are a message too, but no change that anybody would be told of.
    CRegistryTransaction transaction;
    m_write.DeleteValue(u"DATA"_s);
    m_write.SetBinary(u"DATA"_s, message);
    transaction.Commit(); // or never: late, it would mean something else
}

QByteArray CProcessChannel::Take(std::chrono::milliseconds timeout, const std::stop_token& stop)
{
    std::unique_lock lock(m_lock);
    m_arrival.wait_for(lock, stop, timeout, [this] { return !m_held.isEmpty(); });
    return std::exchange(m_held, {});
}

void CProcessChannel::OnKeyChanged()
{
    const QByteArray message = m_read.QueryValue(u"DATA"_s).value_or(QByteArray());
    if (message.isEmpty())
        return;
    {
        std::lock_guard lock(m_lock);
        m_held = message;
    }
    m_arrival.notify_one();
}

} // namespace orv
