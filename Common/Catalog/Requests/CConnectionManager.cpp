#include "Common/Catalog/Requests/CConnectionManager.h"

#include "Common/Catalog/Requests/CatalogNotifications.h"
#include "Common/Catalog/Requests/CReadWhileWanted.h"
#include "Common/Catalog/Requests/WriteBack.h"
#include "Common/Platform/FileName.h"
#include "Common/Utils/PathUtils.h"
#include "Common/XBase/Code4.h"

#include <unistd.h>

using namespace Qt::StringLiterals;

using namespace std::chrono_literals;

namespace {

constexpr int MaxConnections = 10;
constexpr size_t MaxWaiting = 20;
constexpr int HoldSeconds = 9000;
constexpr auto AloneTimeout = 5s; // to get a catalog that another program has open

thread_local const CAssetDatabase* t_answering = nullptr; // whose query calls back on this thread

QString Normalized(const QString& folder)
{
    return orv::SetTrailingSlash(folder, orv::Slash::Remove);
}

} // namespace

CConnectionManager& CConnectionManager::Get()
{
    static auto* const manager = new CConnectionManager; // connections need what ends before the last statics
    return *manager;
}

CConnectionManager::CallbackScope::CallbackScope(const CAssetDatabase& asked)
    : m_pOuter(std::exchange(t_answering, &asked))
{
}

CConnectionManager::CallbackScope::~CallbackScope()
{
    t_answering = m_pOuter;
}

CConnectionManager::Catalog& CConnectionManager::FindCatalog(const QString& folder)
{
    Catalog& catalog = m_catalogs[folder];
    if (catalog.folder.isEmpty()) {
        catalog.folder = folder;
        catalog.claimPath = orv::ToFileBytes(orv::PathCombine(folder, u"Config.dbf"_s));
    }
    return catalog;
}

std::unique_ptr<CDBConnection> CConnectionManager::TakeIdle(const Catalog* catalog)
{
    const auto found = std::find_if(
        m_idle.begin(), m_idle.end(), [&](const Idle& idle) { return !catalog || idle.catalog == catalog; });
    if (found == m_idle.end())
        return nullptr;
    auto connection = std::move(found->connection);
    m_idle.erase(found);
    return connection;
}

void CConnectionManager::Destroy(std::unique_lock<std::mutex>& lock, std::unique_ptr<CDBConnection> connection)
{
    lock.unlock();
    connection.reset();
    lock.lock();
    --m_open;
    m_changed.notify_all();
}

CatalogResult CConnectionManager::GetConnection(
    std::unique_lock<std::mutex>& lock, Catalog& catalog, CatalogAccess access, CDBConnection*& connection)
{
    const bool alone = access == CatalogAccess::Exclusive;
    const auto use = [&](std::unique_ptr<CDBConnection> taken) {
        connection = taken.get();
        m_used[connection] = {&catalog, std::move(taken), catalog.closings};
    };

    if (m_waiting.size() >= MaxWaiting)
        return CatalogResult::Busy;
    const auto place = m_waiting.insert(m_waiting.end(), 0);
    const auto leave = [&] {
        m_waiting.erase(place);
        m_changed.notify_all();
    };
    const auto mayGo = [&] { return m_waiting.begin() == place && (m_open < MaxConnections || !m_idle.empty()); };
    m_changed.wait(lock, [&] { return m_stopping || mayGo(); });
    if (m_stopping) {
        leave();
        return CatalogResult::Stopping;
    }

    if (!alone)
        if (auto idle = TakeIdle(&catalog)) {
            use(std::move(idle));
            leave();
            return CatalogResult::Success;
        }
    if (m_open >= MaxConnections) {
        auto oldest = TakeIdle(nullptr);
        --m_open; // its place is ours
        lock.unlock();
        oldest.reset();
        lock.lock();
    }
    ++m_open;
    ++catalog.opening;
    leave();

    lock.unlock();
    // On a write-protected disk people still see what the catalog has.
    if (!alone && ::access(catalog.claimPath.c_str(), W_OK) != 0 && (errno == EROFS || errno == EACCES))
        access = CatalogAccess::ReadOnly;
    auto opened = std::make_unique<CDBConnection>();
    CatalogResult result = opened->Connect(catalog.folder, access);
    for (const auto until = std::chrono::steady_clock::now() + AloneTimeout; alone
         && (result == CatalogResult::CatalogBusy || result == CatalogResult::TableBusy
             || result == CatalogResult::Locked)
         && std::chrono::steady_clock::now() < until;) {
        std::this_thread::sleep_for(50ms);
        result = opened->Connect(catalog.folder, access);
    }
    lock.lock();
    --catalog.opening;
    m_changed.notify_all();

    if (result != CatalogResult::Success && result != CatalogResult::CatalogNotFound) {
        Destroy(lock, std::move(opened));
        return result;
    }
    use(std::move(opened));
    return result;
}

