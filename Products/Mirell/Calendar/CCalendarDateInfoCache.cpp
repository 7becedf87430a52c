#include "Products/Mirell/Calendar/CCalendarDateInfoCache.h"

#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Common/Utils/ResourceLibrary.h"
#include "Products/Mirell/Calendar/CalendarDates.h"
#include "Products/Mirell/Shell/IApplication.h"

using namespace Qt::StringLiterals;
using orv::Str;
using Request = CDatabaseRequestManager;

namespace {

FileTime ToMidnight(QDate day)
{
    return ToFileTime(CalendarTime{day.year(), day.month(), day.day()});
}

QString CantWrite()
{
    return Str(169101, "The catalog couldn't store that. It may be in use or read-only. Try again in a moment.");
}

// Answers why it wasn't done. `day` then only changes when the catalog has told what it is.
QString ChangeInCatalog(
    CDataManager& data, QDate date, const std::function<QString(CalendarDay&)>& change, CalendarDay& day)
{
    const CDatabaseAccess* const database = data.GetDatabase();
    if (!database)
        return CantWrite();
    CDBDateInfoRec record{.DATEINFDTE = ToMidnight(date)};
    const CatalogResult found
        = database->Insist(Request::GetDateInfoByDate, record.DATEINFDTE, CDBDateInfoOptions(), record);
    if (found != CatalogResult::Done && found != CatalogResult::NotFound)
        return CantWrite();
    CalendarDay changed{record.DESC, record.ASSET_ID};
    if (const QString whyNot = change(changed); !whyNot.isEmpty()) {
        day = changed;
        return whyNot;
    }
    record.DATEINFDTE = ToMidnight(date);
    record.DESC = changed.description;
    record.ASSET_ID = changed.cover;
    CatalogResult result = CatalogResult::Done;
    if (!changed.description.isEmpty() || changed.cover != 0)
        result = database->Insist(Request::UpdateDateInfoByDate, record, true);
    else if (found == CatalogResult::Done)
        result = database->Insist(Request::DeleteDateInfoByDate, record.DATEINFDTE);
    if (result != CatalogResult::Done)
        return CantWrite();
    day = changed;
    return {};
}

} // namespace

CCalendarDateInfoCache::CCalendarDateInfoCache(IApplication& application)
    : CCalendarDateInfoCache(application.GetDataManager())
{
}

CCalendarDateInfoCache::CCalendarDateInfoCache(CDataManager& data)
    : m_data(data)
{
    Load();
}

CCalendarDateInfoCache::~CCalendarDateInfoCache()
{
    m_port.Close();
}

void CCalendarDateInfoCache::Load()
{
    m_isLoaded = true;
    m_threads.Start(u"Days of the calendar"_s, [this, port = m_port, &data = m_data, writing = m_writing](auto&) {
        const std::lock_guard guard(*writing);
        CDBDateInfoRecMapByDate records;
        const CDatabaseAccess* const database = data.GetDatabase();
        const bool isRead = database && database->Do(Request::GetDateInfoListByDate, CDBDateInfoOptions(), records);
        std::map<QDate, CalendarDay> days;
        for (const CDBDateInfoRec& record : records)
            days[ToDate(ToHour(record.DATEINFDTE))] = {record.DESC, record.ASSET_ID};
        port.Post([this, isRead, days = std::move(days)]() mutable {
            m_isLoaded = isRead; // else the next question asks again
            if (!isRead)
                return;
            m_isRead = true;
            std::erase_if(m_days, [](const auto& day) { return day.second.description.isEmpty(); });
            m_days.merge(days); // what was typed meanwhile is newer
            Q_EMIT Changed();
        });
    });
}

QString CCalendarDateInfoCache::TooLong()
{
    return Str(169126, "That is too long for a day. Shorten it a little.");
}

CalendarDay CCalendarDateInfoCache::Get(QDate day)
{
    if (!m_isLoaded)
        Load();
    const auto found = m_days.find(day);
    return found == m_days.end() ? CalendarDay() : found->second;
}

void CCalendarDateInfoCache::Change(QDate date, const CalendarDay& before, std::function<QString(CalendarDay&)> change)
{
    m_threads.Start(u"Describe a day"_s,
        [this, port = m_port, &data = m_data, writing = m_writing, date, before, change = std::move(change)](auto&) {
            const std::lock_guard guard(*writing);
            CalendarDay day = before;
            const QString whyNot = ChangeInCatalog(data, date, change, day);
            port.Post([this, date, day, whyNot] {
                m_days[date] = day;
                Q_EMIT Changed();
                if (!whyNot.isEmpty())
                    Q_EMIT Failed(whyNot);
            });
        });
}

void CCalendarDateInfoCache::SetDescription(QDate day, const QString& text)
{
    CalendarDay typed = Get(day);
    typed.description = text;
    typed.isUnseen |= !m_isRead;
    m_days[day] = typed;
    Q_EMIT Changed();
    // Refused, it stays in the windows, where Enter tries again.
    Change(day, typed, [text, isUnseen = typed.isUnseen](CalendarDay& changed) {
        QStringList lines(text);
        if (isUnseen && changed.description != text)
            lines.prepend(changed.description);
        changed.description = lines.join(u'\n').trimmed();
        return changed.description.toUtf8().size() > LongestDescription ? TooLong() : QString();
    });
}

void CCalendarDateInfoCache::SetCover(QDate day, const DirEntryRefCountPtr& picture)
{
    Change(day, Get(day), [picture](CalendarDay& changed) {
        const int64_t id = picture->GetAssetID(LoadMode::CatalogAgain);
        if (id > 0)
            changed.cover = id;
        return id > 0 ? QString()
                      : Str(169102, "“%1” isn't in the catalog yet. Open its folder once, then try again.")
                            .arg(picture->GetDisplayName());
    });
}

void CCalendarDateInfoCache::ResetCovers(const std::vector<QDate>& days)
{
    for (const QDate day : days)
        if (Get(day).cover != 0)
            Change(day, Get(day), [](CalendarDay& changed) {
                changed.cover = 0;
                return QString();
            });
}
