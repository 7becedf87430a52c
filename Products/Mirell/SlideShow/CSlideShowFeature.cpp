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
            const bool isBasketUsed = host.GetActivePane() == FocusPaneId::ImageBasket;
            const CDirRefTable basket = host.GetEntries(EntrySource::ImageBasket, IBrowser::Which::All);
            StartSlideShow(*host.GetFrameWnd(),
                {.chosen = host.GetEntries(isBasketUsed ? EntrySource::ImageBasket : EntrySource::FileList),
                    .listing = isBasketUsed ? basket : host.GetEntries(EntrySource::Listing, IBrowser::Which::All),
                    .basket = basket},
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
