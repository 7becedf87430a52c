// CBurnFolderTreeCtrl: the folders of the disc. Files and folders are dropped on them; names are edited in place.
#pragma once

#include "Products/Mirell/Controls/CBaseTreeCtrl.h"

class CBurnBasket;
class CDataManager;
class QStandardItem;
class QStandardItemModel;
struct BurnFolder;

class CBurnFolderTreeCtrl : public CBaseTreeCtrl {
    Q_OBJECT

public:
    CBurnFolderTreeCtrl(CBurnBasket& basket, CDataManager& data, QWidget* parent);

    [[nodiscard]] int GetFolder() const; // the chosen one; 0: the disc itself
    void ChooseFolder(int id);
    void EditFolder(int id);

Q_SIGNALS:
    void FolderChosen();
    void MenuWanted(QPoint globalPosition);

protected:
    void ShowContextMenu(QPoint globalPosition) override { Q_EMIT MenuWanted(globalPosition); }
    QMimeData* MakeMimeData(const QModelIndexList& items) const override;
    Qt::DropAction ChooseDropAction(const QMimeData& data, const QModelIndex& target, Qt::DropActions possible,
        Qt::KeyboardModifiers modifiers) const override;
    void Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action) override;

private:
    void ShowFolders();
    [[nodiscard]] QModelIndex Find(int id) const;

    CBurnBasket& m_basket;
    CDataManager& m_data;
    QStandardItemModel* m_model;
    int m_chosen = 0;
    bool m_isShowing = false;
};
