#include "Products/Mirell/Sync/Windows/CSyncSchedulePane.h"

#include "Common/Utils/Format.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Sync/Windows/DoWaiting.h"

#include <QComboBox>
#include <QLocale>
#include <QTimeEdit>

using orv::Str;
using Every = SyncSchedule::Every;

namespace {

constexpr int LabelWidth = 110, ByHand = -1, LastCertainDay = 28;

} // namespace

CSyncSchedulePane::CSyncSchedulePane(const std::optional<SyncSchedule>& schedule)
    : CFormPage(LabelWidth)
    , m_every(new QComboBox)
    , m_day(new QComboBox)
    , m_time(new QTimeEdit)
{
    m_every->addItem(Str(271120, "When I start it"), ByHand);
    m_every->addItem(Str(271121, "Every day"), int(Every::Day));
    m_every->addItem(Str(271122, "Every week"), int(Every::Week));
    m_every->addItem(Str(271123, "Every month"), int(Every::Month));
    m_time->setDisplayFormat(orv::GetDateTimePattern(orv::DateTimePart::Time));
    AddRow(Str(271124, "Runs"), m_every);
    AddRow(Str(271125, "Day"), m_day);
    AddRow(Str(271126, "Time"), m_time);
    AddNote(Str(271127, "What was missed while the computer was off is caught up on."));
    const SyncSchedule shown = schedule.value_or(SyncSchedule());
    m_every->setCurrentIndex(m_every->findData(schedule ? int(shown.every) : ByHand));
    m_time->setTime(shown.time);
    ShowDays(shown.day);
    connect(m_every, &QComboBox::currentIndexChanged, this, [this] { ShowDays(1); });
}

void CSyncSchedulePane::ShowDays(int chosen)
{
    const int every = m_every->currentData().toInt();
    m_day->clear();
    if (every == int(Every::Week))
        for (int day = 1; day <= 7; ++day)
            m_day->addItem(QLocale().dayName(day), day);
    if (every == int(Every::Month)) {
        for (int day = 1; day <= LastCertainDay; ++day)
            m_day->addItem(QString::number(day), day);
        m_day->addItem(Str(271128, "The last one"), SyncSchedule::LastDay);
    }
    m_day->setCurrentIndex(std::max(0, m_day->findData(chosen)));
    m_day->setEnabled(m_day->count() > 0);
    m_time->setEnabled(every != ByHand);
}

std::optional<SyncSchedule> CSyncSchedulePane::Get() const
{
    const int every = m_every->currentData().toInt();
    if (every == ByHand)
        return {};
    return SyncSchedule{Every(every), m_day->count() > 0 ? m_day->currentData().toInt() : 1, m_time->time()};
}

bool ApplySyncSchedule(QWidget* owner, const QString& name, const std::optional<SyncSchedule>& schedule)
{
    return DoWaiting(owner, [&]() -> SyncChange {
        if (schedule)
            return {SetSyncSchedule(name, *schedule) ? QString() : Str(48, "The task scheduler couldn't be started.")};
        return {RemoveSyncSchedule(name) ? QString() : Str(271129, "The timer couldn't be removed.")};
    });
}

bool EditSyncSchedule(QWidget* owner, const QString& name)
{
    constexpr int width = 420;
    CMirellDialog dialog(owner, name, width);
    auto* const pane = new CSyncSchedulePane(GetSyncSchedule(name));
    dialog.Body()->addWidget(pane);
    dialog.SetAction(Str(143217, "Save"));
    return dialog.exec() == QDialog::Accepted && ApplySyncSchedule(owner, name, pane->Get());
}
