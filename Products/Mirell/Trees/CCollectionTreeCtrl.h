// CCollectionTreeCtrl: shows the pictures of the chosen collections, those of a set together.
#pragma once

#include "Products/Mirell/Trees/CBaseCategoryTreeCtrl.h"

class CCollectionTree;
class CSearchProperty;
struct CatalogItem;

class CCollectionTreeCtrl : public CBaseCategoryTreeCtrl {
    Q_OBJECT

public:
    CCollectionTreeCtrl(IBrowser& browser, QWidget* parent);

    void SetFilter(const QString& text);

protected:
    void ShowContextMenu(QPoint globalPosition) override;
    void ShowChosen() override;
    void FollowFilter() override;

private:
    CCollectionTreeCtrl(IBrowser& browser, CCollectionTree* tree, QWidget* parent);
    [[nodiscard]] std::vector<CatalogItem> GetChosen() const;
    void TakeCommands();
    void ToggleTarget();
    void CreateSmart();
    void ReadRules(const CatalogTreeItem& item); // then EditSmart
    void EditSmart(const CatalogTreeItem& item, const std::vector<CSearchProperty>& rules);

    CCollectionTree* m_tree;
};
