// CIndexer: the work of MirellIndexer. The tray companion says whether there is any, and hands it out folder by folder.
//
// It leaves at once when the person comes back or the main program starts, and goes on another time: the catalog is
// whole at every moment.
#pragma once

#include "Common/Messaging/CReceiverProcessManager.h"
#include "Common/Messaging/CSenderProcessManager.h"
#include "Common/Messaging/IndexerMessages.h"
#include "Common/Utils/RegKeyMonitor.h"

#include <deque>
#include <thread>

class CDataManager;
namespace orv {
class COptions;
}

class CIndexer {
public:
    CIndexer();
    ~CIndexer();
    CIndexer(const CIndexer&) = delete;
    CIndexer& operator=(const CIndexer&) = delete;

    void Run(); // returns when it has nothing to do for a minute, or must not go on

private:
    void TellEnd();
    void WorkOn(CDataManager& data);
    [[nodiscard]] bool WaitForWork(); // false when none came for a while
    bool CatalogReceivedFiles(CDataManager& data);
    void DoNextTask(CDataManager& data);
    bool Tell(orv::IndexerReport report, const QByteArray& payload = {});

    void Watch(const std::stop_token& isOver);
    void SendSignsOfLife(const std::stop_token& isOver);

    orv::CSenderProcessManager m_sender;
    std::stop_source m_quit;
    std::atomic<bool> m_isTooLarge = false;
    const std::shared_ptr<orv::COptions> m_options;

    std::mutex m_lock; // guards the two below
    std::condition_variable_any m_news;
    std::deque<orv::CProcessMessage> m_tasks;
    bool m_hasReceivedFiles = true; // perhaps

    orv::CReceiverProcessManager m_receiver; // these use the rest: last
    orv::RegKeyMonitor m_receivedFiles;
    std::jthread m_watch, m_signsOfLife;
};
