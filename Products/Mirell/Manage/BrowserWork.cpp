// What the Manage window does for the long work of its features: it keeps out of the way, and tells of the results.
#include "Common/Catalog/Browse/CDataManager.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/FileList/CFileListController.h"
#include "Products/Mirell/Manage/CBrowser.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/RunExclusive.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QScopeGuard>

void CBrowser::RunPaused(const std::function<void()>& work)
{
    if (m_isPaused)
        return work();
    const auto pause = [this](bool paused) {
        m_isPaused = paused;
        for (const auto& feature : m_features)
            feature->SetPaused(paused);
        m_filter->SetPaused(paused);
    };
    pause(true);
    m_readProgress->Stop();
    const auto goOn = qScopeGuard([&, readings = std::exchange(m_readings, {})] {
        pause(false);
        for (const Reading& reading : readings) // which have ended by that
            ScanEntries(reading.entries);
    });
    work();
}

void CBrowser::CancelBrowseForNow()
{
    if (!m_filter || !m_filter->IsBrowsing())
        return;
    m_isRescanPending = true;
    m_filter->CancelBrowse();
}

void CBrowser::RunPendingRescan()
{
    if (std::exchange(m_isRescanPending, false))
        Refresh();
}

bool CBrowser::RunExclusive(const std::function<void()>& work)
{
    return ::RunExclusive(*this, work);
}

void CBrowser::BroadcastFileChanges(const FileChanges& changes, uint64_t choice)
{
    Workers().Start(QStringLiteral("Forget deleted files"),
        [this, port = Port(), &data = *GetDataManager(), changes = changes, choice](auto&) mutable {
            changes.deleted.RemoveIf([](const auto& entry) { return entry->Exists(true); }); // those keep their records
            for (const DirEntryRefCountPtr& entry : changes.deleted)
                data.RemoveEntry(entry, true);
            port.Post([this, changes, choice] {
                ::BroadcastFileChanges(changes);
                m_fileList->SelectResults(changes.added, choice);
                StartScan();
            });
        });
}
