#include "Products/Mirell/Controls/CSinglePropertyPickerDialog.h"

#include <QPushButton>
#include <QTreeWidget>

namespace {

// What cameras store in their own way, and lists, which have no order.
bool CanBePicked(const FieldInfo& field)
{
    return (field.group < 13 || field.group > 23) && field.tag != 23 && field.tag != 32;
}

} // namespace

CSinglePropertyPickerDialog::CSinglePropertyPickerDialog(QWidget* owner, const QString& title, const QString& action)
    : CMultiplePropertyPickerDialog(owner, title, CanBePicked)
{
    m_action->setText(action);
    connect(m_tree, &QTreeWidget::itemChanged, this, [this](const QTreeWidgetItem* ticked) {
        if (ticked->checkState(0) != Qt::Checked)
            return;
        for (QTreeWidgetItemIterator item(m_tree, QTreeWidgetItemIterator::Checked); *item; ++item)
            if (*item != ticked)
                (*item)->setCheckState(0, Qt::Unchecked);
    });
}
