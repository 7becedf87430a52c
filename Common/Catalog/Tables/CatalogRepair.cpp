#include "Common/Catalog/Tables/CatalogRepair.h"

#include "Common/Catalog/Tables/Assets/CDBAssetTable.h"
#include "Common/Catalog/Tables/CatalogCheck.h"
#include "Common/Catalog/Tables/CDBConnectionCore.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Fields/DefaultFields.h"
#include "Common/Catalog/Tables/Folders/CDBFolderRootTable.h"
#include "Common/Catalog/Tables/Folders/CDBFolderTable.h"
#include "Common/Catalog/Tables/Upkeep/CDBConfigTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/Volumes.h"
#include "Common/Utils/PathUtils.h"
#include "Common/XBase/Code4.h"

#include <QDateTime>

#include <algorithm>
#include <map>
#include <set>

using namespace Qt::StringLiterals;
using enum CatalogResult;

namespace {

constexpr int64_t UnknownFileType = 2;

// They say what the columns and numbers of the others mean.
const std::set<std::string> s_essential{"Asset", "FieldSetField", "FieldSetTable", "LookupList", "LookupListItem",
    "FileType", "AssetType", "JoinAssetTypeFileType"};

// What is made from the pictures again, and may be gigabytes.
bool IsCache(const QString& file)
{
    return (file.startsWith(u"Thumb") && !file.startsWith(u"ThumbDefn")) || file.startsWith(u"TempThumb")
        || (file.startsWith(u"AccelTable") && !file.startsWith(u"AccelTableType"));
}

bool ComesFromScans(const QString& file)
{
    const QString table = file.section(u'.', 0, 0);
    return table.contains(u"FTSWord") || table == u"LookupValueItem"
        || std::ranges::any_of(SubTableNames, [&](const char* name) { return table == QLatin1StringView(name); });
}

QStringList ListFiles(const QString& folder)
{
    QStringList names;
    for (orv::CFolderReader reader(folder); reader.Next();)
        if (const QString name = reader.Name();
            reader.Kind() == orv::FileKind::File && name.count(u'.') == 1 && !IsCache(name))
            names << name;
    names.sort();
    return names;
}

bool KeepCopy(const QString& folder, const CDBTableManager& tables, QString& copy)
{
    const QString name = QDateTime::currentDateTime().toString(u"'Damaged' yyyy-MM-dd HHmmss"_s);
    copy = orv::MakeUniqueFileName(orv::PathCombine(folder, name));
    const bool isKept = orv::CreateFolders(copy) && std::ranges::all_of(ListFiles(folder), [&](const QString& file) {
        return !tables.IsCatalogFile(file)
            || orv::CopyFile(orv::PathCombine(folder, file), orv::PathCombine(copy, file));
    });
    if (!isKept)
        static_cast<void>(orv::DeleteFolderTree(std::exchange(copy, {})));
    return isKept;
}

class CRepair {
public:
    CRepair(CDBConnectionCore& core, CatalogRepairReport& report)
        : m_core(core)
        , m_tables(core.Tables())
        , m_report(report)
    {
    }

    CatalogResult Run()
    {
        for (const TableDamage& damage : m_report.damage)
            if (damage.file.endsWith(u".fpt") && xbase::Code4::fillCutMemos(PathOf(damage.file)) != xbase::Done)
                return SystemError;
        CatalogResult result = m_tables.OpenAllTables(false);
        for (std::set<CDBTableBase*> renewed; result == TableMissing || result == TableDamaged;) {
            CDBTableBase& table = *m_tables.GetLastRefused();
            const QString file = QString::fromStdString(table.Name() + ".dbf");
            if (s_essential.contains(table.Name()) || !renewed.insert(&table).second) {
                m_report.hopelessFile = file;
                return result;
            }
            Note(file);
            CATALOG_TRY(table.CreateTable());
            result = m_tables.OpenAllTables(false);
        }
        CATALOG_TRY(result);
        if (auto& config = m_tables.Get<CDBConfigTable>(); config.CheckVersion() == CDBConfigTable::Version::None) {
            Note(u"Config.dbf"_s);
            CATALOG_TRY(config.AddDefaultRecords());
        }
        CATALOG_TRY(GiveHomes());
        int64_t dropped = 0;
        CATALOG_TRY(DropLooseRows(m_core, dropped));
        if (std::ranges::any_of(m_report.damage, ComesFromScans, &TableDamage::file))
            return ChangeRows(m_tables.Get<CDBAssetTable>(), [](xbase::Data4& row) {
                WriteField(*row.field("LMTSCNCMPL"), FileTime::None);
                return true;
            });
        return Success;
    }

private:
    std::string PathOf(const QString& file) const { return m_core.TablePath(file.section(u'.', 0, 0).toStdString()); }

    void Note(const QString& file)
    {
        if (std::ranges::find(m_report.damage, file, &TableDamage::file) == m_report.damage.end())
            m_report.damage.push_back({file});
    }

    CatalogResult ChangeRows(CDBTableBase& table, const std::function<bool(xbase::Data4&)>& change, uint32_t rows = 0)
    {
        return ChangeAllRows(m_core, table, change, rows);
    }

