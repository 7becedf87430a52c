// SmallWork: what windows and panes have their workers do, and nobody waits for when they close.
//
// A disk that no longer answers may hold it for ever. The program waits for it when no window is left.
#pragma once

namespace orv {
class CThreadStore;
}

// In the destructor, once its port is closed. The workers go on, so they use nothing of their owner.
void LeaveSmallWork(orv::CThreadStore& workers);
