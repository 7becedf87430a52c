#include "Products/Mirell/Controls/CTickingDelegate.h"

#include "Common/ThemeLib/CMirellVisualStyle.h"

void CTickingDelegate::initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const
{
    QStyledItemDelegate::initStyleOption(option, index);
    if (!parent()->property(StyleMark::Ticking).toBool() || !(index.flags() & Qt::ItemIsSelectable))
        return;
    option->features |= QStyleOptionViewItem::HasCheckIndicator;
    option->checkState = option->state & QStyle::State_Selected ? Qt::Checked : Qt::Unchecked;
    option->state &= ~QStyle::State_Selected;
}

// Trees read their items again whenever something comes or goes: a name that people are typing stays.
void CTickingDelegate::setEditorData(QWidget* editor, const QModelIndex& index) const
{
    if (!editor->isVisible())
        QStyledItemDelegate::setEditorData(editor, index);
}
