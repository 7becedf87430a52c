// CTickingDelegate: draws the rows of a tree. Where StyleMark::Ticking is on, what is selected has its box ticked
// instead of a bar; see CBaseTreeCtrl::SetTicking.
#pragma once

#include <QStyledItemDelegate>

class CTickingDelegate : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate; // its parent is the tree

    void setEditorData(QWidget* editor, const QModelIndex& index) const override;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override;
};
