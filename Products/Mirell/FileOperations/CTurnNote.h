// CTurnNote: pictures that wait to be turned, noted until they are. What a killed program leaves is turned at its next
// start, and no picture twice.
//
// A turned picture looks like any other, and a person goes on rating while the others wait. So the note also has those
// whose turn came, as they were then: if such a file or its settings are different now, it is turned.
#pragma once

#include "Common/Catalog/Folders/CDirRefTable.h"
#include "Products/Mirell/FileOperations/Unfinished/CUnfinishedWork.h"

#include <deque>
#include <mutex>

class CBatchJournal;

struct WaitingTurn {
    DirEntryRefCountPtr picture; // the file itself
    int degrees;
    bool storesUpright = false; // also when its turns cancel each other out
    CDirRefTable links{};       // that were chosen: they show it, too
};

// All of it on workers.
class CTurnNote {
public:
    CTurnNote();
    ~CTurnNote();
    CTurnNote(const CTurnNote&) = delete;
    CTurnNote& operator=(const CTurnNote&) = delete;

    // All that wait, in place of those that it had. Each picture once.
    void Keep(const std::deque<WaitingTurn>& waiting, const std::stop_token& quit);
    void Begin(IDirEntry& picture); // its turn has come
    void End();                     // without it, the next start goes on

    [[nodiscard]] static std::optional<CUnfinishedWork::Outcome> Resume(
        CDataManager& dataManager, const std::stop_token& quit);

private:
    std::mutex m_lock; // guards the journal
    std::unique_ptr<CBatchJournal> m_journal;
};

void JoinUnfinishedTurns();
