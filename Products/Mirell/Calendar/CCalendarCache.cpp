#include "Products/Mirell/Calendar/CCalendarCache.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Catalog/Model/CMetadataHandler.h"
#include "Common/Catalog/Records/CatalogChange.h"
#include "Common/Settings/CFileListOptions.h"
#include "Common/Settings/COptions.h"
#include "Common/Settings/ModeOptions.h"
#include "Products/Mirell/Shell/Broadcasts.h"
#include "Products/Mirell/Shell/IBrowser.h"

#include <QElapsedTimer>

using namespace Qt::StringLiterals;
using Request = CDatabaseRequestManager;

namespace {

constexpr int s_restMs = 700, s_restPerWork = 10, s_askAgainMs = 5000;

CalendarQuestion MakeQuestion(orv::COptions& options)
{
    const auto calendar = options.Get<orv::CCalendarViewOptions>().Lock();
    const auto list = options.Get<orv::CFileListOptions>().Lock();
    CalendarQuestion question{calendar->calendarTagName, list->showOrphanFiles, {}};
    if (!calendar->calendarUseFileListFilters) {
        question.kinds = {u"Image"_s, u"Media"_s};
    } else if (!list->showAllFiles) {
        question.kinds.emplace();
        for (const auto& [name, isShown] : {std::pair(u"Image"_s, list->showImageFiles.Get()),
                 {u"Media"_s, list->showMediaFiles.Get()}, {u"Archive"_s, list->showArchiveFiles.Get()},
                 {u"Document"_s, list->showDocumentFiles.Get() || list->showPdfFiles.Get()}})
            if (isShown)
                question.kinds->append(name);
    }
    return question;
}

std::optional<std::vector<DatedAsset>> ReadDates(CDataManager& data, const CalendarQuestion& question)
{
    std::vector<DatedAsset> dates;
    const CDatabaseAccess* const database = data.GetDatabase();
    if (!database)
        return {};
    CDBDateFilter filter{.dateFieldID = data.GetMetadataHandler()->GetCatalogFieldID(question.dateField)};
    if (question.kinds) {
        CollectionClass<CDBAssetTypeRec> types;
        if (!database->Do(Request::GetAssetTypeList, types))
            return {};
        for (const CDBAssetTypeRec& type : types)
            if (question.kinds->contains(type.NAME))
                filter.assetTypeIDs.Add(type.ASST_TP_ID);
        if (filter.assetTypeIDs.IsEmpty())
            return dates; // none of these is in the catalog; an empty list would mean all
    }
    CDBDateCounts hours;
    if (!database->Do(Request::GetDateCount, filter, orv::FileTime::None, orv::FileTime::None, DateUnit::Hour,
            !question.withOrphans, hours))
        return {};
    for (const CDBDateCountRec& hour : hours)
        for (const int64_t id : hour.assetIDs)
            dates.push_back({ToHour(hour.date), id});
    std::ranges::stable_sort(dates, {}, &DatedAsset::hour); // clocks are put back in autumn
    return dates;
}

uint32_t GetChangeBit(int dateField)
{
    switch (dateField) {
    case MDSF_DB_DATE:
        return CatalogChange::CatalogDates;
    case MDSF_FILE_MODIFIED:
        return CatalogChange::ModificationDates;
    case MDSF_FILE_CREATED:
        return CatalogChange::CreationDates;
    default:
        return CatalogChange::ExifDates;
    }
}

} // namespace

CCalendarCache::CCalendarCache(IBrowser& browser, QObject* parent)
    : QObject(parent)
    , m_browser(browser)
{
    m_start.setSingleShot(true);
    m_start.setInterval(s_restMs);
    connect(&m_start, &QTimer::timeout, this, &CCalendarCache::Read);
    browser.Attach(this);
}

CCalendarCache::~CCalendarCache()
{
    m_port.Close();
    m_browser.Detach(this);
}

void CCalendarCache::Update(orv::Observable* /*subject*/, const orv::UpdateType* notification)
{
    using orv::Notification;
    if (!notification)
        return;
    switch (notification->code) {
    case Notification::DatabaseAssetUpdated:
        if (static_cast<const DatabaseAssetUpdatedUT*>(notification)->changes & GetChangeBit(m_question.dateField))
            ReadSoon();
        break;
    case Notification::DirEntriesDeleted:
        ReadSoon();
        break;
    case Notification::BrowseCompleted: // perhaps the list shows other kinds of files
    case Notification::OptionsUpdated:
        if (MakeQuestion(*m_browser.GetOptions()) != m_question)
            ReadSoon();
        break;
    default:
        break;
    }
}

void CCalendarCache::SetShown(bool shown)
{
    m_isShown = shown;
    if (shown && !m_isCurrent)
        Read();
}

void CCalendarCache::SetPaused(bool paused)
{
    m_isPaused = paused;
    if (paused)
        m_threads.QuitAll(true);
    else
        ReadSoon();
}

void CCalendarCache::ReadSoon()
{
    m_isCurrent = false;
    if (m_isShown && !m_start.isActive()) // a scan tells of new dates all the time
        m_start.start();
}

void CCalendarCache::Read()
{
    if (!m_isShown || m_isPaused || m_isReading)
        return;
    m_isCurrent = m_isReading = true;
    m_question = MakeQuestion(*m_browser.GetOptions());
    m_threads.Start(
        u"Calendar"_s, [this, port = m_port, question = m_question, data = m_browser.GetDataManager()](auto&) {
            QElapsedTimer work;
            work.start();
            auto dates = ReadDates(*data, question);
            port.Post([this, dates = std::move(dates), workMs = static_cast<int>(work.elapsed())]() mutable {
                m_isReading = false;
                m_start.setInterval(s_restMs + s_restPerWork * workMs);
                m_state = dates ? State::Ready : State::Failed; // what was read before still stands
                if (dates)
                    m_dates = std::move(*dates);
                else
                    m_start.start(s_askAgainMs);
                if (!m_isCurrent)
                    ReadSoon();
                Q_EMIT Changed();
            });
        });
}

std::span<const DatedAsset> CCalendarCache::Find(const CalendarRange& range) const
{
    const auto first = std::ranges::lower_bound(m_dates, range.first, {}, &DatedAsset::hour);
    return {first, std::ranges::lower_bound(first, m_dates.end(), range.end, {}, &DatedAsset::hour)};
}

int CCalendarCache::GetCount(const CalendarRange& range) const
{
    return static_cast<int>(Find(range).size());
}

CDBIDVector CCalendarCache::GetSamples(const CalendarRange& range, size_t most) const
{
    const auto all = Find(range);
    const size_t count = std::min(most, all.size());
    CDBIDVector samples;
    for (size_t i = 0; i < count; ++i)
        samples.Add(all[i * all.size() / count].id);
    return samples;
}

CalendarRange CCalendarCache::GetSpan() const
{
    return m_dates.empty() ? CalendarRange() : CalendarRange{m_dates.front().hour, m_dates.back().hour + 1};
}

std::optional<CalendarHour> CCalendarCache::GetNextDate(CalendarHour from) const
{
    const auto found = std::ranges::lower_bound(m_dates, from, {}, &DatedAsset::hour);
    return found == m_dates.end() ? std::nullopt : std::optional(found->hour);
}

std::optional<CalendarHour> CCalendarCache::GetPreviousDate(CalendarHour before) const
{
    const auto found = std::ranges::lower_bound(m_dates, before, {}, &DatedAsset::hour);
    return found == m_dates.begin() ? std::nullopt : std::optional(std::prev(found)->hour);
}
