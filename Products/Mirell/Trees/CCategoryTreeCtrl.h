// CCategoryTreeCtrl: shows the pictures that carry what is ticked in it.
//
// Several of one kind are joined as the match settings say, several kinds narrow.
#pragma once

#include "Products/Mirell/Trees/CBaseCategoryTreeCtrl.h"

class CCategoryTree;

class CCategoryTreeCtrl : public CBaseCategoryTreeCtrl {
    Q_OBJECT

public:
    CCategoryTreeCtrl(IBrowser& browser, QWidget* parent);

protected:
    void ApplyOptions() override;
    void mousePressEvent(QMouseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void ShowContextMenu(QPoint globalPosition) override;
    void ShowChosen() override;
    void FollowFilter() override;
    [[nodiscard]] bool IsTopOf(const CatalogTreeItem& item, const QModelIndex& target) const override;
    void RenameItem(const CatalogTreeItem& item, const QString& name) override;
    void DeleteTarget() override;

private:
    CCategoryTreeCtrl(IBrowser& browser, CCategoryTree* tree, QWidget* parent);
    void TakeCommands();
    void TakeSearchCommands();
    void NewItem(CatalogKind kind, const CatalogTreeItem& parent);
    void ChooseIcon(const CatalogTreeItem& category);

    CCategoryTree* m_tree;
};