CatalogResult CConnectionManager::ObtainConnection(
    const QString& folder, CDBConnection* held, CDBConnection*& connection)
{
    const QString name = Normalized(folder);
    if (name.isEmpty())
        return CatalogResult::EmptyPath;

    std::unique_lock lock(m_lock);
    if (m_stopping)
        return CatalogResult::Stopping;
    Catalog& catalog = FindCatalog(name);

    const bool inCallback = t_answering && Normalized(t_answering->GetPath()) == name;
    if (!held && catalog.hold == Hold::Exclusive && catalog.owner == std::this_thread::get_id()) {
        if (inCallback)
            return CatalogResult::Busy; // one connection serves one thread, and the query has it
        held = catalog.held;
    }
    if (held) {
        m_changed.wait(lock, [&] { return m_stopping || catalog.held != held || !catalog.heldInUse; });
        if (m_stopping)
            return CatalogResult::Stopping;
        if (catalog.held != held)
            return CatalogResult::WrongConnection;
        catalog.heldInUse = true;
        connection = held;
        return CatalogResult::Success;
    }

    const auto hasIdle = [&] { return std::ranges::count(m_idle, &catalog, &Idle::catalog) > 0; };
    m_changed.wait(lock, [&] {
        if (m_stopping || catalog.isRetired)
            return true;
        // They are opened one after the other, so one that is given back may come sooner.
        const bool isWorthWaiting = catalog.opening > 0 && !hasIdle() && !CReadWhileWanted::IsOver();
        return !isWorthWaiting && catalog.hold != Hold::Exclusive && (inCallback || !catalog.exclusiveWanted);
    });
    if (m_stopping || catalog.isRetired)
        return CatalogResult::Stopping;

    if (catalog.claimed && !hasIdle())
        return CatalogResult::Busy; // another program wants it alone: opening one more would keep it waiting
    if (catalog.opening > 0 && !hasIdle())
        return CatalogResult::Busy; // nobody wants the answer any more

    ++catalog.users;
    const CatalogResult result = GetConnection(lock, catalog, CatalogAccess::Shared, connection);
    if (!connection) {
        --catalog.users;
        m_changed.notify_all();
    }
    return result;
}

void CConnectionManager::ReleaseConnection(CDBConnection& connection)
{
    std::unique_lock lock(m_lock);
    const auto used = m_used.find(&connection);
    if (used == m_used.end())
        return;
    Catalog& catalog = *used->second.catalog;
    if (catalog.held == &connection) {
        catalog.heldInUse = false;
        catalog.countdown = HoldSeconds;
        m_changed.notify_all();
        return;
    }

    auto mine = std::move(used->second.connection);
    const bool wasClosed = used->second.closings != catalog.closings;
    m_used.erase(used);
    --catalog.users;
    if (mine->IsConnected() && !m_stopping && !catalog.claimed && !catalog.exclusiveWanted && !wasClosed)
        m_idle.push_back({&catalog, std::move(mine)});
    else
        Destroy(lock, std::move(mine));
    m_changed.notify_all();
}

