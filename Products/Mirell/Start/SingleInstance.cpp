#include "Products/Mirell/Start/SingleInstance.h"

#include "Common/Platform/FileName.h"
#include "Common/Platform/HeldUpSettings.h"

#include <unistd.h>

#include <csignal>

using namespace std::chrono_literals;
using namespace Qt::StringLiterals;

namespace {

// Parts end with a zero byte, which no argument can hold.
QByteArray ToBytes(const HandedOver& line)
{
    QByteArray bytes
        = line.activationToken + '\0' + QByteArray::fromStdString(orv::ToFileBytes(line.currentFolder)) + '\0';
    for (const QByteArray& argument : line.arguments)
        bytes += argument + '\0';
    return bytes;
}

HandedOver FromBytes(const QByteArray& bytes)
{
    QList<QByteArray> parts = bytes.split('\0');
    if (parts.size() < 3)
        return {};
    parts.removeLast(); // behind the last zero
    HandedOver line;
    line.activationToken = parts.takeFirst();
    line.currentFolder = orv::FromFileBytes(parts.takeFirst().toStdString());
    line.arguments = parts;
    return line;
}

// Values are named after their sender: "time-process".
bool IsSenderAlive(const QString& name)
{
    const int process = name.section(u'-', 1).toInt();
    return process > 0 && kill(process, 0) == 0;
}

} // namespace

HandedOver HandedOver::Own(int argc, char** argv)
{
    HandedOver line;
    line.arguments = QList<QByteArray>(argv + 1, argv + argc);
    if (const std::unique_ptr<char, decltype(&free)> folder(getcwd(nullptr, 0), free); folder)
        line.currentFolder = orv::FromFileBytes(folder.get());
    line.activationToken = qgetenv("XDG_ACTIVATION_TOKEN");
    return line;
}

SingleInstance::SingleInstance(const QString& lockName, const QString& keyPath)
    : m_running(lockName)
    , m_key(orv::RegRoot::User, keyPath)
{
}

SingleInstance::~SingleInstance()
{
    Stop();
}

bool SingleInstance::Send(const QString& name, const HandedOver& commandLine) const
{
    orv::CRegistryTransaction message;
    m_key.SetValue(name, orv::RegType::Binary, ToBytes(commandLine));
    return message.Commit() == orv::RegResult::Done;
}

bool SingleInstance::Begin(const HandedOver& commandLine,
    const std::function<void(std::chrono::milliseconds)>& whileWaiting, std::chrono::seconds patience)
{
    if (m_running.TryLock())
        return true;

    const auto start = std::chrono::steady_clock::now();
    const auto waited = [start] {
        return std::chrono::duration_cast<std::chrono::milliseconds>(std::chrono::steady_clock::now() - start);
    };
    const QString name = u"%1-%2"_s.arg(start.time_since_epoch().count(), 20, 10, QChar(u'0')).arg(getpid());
    orv::CRegistryWatch watch;
    const auto wait = [&] {
        watch.Wait(100ms);
        whileWaiting(waited());
    };
    while (!Send(name, commandLine)) {
        if (m_running.TryLock())
            return true;
        m_couldNotHandOver = waited() > std::min(patience, orv::AreSettingsLocked() ? 30s : 4s);
        if (m_couldNotHandOver)
            return false;
        wait();
    }
    while (m_key.Value(name)) {
        if (m_running.TryLock()) { // the other copy has ended
            m_key.DeleteValue(name);
            return true;
        }
        wait();
    }
    return false;
}

void SingleInstance::Listen(const std::function<void()>& look)
{
    m_monitor.Start(m_key, look);
    look(); // for what came before the monitor watched
}

void SingleInstance::Stop()
{
    m_monitor.Stop();
    m_running.Unlock();
}

std::vector<HandedOver> SingleInstance::TakeAll()
{
    std::vector<HandedOver> lines;
    for (const QString& name : m_key.Values()) {
        const auto value = m_key.Value(name);
        const bool isWanted = IsSenderAlive(name); // else it is left from a start that was given up
        m_key.DeleteValue(name);
        if (value && isWanted)
            lines.push_back(FromBytes(value->data));
    }
    return lines;
}
