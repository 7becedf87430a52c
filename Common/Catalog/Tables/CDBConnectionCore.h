// CDBConnectionCore: the state of one open catalog: its folder, the table engine, the tables, the last error.
//
// CDBConnection is what others use. One thread at a time uses a core; several cores and several programs may have the
// same catalog open.
#pragma once

#include "Common/Base/Result.h"
#include "Common/Catalog/Records/CatalogAccess.h"
#include "Common/Catalog/Records/CatalogResult.h"

#include <QString>

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace xbase {
class Code4;
}
class CDBTableManager;

class CDBConnectionCore {
public:
    CDBConnectionCore();
    ~CDBConnectionCore();
    CDBConnectionCore(const CDBConnectionCore&) = delete;
    CDBConnectionCore& operator=(const CDBConnectionCore&) = delete;

    CatalogResult Connect(const QString& folder, CatalogAccess access);
    CatalogResult CreateCatalog(const QString& folder, bool stayConnected, bool replace);
    CatalogResult DeleteCatalog(const QString& folder);                         // empty: the connected one
    CatalogResult DeleteTable(const QString& folder, const std::string& table); // missing files are no failure
    // From an older catalog in place of ours, which must be closed. NotFound when it is missing and mayn't be.
    CatalogResult CopyTableFiles(const QString& sourceFolder, const std::string& table, bool mayBeMissing);
    CatalogResult Disconnect();
    [[nodiscard]] bool IsConnected() const { return m_engine != nullptr; }

    CatalogResult StartOptimization(uint32_t groups);
    CatalogResult EndOptimization();
    [[nodiscard]] bool IsOptimizing() const { return m_optimization != 0; }
    [[nodiscard]] bool HoldsTableLocks() const; // taken together by StartOptimization

    [[nodiscard]] CatalogAccess Access() const { return m_access; }
    [[nodiscard]] const QString& Folder() const { return m_folder; }
    [[nodiscard]] std::string TablePath(std::string_view table) const; // without extension, for the engine

    // Only while connected
    [[nodiscard]] xbase::Code4& Engine() { return *m_engine; }
    [[nodiscard]] CDBTableManager& Tables() { return *m_tables; }

    // Takes over the engine's last error and answers EngineError.
    CatalogResult CheckKitError();
    [[nodiscard]] const QString& LastError() const { return m_lastError; }

    // While one lives, nobody is told of changes.
    class NotificationHold {
    public:
        explicit NotificationHold(CDBConnectionCore& core)
            : m_core(core)
        {
            ++core.m_notificationHolds;
        }
        ~NotificationHold() { --m_core.m_notificationHolds; }
        NotificationHold(const NotificationHold&) = delete;
        NotificationHold& operator=(const NotificationHold&) = delete;

    private:
        CDBConnectionCore& m_core;
    };
    [[nodiscard]] bool HoldsNotifications() const { return m_notificationHolds > 0; }

private:
    CatalogResult SetCatalogFolder(const QString& folder, bool create);
    CatalogResult ReportOSError(const orv::Result<>& result); // SystemError when it failed, and kept as the last error
    void MakeEngine(CatalogAccess access);
    CatalogResult OpenTables();
    [[nodiscard]] bool HasCatalog();

    QString m_folder;
    CatalogAccess m_access = CatalogAccess::Shared;
    uint32_t m_optimization = 0; // the groups given to StartOptimization
    int m_notificationHolds = 0;
    QString m_lastError;
    std::unique_ptr<xbase::Code4> m_engine;
    std::unique_ptr<CDBTableManager> m_tables; // uses m_engine
};

// A line in the log of the catalogs' tables, for people who look for a fault.
void WriteDBErrorLog(const QString& description);
