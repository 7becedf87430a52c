// CPendingWrites: which pictures wait for changes to be written. Whoever wants to read them waits here first, or
// shows what was there before. Any thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <condition_variable>
#include <mutex>
#include <unordered_map>

class CPendingWrites {
public:
    void Add(const CDirRefTable& entries);
    void Remove(const CDirRefTable& entries);
    void WaitFor(const CDirRefTable& entries, const std::stop_token& stop);

private:
    std::mutex m_lock; // guards the counts
    std::condition_variable_any m_removed;
    std::unordered_map<const IDirEntry*, int> m_counts;
};
