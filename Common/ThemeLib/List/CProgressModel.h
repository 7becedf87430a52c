// CProgressModel: the mailbox between a list and the worker that fetches what is about to be seen. Any thread.
//
// It has one slot: a new hint replaces one that waits, and one like the last is dropped. So the worker always works on
// the newest view, and never on a backlog.
#pragma once

#include <condition_variable>
#include <mutex>
#include <optional>
#include <vector>

struct ListHint {
    int first = -1, last = -1; // in view
    int perRow = 1, rowsVisible = 1, count = 0;
    std::vector<int> items = {}; // in place of all that: exactly these, the most urgent first
    bool isBackward = false;     // the mailbox tells which way the view has moved
};

class CProgressModel {
public:
    void PostHint(ListHint hint);
    void PostItems(std::vector<int> items) { PostHint({.items = std::move(items)}); }
    void Reset(); // the list has other content: forgets the last hint, and opens again
    void Close();

    [[nodiscard]] std::optional<ListHint> WaitForHint(); // nothing: closed
    [[nodiscard]] bool IsOutdated() const;               // the hint that was taken: another waits, or it is closed

private:
    mutable std::mutex m_lock; // guards all below
    std::condition_variable m_wake;
    std::optional<ListHint> m_last;
    bool m_isPending = false, m_isTakenValid = false, m_isClosed = false;
};
