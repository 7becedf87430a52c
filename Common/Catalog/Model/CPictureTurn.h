// CPictureTurn: as long as it lives, no other thread changes what a picture says, or brings it elsewhere.
//
// What is written into a file that is just being copied to another disk would go with the old one, and a name may
// belong to another picture a moment later. Never on the window's thread: a question may be open meanwhile. Nor two on
// one thread: the second may wait for the first.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"

class CPictureTurn {
public:
    explicit CPictureTurn(const DirEntryRefCountPtr& entry); // a folder stands for all pictures, a link for its own
    CPictureTurn();                                          // all, too: names are exchanged
    ~CPictureTurn();
    CPictureTurn(const CPictureTurn&) = delete;
    CPictureTurn& operator=(const CPictureTurn&) = delete;

    // Else it may take long: another disk is away, or a question is open. Who waits for a person asks this first.
    [[nodiscard]] static bool IsFree(const DirEntryRefCountPtr& entry);

    // For a moment in which nobody writes into it, also on a thread that has its turn. Doesn't wait: false while
    // another thread is at it.
    class CMoment {
    public:
        explicit CMoment(const DirEntryRefCountPtr& entry);
        ~CMoment();
        CMoment(const CMoment&) = delete;
        CMoment& operator=(const CMoment&) = delete;

        explicit operator bool() const { return m_isFree; }

    private:
        const DirEntryRefCountPtr m_picture;
        bool m_isFree = true, m_isOwn = false; // own: this thread hadn't its turn
    };

private:
    const DirEntryRefCountPtr m_picture; // null: all
};