CatalogResult CConnectionManager::ObtainExclusiveConnection(const QString& folder, CDBConnection*& connection)
{
    std::unique_lock lock(m_lock);
    if (m_stopping)
        return CatalogResult::Stopping;
    Catalog& catalog = FindCatalog(Normalized(folder));
    if (catalog.isRetired)
        return CatalogResult::Stopping;
    if (catalog.exclusiveWanted || catalog.hold == Hold::Exclusive)
        return CatalogResult::Busy;

    catalog.exclusiveWanted = true;
    m_changed.wait(lock, [&] { return m_stopping || (catalog.users == 0 && catalog.hold == Hold::None); });
    if (m_stopping) {
        catalog.exclusiveWanted = false;
        return CatalogResult::Stopping;
    }
    catalog.hold = Hold::Exclusive; // from here on callbacks of queries wait, too
    catalog.owner = std::this_thread::get_id();
    while (auto idle = TakeIdle(&catalog))
        Destroy(lock, std::move(idle));

    lock.unlock(); // other programs see the claim within a second and let go of what they don't use
    const int claim = xbase::Code4::claim(catalog.claimPath);
    lock.lock();
    const CatalogResult result
        = m_stopping ? CatalogResult::Stopping : GetConnection(lock, catalog, CatalogAccess::Exclusive, connection);
    if (claim >= 0)
        ::close(claim);

    catalog.exclusiveWanted = false;
    if (!connection) {
        catalog.hold = Hold::None;
    } else {
        catalog.held = connection;
        catalog.countdown = HoldSeconds;
    }
    m_changed.notify_all();
    return result;
}

CatalogResult CConnectionManager::ObtainOptimizedConnection(
    const QString& folder, uint32_t groups, CDBConnection*& connection)
{
    std::unique_lock lock(m_lock);
    if (m_stopping)
        return CatalogResult::Stopping;
    Catalog& catalog = FindCatalog(Normalized(folder));
    if (catalog.isRetired)
        return CatalogResult::Stopping;
    if (catalog.exclusiveWanted || catalog.hold != Hold::None)
        return CatalogResult::Busy;

    catalog.hold = Hold::Optimized;
    CatalogResult result = GetConnection(lock, catalog, CatalogAccess::Shared, connection);
    if (connection && result == CatalogResult::Success) {
        lock.unlock();
        result = connection->StartOptimization(groups);
        lock.lock();
    }
    if (result != CatalogResult::Success) {
        catalog.hold = Hold::None;
        if (connection) {
            auto mine = std::move(m_used.extract(connection).mapped().connection);
            connection = nullptr;
            Destroy(lock, std::move(mine));
        }
        m_changed.notify_all();
        return result;
    }
    catalog.held = connection;
    catalog.countdown = HoldSeconds;
    return result;
}

void CConnectionManager::EndHold(std::unique_lock<std::mutex>& lock, Catalog& catalog)
{
    auto mine = std::move(m_used.extract(catalog.held).mapped().connection);
    const Hold hold = catalog.hold;
    catalog.held = nullptr;
    lock.unlock();
    if (hold == Hold::Optimized && mine->IsConnected() && mine->EndOptimization() != CatalogResult::Success)
        mine.reset();
    else if (hold == Hold::Exclusive)
        mine.reset(); // the others can open the catalog from now on
    lock.lock();

    catalog.hold = Hold::None;
    if (mine && mine->IsConnected() && !m_stopping)
        m_idle.push_back({&catalog, std::move(mine)});
    else
        --m_open;
    m_changed.notify_all();
}

