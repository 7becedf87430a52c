#include "Products/Mirell/Trees/CCategoryTreeBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Search/SavedSearchCommands.h"
#include "Products/Mirell/Search/SavedSearchUT.h"
#include "Products/Mirell/Trees/CCategoryTree.h"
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
    TreeState state = TreeState::Load(m_browser.GetSectionKey(), s_stateName);
    if (state.topItem.isEmpty()) // the first time
        for (const int heading : CCategoryTree::Headings)
            state.openItems.append(CBaseCategoryTree::KeyOf({CatalogKind::Heading, heading}));
    m_tree->RestoreState(state);
    setWidget(m_tree);
    WatchSavedSearches(*m_tree, [this] { m_tree->Refresh(); });
}

void CCategoryTreeBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (const auto* news = dynamic_cast<const SavedSearchUT*>(notification);
        news && news->action == SavedSearchUT::Action::Saved)
        ShowAndActivate(); // it was begun here
    if (m_tree && notification
        && (notification->code == orv::Notification::CategoriesRefresh
            || notification->code == orv::Notification::LabelsRefresh
            || notification->code == orv::Notification::SavedSearch))
        m_tree->Refresh();
}
