// CPendingWrites: which pictures of this program wait for changes to be written into them. Whoever reads, copies or
// moves them waits here first, or gets what was there before. Any thread.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"

#include <condition_variable>
#include <mutex>
#include <unordered_map>

class CPendingWrites {
public:
    [[nodiscard]] static CPendingWrites& Get();

    void Add(const CDirRefTable& entries);
    void Remove(const CDirRefTable& entries);
    [[nodiscard]] bool Has(const DirEntryRefCountPtr& entry); // or something that lies below it
    void WaitFor(const CDirRefTable& entries, const std::stop_token& stop);

private:
    std::mutex m_lock; // guards the counts
    std::condition_variable_any m_removed;
    std::unordered_map<const IDirEntry*, int> m_counts; // who adds them holds them
};
