#include "Products/Mirell/Trees/CCategoryTreeBar.h"

#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/SearchRules/SavedSearchCommands.h"
#include "Products/Mirell/SearchRules/SavedSearchUT.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/Trees/CCategoryTree.h"
#include "Products/Mirell/Trees/CCategoryTreeCtrl.h"
#include "Products/Mirell/Trees/Commands.h"

using namespace Qt::StringLiterals;

CCategoryTreeBar::CCategoryTreeBar(IBrowser& browser)
    : CCatalogTreeBar(browser, Cmd::CatalogPane, u"Catalog"_s)
{
}

void CCategoryTreeBar::OnFirstShow()
{
    m_tree = new CCategoryTreeCtrl(m_browser, this);
    if (!SetContent(
            {m_tree, orv::Str(124060, "Find in the catalog"), orv::Str(124061, "New keyword, category or search"),
                {Cmd::NewKeyword, Cmd::NewTopCategory, Cmd::NewSavedSearch}})) {
        TreeState state;
        for (const int heading : CCategoryTree::Headings)
            state.openItems.append(CBaseCategoryTree::KeyOf({CatalogKind::Heading, heading}));
        m_tree->RestoreState(state);
    }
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
