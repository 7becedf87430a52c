// CCollectionTreeBar: the pane with the collections. Also while it isn't seen it knows them, for the window's commands.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogBranch.h"
#include "Products/Mirell/Trees/CCatalogTreeBar.h"

#include <map>

class CCollectionTreeCtrl;

class CCollectionTreeBar : public CCatalogTreeBar {
    Q_OBJECT

public:
    explicit CCollectionTreeBar(IBrowser& browser);

    [[nodiscard]] CCollectionTreeCtrl* GetTreeCtrl() const { return m_tree; } // null until the pane was seen

    // Null when there is none.
    [[nodiscard]] const CatalogTreeItem* FindCollection(int64_t id) const;
    [[nodiscard]] const CatalogTreeItem* GetTargetCollection() const;

    void Update(orv::Observable* subject, const orv::UpdateType* notification) override;

private:
    struct Collections {
        CatalogBranches branches;
        std::map<int64_t, QString> contents = {}; // by id: its rules, or the collections in it
    };

    void OnFirstShow() override;
    void Read();
    void Take(const Collections& now);

    CCollectionTreeCtrl* m_tree = nullptr;
    Collections m_collections;
    int m_readings = 0; // only the last one counts
};
