#include "Common/Catalog/Tables/CDBConnectionCore.h"

#include "Common/Catalog/Records/CatalogTime.h"
#include "Common/Catalog/Tables/CDBTableManager.h"
#include "Common/Catalog/Tables/Upkeep/CDBConfigTable.h"
#include "Common/Platform/FileName.h"
#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Utils/PathUtils.h"
#include "Common/Utils/RegKey.h"
#include "Common/XBase/Code4.h"

#include <QLoggingCategory>

#include <map>
#include <mutex>

using enum CatalogResult;

namespace {

Q_LOGGING_CATEGORY(s_log, "orv.catalog")

constexpr const char* s_rebuildIndexes = "RebuildIndexes";

orv::RegKey Settings()
{
    return {orv::RegRoot::User, QStringLiteral(R"(Software\Orv Systems\DBLocalServer)")};
}

// Opening, making and closing one catalog is done by one thread at a time; other catalogs don't wait for it.
std::shared_ptr<std::recursive_mutex> LockOf(const QString& folder)
{
    static std::mutex s_lock; // guards the map
    static std::map<QString, std::weak_ptr<std::recursive_mutex>> s_locks;
    const std::lock_guard guard(s_lock);
    std::erase_if(s_locks, [](const auto& entry) { return entry.second.expired(); });
    auto lock = s_locks[folder].lock();
    if (!lock)
        s_locks[folder] = lock = std::make_shared<std::recursive_mutex>();
    return lock;
}

void KitErrorHook(xbase::Code4*, int code, int where, const char* tried, const char* table, const char* reason)
{
    const auto text = [](const char* utf8) { return utf8 ? QString::fromUtf8(utf8) : QString(); };
    WriteDBErrorLog(QStringLiteral("Table engine error %1 (%2), %3: %4; %5 %6")
                        .arg(QString::number(code), QString::number(where), text(xbase::Code4::errorText(code)),
                            text(tried), text(table), text(reason)));
    if (code == xbase::IndexDamaged)
        Settings().SetDWORD(s_rebuildIndexes, 1);
}

} // namespace

void WriteDBErrorLog(const QString& description)
{
    static std::mutex s_lock; // one entry after the other
    qCWarning(s_log).noquote() << description;
    const std::lock_guard guard(s_lock);
    const QString path = orv::PathCombine(orv::GetKnownFolder(orv::KnownFolder::Temporary), "DBErrors.log");
    if (const auto file = orv::OpenFile(path, QIODevice::Append | QIODevice::Text))
        (*file)->write(
            (QString::fromStdString(FormatFileTime(GetCurrentFileTime())) + "; " + description + '\n').toUtf8());
}

CDBConnectionCore::CDBConnectionCore() = default;

CDBConnectionCore::~CDBConnectionCore()
{
    (void)Disconnect();
}

std::string CDBConnectionCore::TablePath(std::string_view table) const
{
    return orv::ToFileBytes(m_folder) + '/' + std::string(table);
}

bool CDBConnectionCore::HoldsTableLocks() const
{
    return m_optimization != 0 && !(m_optimization & OptimizationGroup::WithoutLocks);
}

CatalogResult CDBConnectionCore::SetCatalogFolder(const QString& folder, bool create)
{
    m_folder = orv::SetTrailingSlash(folder, orv::Slash::Remove);
    if (orv::IsFolder(m_folder))
        return Success;
    if (orv::FileExists(m_folder))
        return NotAFolder;
    if (!create)
        return CatalogNotFound;
    return ReportOSError(orv::CreateFolders(m_folder));
}

CatalogResult CDBConnectionCore::ReportOSError(const orv::Result<>& result)
{
    if (result)
        return Success;
    m_lastError = QString::fromStdString(result.error().message);
    WriteDBErrorLog(m_lastError);
    return SystemError;
}

