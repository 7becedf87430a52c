#include "Products/Mirell/Calendar/CCalendarView.h"

#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Look.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Calendar/CCalendarDateInfoCache.h"
#include "Products/Mirell/Calendar/CEventsListCtrl.h"
#include "Products/Mirell/Calendar/Commands.h"
#include "Products/Mirell/Chrome/CMirellStatusBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/Shell/Commands.h"
#include "Products/Mirell/Shell/Services.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMenu>
#include <QPushButton>
#include <QStackedWidget>
#include <QToolButton>

using namespace Qt::StringLiterals;
using orv::CCalendarViewOptions;
using orv::Str;
using orv::TextId;

namespace {

struct Mode {
    CalendarMode mode;
    int name;
    orv::Option<QString> CCalendarViewOptions::*place; // the first date that it showed last
};
constexpr Mode s_modes[] = {
    {CalendarMode::Year, TextId(2994, "Years"), &CCalendarViewOptions::calendarYearTime},
    {CalendarMode::Month, TextId(2995, "Months"), &CCalendarViewOptions::calendarMonthTime},
    {CalendarMode::Day, TextId(2996, "Days"), &CCalendarViewOptions::calendarDayTime},
    {CalendarMode::PhotoMonth, TextId(1113, "Month with thumbnails"), &CCalendarViewOptions::calendarMonthExpandedTime},
};
constexpr int s_leastHeight = 164; // six weeks that can be read, also on a small screen
constexpr QStringView s_placeFormat = u"yyyyMMddHHmmss";

// From the widest view to the closest, as the wheel goes through them.
constexpr CalendarMode s_wheelOrder[]
    = {CalendarMode::Events, CalendarMode::Year, CalendarMode::Month, CalendarMode::Day, CalendarMode::PhotoMonth};

QString NameOf(CalendarMode mode)
{
    const auto found = std::ranges::find(s_modes, mode, &Mode::mode);
    return found == std::end(s_modes) ? Str(2993, "Events") : Str(found->name);
}

} // namespace

CCalendarView::CCalendarView(IBrowser& browser)
    : m_browser(browser)
    , m_counts(new CCalendarCache(browser, this))
    , m_choice(new CCalendarChoice(browser, this))
    , m_days(Service<CCalendarDateInfoCache>())
    , m_pictures(new CCalendarPictures(*browser.GetDataManager(), *m_counts, m_days, this))
    , m_views(new QStackedWidget)
    , m_optionsWatch(browser, [this] {
        for (const auto& [mode, grid] : m_grids)
            grid->ApplyOptions();
    })
{
    const CalendarParts parts{browser, *m_counts, *m_choice, *m_pictures, m_days};
    m_events = new CEventsListCtrl(parts, m_views);
    m_views->addWidget(m_events);
    connect(m_events, &GroupingListView::ZoomRequested, this, [this](int steps) { StepMode(steps); });
    for (const Mode& mode : s_modes) {
        auto* const grid = new CCalendarGrid(mode.mode, parts, m_views);
        m_views->addWidget(grid);
        m_grids.emplace_back(mode.mode, grid);
        if (const QDateTime place = QDateTime::fromString(
                (*browser.GetOptions()->Get<CCalendarViewOptions>().Lock()).*mode.place, s_placeFormat);
            place.isValid())
            grid->ShowFrom(ToHour(place.date(), place.time().hour()));
        connect(grid, &CCalendarGrid::Scrolled, this, &CCalendarView::ShowTitle);
        connect(grid, &CCalendarGrid::Opened, this, &CCalendarView::Open);
        connect(grid, &CCalendarGrid::ModeWheeled, this, &CCalendarView::StepMode);
    }
    auto* column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(0);
    column->addWidget(MakeBar());
    column->addWidget(m_views, 1);
    m_views->setMinimumHeight(s_leastHeight);
    column->addWidget(MakeFoot());
    connect(m_counts, &CCalendarCache::Changed, this, &CCalendarView::ShowChosen);
    connect(m_choice, &CCalendarChoice::Changed, this, &CCalendarView::ShowChosen);
    if (m_days)
        connect(m_days, &CCalendarDateInfoCache::Failed, this, [this](const QString& sentence) {
            if (isVisible())
                m_browser.GetFrameWnd()->StatusBar()->ShowNotice(sentence);
        });
    On(
        Cmd::Rename, [this] { m_events->BeginLabelEdit(m_events->GetFocusRow()); },
        [this](CmdUI& ui) {
            ui.text = Str(169125, "&Describe this day");
            ui.enabled = m_mode == CalendarMode::Events && m_events->Layout().Locate(m_events->GetFocusRow()).IsItem();
        });
    m_choice->DescribeView = [this] {
        return std::make_shared<const CalendarViewState>(CalendarViewState{m_mode, m_events->GetFoldedMonths()});
    };
    connect(m_choice, &CCalendarChoice::ReturnedTo, this, [this](const CCalendarChoice::View& view) {
        m_events->FoldMonths(view->foldedMonths);
        ShowMode(view->mode);
    });
    const int mode = browser.GetOptions()->Get<CCalendarViewOptions>()->calendarViewMode;
    ShowMode(mode >= 0 && mode <= 4 ? static_cast<CalendarMode>(mode) : CalendarMode::PhotoMonth);
}

