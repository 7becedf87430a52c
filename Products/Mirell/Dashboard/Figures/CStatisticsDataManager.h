// CStatisticsDataManager: gathers the figures of the Dashboard on workers, and tells of each as soon as it is known.
#pragma once

#include "Common/Threads/CancellableTaskRunner.h"
#include "Common/Threads/UiPort.h"
#include "Products/Mirell/Dashboard/Figures/CatalogFigures.h"

#include <QObject>

class CDataManager;

template<class Value>
struct Figure {
    enum class State { Pending, Known, NotAvailable } state = State::Pending;
    Value value{};

    [[nodiscard]] bool IsPending() const { return state == State::Pending; }
    [[nodiscard]] bool IsKnown() const { return state == State::Known; }
};

class CStatisticsDataManager : public QObject {
    Q_OBJECT

public:
    struct FolderSize {
        uint64_t bytes = 0, thumbnailBytes = 0;
    };

    explicit CStatisticsDataManager(CDataManager& data);
    ~CStatisticsDataManager() override;

    void Refresh(); // all of them anew
    void Stop();    // what isn't known by now stays pending until the next refresh
    [[nodiscard]] bool IsUpdating() const
    {
        return m_counts.IsPending() || m_dates.IsPending() || m_folder.IsPending();
    }

    [[nodiscard]] QString GetCatalogPath() const;
    [[nodiscard]] const Figure<CatalogFigures>& GetCounts() const { return m_counts; }
    [[nodiscard]] const Figure<MonthCounts>& GetDates() const { return m_dates; }
    [[nodiscard]] const Figure<FolderSize>& GetFolder() const { return m_folder; }

Q_SIGNALS:
    void Changed();

private:
    template<class Value>
    void Gather(orv::CancellableTaskRunner& runner, Figure<Value>& figure,
        std::function<std::optional<Value>(const std::stop_token&)> read);

    CDataManager& m_data;
    Figure<CatalogFigures> m_counts;
    Figure<MonthCounts> m_dates;
    Figure<FolderSize> m_folder;
    orv::UiPort m_port{this};
    orv::CancellableTaskRunner m_counting, m_dating, m_measuring;
};
