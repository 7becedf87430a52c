// CPropsDataRequestManager: reads the values of a selection on a worker.
//
// The window's thread asks, and gets the answer to its latest question only: a held arrow key asks thirty times a
// second, and each question ends the work on the one before.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Properties/MergedValues.h"

class CPropsDataRequestManager {
public:
    using Receiver = std::function<void(MergedValueMap&)>; // on the window's thread

    CPropsDataRequestManager(CDataManager& dataManager, orv::UiPort port);
    ~CPropsDataRequestManager();

    void Request(CDirRefTable entries, std::vector<METADATA_TAG> tags, Receiver receiver);
    void Cancel();

private:
    struct Question {
        int number = 0; // 0: none
        CDirRefTable entries;
        std::vector<METADATA_TAG> tags;
        Receiver receiver;
        std::stop_source stop;
    };
    // A worker that hangs on a dead network drive outlives the window.
    struct State {
        std::mutex lock; // guards the next three
        std::condition_variable_any asked;
        Question question;
        std::stop_source running; // of the question in work
    };

    void Ask(Question question);

    const std::shared_ptr<State> m_state = std::make_shared<State>();
    const std::shared_ptr<int> m_latest = std::make_shared<int>(0); // the window's thread only
    orv::CThreadStore m_threads;
};
