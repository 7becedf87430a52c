// CBaseCategoryTree: the model behind the trees of a catalog. What stays from one reading to the next keeps its
// selection.
#pragma once

#include "Products/Mirell/CatalogItems/CatalogBranch.h"
#include "Products/Mirell/Controls/TreeModel.h"

#include <functional>

class CBaseCategoryTree : public TreeModel<CatalogTreeItem> {
    Q_OBJECT

public:
    using TreeModel::TreeModel;

    // On a worker: what the tree is to show.
    using Reader = CatalogBranches (*)(CDataManager&);
    void Show(const CatalogBranches& branches, bool isWhole = true); // else what is missing stays as it was
    void ShowIcons(bool show) { m_showsIcons = show; }

    [[nodiscard]] const CatalogTreeItem& GetItem(const QModelIndex& index) const { return NodeOf(index).item; }
    [[nodiscard]] static QString KeyOf(const CatalogTreeItem& item); // in a TreeState
    [[nodiscard]] static QIcon IconOf(const CatalogTreeItem& item);
    [[nodiscard]] static QString TipOf(const CatalogTreeItem& item); // of collections; else empty
    [[nodiscard]] QModelIndex FindItem(const CatalogTreeItem& item) const;
    [[nodiscard]] CatalogBranches GetBranches(CatalogKind kind) const; // all of this kind
    [[nodiscard]] int64_t GetParentId(const QModelIndex& index) const; // 0: it stands at the top of its kind

    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

Q_SIGNALS:
    void RenameWanted(const CatalogTreeItem& item, const QString& name);

private:
    void Take(Node& node, const CatalogBranches& branches, bool isWhole);

    bool m_showsIcons = true;
};
