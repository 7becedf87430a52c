#include "Common/ZozuDez/Session/Filtering/CFilterSession.h"
#include "Products/Mirell/Edit/CEditHost.h"
#include "Products/Mirell/EditFilterCommands/Commands.h"

namespace {

// The other commands stand in the list of filters, from which Edit takes them.
class CRefineSelectionCommand final : public CViewerFeature {
public:
    static constexpr AppMode SubModes[] = {AppMode::Edit};

    explicit CRefineSelectionCommand(IViewerHost& host)
        : CViewerFeature(host)
    {
        CEditHost& edit = host.Get<CEditHost>();
        On(
            Cmd::RefineSelection, [&edit] { edit.Session().Filters().BeginFilter(u"REFINE_SELECTION"); },
            [&edit](CmdUI& ui) { ui.enabled = edit.IsIdle() && edit.Session().FilterSelection()->HasSelection(); });
    }
};

} // namespace

void JoinEditFilterCommands()
{
    AddViewerFeature<CRefineSelectionCommand>();
}