CCalendarView::~CCalendarView()
{
    KeepPlaces();
}

QWidget* CCalendarView::MakeBar()
{
    auto* bar = new QWidget;
    auto* row = new QHBoxLayout(bar);
    row->setContentsMargins(8, 6, 8, 4);
    row->setSpacing(2);
    m_title = TextButton({}, {});
    m_title->setFont(Look::Strong());
    m_title->setContextMenuPolicy(Qt::CustomContextMenu);
    connect(m_title, &QToolButton::clicked, this, [this] {
        if (CCalendarGrid* const grid = GetGrid(m_mode); grid && grid->IsSingle())
            grid->ChooseCell(grid->GetFirst());
    });
    connect(m_title, &QWidget::customContextMenuRequested, this, [this](QPoint at) {
        if (CCalendarGrid* const grid = GetGrid(m_mode))
            grid->ShowJumpList(grid->GetFirst(), m_title->mapToGlobal(at));
    });
    m_previous = IconButton(u"chevron-left"_s, Str(169108, "Earlier"), 24, 12);
    m_next = IconButton(u"chevron-right"_s, Str(169109, "Later"), 24, 12);
    for (const auto& [button, direction] : {std::pair(m_previous, -1), {m_next, 1}})
        connect(button, &QToolButton::clicked, this, [this, direction = direction] {
            if (CCalendarGrid* const grid = GetGrid(m_mode))
                grid->Scroll(direction);
        });
    m_modeButton = PushButton({});
    m_modeButton->setToolTip(Str(12236, "Choose a calendar view"));
    m_modeButton->setMenu(new QMenu(m_modeButton));
    connect(m_modeButton->menu(), &QMenu::aboutToShow, this, &CCalendarView::FillModeMenu);
    row->addWidget(m_title);
    row->addStretch();
    row->addWidget(m_previous);
    row->addWidget(m_next);
    row->addWidget(m_modeButton);
    return bar;
}

// What is chosen, between the ways to the next pictures.
QWidget* CCalendarView::MakeFoot()
{
    auto* foot = new QWidget;
    auto* row = new QHBoxLayout(foot);
    row->setContentsMargins(8, 2, 8, 4);
    QToolButton* const previous = IconButton(u"skip-start"_s, Str(2378, "Previous date with files"), 24, 14);
    QToolButton* const next = IconButton(u"skip-end"_s, Str(2379, "Next date with files"), 24, 14);
    connect(previous, &QToolButton::clicked, this, [this] { StepToPictures(-1); });
    connect(next, &QToolButton::clicked, this, [this] { StepToPictures(1); });
    m_chosen = Note({});
    m_chosen->setWordWrap(false);
    m_chosen->setAlignment(Qt::AlignCenter);
    m_chosen->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    row->addWidget(previous);
    row->addWidget(m_chosen, 1);
    row->addWidget(next);
    return foot;
}

