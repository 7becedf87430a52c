// CFavoritesTreeCtrl: the favourites. Deleting and renaming one leaves its folder alone.
#pragma once

#include "Products/Mirell/Trees/CFolderTreeCtrl.h"

class CFavoritesTreeCtrl : public CFolderTreeCtrl {
    Q_OBJECT

public:
    CFavoritesTreeCtrl(IBrowser& browser, QWidget* parent);
    ~CFavoritesTreeCtrl() override;

    bool OnCmdMsg(int id, CmdUI* ui) override;

private:
    void Remove(const QString& link);

    orv::UiPort m_port{this};
    orv::CThreadStore m_threads; // remove links
};
