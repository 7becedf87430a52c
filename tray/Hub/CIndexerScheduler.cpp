#include "tray/Hub/CIndexerScheduler.h"

using namespace std::chrono_literals;

namespace {

constexpr auto LongestSilence = 2min; // it gives a sign of life every minute
constexpr int MostFutileStarts = 3;   // until something changes

} // namespace

void CIndexerScheduler::ResumeAlarm(const char* operation, const char* message)
{
    m_isAlarmPaused = false;
    m_log(operation, message);
}

bool CIndexerScheduler::QueryAndLaunchTask(Purpose purpose)
{
    constexpr auto operation = "QueryAndLaunchTask";
    if (m_catalogCheck.QueryTaskToRun()) {
        m_log(operation, "DBMTask LaunchTask");
        if (purpose == Purpose::Ask)
            return true;
        if (m_catalogCheck.LaunchTask()) {
            m_log(operation, "DBMTask launch Task succeed");
            return true;
        }
    }
    if (!m_folderScan.QueryTaskToRun())
        return false;
    m_log(operation, "FolderScanTask LaunchTask");
    if (purpose == Purpose::Ask)
        return true;
    if (!m_folderScan.LaunchTask())
        return false;
    m_log(operation, "FolderScanTask launch Task succeed");
    return true;
}

bool CIndexerScheduler::VerifyAndSendTasksToCrawler()
{
    constexpr auto operation = "VerifyAndSendTasksToCrawler";
    m_isAlarmPaused = true;
    const char* const obstacle = m_facts.isMainRunning() ? " Failed - Mirell is running"
        : !m_indexer.IsRunning()                         ? "Failed - Crawler is not running"
        : m_indexer.IsShuttingDown()                     ? "Failed - Crawler is still shutting down"
        : !m_isIdle                                      ? "Failed - System is busy"
        : !m_facts.isEnabled()                           ? "Failed - Crawler is disabled"
                                                         : nullptr;
    const bool isSent = !obstacle && QueryAndLaunchTask(Purpose::Send);
    m_log(operation, obstacle ? obstacle : isSent ? "Succeed - TaskSent" : "Failed - TaskNotSent");
    return isSent;
}

bool CIndexerScheduler::VerifyAndLaunchCrawler()
{
    constexpr auto operation = "VerifyAndLaunchCrawler";
    m_isAlarmPaused = true;
    const char* obstacle = m_facts.isMainRunning() ? " Failed - Mirell is running"
        : m_indexer.IsRunning()                    ? "Failed - Crawler is still running"
        : m_indexer.IsShuttingDown()               ? "Failed - Crawler is still shutting down"
        : m_futileStarts >= MostFutileStarts       ? "Failed - No need to launch the crawler"
                                                   : nullptr;
    if (!obstacle && m_facts.hasReceivedFiles())
        m_log(operation, "There is nonTovrinTask");
    else if (!obstacle)
        obstacle = !m_isIdle                    ? "Failed - System is busy"
            : !m_facts.isEnabled()              ? "Failed - Crawler disabled"
            : !QueryAndLaunchTask(Purpose::Ask) ? "Failed - No need to launch the crawler"
                                                : nullptr;
    const bool isLaunched = !obstacle && m_indexer.Launch();
    m_log(operation, obstacle ? obstacle : isLaunched ? "Succeed - Crawler launched" : "Failed - Crawler NOT launched");
    return isLaunched;
}

void CIndexerScheduler::OnIdle()
{
    constexpr auto operation = "Handle_SystemIdle";
    m_log(operation, "Busy to Idle");
    m_isIdle = true;
    if (!(m_indexer.IsRunning() ? VerifyAndSendTasksToCrawler() : VerifyAndLaunchCrawler()))
        ResumeAlarm(operation);
}

void CIndexerScheduler::OnBusy()
{
    constexpr auto operation = "Handle_SystemBusy";
    m_log(operation, "Idle to Busy");
    m_isIdle = false;
    m_futileStarts = 0;
    m_isAliveAlarmPaused = true;
    m_indexer.Kill();
    ResumeAlarm(operation);
}

// It may end without a word, or while we can't listen: then the alarm finds out.
void CIndexerScheduler::OnMainStarted()
{
    ResumeAlarm("Handle_MirellStartup");
}

void CIndexerScheduler::OnMainExiting()
{
    m_futileStarts = 0;
    ResumeAlarm("Handle_MirellShutdown");
}

void CIndexerScheduler::OnAlarm()
{
    constexpr auto operation = "Handle_AlarmWakeup";
    if (m_indexer.IsRunning()) {
        if (VerifyAndSendTasksToCrawler())
            m_log(operation, "Crawler is running, tasks have been sent");
        else
            ResumeAlarm(operation, "Crawler is not running, no task was sent");
    } else if (VerifyAndLaunchCrawler()) {
        m_log(operation, "Crawler is launched");
    } else {
        ResumeAlarm(operation, "Crawler is not launched, Resume Alarm");
    }
}

void CIndexerScheduler::OnAliveAlarm()
{
    constexpr auto operation = "Handle_CrawlerAliveAlarmWakeup";
    if (const auto silence = m_indexer.GetSilence(); silence && *silence <= LongestSilence) {
        m_log(operation, "Crawler is alive");
    } else if (m_indexer.IsRunning()) {
        m_log(operation, "Kill crawler");
        m_indexer.Kill();
    } else {
        m_log(operation, "verify and launch crawler");
        if (!VerifyAndLaunchCrawler()) {
            m_isAlarmPaused = false;
            m_isAliveAlarmPaused = true;
        }
    }
}

void CIndexerScheduler::OnCrawlerStarted()
{
    constexpr auto operation = "Handle_CrawlerStartup";
    m_isAliveAlarmPaused = false;
    const bool hasOtherWork = m_facts.hasReceivedFiles(); // it finds that by itself
    const char* obstacle = nullptr;
    if (m_facts.isMainRunning()) {
        obstacle = "Failed - Mirell is running";
    } else if (m_isIdle && m_facts.isEnabled()) {
        const bool isSent = QueryAndLaunchTask(Purpose::Send);
        m_log(operation, isSent ? "QueryAndLaunchTask succeed" : "QueryAndLaunchTask failed");
        return;
    } else if (!hasOtherWork) {
        obstacle = m_isIdle ? "Failed - Crawler is disabled and there is no nonTovrinTasks to run"
                            : "Failed - System is busy and  there is no nonTovrinTask to run";
    }
    m_log(operation, obstacle ? obstacle : "");
    if (obstacle)
        m_indexer.Kill();
}

// It may have had a task, of which nobody will hear any more.
void CIndexerScheduler::OnCrawlerExited()
{
    ++m_futileStarts;
    m_isAliveAlarmPaused = true;
    ResumeAlarm("Handle_CrawlerShutdown");
}

void CIndexerScheduler::OnTaskDone()
{
    constexpr auto operation = "Handle_CrawlerTaskComplete";
    m_futileStarts = 0;
    if (QueryAndLaunchTask(Purpose::Send))
        m_log(operation, "QueryAndLaunchTask succeed");
    else
        ResumeAlarm(operation, "Resume Alarm");
}

void CIndexerScheduler::OnFilesReceived()
{
    constexpr auto operation = "Handle_MobileSync";
    m_futileStarts = 0;
    if (m_indexer.IsRunning())
        m_log(operation, "Crawler is running, Do thing");
    else if (VerifyAndLaunchCrawler())
        m_log(operation, "Crawler is launched");
    else
        ResumeAlarm(operation, "Crawler is not launched, Resume Alarm");
}