void CDBConnectionCore::MakeEngine(CatalogAccess access)
{
    m_access = access;
    m_engine = std::make_unique<xbase::Code4>();
    m_engine->errorHook = KitErrorHook;
    m_engine->readOnly = access == CatalogAccess::ReadOnly;
    const bool alone = access == CatalogAccess::Exclusive || access == CatalogAccess::ExclusiveWithoutTables;
    m_engine->accessMode = alone ? 1 : 0;
    m_engine->lockAttempts = alone ? 1 : 3;
    m_engine->lockEnforce = !alone;
    const uint32_t megabytes = alone ? 15 : m_engine->readOnly ? 4 : 0;
    const uint32_t bytes = Settings().GetDWORD("CBCacheSize", 0);
    m_engine->bufferBytes = bytes ? bytes : megabytes ? megabytes << 20 : 983'040;
    m_tables = std::make_unique<CDBTableManager>(*this);
}

CatalogResult CDBConnectionCore::Connect(const QString& folder, CatalogAccess access)
{
    CATALOG_TRY(Disconnect());
    CATALOG_TRY(SetCatalogFolder(folder, false));
    const auto lock = LockOf(m_folder);
    const std::lock_guard guard(*lock);
    MakeEngine(access);
    const CatalogResult result = access == CatalogAccess::ExclusiveWithoutTables ? Success : OpenTables();
    if (!Succeeded(result))
        (void)Disconnect();
    return result;
}

CatalogResult CDBConnectionCore::OpenTables()
{
    // A catalog of another version has other columns, and isn't ours to write to.
    if (const auto version = CDBTableManager::LookAtVersion(m_folder); version == CDBConfigTable::Version::Older)
        return CatalogTooOld;
    else if (version == CDBConfigTable::Version::Newer)
        return CatalogTooNew;
    auto& config = m_tables->Get<CDBConfigTable>();
    switch (const CatalogResult opened = config.OpenTable()) {
    case Success:
        break;
    case TableMissing:
        return m_tables->HasRowsOfPeople() ? TableMissing : CatalogNotFound;
    case TableBusy:
        return CatalogBusy;
    default:
        return opened;
    }
    switch (config.CheckVersion()) {
    case CDBConfigTable::Version::Unreadable:
        return EngineError;
    case CDBConfigTable::Version::None:
        return m_tables->HasRowsOfPeople() ? TableDamaged : CatalogNotFound;
    default:
        break;
    }
    const bool rebuild = m_access != CatalogAccess::ReadOnly && Settings().GetDWORD(s_rebuildIndexes, 0) != 0;
    const CatalogResult result = m_tables->OpenAllTables(rebuild);
    if (Succeeded(result) && rebuild)
        Settings().SetDWORD(s_rebuildIndexes, 0);
    if (Succeeded(result) && m_access == CatalogAccess::Shared && !m_tables->KnowsItsLastFolder())
        return TableDamaged;
    m_engine->optAll();
    return result == TableBusy ? CatalogBusy : result;
}

// Also true for one that can't be read. A catalog whose making was cut off doesn't count.
bool CDBConnectionCore::HasCatalog()
{
    auto& config = m_tables->Get<CDBConfigTable>();
    const CatalogResult opened = config.OpenTable();
    const bool has
        = opened != TableMissing && !(Succeeded(opened) && config.CheckVersion() == CDBConfigTable::Version::None);
    (void)config.CloseTable();
    return has || m_tables->HasRowsOfPeople();
}

CatalogResult CDBConnectionCore::CreateCatalog(const QString& folder, bool stayConnected, bool replace)
{
    CATALOG_TRY(Disconnect());
    CATALOG_TRY(SetCatalogFolder(folder, true));
    const auto lock = LockOf(m_folder);
    const std::lock_guard guard(*lock);
    MakeEngine(CatalogAccess::Exclusive);
    const CatalogResult result = !replace && HasCatalog() ? CatalogExists : m_tables->InitializeNewCatalog();
    if (!stayConnected || !Succeeded(result))
        (void)Disconnect();
    return result;
}

