// What has to happen before a picture is saved or left.
#pragma once

#include <functional>

namespace orv {

class CEditMgr;

// Waits for long work, applies an open filter and has the tools record what they have pending: then the document is
// what is seen. `then` learns whether that worked; if not, the filter is still open.
void SettleEditing(CEditMgr& session, std::function<void(bool isSettled)> then);

// "Done": settles, and has the host save.
void FinishEditing(CEditMgr& session);

} // namespace orv
