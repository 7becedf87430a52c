// CConnectionManager: the open catalog connections of this program, at most ten for all catalogs.
//
// A request takes one for its time and gives it back. Who needs a catalog to itself (custom fields, compaction)
// holds it alone: others wait, in this program and in others. Everything may be called from any thread.
#pragma once

#include "Common/Catalog/Interfaces/CDBConnection.h"
#include "Common/Catalog/Requests/CAssetDatabase.h"

#include <condition_variable>
#include <list>
#include <map>
#include <mutex>
#include <thread>

class CConnectionManager {
public:
    static CConnectionManager& Get();

    // Success or CatalogNotFound come with a connection. `held` names the one that the caller holds, else null.
    CatalogResult ObtainConnection(const QString& folder, CDBConnection* held, CDBConnection*& connection);
    void ReleaseConnection(CDBConnection& connection);

    CatalogResult ObtainExclusiveConnection(const QString& folder, CDBConnection*& connection);
    CatalogResult ObtainOptimizedConnection(const QString& folder, uint32_t groups, CDBConnection*& connection);
    CatalogResult CloseHeldConnection(const QString& folder, CDBConnection* connection);
    [[nodiscard]] bool IsOptimizedHold(const QString& folder, const CDBConnection* connection);

    // Idle connections of the catalog; those in use follow when they are given back.
    void CloseCatalog(const QString& folder);

    // Another catalog has its place now, and this program still knows things of the old one: every further request is
    // answered with Stopping. For a hold that the caller has on it, too.
    void Retire(const QString& folder);

    // The watch gives up unused holds, makes room for other programs and delivers the last news. The last Stop ends it,
    // lets requests under way finish and closes every connection.
    void Start();
    void Stop();

    // Marks the calling thread while it answers a query that runs on the catalog: its requests don't wait for
    // somebody who wants the catalog alone, since that one waits for the query.
    class CallbackScope {
    public:
        explicit CallbackScope(const CAssetDatabase& asked);
        ~CallbackScope();
        CallbackScope(const CallbackScope&) = delete;

    private:
        const CAssetDatabase* const m_pOuter;
    };

private:
    enum class Hold { None, Optimized, Exclusive };

    struct Catalog {
        QString folder;
        std::string claimPath; // of the table that other programs ask
        int users = 0;         // requests under way
        int opening = 0;       // connections that are being opened
        Hold hold = Hold::None;
        bool exclusiveWanted = false;
        bool heldInUse = false;
        int countdown = 0; // seconds until an unused hold is given up
        CDBConnection* held = nullptr;
        std::thread::id owner; // of an exclusive hold: its plain requests use the held connection
        bool claimed = false;  // by another program
        int closings = 0;
        bool isRetired = false;
    };
    struct Used {
        Catalog* catalog = nullptr;
        std::unique_ptr<CDBConnection> connection{};
        int closings = 0; // of the catalog when it was taken: it has been closed when there are more
    };
    struct Idle {
        Catalog* catalog;
        std::unique_ptr<CDBConnection> connection;
    };

    CConnectionManager() = default;
    Catalog& FindCatalog(const QString& folder);
    std::unique_ptr<CDBConnection> TakeIdle(const Catalog* catalog); // null: of any
    CatalogResult GetConnection(
        std::unique_lock<std::mutex>& lock, Catalog& catalog, CatalogAccess access, CDBConnection*& connection);
    void Destroy(std::unique_lock<std::mutex>& lock, std::unique_ptr<CDBConnection> connection);
    void EndHold(std::unique_lock<std::mutex>& lock, Catalog& catalog);
    void Watch();

    // One monitor. No engine call and no callback runs under it; what is being opened is counted first.
    std::mutex m_lock;
    std::condition_variable m_changed;
    std::map<QString, Catalog> m_catalogs;
    std::map<const CDBConnection*, Used> m_used;
    std::list<Idle> m_idle;   // the longest unused first
    std::list<int> m_waiting; // in the order of their service
    int m_open = 0;
    int m_starts = 0;
    bool m_stopping = false; // requests answer Stopping meanwhile
    std::thread m_watch;
};
