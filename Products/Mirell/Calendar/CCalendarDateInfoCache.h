// CCalendarDateInfoCache: what people made of their days: a description, and a picture that stands for the day.
//
// One for the whole program, so all windows show the same at once. Reading and writing run on workers: a new text shows
// at once, and stays when the catalog refuses it, so that nobody has to type it again.
#pragma once

#include "Common/Catalog/Folders/DirEntryRefCountPtr.h"
#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"

#include <QDate>
#include <QObject>

#include <map>

class CDataManager;
class IApplication;

struct CalendarDay {
    QString description = {};
    int64_t cover = 0;     // the chosen picture; 0: none
    bool isUnseen = false; // typed before the catalog had told what it has of this day
};

class CCalendarDateInfoCache : public QObject {
    Q_OBJECT

public:
    explicit CCalendarDateInfoCache(IApplication& application);
    explicit CCalendarDateInfoCache(CDataManager& data);
    ~CCalendarDateInfoCache() override;

    [[nodiscard]] CalendarDay Get(QDate day);      // never waits; empty until the catalog has answered
    static constexpr int LongestDescription = 255; // in UTF-8
    [[nodiscard]] static QString TooLong();
    void SetDescription(QDate day, const QString& text);
    void SetCover(QDate day, const DirEntryRefCountPtr& picture);
    void ResetCovers(const std::vector<QDate>& days);

Q_SIGNALS:
    void Changed();
    void Failed(const QString& sentence);

private:
    void Load();
    // `change` gets what the catalog has and answers why it can't be done, if so. On a worker.
    void Change(QDate date, const CalendarDay& before, std::function<QString(CalendarDay&)> change);

    CDataManager& m_data;
    std::map<QDate, CalendarDay> m_days;
    bool m_isLoaded = false; // or just being so
    bool m_isRead = false;
    std::shared_ptr<std::mutex> m_writing = std::make_shared<std::mutex>(); // each change builds on the last one
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
