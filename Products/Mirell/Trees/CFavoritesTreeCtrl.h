// CFavoritesTreeCtrl: the favourites. Deleting and renaming one leaves its folder alone; folders that are dropped below
// them become favourites.
#pragma once

#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

class CFavoritesTreeCtrl : public CFolderTreeCtrl {
    Q_OBJECT

public:
    CFavoritesTreeCtrl(IBrowser& browser, QWidget* parent);
    ~CFavoritesTreeCtrl() override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

protected:
    QMimeData* MakeMimeData(const QModelIndexList& items) const override;
    Qt::DropAction ChooseDropAction(const QMimeData& data, const QModelIndex& target, Qt::DropActions possible,
        Qt::KeyboardModifiers modifiers) const override;
    void Drop(const QMimeData& data, const QModelIndex& target, Qt::DropAction action) override;

private:
    [[nodiscard]] CDirRefTable GetDroppedFolders(const QMimeData& data) const;
    void Change(std::function<bool()> change, int failureText);

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // change links
};