    // Each lost folder gets a stand-in that is on no disk. All are looked for before the first is made: a table that
    // was made anew gives the old ids again.
    CatalogResult GiveHomes()
    {
        auto& folders = m_tables.Get<CDBFolderTable>();
        auto& roots = m_tables.Get<CDBFolderRootTable>();
        auto& assets = m_tables.Get<CDBAssetTable>();
        CATALOG_TRY(ChangeRows(folders, [&](xbase::Data4& row) {
            return LeadsNowhere(row, "FOLD_RT_ID", roots) && row.deleteRec() == xbase::Done;
        }));
        const std::tuple<CDBTableBase*, const char*, uint32_t> users[]
            = {{&assets, "FOLDER_ID", assets.Data().recCount()}, {&folders, "PRNT_ID", folders.Data().recCount()}};
        std::map<int64_t, int64_t> homes; // by the lost ids
        for (const auto& [table, column, rows] : users)
            CATALOG_TRY(ChangeRows(*table, [&, column = column](xbase::Data4& row) {
                if (LeadsNowhere(row, column, folders))
                    homes[row.field(column)->asLong()] = 0;
                return false;
            }));
        if (homes.empty())
            return Success;
        Note(u"Folder.dbf"_s);
        // On a drive that is there: records follow their files only from places where these are known to be gone.
        const auto volume = orv::FindVolume(m_core.Folder());
        if (!volume)
            return SystemError;
        CDBFolderRootRec root = MakeFolderRoot(*volume);
        int64_t topFolderID = 0;
        CATALOG_TRY(roots.AddFolderRoot(root, topFolderID));
        const QString place = orv::GetFileNamePart(m_report.copyFolder);
        for (bool added = false; auto& [lost, home] : homes)
            CATALOG_TRY(folders.GetFolderIDForPath(
                root.FOLD_RT_ID, place + u'\\' + QString::number(lost), MissingFolders::AreAdded, added, home));
        for (const auto& [table, column, rows] : users)
            if (rows > 0)
                CATALOG_TRY(ChangeRows(
                    *table,
                    [&, column = column](xbase::Data4& row) {
                        const auto home = homes.find(row.field(column)->asLong());
                        if (home != homes.end())
                            WriteField(*row.field(column), home->second);
                        return home != homes.end();
                    },
                    rows));
        return Success;
    }

    CDBConnectionCore& m_core;
    CDBTableManager& m_tables;
    CatalogRepairReport& m_report;
};

} // namespace

CatalogResult ChangeAllRows(
    CDBConnectionCore& core, CDBTableBase& table, const std::function<bool(xbase::Data4& row)>& change, uint32_t rows)
{
    xbase::Data4& data = table.Data();
    rows = rows ? rows : data.recCount();
    for (uint32_t row = 1; row <= rows; ++row)
        if (data.go(row) != xbase::Done || (!data.deleted() && change(data) && data.write() != xbase::Done))
            return core.CheckKitError();
    return Success;
}

bool LeadsNowhere(xbase::Data4& row, const char* column, CDBTableBase& target)
{
    const int64_t id = row.field(column)->asLong();
    return id > 0 && target.CheckIDExists(id) == NoSuchRecord;
}

CatalogResult DropLooseRows(CDBConnectionCore& core, int64_t& dropped)
{
    for (bool again = true; std::exchange(again, false);) // a row that goes may leave others loose
        for (const TableReference& reference : ListReferences(core.Tables().GetAllTables()))
            CATALOG_TRY(ChangeAllRows(core, *reference.table, [&](xbase::Data4& row) {
                if (!LeadsNowhere(row, reference.column, *reference.target))
                    return false;
                const std::string_view column = reference.column;
                if (column == "FILE_TP_ID" || column == "PRNT_ID" || reference.table->Name() == "DateInfo") {
                    WriteField(*row.field(column), column == "FILE_TP_ID" ? UnknownFileType : int64_t{0});
                    return true;
                }
                if (reference.table->Name() == "Asset" || row.deleteRec() != xbase::Done)
                    return false;
                ++dropped;
                return again = true;
            }));
    return Success;
}

std::vector<TableDamage> FindCutTables(const QString& folder)
{
    std::vector<TableDamage> damage;
    for (const QString& file : ListFiles(folder)) {
        if (!file.endsWith(u".dbf"))
            continue;
        const auto survey = xbase::Code4::survey(orv::ToFileBytes(orv::PathCombine(folder, file.chopped(4))));
        if (survey.lostRows > 0)
            damage.push_back({file, survey.lostRows});
        if (survey.areMemosCut)
            damage.push_back({orv::ReplaceFileExtension(file, u"fpt"_s)});
    }
    return damage;
}

CatalogResult RepairCatalog(const QString& folder, CatalogRepairReport& report)
{
    report = {.damage = FindCutTables(folder), .copyFolder = {}, .hopelessFile = {}};
    CDBConnectionCore core;
    CATALOG_TRY(core.Connect(folder, CatalogAccess::ExclusiveWithoutTables));
    // Nothing is copied or changed, at this start and at every next one, when it can't help.
    for (const std::string& table : s_essential)
        if (!xbase::Code4::survey(core.TablePath(table)).isTable) {
            report.hopelessFile = QString::fromStdString(table + ".dbf");
            return TableDamaged;
        }
    if (!KeepCopy(folder, core.Tables(), report.copyFolder))
        return SystemError;
    const CatalogResult result = CRepair(core, report).Run();
    if (!Succeeded(result) && report.damage.empty()) // nothing has changed
        static_cast<void>(orv::DeleteFolderTree(std::exchange(report.copyFolder, {})));
    return Succeeded(result) ? core.Disconnect() : result;
}
