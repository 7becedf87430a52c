#include "Products/Mirell/Trees/CCategoryTreeBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"

using namespace Qt::StringLiterals;

namespace {

constexpr auto s_stateName = "Catalog"_L1;

} // namespace

CCategoryTreeBar::CCategoryTreeBar(IBrowser& browser)
    : CMirellDockingControlBar(985, Id, browser.GetFrameWnd())
    , m_browser(browser)
{
    browser.Attach(this);
}

CCategoryTreeBar::~CCategoryTreeBar()
{
    m_browser.Detach(this);
    if (m_tree)
        m_tree->GetState().Save(m_browser.GetSectionKey(), s_stateName);
}

void CCategoryTreeBar::OnFirstShow()
{
    m_tree = new CCategoryTreeCtrl(m_browser, this);
    m_tree->RestoreState(TreeState::Load(m_browser.GetSectionKey(), s_stateName));
    setWidget(m_tree);
}

void CCategoryTreeBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (m_tree && notification
        && (notification->code == orv::Notification::CategoriesRefresh
            || notification->code == orv::Notification::LabelsRefresh
            || notification->code == orv::Notification::SavedSearch))
        m_tree->Refresh();
}
