// CSetNames: the sets of buttons of one kind follow what gets another name or place in the catalog, or is merged. Else
// a click on a button would make the old keyword again.
#pragma once

#include "Common/Threads/CThreadStore.h"
#include "Common/Threads/UiPort.h"
#include "Common/Utils/Observable.h"
#include "Products/Mirell/AssignmentSets/SetKind.h"
#include "Products/Mirell/CatalogItems/CatalogBranch.h"

class IBrowser;
class IPresetStore;

class CSetNames
    : public QObject
    , private orv::Observer {
public:
    CSetNames(IBrowser& browser, const SetKind& kind, QObject* parent);
    ~CSetNames() override;

private:
    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;
    void Read();
    void Follow(const CatalogBranches& branches);
    [[nodiscard]] QString FollowName(const QString& name, const CatalogBranches& branches, int64_t& id) const;

    IBrowser& m_browser;
    const SetKind m_kind;
    const std::unique_ptr<IPresetStore> m_store;
    std::map<QString, int64_t> m_ids;     // of all names in the sets, as the catalog had them last
    std::map<int64_t, int64_t> m_mergers; // what has gone, and what has its pictures now
    orv::UiPort m_port{this};
    orv::CThreadStore m_threads;
};
