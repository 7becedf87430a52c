// CTreeFindEdit: the field above a tree that leaves only the items whose names contain its text, and what holds them.
//
// The best of them becomes the tree's current item; Down goes there, Escape shows all again.
#pragma once

#include "Products/Mirell/Controls/CBaseTreeCtrl.h"

#include <QLineEdit>

class CTreeFindEdit : public QLineEdit {
    Q_OBJECT

public:
    CTreeFindEdit(CBaseTreeCtrl& tree, const QString& prompt);

    // What is open without the text. Nothing while the tree is still empty: it has no state then.
    [[nodiscard]] std::optional<TreeState> GetUnfilteredState() const;
    void LetThrough(const QString& name); // the text goes when it would hide an item of this name

protected:
    void focusOutEvent(QFocusEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;

private:
    void Filter();
    void FilterChangedTree();
    bool ShowMatches(const QModelIndex& parent, const QString& text, QModelIndex& best);

    CBaseTreeCtrl& m_tree;
    std::optional<TreeState> m_unfiltered; // what was open before the first letter
};