CatalogResult CDBConnectionCore::DeleteCatalog(const QString& folder)
{
    if (m_access != CatalogAccess::Exclusive)
        return NeedsExclusive;
    CATALOG_TRY(Disconnect());
    if (!folder.isEmpty())
        CATALOG_TRY(SetCatalogFolder(folder, false));

    // Only files of a catalog: people keep other things in its folder, too.
    const CDBTableManager tables(*this);
    std::vector<QString> files;
    orv::CFolderReader reader(m_folder);
    while (reader.Next()) {
        const QString name = reader.Name();
        if (tables.IsCatalogFile(name))
            files.push_back(orv::PathCombine(m_folder, name));
    }
    for (const QString& file : files)
        CATALOG_TRY(ReportOSError(orv::DeleteFile(file)));
    return Success;
}

CatalogResult CDBConnectionCore::DeleteTable(const QString& folder, const std::string& table)
{
    for (const char* extension : {".dbf", ".cdx", ".fpt"}) {
        if (const QString file = orv::PathCombine(folder, QString::fromStdString(table + extension));
            orv::FileExists(file))
            CATALOG_TRY(ReportOSError(orv::DeleteFile(file)));
    }
    return Success;
}

CatalogResult CDBConnectionCore::CopyTableFiles(
    const QString& sourceFolder, const std::string& table, bool mayBeMissing)
{
    // Through the engine: it finds names in any letter case, and doesn't trust the index of another program.
    xbase::Code4 engine;
    engine.errorHook = KitErrorHook;
    engine.readOnly = true;
    const auto source = engine.open(orv::ToFileBytes(sourceFolder) + '/' + table);
    const int status = source ? source->copyTo(TablePath(table)) : engine.errorCode;
    switch (status) {
    case xbase::Done:
        return Success;
    case xbase::FileMissing:
        return mayBeMissing ? Success : NotFound;
    case xbase::IndexDamaged:
        return NotFound;
    case xbase::NotOpened:
        return TableBusy;
    default:
        m_lastError = QString::fromUtf8(xbase::Code4::errorText(status));
        return SystemError;
    }
}

CatalogResult CDBConnectionCore::Disconnect()
{
    if (!m_engine)
        return Success;
    const auto lock = LockOf(m_folder);
    const std::lock_guard guard(*lock);
    (void)EndOptimization();
    m_tables.reset();
    m_engine.reset();
    return Success;
}

CatalogResult CDBConnectionCore::StartOptimization(uint32_t groups)
{
    if (m_access == CatalogAccess::ReadOnly || m_access == CatalogAccess::Exclusive)
        return Success;
    if (m_optimization)
        return AlreadyOptimizing;
    if (!(groups & (OptimizationGroup::Assets | OptimizationGroup::Folders | OptimizationGroup::Categories)))
        return BadArgument;

    m_optimization = groups;
    CatalogResult result = m_tables->BeginUpdate(groups);
    if (Succeeded(result) && HoldsTableLocks()) {
        const int status = m_engine->lock();
        result = status == xbase::Done ? Success : status == xbase::NotLocked ? Locked : CheckKitError();
    }
    if (!Succeeded(result)) {
        m_engine->lockClear();
        m_tables->EndUpdate(groups);
        m_optimization = 0;
    }
    return result;
}

CatalogResult CDBConnectionCore::EndOptimization()
{
    if (!m_optimization)
        return Success;
    if (HoldsTableLocks())
        m_engine->unlock();
    const uint32_t groups = std::exchange(m_optimization, 0);
    m_tables->EndUpdate(groups);
    return Success;
}

CatalogResult CDBConnectionCore::CheckKitError()
{
    m_lastError = QString::fromUtf8(xbase::Code4::errorText(m_engine->errorCode));
    m_engine->errorCode = 0;
    return EngineError;
}
