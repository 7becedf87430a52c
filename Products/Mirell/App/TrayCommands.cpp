#include "Products/Mirell/App/TrayCommands.h"

using namespace std::chrono_literals;

TrayCommands::TrayCommands(IApplication&)
{
    m_sender.Init(orv::ProgramId::Main, orv::ProgramId::Tray);
    m_thread = std::jthread([this](const std::stop_token& stop) { SendAll(stop); });
    Queue(TrayCommand::Started);
}

TrayCommands::~TrayCommands()
{
    if (m_sender.IsPeerRunning()) // else the person has ended it
        Queue(TrayCommand::Exiting);
    std::unique_lock guard(m_lock);
    m_changed.wait_for(guard, 1s, [this] { return m_queue.empty(); });
}

void TrayCommands::Queue(TrayCommand command)
{
    if (!m_sender.IsPeerRunning() && !m_sender.StartPeer())
        return; // not installed
    const std::lock_guard guard(m_lock);
    m_queue.push_back(command);
    m_changed.notify_all();
}

void TrayCommands::SendAll(const std::stop_token& stop)
{
    std::unique_lock guard(m_lock);
    while (m_changed.wait(guard, stop, [this] { return !m_queue.empty(); })) {
        const TrayCommand command = m_queue.front();
        guard.unlock();
        m_sender.SendCommand(static_cast<int32_t>(command), stop); // a companion that doesn't answer misses it
        guard.lock();
        m_queue.pop_front();
        m_changed.notify_all();
    }
}