CatalogResult CConnectionManager::CloseHeldConnection(const QString& folder, CDBConnection* connection)
{
    if (!connection)
        return CatalogResult::WrongConnection;
    std::unique_lock lock(m_lock);
    if (m_stopping)
        return CatalogResult::Stopping;
    Catalog& catalog = FindCatalog(Normalized(folder));
    m_changed.wait(lock, [&] { return catalog.held != connection || !catalog.heldInUse; });
    if (catalog.held != connection)
        return CatalogResult::QueryFailed;
    EndHold(lock, catalog);
    return CatalogResult::Success;
}

void CConnectionManager::CloseCatalog(const QString& folder)
{
    std::unique_lock lock(m_lock);
    Catalog& catalog = FindCatalog(Normalized(folder));
    ++catalog.closings;
    while (auto idle = TakeIdle(&catalog))
        Destroy(lock, std::move(idle));
}

void CConnectionManager::Retire(const QString& folder)
{
    std::unique_lock lock(m_lock);
    Catalog& catalog = FindCatalog(Normalized(folder));
    catalog.isRetired = true;
    m_changed.notify_all(); // also who waits for the end of the hold
    if (catalog.held)
        EndHold(lock, catalog);
    while (auto idle = TakeIdle(&catalog))
        Destroy(lock, std::move(idle));
}

bool CConnectionManager::IsOptimizedHold(const QString& folder, const CDBConnection* connection)
{
    const std::lock_guard lock(m_lock);
    const Catalog& catalog = FindCatalog(Normalized(folder));
    return connection && catalog.held == connection && catalog.hold == Hold::Optimized;
}

void CConnectionManager::Start()
{
    const std::lock_guard lock(m_lock);
    if (++m_starts == 1)
        m_watch = std::thread([this] { Watch(); });
}

void CConnectionManager::Watch()
{
    std::unique_lock lock(m_lock);
    while (!m_changed.wait_for(lock, 1s, [this] { return m_stopping; })) {
        lock.unlock();
        DispatchPendingNotifications(); // else the last change would wait for the next request
        lock.lock();
        for (auto& [folder, catalog] : m_catalogs) {
            if (catalog.held && !catalog.heldInUse && --catalog.countdown <= 0) {
                EndHold(lock, catalog);
                break; // the map may have changed meanwhile
            }
            const bool hasIdle
                = std::any_of(m_idle.begin(), m_idle.end(), [&](const Idle& idle) { return idle.catalog == &catalog; });
            if (catalog.hold == Hold::Exclusive || catalog.exclusiveWanted || !(hasIdle || catalog.claimed))
                continue; // nothing that others could wait for
            const std::string path = catalog.claimPath;
            lock.unlock();
            const bool claimed = xbase::Code4::claimed(path);
            lock.lock();
            catalog.claimed = claimed;
            while (claimed) {
                auto idle = TakeIdle(&catalog);
                if (!idle)
                    break;
                Destroy(lock, std::move(idle));
            }
        }
    }
}

void CConnectionManager::Stop()
{
    std::unique_lock lock(m_lock);
    if (--m_starts > 0)
        return;
    m_stopping = true;
    m_changed.notify_all();
    lock.unlock();
    m_watch.join();
    lock.lock();
    for (const auto& [name, catalog] : m_catalogs)
        if (std::ranges::count(m_idle, &catalog, &Idle::catalog) > 0)
            StartWritingBack(catalog.folder);
    while (auto idle = TakeIdle(nullptr))
        Destroy(lock, std::move(idle));
    // Requests under way give their connections back; a hold that nobody uses is ours to end.
    m_changed.wait_for(lock, 2s, [this] {
        return std::all_of(m_catalogs.begin(), m_catalogs.end(),
            [](const auto& item) { return item.second.users == 0 && !item.second.heldInUse; });
    });
    for (auto& [folder, catalog] : m_catalogs)
        if (catalog.held && !catalog.heldInUse)
            EndHold(lock, catalog);
    m_stopping = false;
}
