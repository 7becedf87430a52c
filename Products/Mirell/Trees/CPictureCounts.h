// CPictureCounts: how many pictures a click on an item of the catalog would show.
//
// Only what is asked for is counted, on a worker; until then the old number stands. The longer counting takes, the
// longer it rests: in a large catalog it must not compete with the person's own work.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/CatalogItems/CatalogTreeItem.h"

#include <QTimer>

#include <map>

class IBrowser;

class CPictureCounts
    : public QObject
    , private orv::Observer {
    Q_OBJECT

public:
    CPictureCounts(IBrowser& browser, QObject* parent);
    ~CPictureCounts() override;

    [[nodiscard]] std::optional<int> Get(const CatalogTreeItem& item); // never waits

Q_SIGNALS:
    void Changed();

private:
    using Key = std::pair<CatalogKind, int64_t>;
    struct Count {
        std::optional<int> pictures;
        bool isCurrent = false; // or about to be
    };

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void CountWanted();

    IBrowser& m_browser;
    int m_restMs;
    std::map<Key, Count> m_counts;
    std::vector<CatalogTreeItem> m_wanted;
    bool m_isCounting = false;
    QTimer m_start, m_outdate;
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
