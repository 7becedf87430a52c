#include "Products/Mirell/Search/CSearchMainWnd.h"

#include "Common/Catalog/Model/CCatalogAnswers.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/CSearchOptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Controls/CPropsGroup.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/MirellMessageBox.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Search/CSavedSearchWnd.h"
#include "Products/Mirell/Search/CSearchBasicDlg.h"
#include "Products/Mirell/Search/CSearchQuickDlg.h"
#include "Products/Mirell/SearchRules/CSearchAdvancedDlg.h"
#include "Products/Mirell/SearchRules/CSearchPreScanDlg.h"
#include "Products/Mirell/SearchRules/SavedSearchUT.h"
#include "Products/Mirell/Shell/IBrowser.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"
#include "Products/Mirell/ViewFilter/ListingNotice.h"

#include <QFrame>
#include <QKeyEvent>
#include <QPushButton>
#include <QScrollArea>
#include <QVBoxLayout>

using orv::Str;
using orv::TextId;

CSearchMainWnd::CSearchMainWnd(IBrowser& browser, QWidget* parent)
    : QWidget(parent)
    , m_browser(browser)
    , m_saved(new CSavedSearchWnd(
          browser, [this] { return GetSearch(); }, this))
    , m_quick(new CSearchQuickDlg(this))
    , m_basic(new CSearchBasicDlg(browser, this))
    , m_advanced(new CSearchAdvancedDlg(*browser.GetDataManager(), RuleLayout::ValuesBelow, this))
{
    auto* content = new QWidget;
    auto* column = new QVBoxLayout(content);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(0);
    const int open = browser.GetOptions()->Get<orv::CSearchOptions>()->searchPaneFlags;
    for (const auto& [title, part] : std::initializer_list<std::pair<int, QWidget*>>{{TextId(1237, "Search"), m_quick},
             {TextId(1238, "Categories and folders"), m_basic}, {TextId(1239, "Properties"), m_advanced}}) {
        auto* group = new CPropsGroup(Str(title));
        group->Body()->setContentsMargins(Look::PaneMargin, Look::Step, Look::PaneMargin, 6);
        group->Body()->addWidget(part);
        group->layout()->setContentsMargins(0, Look::Step, 0, 0);
        static_cast<QVBoxLayout*>(group->layout())->addSpacing(Look::Step);
        group->layout()->addWidget(Divider());
        group->SetOpen(open >> m_groups.size() & 1);
        column->addWidget(group);
        m_groups.push_back(group);
        connect(group, &CPropsGroup::OpenChanged, this,
            [this] { m_browser.GetOptions()->Get<orv::CSearchOptions>()->searchPaneFlags = GetOpenGroups(); });
    }
    column->addStretch();
    auto* scroll = new QScrollArea;
    scroll->setWidget(content);
    scroll->setWidgetResizable(true);
    scroll->setFocusPolicy(Qt::NoFocus);
    scroll->setFrameShape(QFrame::NoFrame);
    scroll->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);

    auto* all = new QVBoxLayout(this);
    all->setContentsMargins(0, 0, 0, 0);
    all->setSpacing(0);
    m_saved->setContentsMargins(Look::PaneMargin, 8, 8, 4);
    all->addWidget(m_saved);
    all->addWidget(scroll, 1);
    all->addWidget(Divider());
    all->addWidget(MakeButtons());
    setFocusProxy(m_quick);
    m_advanced->setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Maximum);

    SavedSearch start;
    {
        const auto options = browser.GetOptions()->Get<orv::CSearchOptions>().Lock();
        start.textOptions = static_cast<uint32_t>(static_cast<int>(options->searchQuickFlags));
        start.isLimited = options->searchType != 0;
        start.withSubcategories = options->searchBasicFlags & 1;
        start.withSubfolders = options->searchBasicFlags & 2;
        start.catalogOnly = options->searchFastDBSearch;
    }
    SetSearch(start);
    connect(m_saved, &CSavedSearchWnd::Loaded, this, &CSearchMainWnd::SetSearch);
    connect(browser.GetViewFilter(), &CViewFilter::StateChanged, this, &CSearchMainWnd::FollowHistory);
    connect(m_saved, &CSavedSearchWnd::Saved, this, [this] {
        m_kept = GetSearch();
        m_isChanged = false;
    });
    connect(m_quick, &CSearchQuickDlg::ScopeChanged, this, &CSearchMainWnd::ShowScope);
    connect(m_basic, &CSearchBasicDlg::TakeSelectedClicked, this, &CSearchMainWnd::UseWhatIsSelected);
}