void CCalendarView::FillModeMenu()
{
    QMenu& menu = *m_modeButton->menu();
    menu.clear();
    CommandActions& actions = m_browser.GetFrameWnd()->Actions();
    for (const int command : {Cmd::CalendarEvents, Cmd::CalendarYears, Cmd::CalendarMonths, Cmd::CalendarDays,
             Cmd::CalendarPhotoMonth, 0, Cmd::CalendarByDateTaken, Cmd::CalendarByCatalogDate,
             Cmd::CalendarByDateModified, Cmd::CalendarByDateCreated, 0, Cmd::CalendarCombines, Cmd::CalendarOptions})
        if (command)
            menu.addAction(actions.Get(command));
        else
            menu.addSeparator();
    actions.UpdateUI();
}

CCalendarGrid* CCalendarView::GetGrid(CalendarMode mode) const
{
    const auto found = std::ranges::find(m_grids, mode, &std::pair<CalendarMode, CCalendarGrid*>::first);
    return found == m_grids.end() ? nullptr : found->second;
}

void CCalendarView::ShowMode(CalendarMode mode)
{
    const bool hadFocus = m_views->isAncestorOf(focusWidget()) || hasFocus();
    m_mode = mode;
    m_browser.GetOptions()->Get<CCalendarViewOptions>()->calendarViewMode = static_cast<int>(mode);
    CCalendarGrid* const grid = GetGrid(mode);
    QWidget* const view = grid ? static_cast<QWidget*>(grid) : m_events;
    m_views->setCurrentWidget(view);
    setFocusProxy(view);
    if (hadFocus)
        view->setFocus();
    if (grid && !m_choice->Get().IsEmpty())
        grid->Reveal(*m_choice->Get().begin());
    else if (!grid)
        m_events->RevealChosen();
    m_modeButton->setText(mode == CalendarMode::PhotoMonth ? Str(169127, "Pictures") : NameOf(mode));
    ShowTitle();
}

void CCalendarView::ShowTitle()
{
    const CCalendarGrid* const grid = GetGrid(m_mode);
    m_title->setVisible(grid && grid->IsSingle());
    m_previous->setVisible(grid);
    m_next->setVisible(grid);
    if (!grid)
        return;
    const CalendarHour cell = grid->GetFirst();
    m_title->setText(grid->GetTitle(cell));
    m_title->setToolTip(DescribeCount(grid->CountFiles(cell)) + u'\n'
        + Str(169107, "Click: choose all of it. Right click: go to another one"));
}

void CCalendarView::ShowChosen()
{
    int files = 0;
    for (const CalendarRange& range : m_choice->Get())
        files += m_counts->GetCount(range);
    m_chosen->setText(m_choice->Get().IsEmpty() ? QString() : DescribeCount(files));
}

void CCalendarView::StepToPictures(int direction)
{
    if (m_counts->GetState() == CCalendarCache::State::Reading) { // the command has just opened the pane
        connect(
            m_counts, &CCalendarCache::Changed, this, [this, direction] { StepToPictures(direction); },
            Qt::SingleShotConnection);
        return;
    }
    if (CCalendarGrid* const grid = GetGrid(m_mode))
        return grid->StepToPictures(direction);
    GetGrid(CalendarMode::Month)->StepToPictures(direction); // by days, too
    m_events->RevealChosen();
}

void CCalendarView::Open(const CalendarRange& part)
{
    if (m_mode == CalendarMode::Day)
        return;
    ShowMode(m_mode == CalendarMode::Year ? CalendarMode::Month : CalendarMode::Day);
    GetGrid(m_mode)->Reveal(part);
}

void CCalendarView::StepMode(int direction)
{
    const auto now = std::ranges::find(s_wheelOrder, m_mode) - std::begin(s_wheelOrder);
    constexpr auto count = std::ssize(s_wheelOrder);
    ShowMode(s_wheelOrder[(now + (direction > 0 ? 1 : -1) + count) % count]);
}

void CCalendarView::KeepPlaces() const
{
    const auto options = m_browser.GetOptions()->Get<CCalendarViewOptions>().Lock();
    for (const Mode& mode : s_modes) {
        const CalendarHour first = GetGrid(mode.mode)->GetFirst();
        (*options).*mode.place = QDateTime(ToDate(first), QTime(HourOfDay(first), 0)).toString(s_placeFormat);
    }
}

void CCalendarView::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    m_counts->SetShown(true);
}

void CCalendarView::hideEvent(QHideEvent* event)
{
    QWidget::hideEvent(event);
    m_counts->SetShown(false);
}
