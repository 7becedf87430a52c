// CCollectionTreeCtrl: shows the pictures of the chosen collections, those of a set together.
#pragma once

#include "Products/Mirell/Trees/CBaseCategoryTreeCtrl.h"

struct CatalogItem;
struct CDBQueryPhraseRec;

class CCollectionTreeCtrl : public CBaseCategoryTreeCtrl {
    Q_OBJECT

public:
    CCollectionTreeCtrl(IBrowser& browser, QWidget* parent);

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void ShowContextMenu(QPoint globalPosition) override;
    void ShowChosen() override;
    void FollowFilter() override;
    [[nodiscard]] bool IsTopOf(const CatalogTreeItem& item, const QModelIndex& target) const override;

private:
    [[nodiscard]] std::vector<CatalogItem> GetChosen() const;
    void TakeCommands();
    void NewCollection(int32_t attributes, int64_t near);
    void NewSmartCollection(int64_t near);
    void EditCollection();
    void EditSmart(const CatalogTreeItem& item, const std::vector<CDBQueryPhraseRec>& rules);
    void ToggleTarget();
};
