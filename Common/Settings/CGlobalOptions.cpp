#include "Common/Settings/CGlobalOptions.h"

#include "Common/Platform/Files.h"
#include "Common/Platform/KnownFolders.h"
#include "Common/Platform/Programs.h"
#include "Common/Utils/PathUtils.h"

#include <QLoggingCategory>

using namespace Qt::StringLiterals;

namespace orv {

namespace {

Q_LOGGING_CATEGORY(logSettings, "orv.settings")

constexpr qsizetype s_mostCatalogs = 10; // that are remembered
const QString s_program = u"MirellDesk"_s;
const QString s_actionsKey = u"Software\\Orv Systems\\Actions\\V10"_s;

QString GetDefaultCatalogFile()
{
    return LocalDataPath(u"Orv Systems/Catalogs/250Hemlar/Default.dbin"_s);
}

// A home may have been copied to another path or computer. What lay in the usual place there is in the same one here,
// also when the old home is still there. `dataFolder`: of the home in which it was stored; empty: unknown.
QString FindCatalogFile(const QString& stored, const QString& dataFolder)
{
    if (stored.isEmpty())
        return GetDefaultCatalogFile();
    const qsizetype usual = stored.indexOf(u"/Orv Systems/Catalogs/"_s);
    const QString here = usual < 0 ? stored : LocalDataPath(stored.mid(usual + 1));
    const auto isThere = [](const QString& file) { return IsFolder(ReplaceFileExtension(file, {})); };
    const bool wasAtHome = dataFolder.isEmpty() ? !isThere(stored) : stored.startsWith(dataFolder);
    return here != stored && wasAtHome && isThere(here) ? here : stored;
}

} // namespace

QString GetCurrentCatalogPath()
{
    const RegKey settings(RegRoot::User, QString::fromUtf16(ApplicationKeyPath));
    return ReplaceFileExtension(
        FindCatalogFile(settings.GetString(u"DBFile"_s, {}), settings.GetString(u"DataFolder"_s, {})), {});
}

CActionsOptions::CActionsOptions()
    : m_key(RegRoot::User, s_actionsKey)
    , m_path(m_key.GetString(u"ActionsPath"_s, {}))
{
    if (m_path.isEmpty())
        m_path = LocalDataPath(u"Orv Systems/Actions/V10"_s);
    m_monitor.Start({RegRoot::User, s_actionsKey}, [this] { LookAgain(); });
}

QString CActionsOptions::GetActionsPath() const
{
    std::lock_guard lock(m_lock);
    return m_path;
}

void CActionsOptions::SetActionsPath(const QString& folder)
{
    std::lock_guard lock(m_lock);
    m_path = folder;
    m_key.SetString(u"ActionsPath"_s, folder);
}

void CActionsOptions::OnChangedElsewhere(Callback callback)
{
    std::lock_guard lock(m_lock);
    m_callback = std::move(callback);
}

void CActionsOptions::LookAgain()
{
    QString folder;
    Callback callback;
    {
        std::lock_guard lock(m_lock);
        folder = m_key.GetString(u"ActionsPath"_s, {});
        if (folder.isEmpty() || folder == m_path) // also our own write that comes back
            return;
        m_path = folder;
        callback = m_callback;
    }
    if (callback)
        callback(folder);
}

CGlobalOptions::CGlobalOptions(const QString& keyPath)
    : COptionsTemplate(keyPath)
{
    CGlobalOptions::Load();
}

QString CGlobalOptions::GetSavedSearchesFolder()
{
    return LocalDataPath(u"Orv Systems/SavedSearches/V30"_s);
}

QString CGlobalOptions::GetMetadataPresetsFolder()
{
    return LocalDataPath(u"Orv Systems/MetadataPresets"_s);
}

void CGlobalOptions::SetDBFile(const QString& path, Store store)
{
    dbFile = path.trimmed();
    dataFolder = LocalDataPath({});
    QStringList history = dbFileHistory;
    history.removeOne(dbFile);
    dbFileHistory = history << dbFile;
    if (store == Store::Now) {
        const RegKey key = OpenKey();
        key.SetString(u"DBFile"_s, dbFile);
        key.SetString(u"DataFolder"_s, dataFolder);
    }
}

void CGlobalOptions::Load()
{
    COptionsTemplate::Load();
    dbFile = FindCatalogFile(dbFile, dataFolder);
    if (const QString here = LocalDataPath({}); dbFile->startsWith(here)) // else the catalog may still be copied
        dataFolder = here;
    runOnStartup = m_startsAtLogin = StartsAtLogin(s_program); // the desktop's settings have it, too
}

void CGlobalOptions::Save()
{
    if (dbFileHistory->isEmpty())
        dbFileHistory = QStringList{dbFile};
    dbFileHistory = dbFileHistory->last(std::min(dbFileHistory->size(), s_mostCatalogs));
    COptionsTemplate::Save();
    if (runOnStartup == m_startsAtLogin) // what people have changed in the desktop's settings meanwhile stays
        return;
    if (const Result<> done = SetStartAtLogin(s_program, runOnStartup, {u"/tray"_s}))
        m_startsAtLogin = runOnStartup;
    else // the next save tries again
        qCWarning(logSettings) << "start at login isn't changed:" << done.error().message.c_str();
}

} // namespace orv
