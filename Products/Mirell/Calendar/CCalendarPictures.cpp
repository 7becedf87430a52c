#include "Products/Mirell/Calendar/CCalendarPictures.h"

#include "Common/Catalog/Browse/CatalogQueries.h"
#include "Common/Catalog/Browse/CDataManager.h"
#include "Common/Catalog/Model/CDatabaseAccess.h"
#include "Products/Mirell/Calendar/CCalendarDateInfoCache.h"

using namespace Qt::StringLiterals;

CDirRefTable LoadCalendarEntries(CDataManager& data, const CDBIDVector& assets)
{
    CDirRefTable found;
    const CDatabaseAccess* const database = data.GetDatabase();
    if (!database)
        return found;
    CRecordEntries entries(data);
    for (const int64_t asset : assets) {
        CDBAssetRec record;
        if (database->Do(CDatabaseRequestManager::GetAssetInfo, asset, AssetField::ForList | AssetField::FolderPath,
                CDBIDVector(), record))
            if (const DirEntryRefCountPtr entry = entries.GetEntry(record))
                found.Add(entry);
    }
    return found;
}

CCalendarPictures::CCalendarPictures(
    CDataManager& data, const CCalendarCache& counts, CCalendarDateInfoCache* days, QObject* parent)
    : QObject(parent)
    , m_data(data)
    , m_counts(counts)
    , m_days(days)
{
    OnMsg<ThumbnailsReadyMsg>([this](auto&) {
        m_thumbnails.TakeReady();
        Q_EMIT Changed();
    });
    connect(&counts, &CCalendarCache::Changed, this, &CCalendarPictures::Fetch);
    if (days)
        connect(days, &CCalendarDateInfoCache::Changed, this, &CCalendarPictures::Fetch);
}

CCalendarPictures::~CCalendarPictures()
{
    m_port.Close();
}

void CCalendarPictures::Want(const std::vector<CalendarHour>& days, QSize box)
{
    if (m_wanted == days && m_box == box)
        return;
    m_wanted = days;
    m_box = box;
    Fetch();
}

void CCalendarPictures::Fetch()
{
    struct Wish {
        CalendarHour day;
        CDBIDVector assets; // the first that is there
    };
    std::vector<Wish> wishes;
    CDirRefTable known;
    for (const CalendarHour day : m_wanted) {
        CDBIDVector assets = m_counts.GetSamples(RangeOf(CalendarUnit::Day, day), 1);
        if (const int64_t chosen = m_days ? m_days->Get(ToDate(day)).cover : 0)
            assets = chosen == assets.GetAt(0) ? assets : CDBIDVector{chosen, assets.GetAt(0)};
        Picture& picture = m_pictures[day];
        if (std::exchange(picture.asset, assets.GetAt(0)) != assets.GetAt(0))
            wishes.push_back({day, assets});
        else if (picture.entry)
            known.Add(picture.entry);
    }
    m_thumbnails.Want(known, m_box);
    if (wishes.empty())
        return;
    m_threads.Start(u"Pictures of days"_s, [this, port = m_port, &data = m_data, wishes](auto& quit) {
        std::vector<std::pair<CalendarHour, Picture>> found;
        for (const auto& [day, assets] : wishes)
            if (!quit.IsQuitRequested())
                found.push_back({day, {assets.GetAt(0), LoadCalendarEntries(data, assets).GetAt(0)}});
        port.Post([this, found] {
            for (const auto& [day, picture] : found)
                if (m_pictures[day].asset == picture.asset) // else another one was chosen meanwhile
                    m_pictures[day] = picture;
            Fetch();
            Q_EMIT Changed();
        });
    });
}

QImage CCalendarPictures::Get(CalendarHour day) const
{
    const auto found = m_pictures.find(day);
    if (found == m_pictures.end() || !found->second.entry)
        return {};
    const auto thumbnail = m_thumbnails.Lookup(found->second.entry, m_box);
    return thumbnail ? thumbnail->image : QImage();
}
