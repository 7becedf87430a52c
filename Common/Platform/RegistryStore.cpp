#include "Common/Platform/RegistryStore.h"

#include "Common/Platform/HeldUpSettings.h"
#include "Common/Platform/Private/CRegistryStore.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

using namespace std::chrono_literals;

namespace orv {

namespace {

QString CleanPath(const QString& path)
{
    if (!path.startsWith(u'\\') && !path.endsWith(u'\\') && !path.contains(QStringView(u"\\\\")))
        return path;
    return path.split(u'\\', Qt::SkipEmptyParts).join(u'\\');
}

CRegistryStore& Store()
{
    return CRegistryStore::Instance();
}

} // namespace

CRegistryKey::CRegistryKey(RegRoot root, const QString& path)
    : m_root(static_cast<uint8_t>(root))
    , m_path(CleanPath(path))
    , m_folded(m_path.toCaseFolded())
{
}

CRegistryKey CRegistryKey::SubKey(const QString& path) const
{
    return IsNull() ? CRegistryKey() : CRegistryKey(Root(), m_path + u'\\' + path);
}

bool CRegistryKey::Exists() const
{
    return !IsNull() && Store().Exists(*this);
}

RegResult CRegistryKey::Create() const
{
    return IsNull() ? RegResult::NoKey : Store().Create(*this);
}

std::optional<RegValue> CRegistryKey::Value(const QString& name) const
{
    return IsNull() ? std::nullopt : Store().Value(*this, name);
}

RegResult CRegistryKey::SetValue(const QString& name, RegType type, QByteArrayView data) const
{
    return IsNull() ? RegResult::NoKey : Store().SetValue(*this, name, type, data);
}

RegResult CRegistryKey::DeleteValue(const QString& name) const
{
    return IsNull() ? RegResult::NoKey : Store().DeleteValue(*this, name);
}

QStringList CRegistryKey::SubKeys() const
{
    return IsNull() ? QStringList() : Store().SubKeys(*this);
}

QStringList CRegistryKey::Values() const
{
    return IsNull() ? QStringList() : Store().Values(*this);
}

RegResult CRegistryKey::DeleteKey() const
{
    return IsNull() ? RegResult::NoKey : Store().DeleteTree(*this, true);
}

RegResult CRegistryKey::DeleteTree() const
{
    return IsNull() ? RegResult::NoKey : Store().DeleteTree(*this, false);
}

uint64_t CRegistryKey::Stamp() const
{
    return IsNull() ? 0 : Store().Stamp(*this);
}

CRegistryTransaction::CRegistryTransaction()
{
    Store().Begin();
}

CRegistryTransaction::~CRegistryTransaction()
{
    if (m_open)
        Store().End();
}

RegResult CRegistryTransaction::Commit()
{
    m_open = false;
    return Store().End(CRegistryStore::IfFails::GiveUp);
}

CRegistryWatch::CRegistryWatch()
    : m_notify(inotify_init1(IN_CLOEXEC | IN_NONBLOCK))
    , m_stop(eventfd(0, EFD_CLOEXEC))
{
    if (inotify_add_watch(m_notify, Store().CounterPath().c_str(), IN_MODIFY) < 0)
        close(std::exchange(m_notify, -1)); // the system gives each user only so many
}

CRegistryWatch::~CRegistryWatch()
{
    close(m_notify);
    close(m_stop);
}

CRegistryWatch::Event CRegistryWatch::Wait(std::chrono::milliseconds timeout)
{
    pollfd events[] = {{m_stop, POLLIN, 0}, {m_notify, POLLIN, 0}};
    if (m_notify < 0)
        timeout = std::min<std::chrono::milliseconds>(timeout, 2s); // so that its owner looks now and then
    const int milliseconds = timeout > std::chrono::hours(24) ? -1 : static_cast<int>(timeout.count());
    while (poll(events, 2, milliseconds) < 0 && errno == EINTR) { }
    if (events[0].revents != 0)
        return Event::Stopped;
    if (events[1].revents == 0)
        return Event::Timeout;
    char bytes[4096];
    while (read(m_notify, bytes, sizeof bytes) > 0) { } // a burst is one change
    return Event::Change;
}

void CRegistryWatch::Stop()
{
    eventfd_write(m_stop, 1);
}

bool AreSettingsKept()
{
    return Store().CanWrite();
}

bool AreSettingsLocked()
{
    return Store().IsLockedByOthers();
}

bool WriteHeldUpSettings(std::chrono::milliseconds patience)
{
    return Store().WriteHeldUp(patience);
}

QString TakeDamagedStoreNotice()
{
    return Store().TakeDamageNotice();
}

void UseRegistryFile(const QString& file)
{
    CRegistryStore::UseFile(file);
}

} // namespace orv