CSearchMainWnd::~CSearchMainWnd()
{
    m_port.Close();
    m_threads.QuitAll(true);
    KeepOptions();
}

QWidget* CSearchMainWnd::MakeButtons()
{
    auto* band = new QWidget;
    auto* row = new QHBoxLayout(band);
    row->setContentsMargins(Look::PaneMargin, 10, Look::PaneMargin, 10);
    row->setSpacing(6);
    QPushButton* clear = PushButton(Str(123040, "Clear"));
    m_stop = PushButton(Str(123041, "Stop"));
    m_search = PushButton(Str(123042, "Search"), ButtonKind::Default);
    m_search->setAutoDefault(false); // outside a dialog it would lose its accent with the focus
    row->addWidget(clear);
    row->addStretch();
    row->addWidget(m_stop);
    row->addWidget(m_search);
    connect(clear, &QPushButton::clicked, this, &CSearchMainWnd::Clear);
    connect(m_stop, &QPushButton::clicked, this, [this] { m_browser.OnBrowseCancelled(); });
    connect(m_search, &QPushButton::clicked, this, &CSearchMainWnd::StartSearch);
    const auto showState = [this, filter = m_browser.GetViewFilter()] {
        const bool searching = filter->IsBrowsing() && filter->GetState().mode == ViewFilterMode::Search;
        const bool hasFocus = m_search->hasFocus() || m_stop->hasFocus();
        QPushButton* usable = searching ? m_stop : m_search;
        usable->setEnabled(true);
        usable->show();
        if (hasFocus)
            usable->setFocus();
        m_stop->setVisible(searching);
        m_search->setEnabled(!searching);
    };
    connect(m_browser.GetViewFilter(), &CViewFilter::BrowsingChanged, this, showState);
    connect(m_browser.GetViewFilter(), &CViewFilter::StateChanged, this, showState);
    showState();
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
    m_isChanged = false;
    ShowScope();
}

// Categories and folders only matter to a search that is limited to them.
void CSearchMainWnd::ShowScope()
{
    m_groups[1]->setVisible(GetSearch().isLimited);
}

void CSearchMainWnd::Clear()
{
    if (MirellMessageBox(window(), Str(1323, "Clear all search settings?"), MessageButtons::OkCancel,
            MessageIcon::Question, {.action = Str(123040, "Clear"), .defaultAnswer = MessageAnswer::Cancel})
        == MessageAnswer::Ok)
        Reset();
}

void CSearchMainWnd::Reset()
{
    m_isEditing = false;
    m_saved->SelectName({});
    SetSearch({});
}

// How words are compared stays as people set it.
void CSearchMainWnd::BeginInWindow()
{
    const SavedSearch before = GetSearch();
    Reset();
    SetSearch({.textOptions = before.textOptions, .catalogOnly = before.catalogOnly});
    m_quick->SetLimited(UseWhatIsSelected());
    m_groups[0]->SetOpen(true);
    m_groups[1]->SetOpen(true);
}

// Dates become a rule, in the place of the one that came so before.
bool CSearchMainWnd::UseWhatIsSelected()
{
    std::vector<CSearchProperty> rules = m_advanced->GetRules();
    if (const auto taken = std::exchange(m_takenDates, {}))
        std::erase(rules, *taken);
    if (const auto& dates = m_browser.GetViewFilter()->GetState().calendarRanges; !dates.empty()) {
        CSearchProperty& rule = rules.emplace_back(
            METADATA_TAG(m_browser.GetOptions()->Get<orv::CCalendarViewOptions>()->calendarTagName));
        rule.oper = typQueryPhraseOper::Between;
        rule.dates = {dates.front().first, dates.back().last};
        m_takenDates = rule;
        m_groups[2]->SetOpen(true);
    }
    m_advanced->SetRules(rules);
    return m_basic->FillFromBrowser();
}

void CSearchMainWnd::KeepOptions() const
{
    const SavedSearch search = GetSearch();
    const auto options = m_browser.GetOptions()->Get<orv::CSearchOptions>().Lock();
    options->searchQuickFlags = static_cast<int>(search.textOptions);
    options->searchType = search.isLimited;
    options->searchBasicFlags = search.withSubcategories | search.withSubfolders << 1;
    options->searchFastDBSearch = search.catalogOnly;
}

// Searching

void CSearchMainWnd::keyPressEvent(QKeyEvent* event)
{
    if (event->key() != Qt::Key_Return && event->key() != Qt::Key_Enter)
        QWidget::keyPressEvent(event);
    else if (auto* button = qobject_cast<QAbstractButton*>(focusWidget()); button && !button->isCheckable())
        button->click();
    else
        StartSearch();
}

