// CCategoryTreeBar: the pane with what the catalog knows: categories, keywords, ratings, labels.
#pragma once

#include "Common/Utils/Observable.h"
#include "Products/Mirell/Chrome/CMirellDockingControlBar.h"

class CCategoryTreeCtrl;
class IBrowser;

class CCategoryTreeBar
    : public CMirellDockingControlBar
    , public orv::Observer {
    Q_OBJECT

public:
    static constexpr int Id = 2002;
    explicit CCategoryTreeBar(IBrowser& browser);
    ~CCategoryTreeBar() override;

    [[nodiscard]] CCategoryTreeCtrl* GetTreeCtrl() const { return m_tree; } // null until the pane was seen

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;

private:
    void OnFirstShow() override;

    IBrowser& m_browser;
    CCategoryTreeCtrl* m_tree = nullptr;
};
