#include "Products/Mirell/Trees/CFolderTreeBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_stateName = "Folders"_L1;

} // namespace

CFolderTreeBar::CFolderTreeBar(IBrowser& browser)
    : CMirellDockingControlBar(984, Id, browser.GetFrameWnd())
    , m_browser(browser)
{
}

CFolderTreeBar::~CFolderTreeBar()
{
    if (m_tree)
        m_tree->GetState().Save(m_browser.GetSectionKey(), s_stateName);
}

void CFolderTreeBar::OnFirstShow()
{
    m_tree = new CFolderTreeCtrl(
        m_browser, new CFolderTree(*m_browser.GetDataManager(), *m_browser.GetOptions(), this), this);
    m_tree->RestoreState(TreeState::Load(m_browser.GetSectionKey(), s_stateName));
    setWidget(m_tree);
}
