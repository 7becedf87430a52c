// CTreeFindEdit: the field above a tree that leaves only the items whose names contain its text, and what holds them.
//
// The best of them becomes the tree's current item; Down goes there, Escape shows all again.
#pragma once

#include "Products/Mirell/Trees/CBaseTreeCtrl.h"

#include <QLineEdit>

class CTreeFindEdit : public QLineEdit {
    Q_OBJECT

public:
    CTreeFindEdit(CBaseTreeCtrl& tree, const QString& prompt);

protected:
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Filter();
    bool ShowMatches(const QModelIndex& parent, const QString& text, QModelIndex& best);

    CBaseTreeCtrl& m_tree;
    std::optional<TreeState> m_unfiltered; // what was open before the first letter
};
