#include "Products/Mirell/Properties/CPropsDataRequestManager.h"

#include "Common/Catalog/Model/CPendingWrites.h"
#include "Products/Mirell/Chrome/SmallWork.h"

using namespace Qt::StringLiterals;

CPropsDataRequestManager::CPropsDataRequestManager(CDataManager& dataManager, orv::UiPort port)
{
    m_threads.Start(u"Properties"_s,
        [state = m_state, latest = m_latest, &dataManager, port = std::move(port)](
            orv::CThreadStore::CQuitThread& quit) {
            for (;;) {
                Question question;
                {
                    std::unique_lock lock(state->lock);
                    if (!state->asked.wait(lock, quit.GetStopToken(), [&] { return state->question.number != 0; }))
                        return;
                    question = std::exchange(state->question, {});
                    state->running = question.stop;
                }
                const std::stop_token stop = question.stop.get_token();
                CPendingWrites::Get().WaitFor(question.entries, stop);
                auto values
                    = std::make_shared<MergedValueMap>(MergeValues(question.entries, question.tags, dataManager, stop));
                if (!stop.stop_requested())
                    port.Post([latest, number = question.number, receiver = std::move(question.receiver), values] {
                        if (*latest == number)
                            receiver(*values);
                    });
            }
        });
}

CPropsDataRequestManager::~CPropsDataRequestManager()
{
    Cancel();
    LeaveSmallWork(m_threads);
}

void CPropsDataRequestManager::Request(CDirRefTable entries, std::vector<METADATA_TAG> tags, Receiver receiver)
{
    Ask({++*m_latest, std::move(entries), std::move(tags), std::move(receiver), {}});
}

void CPropsDataRequestManager::Cancel()
{
    ++*m_latest;
    Ask({});
}

void CPropsDataRequestManager::Ask(Question question)
{
    {
        const std::lock_guard guard(m_state->lock);
        m_state->running.request_stop();
        m_state->question = std::move(question);
    }
    m_state->asked.notify_one();
}
