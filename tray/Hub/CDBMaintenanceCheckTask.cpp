#include "tray/Hub/CDBMaintenanceCheckTask.h"

#include "Common/Messaging/ReceivedFiles.h"
#include "Common/Settings/CGlobalOptions.h"

using namespace Qt::StringLiterals;

namespace {

orv::RegKey OpenKey()
{
    return {orv::RegRoot::User, orv::TrayKey().Path() + u"\\DBMCheck"_s};
}

} // namespace

CDBMaintenanceCheckTask::CDBMaintenanceCheckTask(IIndexerControl& indexer)
    : m_indexer(indexer)
{
    const orv::RegKey key = OpenKey();
    const auto time = [&](const QString& name) { return orv::FromTimeFields(key.QueryValue(name).value_or("")); };
    m_state = {time(u"stLastDBMStartTime"_s), time(u"stLastDBMCompleteTime"_s),
        static_cast<int32_t>(key.GetDWORD(u"dwOrphanAssetCount"_s, 0)),
        static_cast<int32_t>(key.GetDWORD(u"dwNotOrphanAssetCount"_s, 0))};
    m_catalog = key.GetString(u"currentDatabase"_s, {});
    UpdateOptionsFromMirell();
}

void CDBMaintenanceCheckTask::Save() const
{
    const orv::CRegistryTransaction transaction;
    const orv::RegKey key = OpenKey();
    key.SetBinary(u"stLastDBMStartTime"_s, orv::ToTimeFields(m_state.started));
    key.SetBinary(u"stLastDBMCompleteTime"_s, orv::ToTimeFields(m_state.completed));
    key.SetDWORD(u"dwOrphanAssetCount"_s, static_cast<uint32_t>(m_state.orphans));
    key.SetDWORD(u"dwNotOrphanAssetCount"_s, static_cast<uint32_t>(m_state.others));
    key.SetString(u"currentDatabase"_s, m_catalog);
}

bool CDBMaintenanceCheckTask::QueryTaskToRun()
{
    if (m_state.completed == orv::FileTime::None)
        return true; // never done, or interrupted
    constexpr int64_t ticksInMinute = 600'000'000;
    const int64_t pause = ticksInMinute * OpenKey().GetDWORD(u"dbmRedoTimeInterval"_s, 60);
    const int64_t gone = static_cast<int64_t>(orv::GetTimeNow()) - static_cast<int64_t>(m_state.completed);
    if (gone >= 0 && gone <= pause) // negative: the clock was set back
        return false;
    m_state = {};
    Save();
    return true;
}

bool CDBMaintenanceCheckTask::LaunchTask()
{
    if (m_state.completed != orv::FileTime::None)
        return false;
    if (m_state.started == orv::FileTime::None)
        m_state.started = orv::GetTimeNow();
    return m_indexer.Send(orv::IndexerTask::CheckCatalog, m_state.Serialize());
}

void CDBMaintenanceCheckTask::OnChecked(const orv::CatalogCheckState& result)
{
    const orv::FileTime started = m_state.started;
    m_state = result;
    m_state.started = started;
    Save();
}

void CDBMaintenanceCheckTask::UpdateOptionsFromMirell()
{
    const QString catalog = orv::GetCurrentCatalogPath();
    if (catalog == m_catalog)
        return;
    m_catalog = catalog;
    m_state = {};
    Save();
}
