#include "Common/ZozuDez/Session/FinishEditing.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Common/ZozuDez/Session/CEditHistory.h"
#include "Common/ZozuDez/Session/CEditMgr.h"
#include "Common/ZozuDez/Session/CToolHost.h"
#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Common/ZozuDez/Session/IHostAppCB.h"

namespace orv {

void SettleEditing(CEditMgr& session, std::function<void(bool)> then)
{
    session.Worker().WhenIdle([&session, then = std::move(then)] {
        session.Filters().ApplyFilter();
        session.Tools().CommitPending();
        session.Worker().WhenIdle([&session, then] {
            if (const IEditFilter* filter = session.Filters().GetFilter();
                filter && filter->GetTraits().opensOtherFilters)
                session.Filters().EndFilter(); // it has come back
            then(!session.Filters().IsOpen() && session.History().PrepareStep());
        });
    });
}

void FinishEditing(CEditMgr& session)
{
    SettleEditing(session, [&host = session.GetHost()](bool isSettled) {
        if (isSettled && host.SaveEditedImage())
            host.ShowScreenMessage(Str(27416, "Done"), 2);
    });
}

} // namespace orv
