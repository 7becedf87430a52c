#include "Common/Catalog/Browse/CFolderEnumJob.h"

CFolderEnumJob::CFolderEnumJob(BrowseListener listener)
    : m_listener(std::move(listener))
{
}

void CFolderEnumJob::Cancel()
{
    m_state = State::Cancelled;
    m_quit.request_stop();
    m_quitScan.request_stop();
}

void CFolderEnumJob::CancelScan()
{
    m_quitScan.request_stop();
}

void CFolderEnumJob::SetState(State state)
{
    State now = m_state;
    while (now != State::Cancelled && !m_state.compare_exchange_weak(now, state))
        ;
}

CDirRefTable CFolderEnumJob::GetEntries() const
{
    const std::lock_guard lock(m_lock);
    return m_entries;
}

std::shared_ptr<CGroupTable> CFolderEnumJob::GetGroups() const
{
    const std::lock_guard lock(m_lock);
    return m_pGroups;
}

QString CFolderEnumJob::GetFault() const
{
    const std::lock_guard lock(m_lock);
    return m_fault;
}

void CFolderEnumJob::SetResults(CDirRefTable entries, std::shared_ptr<CGroupTable> groups)
{
    const std::lock_guard lock(m_lock);
    m_entries = std::move(entries);
    m_pGroups = std::move(groups);
}

CDirRefTable CFolderEnumJob::GetWholeOrder() const
{
    const std::lock_guard lock(m_lock);
    return m_wholeOrder;
}

void CFolderEnumJob::SetWholeOrder(CDirRefTable entries)
{
    const std::lock_guard lock(m_lock);
    m_wholeOrder = std::move(entries);
}

void CFolderEnumJob::SetFault(const QString& sentence)
{
    const std::lock_guard lock(m_lock);
    if (m_fault.isEmpty())
        m_fault = sentence;
}

CDirRefTable CFolderEnumJob::GetListedFolders() const
{
    const std::lock_guard lock(m_lock);
    return m_listedFolders;
}

void CFolderEnumJob::AddListedFolder(const DirEntryRefCountPtr& folder)
{
    const std::lock_guard lock(m_lock);
    m_listedFolders.Add(folder);
}
