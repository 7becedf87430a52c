#include "Products/Mirell/Preview/CPreviewBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Preview/CPreviewCtrl.h"

CPreviewBar::CPreviewBar(IBrowser& browser)
    : CMirellDockingControlBar(987, Id, browser.GetFrameWnd())
    , m_browser(browser)
{
}

void CPreviewBar::OnFirstShow()
{
    auto* preview = new CPreviewCtrl(m_browser, this);
    preview->setMinimumSize(110, 110);
    setWidget(preview);
}
