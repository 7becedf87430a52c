// CCollectionTreeBar: the pane with the collections, and a field to find one by its name.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CCollectionTreeCtrl;
class IBrowser;

class CCollectionTreeBar
    : public CMirellDockingControlBar
    , public orv::Observer {
    Q_OBJECT

public:
    static constexpr int Id = 23400;
    explicit CCollectionTreeBar(IBrowser& browser);
    ~CCollectionTreeBar() override;

    [[nodiscard]] CCollectionTreeCtrl* GetTreeCtrl() const { return m_tree; } // null until the pane was seen

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;

private:
    void OnFirstShow() override;

    IBrowser& m_browser;
    CCollectionTreeCtrl* m_tree = nullptr;
};
