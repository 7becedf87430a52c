// CDBTableManager: all tables of one open catalog.
//
//     auto& keywords = core.Tables().Get<CDBKeywordTable>();
//
// It makes the tables of a new catalog, opens those of an old one, and tells others what changed. A table class is
// added in one place: the list in its source.
#pragma once

#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/Catalog/Records/CatalogResult.h"
#include "Common/Catalog/Tables/Upkeep/CDBConfigTable.h"

#include <QString>

#include <map>
#include <memory>
#include <typeindex>
#include <unordered_map>
#include <vector>

class CDBAccelTable;
class CDBConnectionCore;
class CDBProgress;
class CDBTableBase;
class CDBThumbTable;

class CDBTableManager {
public:
    explicit CDBTableManager(CDBConnectionCore& core);
    ~CDBTableManager();
    CDBTableManager(const CDBTableManager&) = delete;
    CDBTableManager& operator=(const CDBTableManager&) = delete;

    template<class Table>
    [[nodiscard]] Table& Get() const
    {
        return static_cast<Table&>(*m_byType.at(typeid(Table)));
    }
    [[nodiscard]] CDBThumbTable* GetThumbTable(int64_t definitionID) const; // null: no such definition
    [[nodiscard]] CDBAccelTable* GetAccelTable(int64_t typeID) const;
    [[nodiscard]] const auto& ThumbTables() const { return m_thumbTables; } // by definition
    [[nodiscard]] const auto& AccelTables() const { return m_accelTables; } // by type

    [[nodiscard]] std::vector<CDBTableBase*> GetAllTables() const;

    CatalogResult InitializeNewCatalog(); // makes and fills all tables, and leaves them open
    CatalogResult OpenAllTables(bool rebuildIndexes);
    CatalogResult CloseAllTables();                     // until OpenAllTables; meanwhile their files may be exchanged
    [[nodiscard]] CDBTableBase* GetLastRefused() const; // after OpenAllTables has failed: the table that did
    CatalogResult WriteVersionFile(const QString& folder) const;
    [[nodiscard]] static bool HasCurrentVersionFile(const QString& folder);
    [[nodiscard]] static bool IsDamaged(const QString& folder); // and not busy, locked or of another version
    [[nodiscard]] bool HasRowsOfPeople() const; // more than a new catalog has; the tables needn't be open
    [[nodiscard]] bool KnowsItsLastFolder();    // a quick look whether folders and pictures belong together

    // The whole catalog for another folder, which has none, and the way back: what another one has is added to this.
    // A merge that is stopped leaves a part of it here, so it is done to a copy.
    CatalogResult ExportTables(const QString& folder, CDBProgress* progress = nullptr);
    // Only these assets, and all that is in and below the folders whose items are among them. The lists of categories,
    // keywords and collections are whole.
    CatalogResult ExportSelection(const QString& folder, const CDBIDVector& assetIDs, CDBProgress* progress = nullptr);
    CatalogResult ImportTables(CDBTableManager& source, uint32_t flags, CDBProgress* progress = nullptr); // MergeFlag

    // Of one batch: see CDBConnectionCore::StartOptimization.
    CatalogResult BeginUpdate(uint32_t groups);
    void EndUpdate(uint32_t groups);
    void NotifyChange(uint32_t changes); // CatalogChange::Bits

    // Without opening anything for writing, and whatever columns it has.
    [[nodiscard]] static CDBConfigTable::Version LookAtVersion(const QString& folder);
    // A photo disc's catalog has tables of an earlier program: 0 it is none, else 3, 4, 5, 7 or 8.
    [[nodiscard]] static int32_t GetPhotoDiscVersion(const QString& folder);
    [[nodiscard]] static bool IsPhotoDiscCatalog(const QString& folder);
    [[nodiscard]] bool IsCatalogFile(const QString& name) const; // whether a catalog has files of this name

private:
    template<class Table>
    void Add();
    CatalogResult OpenOne(CDBTableBase& table, bool rebuildIndex, bool& madeAnew);
    // A table for each row of `list`
    template<class Table>
    CatalogResult OpenNumbered(
        CDBTableBase& list, std::map<int64_t, std::unique_ptr<Table>>& tables, bool rebuildIndexes);
    CatalogResult AddDefaultTypes();
    [[nodiscard]] std::vector<CDBTableBase*> TablesOf(uint32_t groups) const;
    CatalogResult AddFoldersAbove(xbase::IdSet& assetIDs, xbase::IdSet& folderIDs) const;

    CDBConnectionCore& m_core;
    std::vector<std::unique_ptr<CDBTableBase>> m_tables; // in the order in which they are made and opened
    std::unordered_map<std::type_index, CDBTableBase*> m_byType;
    std::map<int64_t, std::unique_ptr<CDBThumbTable>> m_thumbTables;
    std::map<int64_t, std::unique_ptr<CDBAccelTable>> m_accelTables;
    uint32_t m_pendingChanges = 0; // of the running batch
    bool m_catalogIsNew = false;   // its tables are missing because nobody has made them yet
};
