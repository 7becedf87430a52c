#include "Products/Mirell/Search/CSearchBar.h"

#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Search/Commands.h"
#include "Products/Mirell/Search/CSearchMainWnd.h"
#include "Products/Mirell/SearchRules/SavedSearchUT.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

CSearchBar::CSearchBar(IBrowser& browser)
    : CMirellDockingControlBar(Cmd::SearchPane, browser.GetFrameWnd())
    , m_browser(browser)
{
    browser.Attach(this);
}

CSearchBar::~CSearchBar()
{
    m_browser.Detach(this);
}

void CSearchBar::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    if (const auto* simple = dynamic_cast<const SimpleSearchUT*>(notification)) {
        SavedSearch search = GetContent()->GetSearch();
        search.words = simple->text.split(u' ', Qt::SkipEmptyParts);
        m_content->SetSearch(search);
        ShowAndActivate();
    }
    const auto* news = dynamic_cast<const SavedSearchUT*>(notification);
    if (!news)
        return;
    if (news->action == SavedSearchUT::Action::Open || news->action == SavedSearchUT::Action::New)
        ShowAndActivate();
    if (m_content)
        m_content->OnSavedSearchNews(*news);
}

void CSearchBar::PrepareFor(FocusPaneId pane)
{
    const bool showsPlaces = pane == FocusPaneId::FolderTree || pane == FocusPaneId::Favorites
        || pane == FocusPaneId::CatalogTree || pane == FocusPaneId::Calendar
        || (pane == FocusPaneId::FileList && m_browser.GetViewFilter()->GetState().mode != ViewFilterMode::Search);
    if (showsPlaces)
        GetContent()->BeginInWindow();
    ShowAndActivate();
}

CSearchMainWnd* CSearchBar::GetContent()
{
    EnsureContent();
    return m_content;
}

void CSearchBar::OnFirstShow()
{
    m_content = new CSearchMainWnd(m_browser, this);
    m_content->setMinimumWidth(220);
    setWidget(m_content);
}
