// CCalendarPictures: the picture that stands for each day: the chosen one, else the day's first.
#pragma once

#include "Common/Catalog/Browse/CImageCache.h"
#include "Common/Threads/MessageTarget.h"
#include "Products/Mirell/Calendar/CCalendarCache.h"

class CCalendarDateInfoCache;
class CDataManager;

// Of these assets, those that are there. For workers.
[[nodiscard]] CDirRefTable LoadCalendarEntries(CDataManager& data, const CDBIDVector& assets);

class CCalendarPictures
    : public QObject
    , private orv::MessageTarget {
    Q_OBJECT

public:
    CCalendarPictures(CDataManager& data, const CCalendarCache& counts, CCalendarDateInfoCache* days, QObject* parent);
    ~CCalendarPictures() override;

    void Want(const std::vector<CalendarHour>& days, QSize box); // in pixels of the screen; the days that are seen
    [[nodiscard]] QImage Get(CalendarHour day) const;            // null: none, or not there yet

Q_SIGNALS:
    void Changed();

private:
    struct Picture {
        int64_t asset = 0; // that was asked for
        DirEntryRefCountPtr entry = {};
    };
    void Fetch();

    CDataManager& m_data;
    const CCalendarCache& m_counts;
    CCalendarDateInfoCache* m_days;
    std::map<CalendarHour, Picture> m_pictures;
    std::vector<CalendarHour> m_wanted;
    QSize m_box;
    orv::UiPort m_port{this};
    CImageCache m_thumbnails{{*this, m_port}};
    orv::CThreadStore m_threads;
};
