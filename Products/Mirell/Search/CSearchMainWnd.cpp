#include "Products/Mirell/Search/CSearchMainWnd.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/CSearchOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Manage/IBrowser.h"
#include "Products/Mirell/Properties/CPropsGroup.h"
#include "Products/Mirell/Search/CSavedSearchWnd.h"
#include "Products/Mirell/Search/CSearchAdvancedDlg.h"
#include "Products/Mirell/Search/CSearchBasicDlg.h"
#include "Products/Mirell/Search/CSearchQuickDlg.h"
#include "Products/Mirell/Search/SavedSearchUT.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QFrame>
#include <QPushButton>
#include <QScrollArea>
#include <QVBoxLayout>

using orv::Str;

CSearchMainWnd::CSearchMainWnd(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_saved(new CSavedSearchWnd(
          browser, [this] { return GetSearch(); }, this))
    , m_quick(new CSearchQuickDlg(this))
    , m_basic(new CSearchBasicDlg(browser, this))
    , m_advanced(new CSearchAdvancedDlg(*browser.GetDataManager(), this))
{
    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(0, 4, 4, 4);
    column->setSpacing(8);
    const int open = browser.GetOptions()->Get<orv::CSearchOptions>()->searchPaneFlags;
    for (const auto& [title, part] :
        std::initializer_list<std::pair<int, QWidget*>>{{1237, m_quick}, {1238, m_basic}, {1239, m_advanced}}) {
        auto* group = new CPropsGroup(Str(title));
        group->Body()->setContentsMargins(22, 4, 8, 4);
        group->Body()->addWidget(part);
        group->SetOpen(open >> m_groups.size() & 1);
        column->addWidget(group);
        m_groups.push_back(group);
        connect(group, &CPropsGroup::OpenChanged, this, [this] {
            int flags = 0;
            for (size_t i = 0; i < m_groups.size(); ++i)
                flags |= m_groups[i]->IsOpen() << i;
            m_browser.GetOptions()->Get<orv::CSearchOptions>()->searchPaneFlags = flags;
        });
    }
    column->addStretch();
    auto* scroll = new QScrollArea;
    scroll->setWidget(content);
    scroll->setWidgetResizable(true);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    m_saved->setContentsMargins(Look::PaneMargin, 8, 8, 4);
    all->addWidget(m_saved);
    all->addWidget(scroll, 1);
    all->addWidget(MakeButtons());
    setFocusProxy(m_quick);

    SavedSearch start;
    {
        const auto options = browser.GetOptions()->Get<orv::CSearchOptions>().Lock();
        start.textOptions = static_cast<uint32_t>(static_cast<int>(options->searchQuickFlags));
        start.isLimited = options->searchType != 0;
        start.withSubcategories = options->searchBasicFlags & 1;
        start.withSubfolders = options->searchBasicFlags & 2;
    }
    SetSearch(start);
    connect(m_saved, &CSavedSearchWnd::Loaded, this, &CSearchMainWnd::SetSearch);
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CSearchMainWnd::FollowHistory);
    connect(m_quick, &CSearchQuickDlg::Changed, this, &CSearchMainWnd::ShowScope);
    connect(m_quick, &CSearchQuickDlg::SearchWanted, this, &CSearchMainWnd::StartSearch);
    connect(m_advanced, &CSearchAdvancedDlg::SearchWanted, this, &CSearchMainWnd::StartSearch);
}

CSearchMainWnd::~CSearchMainWnd()
{
    m_port.Close();
    m_threads.QuitAll(true);
}

QWidget* CSearchMainWnd::MakeButtons()
{
    auto* band = new QWidget;
    auto* row = new QHBoxLayout(band);
    row->setContentsMargins(Look::PaneMargin, 8, 8, 8);
    row->setSpacing(6);
    QPushButton* clear = PushButton(Str(123040));
    m_stop = PushButton(Str(123041));
    m_search = PushButton(Str(123042), ButtonKind::Default);
    row->addWidget(clear);
    row->addStretch();
    row->addWidget(m_stop);
    row->addWidget(m_search);
    connect(clear, &QPushButton::clicked, this, &CSearchMainWnd::Clear);
    connect(m_stop, &QPushButton::clicked, this, [this] { m_browser.OnBrowseCancelled(); });
    connect(m_search, &QPushButton::clicked, this, &CSearchMainWnd::StartSearch);
    const auto showState = [this](bool browsing) {
        const bool searching = browsing && m_browser.GetViewFilter()->GetState().mode == ViewFilterMode::Search;
        m_stop->setVisible(searching);
        m_search->setEnabled(!searching);
    };
    connect(m_browser.GetViewFilter(), &CViewFilter::BrowsingChanged, this, showState);
    showState(false);
    return band;
}

