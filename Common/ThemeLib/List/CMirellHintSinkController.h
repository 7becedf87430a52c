// CMirellHintSinkController: a worker that fetches, for a list, first what is seen and then what lies around it. When
// the view moves on it starts over, after the item in work.
//
// Make it the last member of its owner, so that it stops before anything goes that `prefetch` uses:
//
//     CMirellHintSinkController m_prefetch{[this](int row) { LoadFace(row); }};
//     m_prefetch.Follow(m_list);
//
// `prefetch` runs on the worker. It is called again for items that it has already, and the list may have changed
// since: it looks the row up under its owner's lock.
#pragma once

#include "Common/ThemeLib/List/CProgressModel.h"

#include <QObject>

#include <functional>
#include <thread>

class GroupingListView;

class CMirellHintSinkController : public QObject {
public:
    explicit CMirellHintSinkController(std::function<void(int item)> prefetch, int minimumAheadRows = 5);
    ~CMirellHintSinkController() override;

    // Its items in view, then two views further in the direction of travel, then one back; none of a folded group.
    void Follow(GroupingListView* list);
    [[nodiscard]] CProgressModel& Mailbox() { return m_mailbox; } // for other lists
    void Stop();                                                  // waits for the item in work

private:
    [[nodiscard]] std::vector<int> ItemsOf(const ListHint& hint) const;
    void RunHintLoop();

    const std::function<void(int)> m_prefetch;
    const int m_minimumAheadRows;
    CProgressModel m_mailbox;
    std::thread m_worker;
};
