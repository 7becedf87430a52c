// CIndexerScheduler decides when the indexer may work: while nobody is there and the main program is closed, or when
// files have come from a phone. It gets one task at a time, the check of the catalog before any folder, and is ended
// when somebody needs the machine.
//
// Each operation is a piece of news. One thread.
#pragma once

#include "tray/Hub/CTovrinTask.h"
#include "tray/Hub/IIndexerControl.h"

#include <functional>

class CIndexerScheduler {
public:
    struct Facts {
        std::function<bool()> isMainRunning, hasReceivedFiles, isEnabled;
    };
    using Log = std::function<void(const char* operation, const char* message)>;

    CIndexerScheduler(
        IIndexerControl& indexer, CTovrinTask& catalogCheck, CTovrinTask& folderScan, Facts facts, Log log)
        : m_indexer(indexer)
        , m_catalogCheck(catalogCheck)
        , m_folderScan(folderScan)
        , m_facts(std::move(facts))
        , m_log(std::move(log))
    {
    }

    void OnIdle();
    void OnBusy();
    void OnMainStarted();
    void OnMainExiting();
    void OnAlarm();      // every minute, unless it is paused
    void OnAliveAlarm(); // every two minutes, likewise
    void OnCrawlerStarted();
    void OnCrawlerExited();
    void OnTaskDone();
    void OnFilesReceived();

    // While a task is in work. An indexer that went without a word has none any more.
    [[nodiscard]] bool IsAlarmPaused() const { return m_isAlarmPaused && m_indexer.IsRunning(); }
    [[nodiscard]] bool IsAliveAlarmPaused() const { return m_isAliveAlarmPaused; }

private:
    enum class Purpose { Ask, Send };
    bool QueryAndLaunchTask(Purpose purpose);
    bool VerifyAndSendTasksToCrawler();
    bool VerifyAndLaunchCrawler();
    void ResumeAlarm(const char* operation, const char* message = "Resume Alarm - done");

    IIndexerControl& m_indexer;
    CTovrinTask &m_catalogCheck, &m_folderScan;
    const Facts m_facts;
    const Log m_log;
    bool m_isIdle = false;
    int m_futileStarts = 0; // it went without having done anything: the catalog needs the person
    bool m_isAlarmPaused = false, m_isAliveAlarmPaused = true;
};
