#include "Products/Mirell/Indexing/Wizard/CCatalogScan.h"

#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Background/CBackgroundEngine.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CMirellStatusBarAnimation.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/Broadcasts.h"

#include <QTimerEvent>

using orv::Str;

CCatalogScan::CCatalogScan(
    CModeFrameWnd& frame, CDataManager& data, const std::vector<CBrowseParam>& folders, const CScanParam& how)
    : QObject(&frame)
    , m_frame(frame)
    , m_manager(data)
{
    OnMsg<ScanProgressMsg>([this](ScanProgressMsg& message) {
        m_state.done = message.done;
        m_state.total = message.total;
        if (m_progress)
            m_progress->SetProgress(Str(297020, "Adding to the catalog"), message.done, message.total);
        Q_EMIT Advanced();
    });
    OnMsg<EntriesScannedMsg>([this](EntriesScannedMsg& message) {
        if (!message.entries.IsEmpty())
            m_state.latest = message.entries[message.entries.GetCount() - 1];
        Q_EMIT Advanced();
    });
    OnMsg<ScanCompletedMsg>([this](ScanCompletedMsg& message) {
        constexpr int restMs = 500;
        m_state.isComplete = true;
        m_state.done = m_state.total
            = message.job->GetEntries().Filter([](const IDirEntry& entry) { return !entry.IsFolder(); }).GetCount();
        m_state.fault = message.job->GetFault();
        m_rest.start(restMs, this);
        BroadcastFileChanges({.hasNewCategories = true});
        if (m_makesPreviews)
            m_frame.Workers().Start(QStringLiteral("Find missing previews"), [files = m_job->GetEntries()](auto& quit) {
                if (auto* const engine = CBackgroundEngine::Instance())
                    engine->AddMissingPreviews(files, quit.GetStopToken());
            });
        Q_EMIT Advanced();
        if (!m_progress)
            return;
        m_progress->Stop();
        if (!m_state.fault.isEmpty())
            m_frame.Port().Post([frame = &m_frame, fault = m_state.fault] {
                MirellMessageBox(frame, Str(297021, "Not everything could be added to the catalog.") + u'\n' + fault);
            });
    });
    m_job = m_manager.BrowseAndScan(folders, how, {*this, m_port});
}

CCatalogScan::~CCatalogScan()
{
    m_port.Close();
    m_manager.CancelAll();
    if (m_progress)
        m_progress->End();
}

void CCatalogScan::Cancel()
{
    m_port.Close();
    m_manager.CancelAll();
    BroadcastFileChanges({.hasNewCategories = true}); // of what was read until now
    deleteLater();
}

void CCatalogScan::ShowInStatusBar()
{
    if (m_state.isComplete || m_progress)
        return;
    const QString work = Str(297020, "Adding to the catalog");
    m_progress = new CMirellStatusBarAnimation(m_frame.StatusBar(), [this] { Cancel(); });
    m_progress->SetProgress(work, m_state.done, m_state.total);
    if (!m_isNoted)
        m_progress->AskBeforeClosing(work); // searches would miss the rest
}

void CCatalogScan::timerEvent(QTimerEvent* /*event*/)
{
    if (m_job->IsInWork())
        return;
    m_rest.stop();
    deleteLater();
}
