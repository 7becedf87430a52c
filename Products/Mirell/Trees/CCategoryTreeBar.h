// CCategoryTreeBar: the pane with what the catalog knows: categories, keywords, ratings, labels.
#pragma once

#include "Products/Mirell/Trees/CCatalogTreeBar.h"

class CCategoryTreeCtrl;

class CCategoryTreeBar : public CCatalogTreeBar {
    Q_OBJECT

public:
    explicit CCategoryTreeBar(IBrowser& browser);

    [[nodiscard]] CCategoryTreeCtrl* GetTreeCtrl() const { return m_tree; } // null until the pane was seen

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;

private:
    void OnFirstShow() override;

    CCategoryTreeCtrl* m_tree = nullptr;
};