SavedSearch CSearchMainWnd::GetSearch() const
{
    SavedSearch search;
    m_quick->WriteTo(search);
    m_basic->WriteTo(search);
    search.rules = m_advanced->GetRules();
    return search;
}

void CSearchMainWnd::SetSearch(const SavedSearch& search)
{
    m_quick->ReadFrom(search);
    m_basic->ReadFrom(search);
    m_advanced->SetRules(search.rules);
    m_kept = GetSearch();
    ShowScope();
}

// Categories and folders only matter to a search that is limited to them.
void CSearchMainWnd::ShowScope()
{
    m_groups[1]->setVisible(GetSearch().isLimited);
}

void CSearchMainWnd::Clear()
{
    if (MirellMessageBox(window(), Str(1323), MessageButtons::YesNo, MessageIcon::Question) != MessageAnswer::Yes)
        return;
    m_saved->SelectName({});
    SetSearch({});
}

void CSearchMainWnd::StartSearch()
{
    SavedSearch search = GetSearch();
    if (!m_saved->GetName().isEmpty() && search != m_kept) {
        if (MirellMessageBox(window(), Str(21566), MessageButtons::YesNo, MessageIcon::Question) == MessageAnswer::Yes)
            m_saved->Save();
        m_kept = search;
    }
    if (search.isLimited && search.categories.isEmpty() && search.folders.isEmpty()) {
        if (MirellMessageBox(window(), Str(1339), MessageButtons::YesNo, MessageIcon::Question) != MessageAnswer::Yes)
            return;
        search.isLimited = false;
    }
    {
        const auto options = m_browser.GetOptions()->Get<orv::CSearchOptions>().Lock();
        options->searchQuickFlags = static_cast<int>(search.textOptions);
        options->searchType = search.isLimited;
        options->searchBasicFlags = search.withSubcategories | search.withSubfolders << 1;
    }
    m_quick->RememberTexts();
    m_threads.QuitAll(false);
    m_threads.Start(QStringLiteral("Prepare search"),
        [this, port = m_port, search, name = m_saved->GetName(), text = Describe(search),
            data = m_browser.GetDataManager()](auto& quit) {
            const CatalogQuery query = MakeCatalogQuery(search, *data);
            if (!quit.IsQuitRequested())
                port.Post(
                    [this, query, text, pane = std::make_shared<CSearchPaneState>(CSearchPaneState{name, search})] {
                        m_browser.OnSearchSelected(query, text);
                        m_browser.GetViewFilter()->SetSearchPane(pane);
                    });
        });
}

void CSearchMainWnd::FollowHistory()
{
    if (const auto pane = m_browser.GetViewFilter()->GetState().searchPane) {
        m_saved->SelectName(pane->name);
        SetSearch(pane->search);
    }
}

QString CSearchMainWnd::Describe(const SavedSearch& search) const
{
    if (const QString name = m_saved->GetName(); !name.isEmpty())
        return name;
    QStringList parts{search.words.join(u' '), search.fileMask};
    for (const CSearchProperty& rule : search.rules)
        parts.append(rule.GetDisplayName());
    parts.removeAll(QString());
    return parts.join(QStringLiteral(", "));
}

void CSearchMainWnd::OnSavedSearchNews(const SavedSearchUT& news)
{
    switch (news.action) {
    case SavedSearchUT::Action::Renamed: {
        const bool wasChosen = m_saved->GetName() == news.name;
        m_saved->RefillList();
        if (wasChosen)
            m_saved->SelectName(news.newName);
        break;
    }
    case SavedSearchUT::Action::Deleted:
        m_saved->RefillList();
        break;
    case SavedSearchUT::Action::Open:
        m_saved->LoadSearch(news.name);
        break;
    case SavedSearchUT::Action::New:
        m_saved->SelectName({});
        SetSearch({});
        break;
    default:
        break;
    }
}
