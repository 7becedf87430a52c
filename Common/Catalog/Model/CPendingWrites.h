// CPendingWrites: which pictures of this program wait for changes to be written into them. Whoever reads, copies or
// moves them waits here first, or gets what was there before. Any thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <atomic>
#include <condition_variable>
#include <functional>
#include <mutex>
#include <unordered_map>
#include <vector>

class CPendingWrites {
public:
    [[nodiscard]] static CPendingWrites& Get();

    [[nodiscard]] int GetNextOrder() { return ++m_lastOrder; }
    void Add(const CDirRefTable& entries, int order); // `order`: of what is written, older ones first
    void Remove(const CDirRefTable& entries, int order);
    // Also those of other windows: the last text is the one that stays.
    void WaitForOlder(const DirEntryRefCountPtr& entry, int order, const std::function<bool()>& isCancelled);
    [[nodiscard]] bool Has(const DirEntryRefCountPtr& entry); // or something that lies below it
    void WaitFor(const CDirRefTable& entries, const std::stop_token& stop);

private:
    std::atomic<int> m_lastOrder = 0;
    std::mutex m_lock; // guards the orders
    std::condition_variable_any m_removed;
    std::unordered_map<const IDirEntry*, std::vector<int>> m_orders; // who adds them holds them
};
