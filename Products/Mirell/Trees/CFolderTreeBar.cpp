#include "Products/Mirell/Trees/CFolderTreeBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

CFolderTreeBar::CFolderTreeBar(IBrowser& browser, int controlId, const QString& stateName)
    : CMirellDockingControlBar(controlId, browser.GetFrameWnd())
    , m_browser(browser)
    , m_stateName(stateName)
{
}

CFolderTreeBar::~CFolderTreeBar()
{
    if (m_tree && !m_stateName.isEmpty())
        m_tree->GetState().Save(m_browser.GetSectionKey(), m_stateName);
}

CFolderTreeCtrl* CFolderTreeBar::MakeTree()
{
    return new CFolderTreeCtrl(
        m_browser, new CFolderTree(*m_browser.GetDataManager(), *m_browser.GetOptions(), nullptr), this);
}

void CFolderTreeBar::OnFirstShow()
{
    m_tree = MakeTree();
    m_tree->RestoreState(TreeState::Load(m_browser.GetSectionKey(), m_stateName));
    setWidget(m_tree);
}
