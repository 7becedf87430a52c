// CPreviewFeature: the preview pane of the Manage window.
#include "Products/Mirell/Preview/Commands.h"
#include "Products/Mirell/Preview/CPreviewBar.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"

namespace {

class CPreviewFeature : public IManageFeature {
public:
    explicit CPreviewFeature(IManageHost& host)
    {
        auto* bar = new CPreviewBar(host);
        Include(*bar);
        host.AddPane({.id = Cmd::PreviewPane,
            .goTo = Cmd::GoToPreview,
            .place = {Qt::LeftDockWidgetArea},
            .rank = 50,
            .size = {0, 220},
            .bar = bar,
            .focus = FocusPaneId::None,
            .isFocusStop = false});
    }
};

} // namespace

void JoinPreview()
{
    AddManageFeature<CPreviewFeature>();
}
