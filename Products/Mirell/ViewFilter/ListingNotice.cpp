#include "Products/Mirell/ViewFilter/ListingNotice.h"

#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

void ShowListingNotice(IBrowser& browser, const QString& text)
{
    CMirellStatusBar* const bar = browser.GetFrameWnd()->StatusBar();
    bar->ShowNotice(text);
    auto* const watch = new QObject(bar);
    QObject::connect(browser.GetViewFilter(), &CViewFilter::BrowsingChanged, watch, [=](bool browsing) {
        if (!browsing)
            return;
        if (bar->currentMessage() == text)
            bar->ShowNotice({});
        delete watch;
    });
}