bool CSearchMainWnd::OfferToSave()
{
    const bool hasName = !m_saved->GetName().isEmpty(), isEditing = std::exchange(m_isEditing, false);
    if ((!hasName && !isEditing) || std::exchange(m_kept, GetSearch()) == m_kept)
        return false;
    const bool isSaved
        = MirellMessageBox(window(),
              Str(hasName ? TextId(21566, "Save the changes to this search?") : TextId(21567, "Save this search?")),
              MessageButtons::YesNo, MessageIcon::Question,
              {.action = Str(21013, "Save"), .refusal = Str(129020, "Don't save")})
            == MessageAnswer::Yes
        && m_saved->Save();
    m_isChanged = !isSaved;
    if (!isSaved || !isEditing)
        return false;
    const SavedSearchUT news(SavedSearchUT::Action::Saved, m_saved->GetName());
    m_browser.Notify(&news);
    m_browser.OnCategoriesSelected({.savedSearches = {news.name}});
    return true;
}

void CSearchMainWnd::StartSearch()
{
    if (OfferToSave())
        return;
    if (const SavedSearch asked = GetSearch();
        asked.isLimited && asked.categories.isEmpty() && asked.folders.isEmpty()) {
        if (MirellMessageBox(window(), Str(1339, "No folders or categories are chosen."), MessageButtons::OkCancel,
                MessageIcon::Question, {.action = Str(123042, "Search")})
            != MessageAnswer::Ok)
            return;
        m_quick->SetLimited(false);
    }
    if (!m_advanced->ConfirmEmptyRules())
        return;
    KeepOptions();
    m_quick->RememberTexts();
    const auto pane = std::make_shared<const CSearchPaneState>(
        CSearchPaneState{m_saved->GetName(), GetSearch(), GetOpenGroups(), m_isChanged});
    const QString text = Describe();
    m_threads.QuitAll(false);
    m_threads.Start(QStringLiteral("Prepare search"),
        [this, port = m_port, pane, text, data = m_browser.GetDataManager()](auto& quit) {
            const CCatalogAnswers answers;
            const CatalogQuery query = MakeCatalogQuery(pane->search, *data);
            port.Post([this, pane, text, query, isComplete = answers.AreComplete(), stop = quit.GetStopToken()] {
                if (stop.stop_requested())
                    return;
                if (!isComplete) // its categories seem to be gone
                    return ShowListingNotice(m_browser, Str(29726, "MirellDesk couldn't connect to the catalog."));
                if (!pane->search.catalogOnly)
                    CSearchPreScanDlg::Scan(m_browser, query);
                m_browser.OnSearchSelected(query, text);
                m_shown = pane;
                m_browser.GetViewFilter()->SetSearchPane(pane);
            });
        });
}

int CSearchMainWnd::GetOpenGroups() const
{
    int flags = 0;
    for (size_t i = 0; i < m_groups.size(); ++i)
        flags |= m_groups[i]->IsOpen() << i;
    return flags;
}

void CSearchMainWnd::FollowHistory()
{
    const auto pane = m_browser.GetViewFilter()->GetState().searchPane;
    if (std::exchange(m_shown, pane) == pane || !pane) // what people have typed since then stays
        return;
    m_saved->SelectName(pane->name);
    SetSearch(pane->search);
    m_isChanged = pane->isChanged;
    for (size_t i = 0; i < m_groups.size(); ++i)
        m_groups[i]->SetOpen(pane->openGroups >> i & 1);
}

// "sea, Rating is at least 3, in Town"
QString CSearchMainWnd::Describe() const
{
    if (const QString name = m_saved->GetName(); !name.isEmpty() && !m_isChanged)
        return name;
    const SavedSearch search = GetSearch();
    QStringList parts = QStringList{search.words.join(u' '), search.fileMask} + m_advanced->DescribeRules();
    if (search.isLimited)
        parts.append(Str(123074, "in %1").arg(m_basic->GetNames().join(u", ")));
    parts.removeAll(QString());
    return parts.join(QStringLiteral(", "));
}

// They have become private, which their names are, too.
void CSearchMainWnd::ForgetFolders(const std::function<bool(const QString& path)>& goes)
{
    m_browser.GetViewFilter()->ForgetSearches(goes); // which would bring them back
    SavedSearch search = GetSearch();
    if (search.folders.removeIf(goes) == 0)
        return;
    m_basic->ReadFrom(search);
    m_kept.folders.removeIf(goes); // so are the saved searches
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
        Reset();
        m_isEditing = true;
        break;
    default:
        break;
    }
}
