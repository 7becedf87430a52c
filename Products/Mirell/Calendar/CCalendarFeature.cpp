// CCalendarFeature: the calendar pane of the Manage window, and its page of the options.
#include "Common/Metadata/Fields.h"
#include "Common/Settings/ModeOptions.h"
#include "Common/ThemeLib/Widgets.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Calendar/CCalendarDateInfoCache.h"
#include "Products/Mirell/Calendar/CCalendarView.h"
#include "Products/Mirell/Calendar/Commands.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"
#include "Products/Mirell/Chrome/CModeFrameWnd.h"
#include "Products/Mirell/OptionsDialog/COptionsDlgTemplate.h"
#include "Products/Mirell/OptionsDialog/OptionsPages.h"
#include "Products/Mirell/Shell/COptionsWatch.h"
#include "Products/Mirell/Shell/IManageFeature.h"
#include "Products/Mirell/Shell/ManagePane.h"
#include "Products/Mirell/Shell/Services.h"
#include "Products/Mirell/ViewFilter/CViewFilter.h"

#include <QLocale>

using orv::CCalendarViewOptions;
using orv::Str;

namespace {

// The date that places a picture: a group of fields, and the field.
constexpr struct {
    int command, group, field;
} s_dates[] = {
    {Cmd::CalendarByDateTaken, 8, MDSF_EXIF_DATETIMEORIGINAL},
    {Cmd::CalendarByCatalogDate, 2, MDSF_DB_DATE},
    {Cmd::CalendarByDateModified, 1, MDSF_FILE_MODIFIED},
    {Cmd::CalendarByDateCreated, 1, MDSF_FILE_CREATED},
};

class CCalendarFeature : public IManageFeature {
public:
    explicit CCalendarFeature(IManageHost& host);
    void SetPaused(bool paused) override
    {
        if (m_view)
            m_view->SetPaused(paused);
    }

private:
    // Opens the pane when it isn't seen.
    CCalendarView& GetView()
    {
        CMirellDockingControlBar* const pane = m_host.GetFrameWnd()->Pane(Cmd::CalendarPane);
        pane->EnsureContent(); // it may hide at the edge of the window
        pane->ShowAndActivate();
        return *m_view;
    }

    // What the chosen dates mean has changed.
    void ApplyOptions();

    IManageHost& m_host;
    QPointer<CCalendarView> m_view;
    std::pair<int, bool> m_meaning = GetMeaning(); // of a date: the field, and for which files
    COptionsWatch m_optionsWatch{m_host, [this] { ApplyOptions(); }};

    [[nodiscard]] std::pair<int, bool> GetMeaning() const
    {
        const auto options = m_host.GetOptions()->Get<CCalendarViewOptions>().Lock();
        return {options->calendarTagName, options->calendarUseFileListFilters};
    }
};

CCalendarFeature::CCalendarFeature(IManageHost& host)
    : m_host(host)
{
    host.AddPane({.id = Cmd::CalendarPane,
        .goTo = Cmd::GoToCalendar,
        .place = {Qt::LeftDockWidgetArea, 0, PanePlace::Closed},
        .rank = 40,
        .size = {0, 290},
        .content = [this] { return m_view = new CCalendarView(m_host); },
        .focus = FocusPaneId::Calendar,
        .target = [this]() -> CommandTarget* { return m_view; },
        .taskContext = [] { return "Calendar"; },
        .helpTopic = Topic::Calendar});

    for (const auto& [command, mode] : {std::pair(Cmd::CalendarEvents, CalendarMode::Events),
             {Cmd::CalendarYears, CalendarMode::Year}, {Cmd::CalendarMonths, CalendarMode::Month},
             {Cmd::CalendarDays, CalendarMode::Day}, {Cmd::CalendarPhotoMonth, CalendarMode::PhotoMonth}})
        On(
            command, [this, mode = mode] { GetView().ShowMode(mode); },
            [this, mode = mode](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = m_view && m_view->isVisible() && m_view->GetMode() == mode;
            });
    On(Cmd::CalendarOptions, [this] { ShowOptions(m_host, OptionsPage::Calendar); });
    On(Cmd::CalendarPreviousDate, [this] { GetView().StepToPictures(-1); });
    On(Cmd::CalendarNextDate, [this] { GetView().StepToPictures(1); });

    const auto options = [this] { return m_host.GetOptions()->Get<CCalendarViewOptions>(); };
    for (const auto& date : s_dates)
        On(
            date.command,
            [this, options, &date] {
                if (options()->calendarTagName == date.field)
                    return;
                options()->calendarGroupName = date.group;
                options()->calendarTagName = date.field;
                m_host.OnOptionsUpdated(OptionsChanged::Calendar, false);
            },
            [options, &date](CmdUI& ui) {
                ui.checkable = true;
                ui.checked = options()->calendarTagName == date.field;
            });
    OnToggle(
        Cmd::CalendarCombines, [options]() -> bool { return options()->calendarCombines; },
        [options](bool on) { options()->calendarCombines = on; });
}

void CCalendarFeature::ApplyOptions()
{
    if (const auto meaning = GetMeaning(); std::exchange(m_meaning, meaning) != meaning)
        if (CViewFilter& filter = *m_host.GetViewFilter(); !filter.GetState().calendarRanges.empty())
            filter.FilterAgain();
}

void FillPage(COptionsDlgTemplate& page)
{
    std::vector<COptionsDlgTemplate::Choice> days{{Str(169110, "As usual in your language"), -1}};
    for (int day = 0; day < 7; ++day)
        days.push_back({QLocale().standaloneDayName(day == 0 ? 7 : day), day});
    page.AddChoice(Str(169111, "The week begins on"), page.Bind(&CCalendarViewOptions::calendarStartOfWeek), days);
    page.AddRadios(Str(169112, "Clock"), AsNumber(page.Bind(&CCalendarViewOptions::calendarUse24HourClock)),
        {{Str(169113, "As usual in your language"), 0}, {Str(169114, "24 hours"), 1}});

    const auto group = page.Bind(&CCalendarViewOptions::calendarGroupName);
    const auto field = page.Bind(&CCalendarViewOptions::calendarTagName);
    page.AddRadios(Str(169115, "Pictures stand at"),
        {field.get,
            [=](int chosen) {
                field.set(chosen);
                for (const auto& date : s_dates)
                    if (date.field == chosen)
                        group.set(date.group);
            }},
        {{Str(169116, "Date taken"), MDSF_EXIF_DATETIMEORIGINAL}, {Str(169117, "The catalog's date"), MDSF_DB_DATE},
            {Str(169118, "Date modified"), MDSF_FILE_MODIFIED}, {Str(169119, "Date created"), MDSF_FILE_CREATED}});
    page.AddRadios(Str(169122, "It shows"), AsNumber(page.Bind(&CCalendarViewOptions::calendarUseFileListFilters)),
        {{Str(169123, "Pictures and videos"), 0}, {Str(169124, "The kinds of files that the list shows"), 1}});
}

} // namespace

void JoinCalendar()
{
    AddService<CCalendarDateInfoCache>(ServiceStart::OnDemand);
    AddManageFeature<CCalendarFeature>();
    AddOptionsPage(OptionsPage::Calendar, FillPage);
}
