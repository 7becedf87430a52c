// CSlideShowFeature: the Manage window shows its pictures as slides.
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/SlideShow/Commands.h"
#include "Products/Mirell/SlideShow/StartSlideShow.h"

namespace {

class CSlideShowFeature : public IManageFeature {
public:
    explicit CSlideShowFeature(IManageHost& host)
    {
        const auto show = [&host](SlideShowStart start) {
            StartSlideShow(*host.GetFrameWnd(),
                {host.GetEntries(EntrySource::FileList), host.GetEntries(EntrySource::Listing, IBrowser::Which::All)},
                start);
        };
        On(Cmd::SlideShow, [show] { show(SlideShowStart::AtOnce); });
        On(Cmd::SlideShowSettings, [show] { show(SlideShowStart::AfterSettings); });
    }
};

} // namespace

void JoinSlideShow()
{
    AddManageFeature<CSlideShowFeature>();
}
