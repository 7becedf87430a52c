#include "Products/Mirell/Trees/CFolderTreeBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

CFolderTreeBar::CFolderTreeBar(IBrowser& browser)
    : CMirellDockingControlBar(984, Id, browser.GetFrameWnd())
    , m_browser(browser)
{
}

void CFolderTreeBar::OnFirstShow()
{
    m_tree = new CFolderTreeCtrl(
        m_browser, new CFolderTree(*m_browser.GetDataManager(), *m_browser.GetOptions(), this), this);
    setWidget(m_tree);
}
